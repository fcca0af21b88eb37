/*
 * Compares sums with exact BigInt cents and tries the edges of floating point.
 */
import { expect, test } from 'vitest'
import { sumUp } from './sum'

test('amounts add up to the cent, however large and many they are', () => {
  // The fixed seed makes each run add the same amounts.
  let seed = 7
  const random = () => (seed = (seed * 48271) % 2147483647) / 2147483647
  const cents = Array.from({ length: 4000 }, () => BigInt(Math.round(1e12 + (random() - 0.1) * 1e10)))
  const exact = cents.reduce((sum, one) => sum + one)
  // About 4e15 cents in all stay below MAX_SAFE_INTEGER, so `Number(exact)` loses nothing.
  expect(sumUp(cents.map((one) => Number(one) / 100))).toBe(Number(exact) / 100)
})

test.each([
  [[0.1, 0.2], 0.3],
  [Array<number>(1001).fill(0.005), 5.005],
  [[1e-7, 1e-7], 2e-7],
  [[1 / 3, 1 / 3, 1 / 3], 1],
  [[1e13, 0.125, -1e13], 0.125],
  [[1, Infinity], Infinity],
  [[1, NaN], NaN],
  [[], 0],
])('%j add up to %s', (values, sum) => {
  expect(sumUp(values)).toBe(sum)
})
