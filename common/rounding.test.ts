/*
 * Tables of numbers pin down how values are rounded as text, for storage and for display. Many
 * inputs are computed in place, so that they carry real traces of binary arithmetic.
 */
import { expect, test } from 'vitest'
import { fixedText, shownFigure, shownNumber, storedNumber, writtenAlike } from './rounding'

// 1.5 * 0.35 is 0.5249999999999999: it is first rounded to eleven places, 0.52500000000, and only
// then to 0.53. Without digits to keep, Math.round decides, which takes -2.5 up to -2, while
// -1.235 is rounded by its magnitude.
test.each([
  [1.005, 2, '1.01'],
  [1.235, 2, '1.24'],
  [0.285, 2, '0.29'],
  [8.345, 2, '8.35'],
  [9.995, 2, '10.00'],
  [1.2345, 2, '1.23'],
  [-1.235, 2, '-1.24'],
  [1.0000001, 2, '1.00'],
  [1.45, 1, '1.5'],
  [1.2, 3, '1.200'],
  [5, 2, '5.00'],
  [2.5, 0, '3'],
  [-2.5, 0, '-2'],
  [1.4999, undefined, '1'],
  [0.0000001, 2, '0.00'],
  [-0.004, 2, '0.00'],
  [1.5e-7, 7, '0.0000002'],
  [0.005, 2, '0.01'],
  [123456789012345680000, 1, '123456789012345680000.0'],
  [1e21, 2, '1e+21'],
  [NaN, 2, 'NaN'],
  [1.5 * 0.35, 2, '0.53'],
  [0.7 * 1.15, 2, '0.81'],
  [0.35 * 90, 0, '32'],
  [
    Array(1001)
      .fill(0.005)
      .reduce((sum, one) => sum + one),
    2,
    '5.01',
  ],
  [12345678901.2349, 2, '12345678901.23'],
])('%s with %s digits is written %s', (value, digits, text) => {
  expect(fixedText(value, digits)).toBe(text)
})

// For 435 the ends are 434.99499995 and 435.00499995, so the lower half belongs to it and the
// upper one doesn't. 10.005 is itself written 10.01, so it stands alone.
test.each([
  [435, 2, [4.35 * 100, 434.995, 435.004], [434.994, 435.005]],
  [0.53, 2, [1.5 * 0.35], [0.535]],
  [-1.24, 2, [-1.235, -1.244], [-1.234, -1.245]],
  [0, 2, [0.004, -0.004], [0.005, -0.005]],
  [10.005, 2, [10.005], [10.01, 10]],
  [9007199254740991, 0, [9007199254740991], [9007199254740992]],
])('%s with %s digits is how %j are written, and not %j', (value, digits, alike, others) => {
  const [least, greatest] = writtenAlike(value, digits)
  const isAlike = (number: number) => number >= least && number <= greatest
  expect([alike.filter(isAlike), others.filter(isAlike)]).toEqual([alike, []])
})

// Four places and fifteen digits, as in 12345678901.2349, count as stored and stay. Texts are
// returned unread.
test.each([
  [0.7 + 0.35, 1.05],
  [1 / 3, 0.333333333333],
  [1234567890123.45, 1234567890123.45],
  [12345678901.2349, 12345678901.2349],
  [99999999999.99 * 3, 299999999999.97],
  [20260504123456, 20260504123456],
  ['1.0499999999999998', '1.0499999999999998'],
])('%j is shown as %j', (value, shown) => {
  expect(shownNumber(value)).toBe(shown)
})

// 1.6e-19 stays because it has only two significant digits; a difference becomes 0 only when more
// than twelve show that it was computed.
test.each([
  [2140.5099999999998, undefined, 2140.51],
  [
    Array<number>(1001)
      .fill(0.005)
      .reduce((sum, one) => sum + one),
    undefined,
    5.005,
  ],
  [1234567890.001, undefined, 1234567890.001],
  [0.000000123, undefined, 0.000000123],
  [100.1 - 100.05 - 0.05, undefined, 0],
  [50000.1 - 50000, undefined, 0.1],
  [1.6e-19, undefined, 1.6e-19],
  [1 / 3, undefined, 0.333333333333333],
  [1.005, 2, 1.01],
  [2.5, '0', 3],
  [-0.001, 2, 0],
  [NaN, 2, NaN],
])('%s is stored with %s decimals as %s', (value, precision, stored) => {
  expect(storedNumber(value, precision)).toBe(stored)
})

// Seven or more decimals make a candidate, but 113.2643851 has just ten digits and stays. Below 1,
// two significant digits are kept instead of two places, or 1 / 1700 would be shown as 0.
test.each([
  [100 / 3, 33.33],
  [-2 / 3, -0.67],
  [1 / 1700, 0.00059],
  ['33.3333333333333', 33.33],
  [0.1 + 0.2, 0.3],
  [1234567.89, 1234567.89],
  [99999999999.99, 99999999999.99],
  [1e6 / 3, 333333.33],
  [1e11 / 3, 33333333333.33],
  [113.2643851, 113.2643851],
  ['007', '007'],
  [null, null],
])('in a widget %j is the figure %j', (value, shown) => {
  expect(shownFigure(value)).toBe(shown)
})
