/*
 * Checks which addresses pass and which become empty: a colon after # names no scheme, and blanks
 * within a scheme don't hide it.
 */
import { expect, test } from 'vitest'
import { safeUrl } from './safe-url'

test.each([
  ['#/show?formid=1:2', '#/show?formid=1:2'],
  ['zolva/go.htm#/index', 'zolva/go.htm#/index'],
  ['HTTPS://example.com/a', 'HTTPS://example.com/a'],
  ['javascript:alert(1)', ''],
  [' java\nscript:alert(1)', ''],
  ['data:text/html,x', ''],
  [null, ''],
])('%j', (address, expected) => {
  expect(safeUrl(address)).toBe(expected)
})
