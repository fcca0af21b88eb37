/*
 * Checks keys with the time, the random draws and the key source handed in, so that results are
 * exact; `uuid` is checked by its shape alone.
 */
import { expect, test } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import { keyMaker, renewKeys, uuid } from './keys'

test('a number is given out once a second', () => {
  let now = 1709603229_456
  // The second key draws 0 again, finds 1 used and goes on to 0.5: 1 + floor(49999.5) is 50000. In
  // the next second 1 is free again.
  const draws = [0, 0, 0.5, 0, 0.99999999]
  const newKey = keyMaker(
    () => now,
    () => draws.shift() ?? 0,
  )
  expect([newKey(), newKey()]).toEqual(['1709603229000_1', '1709603229000_50000'])
  now += 1000
  expect([newKey(), newKey()]).toEqual(['1709603230000_1', '1709603230000_99999'])
})

test('copied descriptors get fresh keys and names, depth first', () => {
  let count = 0
  const controls: ControlDescriptor[] = [
    {
      type: 'tabs',
      key: 'old',
      name: 'tabs_old',
      items: [{ key: 'old', name: 'first' }],
      cols: [{ type: 'input', key: 'unseen' }],
    },
    { type: 'table', key: '', name: '', cols: [{ type: 'input', key: 'old', name: 'input_old' }] },
  ]
  // The table uses up "3" although its empty key and name stay, so its column gets "4".
  renewKeys(controls, () => String(++count))
  expect(controls).toEqual([
    {
      type: 'tabs',
      key: '1',
      name: 'tabs_1',
      items: [{ key: '2', name: 'first' }],
      cols: [{ type: 'input', key: 'unseen' }],
    },
    { type: 'table', key: '', name: '', cols: [{ type: 'input', key: '4', name: 'input_4' }] },
  ])
})

test('identifiers are time-based', () => {
  expect(uuid()).toMatch(/^[\da-f]{8}-[\da-f]{4}-1[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/)
})
