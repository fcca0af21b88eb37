/*
 * Checks drawnCorners on a picture drawn at half its own size.
 */
import { expect, test } from 'vitest'
import { drawnCorners } from './areas'

test('a rectangle shrinks with its picture, and other shapes have no place', () => {
  const sizes = [
    { width: 500, height: 250 },
    { width: 1000, height: 500 },
  ] as const
  // Both scales are 0.5, so 100 becomes 50 and 150 becomes 75.
  expect(drawnCorners({ shape: 'rect', coord: '100 50 300 150' }, ...sizes)).toBe('50,25,150,75')
  expect(drawnCorners({ shape: 'circle', coord: '100 50 30' }, ...sizes)).toBeUndefined()
})
