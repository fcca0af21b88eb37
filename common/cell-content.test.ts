/*
 * Turns typed numbers into the dates that cells would hold, and checks when typedCell gives the
 * number back.
 */
import { expect, test } from 'vitest'
import { dateOfDayNumber, typedCell } from './cell-content'

// 46147.5 has a decimal too, but lies above 10,000 and stays a date.
test.each([
  [2027, 'yyyy', true],
  [202705, 'yyyy/MM', true],
  [5.13, undefined, true],
  [2027, undefined, false],
  [46147.5, undefined, false],
  // Somebody was born in 1901.
  [500, 'yyyy', false],
])(
  '%s in a cell for dates, of a field with the pattern %s, was typed as a number: %s',
  (typed, pattern, isNumber) => {
    const cell = dateOfDayNumber(typed)
    expect(typedCell(cell, pattern)).toEqual(isNumber ? typed : cell)
  },
)
