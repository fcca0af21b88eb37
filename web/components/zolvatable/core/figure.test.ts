// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { figureLength, figureRoom } from './figure'

// A space is allowed only before a second word of digits, colons and dots, as in a time; a word
// without a digit is no figure.
test.each([
  ['113,229,139.32', true],
  ['-1,234.5', true],
  ['SO2025-0801/2', true],
  ['¥12,000', true],
  ['2026-01-05 12:30', true],
  ['工程2026-01', false],
  ['someone1@example.com', false],
  ['a very long text of 1999', false],
  ['international', false],
])('%s is a figure or a code: %s', (text, isWhole) => {
  expect(!!figureLength(text)).toBe(isWhole)
})

test('a text has room for the codes in it', () => {
  expect(figureRoom('订单SO2026120033已发货')).toBeCloseTo(figureRoom('SO2026120033'))
  expect(figureRoom('已发货')).toBe(0)
})

// Only the longest word counts, here the date.
test('a date may have its time below it', () => {
  expect(figureLength('2026-01-05 12:30')).toBe(figureLength('2026-01-05'))
})
