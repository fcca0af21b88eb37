/*
 * Checks which entry gives way when the memory is full, and that a key is found only under the
 * owner who kept it.
 */
import { expect, it } from 'vitest'
import { createMemory } from './memory'

it("makes room among the entries of whoever has the most, and not among the others'", () => {
  const memory = createMemory<number>(3)
  memory.keep('quiet', 'a', 0)
  // With room for three, keeping 3 drops 1 and keeping 4 drops 2, while the single entry of quiet
  // stays.
  for (const key of [1, 2, 3, 4]) memory.keep('busy', String(key), key)
  expect(memory.find('quiet', 'a')).toBe(0)
  expect(['1', '2', '3', '4', 'a'].map((key) => memory.find('busy', key))).toEqual([
    undefined,
    undefined,
    3,
    4,
    undefined,
  ])
})
