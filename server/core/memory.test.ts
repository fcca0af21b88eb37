/*
 * Checks how a full memory drops entries, with capacities small enough to follow by hand.
 */
import { expect, it } from 'vitest'
import { createMemory } from './memory'

it("makes room among the entries of whoever has the most, and not among the others'", () => {
  const memory = createMemory<number>(30_000)
  memory.keep('quiet', 'a', 0, 10_000)
  // The third entry brings the total to 40,000, so "1" goes from the larger share; the fourth
  // drives out "2".
  for (const key of [1, 2, 3, 4]) memory.keep('busy', String(key), key, 10_000)
  expect(memory.find('quiet', 'a')).toBe(0)
  expect(['1', '2', '3', '4', 'a'].map((key) => memory.find('busy', key))).toEqual([
    undefined,
    undefined,
    3,
    4,
    undefined,
  ])
})

it('counts sizes: one large entry takes the place of several, and one that finds no room is refused', () => {
  const memory = createMemory<string>(30_000)
  for (const key of 'abc') memory.keep('busy', key, key, 8000)
  memory.keep('busy', 'd', 'd', 20_000)
  expect([...'abcd'].map((key) => memory.find('busy', key))).toEqual([undefined, undefined, 'c', 'd'])
  // With 28,000 held by "busy", the newcomer's 29,000 is the largest share, so its own entry goes.
  expect(() => memory.keep('other', 'e', 'e', 29_000)).toThrow('存不下')
  expect(memory.find('busy', 'd')).toBe('d')
})
