/*
 * Checks the least two-line width of titles against the length of their longer line.
 */
import { expect, test } from 'vitest'
import { twoLineWidth } from './two-lines'

test.each([
  ['Device', 'Device'],
  ['Sales person', 'person'],
  ['Condition when handed over', 'Condition when'],
  ['Pick-up place', 'Pick-up'],
  ['要求交货日期', '要求交'],
  ['SN 编码', 'SN'],
  ['', ''],
])('%s takes two lines at the width of "%s"', (title, line) => {
  // Each character counts as 1: "Sales" takes 5, "person" 6, so 6.
  expect(twoLineWidth(title, ({ length }) => length)).toBe(line.length)
})
