/*
 * Fixed random numbers pin which characters of the list makeCode picks.
 */
import { expect, test } from 'vitest'
import { makeCode } from './draw'

test('a code takes its characters from the whole list', () => {
  const numbers = [0, 0.3, 0.6, 0.999]
  expect(makeCode('ABC', () => numbers.shift() ?? 0)).toBe('AABC')
})
