/*
 * Changes one of 12 links 300 times and compares a choice carried on from step to step with one
 * made from nothing.
 */
import { expect, test } from 'vitest'
import type { Point } from './canvas'
import { curve, type Line } from './lines'
import { chooseWays, type Choice } from './tracks'

test('what a choice takes over from an earlier one is what it would choose by itself', () => {
  let seed = 7
  // A fixed seed gives the same steps in each run, and the products stay small enough to be exact.
  const random = (below: number) => (seed = (seed * 48_271) % 2_147_483_647) % below
  const point = (): Point => [100 * random(4), 50 * random(5)]
  const newWays = () => {
    const [from, to] = [point(), point()]
    return [0, 10, -10].map((beside) => {
      const shift = ([x, y]: Point): Point => [x, y + beside]
      return { value: curve({ at: shift(from), out: [1, 0] }, { at: shift(to), out: [-1, 0] }) }
    })
  }
  const links = Array.from({ length: 12 }, () => ({ ways: newWays() }))
  type Link = (typeof links)[0]
  let choice: Choice<Line, Link> | undefined
  let kept = 0
  for (let step = 0; step < 300; step++) {
    const moved = links[random(links.length)] as Link
    moved.ways = newWays()
    // Copied, because `chooseWays` changes the earlier maps in place when it gets the same `links`
    // array.
    const before = new Map(choice?.chosen)
    choice = chooseWays<Line, Link>(links, choice)
    const fresh = chooseWays<Line, Link>(links).chosen
    expect(links.map((link) => choice?.chosen.get(link))).toEqual(links.map((link) => fresh.get(link)))
    for (const [link, way] of choice.chosen) if (before.get(link) === way) kept++
  }
  // The first step has nothing to keep and the moved link always gets new lines, so 299 * 11 =
  // 3289 is the most possible.
  expect(kept).toBeGreaterThan(2000)
})
