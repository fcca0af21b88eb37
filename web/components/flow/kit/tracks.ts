import type { Point } from './canvas'
import { grown, hull, isMet, type Rect } from './crowd'
import { distance, type Line } from './lines'

const fieldSize = 10
const keyOf = ([x, y]: Point) => x * 20_000 + y
const fieldAt = (place: number) => Math.floor(place / fieldSize)
const fieldOf = ([x, y]: Point) => keyOf([fieldAt(x), fieldAt(y)])

interface Way {
  /** 8 pixels from each other. */
  steps: readonly Point[]
  area: Rect
  fields?: ReadonlySet<number>
}

const known = new WeakMap<Line, Way>()

function wayOf(line: Line): Way {
  const before = known.get(line)
  if (before) return before
  const steps: Point[] = []
  let next = 0
  line.points.forEach((to, index) => {
    const from = line.points[index - 1] ?? to
    const length = distance(from, to)
    for (; next <= length; next += 8) {
      const share = next / (length || 1)
      steps.push([from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share])
    }
    next -= length
  })
  const way = { steps, area: grown(hull(line.points.map(([x, y]) => [x, y, x, y])), beside) }
  known.set(line, way)
  return way
}

/** The fields that the way and its neighbours run through. Most links are never asked for them. */
function fieldsOf(line: Line): ReadonlySet<number> {
  const way = wayOf(line)
  way.fields ??= new Set(
    [...way.steps, line.points.at(-1) as Point].flatMap(([x, y]) =>
      [x - beside, x + beside].flatMap((across) => [
        fieldOf([across, y - beside]),
        fieldOf([across, y + beside]),
      ]),
    ),
  )
  return way.fields
}

/** Whether two ways may come so near to each other that it matters. */
function areNeighbours(one: Line, other: Line): boolean {
  if (!isMet(wayOf(one).area, wayOf(other).area)) return false
  const fields = fieldsOf(other)
  for (const field of fieldsOf(one)) if (fields.has(field)) return true
  return false
}

/** Links that run nearer to each other look like one. */
const beside = 5
/** Links of the same node meet at its border: so many steps there are no harm. */
const meeting = 3
/** As if they ran along each other all the way. */
const confusing = 1000

/** A point of a link's way, and the link's turn: the first choose first. */
interface Step {
  line: Line
  turn: number
  at: Point
}

/** Where links run, by the fields of a fine grid. */
export class Tracks {
  private readonly steps = new Map<number, Step[]>()
  /** The turns of the links that begin and end at a point. */
  private readonly starts = new Map<number, number[]>()
  private readonly ends = new Map<number, number[]>()

  add(line: Line, turn: number): void {
    for (const at of wayOf(line).steps) insert(this.steps, fieldOf(at), { line, turn, at })
    insert(this.starts, keyOf(line.points[0] as Point), turn)
    insert(this.ends, keyOf(line.points.at(-1) as Point), turn)
  }

  remove(line: Line, turn: number): void {
    for (const field of new Set(wayOf(line).steps.map(fieldOf)))
      this.steps.set(field, this.steps.get(field)?.filter((step) => step.line !== line) ?? [])
    for (const [turns, at] of [
      [this.starts, line.points[0]],
      [this.ends, line.points.at(-1)],
    ] as const) {
      const key = keyOf(at as Point)
      turns.set(key, turns.get(key)?.filter((other) => other !== turn) ?? [])
    }
  }

  /** How far a way runs along those of earlier turns. Crossing them is no harm, nor is it to start where others start. */
  sharedBy(line: Line, turn: number): number {
    const isEarlier = (other: number) => other < turn
    if (
      this.ends.get(keyOf(line.points[0] as Point))?.some(isEarlier) ||
      this.starts.get(keyOf(line.points.at(-1) as Point))?.some(isEarlier)
    )
      return confusing
    const { steps } = wayOf(line)
    const left = Math.min(meeting, Math.floor(steps.length / 3))
    const free = steps.slice(left, steps.length - left)
    const harmless = Math.min(3, free.length)
    let [run, longest] = [0, 0]
    for (const at of free) {
      run = this.othersNear(at, beside, line, turn) ? run + 1 : 0
      longest = Math.max(longest, run)
    }
    return longest < harmless ? 0 : longest
  }

  /** How much of other links, or of those of earlier turns, lies so near to a point. */
  othersNear([x, y]: Point, far: number, own: Line, turn?: number): number {
    return this.othersIn([x - far, y - far, x + far, y + far], own, turn)
  }

  /** How much of other links, or of those of earlier turns, lies in the rectangle. */
  othersIn([left, top, right, bottom]: Rect, own: Line, before = Infinity): number {
    let others = 0
    for (let x = fieldAt(left); x <= fieldAt(right); x++)
      for (let y = fieldAt(top); y <= fieldAt(bottom); y++) {
        const there = this.steps.get(keyOf([x, y]))
        if (!there) continue
        for (const { line, turn, at } of there)
          if (line !== own && turn < before && at[0] > left && at[0] < right && at[1] > top && at[1] < bottom)
            others++
      }
    return others
  }
}

function insert<Item>(lists: Map<number, Item[]>, key: number, item: Item): void {
  const there = lists.get(key)
  if (there) there.push(item)
  else lists.set(key, [item])
}

export interface Choice<Way, Link> {
  links: readonly Link[]
  chosen: Map<Link, Way>
  tracks: Tracks
  /** The ways that each link has weighed. */
  tried: Map<Link, readonly Way[]>
}

/**
 * Chooses for each link the first of its ways that doesn't lie on those chosen before, or does so least. An earlier choice
 * for the same links is taken over, and only those choose anew that have other ways or neighbours now.
 */
export function chooseWays<Way extends Line, Link extends { ways: readonly { readonly value: Way }[] }>(
  links: readonly Link[],
  earlier?: Choice<Way, Link>,
): Choice<Way, Link> {
  const { chosen, tracks, tried } =
    earlier?.links === links
      ? earlier
      : {
          chosen: new Map<Link, Way>(),
          tracks: new Tracks(),
          tried: new Map<Link, readonly Way[]>(),
        }
  const changed: Line[] = []
  const isUntouched = (way: Way) => !changed.some((other) => areNeighbours(other, way))

  links.forEach((link, turn) => {
    const before = tried.get(link)
    if (before?.every((way, place) => way === link.ways[place]?.value && isUntouched(way))) return
    const now: Way[] = []
    let best: Way | undefined
    let least = Infinity
    // Most are content with the first, and the others needn't be worked out.
    for (const { value: way } of link.ways) {
      now.push(way)
      const shared = tracks.sharedBy(way, turn)
      if (shared < least) [best, least] = [way, shared]
      if (!shared) break
    }
    tried.set(link, now)
    const left = chosen.get(link)
    if (!best || best === left) return
    if (left) {
      tracks.remove(left, turn)
      changed.push(left)
    }
    tracks.add(best, turn)
    changed.push(best)
    chosen.set(link, best)
  })
  return { links, chosen, tracks, tried }
}
