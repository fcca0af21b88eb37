/*
 * Checks which settings survive for the kit, and how two sets are compared at depth.
 */
import { expect, test } from 'vitest'
import { given } from './given'
import { isSame } from './same'

test('settings reach the kit as it can draw them', () => {
  const settings = {
    config: { rowNum: 0, waitTime: '2500', borderWidth: 0, fontSize: '20px', unit: '', data: [1], min: -5 },
    style: undefined,
  }
  // rowNum 0 falls under its least of 1 and goes, while borderWidth 0 meets its least of 0 and
  // stays.
  expect(given(settings)).toEqual({
    config: { waitTime: 2500, borderWidth: 0, fontSize: 20, data: [1], min: -5 },
  })
})

// The third pair has two keys on each side, so only the test that unit exists in the other tells
// them apart.
test.each([
  [{ data: [{ name: 'a', value: 1 }] }, { data: [{ name: 'a', value: 1 }] }, true],
  [{ data: [1, 2] }, { data: [1] }, false],
  [{ data: [1], unit: undefined }, { data: [1], rows: 1 }, false],
  [[], {}, false],
])('%j and %j', (one, other, same) => {
  expect(isSame(one, other)).toBe(same)
})
