/*
 * Cuts fall between whole signs, even where one takes several UTF-16 units.
 */
import { expect, test } from 'vitest'
import { shortened } from './shortened'

test.each([
  ['abcde', 'abcde'],
  ['abcdef', 'abcd…'],
  ['abc😀d', 'abc…'],
  ['ab😀cd', 'ab😀…'],
  ['a👨‍👩‍👧', 'a…'],
])('%s in five units', (text, expected) => {
  expect(shortened(text, 5)).toBe(expected)
})
