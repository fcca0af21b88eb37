/*
 * Checks `nearPages` in the middle, at both ends and with fewer pages than the usual five.
 */
import { expect, test } from 'vitest'
import { nearPages } from './near-pages'

test.each([
  [2, 3, [1, 2, 3]],
  [1, 40, [1, 2, 3, 4, 40]],
  [20, 40, [1, 19, 20, 21, 40]],
  [40, 40, [1, 37, 38, 39, 40]],
])('page %i of %i has its neighbours and both ends in reach', (current, count, pages) => {
  expect(nearPages(current, count)).toEqual(pages)
})
