import type { Point } from './canvas'
import type { Rect } from './crowd'
import { distance, type Line } from './lines'

const fieldSize = 10
const keyOf = ([x, y]: Point) => x * 20_000 + y
const fieldAt = (place: number) => Math.floor(place / fieldSize)

interface Step {
  line: Line
  at: Point
}

const known = new WeakMap<Line, readonly Step[]>()

/** Points on the line's way, 8 pixels from each other. */
function stepsOf(line: Line): readonly Step[] {
  const steps = known.get(line)
  if (steps) return steps
  const found: Step[] = []
  let next = 0
  line.points.forEach((to, index) => {
    const from = line.points[index - 1] ?? to
    const length = distance(from, to)
    for (; next <= length; next += 8) {
      const share = next / (length || 1)
      found.push({ line, at: [from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share] })
    }
    next -= length
  })
  known.set(line, found)
  return found
}

/** Links of the same node meet at its border: so many steps there are no harm. */
const meeting = 3
/** As if they ran along each other all the way. */
const confusing = 1000

/** Where links run, by the fields of a fine grid. */
export class Tracks {
  private readonly steps = new Map<number, Step[]>()
  private readonly starts = new Set<number>()
  private readonly ends = new Set<number>()

  add(way: Line): void {
    for (const step of stepsOf(way)) {
      const field = keyOf([fieldAt(step.at[0]), fieldAt(step.at[1])])
      const there = this.steps.get(field)
      if (there) there.push(step)
      else this.steps.set(field, [step])
    }
    this.starts.add(keyOf(way.points[0] as Point))
    this.ends.add(keyOf(way.points.at(-1) as Point))
  }

  /** How far the way runs along others. Crossing them is no harm, nor is it to start where others start. */
  sharedBy(way: Line): number {
    if (this.ends.has(keyOf(way.points[0] as Point)) || this.starts.has(keyOf(way.points.at(-1) as Point)))
      return confusing
    const steps = stepsOf(way)
    const left = Math.min(meeting, Math.floor(steps.length / 3))
    const free = steps.slice(left, steps.length - left)
    const harmless = Math.min(3, free.length)
    let [run, longest] = [0, 0]
    for (const { at } of free) {
      run = this.othersNear(at, 5, way) ? run + 1 : 0
      longest = Math.max(longest, run)
    }
    return longest < harmless ? 0 : longest
  }

  /** How much of other links lies so near to a point. */
  othersNear([x, y]: Point, far: number, own: Line): number {
    return this.othersIn([x - far, y - far, x + far, y + far], own)
  }

  /** How much of other links lies in the rectangle. */
  othersIn([left, top, right, bottom]: Rect, own: Line): number {
    let others = 0
    for (let x = fieldAt(left); x <= fieldAt(right); x++)
      for (let y = fieldAt(top); y <= fieldAt(bottom); y++)
        for (const { line, at } of this.steps.get(keyOf([x, y])) ?? [])
          if (line !== own && at[0] > left && at[0] < right && at[1] > top && at[1] < bottom) others++
    return others
  }
}

/** Chooses for each link the first of its ways that doesn't lie on those chosen before, or does so least. */
export function chooseWays<Way extends Line, Link extends { ways: readonly { readonly value: Way }[] }>(
  links: readonly Link[],
): { chosen: Map<Link, Way>; tracks: Tracks } {
  const tracks = new Tracks()
  const chosen = new Map<Link, Way>()
  for (const link of links) {
    let best: Way | undefined
    let least = Infinity
    // Most are content with the first, and the others needn't be worked out.
    for (const { value: way } of link.ways) {
      const shared = tracks.sharedBy(way)
      if (shared < least) [best, least] = [way, shared]
      if (!shared) break
    }
    if (!best) continue
    tracks.add(best)
    chosen.set(link, best)
  }
  return { chosen, tracks }
}
