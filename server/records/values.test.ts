/*
 * Holds storedValue to the exact value that a column gets for dates, times and numbers, and to its
 * refusal of a fraction.
 */
import { expect, it } from 'vitest'
import type { ModelField } from '../company/model'
import { storedValue } from './values'

/**
 * Written as UTC, this moment reads January 4 in time zones east of Greenwich, yet the local day,
 * January 5, must be kept.
 */
const localMidnight = new Date(2027, 0, 5)

it.each([
  ['date', localMidnight.toISOString(), '2027-01-05'],
  ['date', '2027/1/5 23:30:00', '2027-01-05'],
  ['datetime', new Date(2027, 0, 5, 8, 30).toISOString(), '2027-01-05 08:30:00'],
  ['number', 2140.5099999999998, 2140.51],
  ['number', '1.23456', 1.23456],
  ['integer', 2.9999999999999996, 3],
] as const)('a field of the type %s keeps %j as %j', (type, sent, stored) => {
  expect(storedValue({ name: 'x', title: 'X', type }, sent)).toBe(stored)
})

it('refuses a fraction for a whole number', () => {
  const field: ModelField = { name: 'x', title: 'X', type: 'integer' }
  expect(() => storedValue(field, 2.5)).toThrow('“X”必须是整数')
})

it('keeps the decimals that the model names', () => {
  const field: ModelField = { name: 'x', title: 'X', type: 'number', precision: 2 }
  // The double nearest to 1.005 lies just below it, so merely scaling by 100 and rounding would
  // give 1.
  expect(storedValue(field, '1.005')).toBe(1.01)
})
