import type { Point } from './canvas'
import type { Rect } from './crowd'
import { distance, type Line } from './lines'

const fieldSize = 10
const rowOf = 20_000
/** Links of the same node meet at its border. */
const meeting = 24

/** The fields that a way leads over, by turns in two grids that are half a field apart: a line may run along a border of one. */
function fieldsOf({ points }: Line): number[] {
  const found: number[] = []
  const lengths = points.map((point, index) => distance(points[index - 1] ?? point, point))
  const whole = lengths.reduce((sum, length) => sum + length, 0)
  const end = whole - Math.min(meeting, whole / 3)
  let next = whole - end
  let passed = 0
  points.forEach((to, index) => {
    const from = points[index - 1] ?? to
    const length = lengths[index] as number
    for (; next <= Math.min(passed + length, end); next += fieldSize - 2) {
      const share = (next - passed) / (length || 1)
      const x = (from[0] + (to[0] - from[0]) * share) / fieldSize
      const y = (from[1] + (to[1] - from[1]) * share) / fieldSize
      found.push(
        Math.floor(x) * rowOf + Math.floor(y),
        Math.floor(x + 0.5) * rowOf + Math.floor(y + 0.5) + rowOf / 2,
      )
    }
    passed += length
  })
  return found
}

const known = new WeakMap<Line, readonly number[]>()
function fieldsOnce(way: Line): readonly number[] {
  let fields = known.get(way)
  if (!fields) known.set(way, (fields = fieldsOf(way)))
  return fields
}

const keyOf = ([x, y]: Point) => x * rowOf + y
/** As if they ran along each other all the way. */
const confusing = 1000

/** Where links run, by the fields of a fine grid. */
export class Tracks {
  private readonly taken = new Map<number, Line>()
  private readonly starts = new Set<number>()
  private readonly ends = new Set<number>()

  add(way: Line): void {
    for (const field of fieldsOnce(way)) this.taken.set(field, way)
    this.starts.add(keyOf(way.points[0] as Point))
    this.ends.add(keyOf(way.points.at(-1) as Point))
  }

  /** How far the way runs along others. Crossing them is no harm, nor is it to start where others start. */
  sharedBy(way: Line): number {
    if (this.ends.has(keyOf(way.points[0] as Point)) || this.starts.has(keyOf(way.points.at(-1) as Point)))
      return confusing
    const fields = fieldsOnce(way)
    const harmless = Math.min(3, fields.length / 2)
    let [run, longest] = [0, 0]
    for (let index = 0; index < fields.length; index += 2) {
      const isTaken = this.taken.has(fields[index] as number) || this.taken.has(fields[index + 1] as number)
      run = isTaken ? run + 1 : 0
      longest = Math.max(longest, run)
    }
    return longest < harmless ? 0 : longest
  }

  /** How much of other links lies in the rectangle. */
  othersIn([left, top, right, bottom]: Rect, own: Line): number {
    let others = 0
    for (let x = Math.floor(left / fieldSize); x < right / fieldSize; x++)
      for (let y = Math.floor(top / fieldSize); y < bottom / fieldSize; y++)
        if ((this.taken.get(x * rowOf + y) ?? own) !== own) others++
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
