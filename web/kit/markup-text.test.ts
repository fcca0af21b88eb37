// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { wordsOf } from './markup-text'

// A br has no text of its own: the line break in the first row is there because wordsOf puts one
// in before parsing.
test.each([
  ['<b>急</b> &amp; <br/>重要', '急 & \n重要'],
  ['Ann <ann@example.com>', 'Ann <ann@example.com>'],
  ['if a<b and c', 'if a<b and c'],
  ['n<m, k>2 <i>ok</i>', 'n<m, k>2 ok'],
  ['show?id=1&copy=2', 'show?id=1&copy=2'],
])('the words of %s', (text, words) => {
  expect(wordsOf(text)).toBe(words)
})
