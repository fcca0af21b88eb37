/*
 * Joins and splits values that may hold commas, checking that both directions agree for the same
 * known codes.
 */
import { expect, test } from 'vitest'
import { joinedValues, knownCodes, possibleCodes, valuesIn } from './values-in'

const codes = knownCodes(['a', 'b', 'a,b', 'a,b,c', 'Acme, Inc.', 7])

test.each([
  ['a', 'b'],
  ['a,b', 'a', 'b'],
  ['x', 'a,b', 'a,b,c', 'Acme, Inc.', '7'],
  ['Acme, Inc.', 'a,b', 'of, my own'],
  [''],
])('%j, %j are read as they were chosen, whatever commas they hold', (...values) => {
  // Sorted, because `joinedValues` may reverse them: "a" and "b" become "b,a", as "a,b" would read
  // as one code.
  expect(valuesIn(joinedValues(values, codes), codes).sort()).toEqual(values.sort())
})

test('codes with commas are among those that are looked for', () => {
  expect(possibleCodes('x,Acme, Inc.,a,b')).toEqual(expect.arrayContaining(['x', 'Acme, Inc.', 'a,b', 'b']))
})

test('what is written without such codes stays as it is', () => {
  for (const text of ['', 'a', 'b,a', 'a,,b,', 'a, b,c'])
    expect(joinedValues(valuesIn(text, codes), codes)).toBe(text)
  // Without known codes "a,b" can only mean two values, so their order stays.
  expect(joinedValues(['a', 'b'])).toBe('a,b')
})
