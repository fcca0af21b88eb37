import type { Point } from './canvas'
import { grown, type Rect } from './crowd'
import { distance } from './lines'

/**
 * The first rectangle that a line from one point to the other leads through. Asked thousands of times for a drawing, so it
 * takes no list apart.
 */
export function firstMet(from: Point, to: Point, rects: readonly Rect[]): Rect | undefined {
  const x = from[0]
  const y = from[1]
  const west = Math.min(x, to[0])
  const east = Math.max(x, to[0])
  const north = Math.min(y, to[1])
  const south = Math.max(y, to[1])
  // What share of the line a pixel is; next to all of it where it leads straight up or across.
  const perX = 1 / (to[0] - x || 1e-9)
  const perY = 1 / (to[1] - y || 1e-9)
  let first: Rect | undefined
  let least = Infinity
  for (const rect of rects) {
    if (rect[0] >= east || rect[2] <= west || rect[1] >= south || rect[3] <= north) continue
    const left = (rect[0] - x) * perX
    const right = (rect[2] - x) * perX
    const top = (rect[1] - y) * perY
    const bottom = (rect[3] - y) * perY
    const entry = Math.max(Math.min(left, right), Math.min(top, bottom), 0)
    const exit = Math.min(Math.max(left, right), Math.max(top, bottom), 1)
    if (entry >= exit || entry >= least) continue
    first = rect
    least = entry
  }
  return first
}

interface Step {
  at: Point
  far: number
  /** With what is left, as the crow flies. */
  whole: number
  before: Step | undefined
}

/** A bend is as bad as this many pixels. */
const bend = 40
/** Over one, ways that lead straight to the end are tried first: a little longer now and then, and found much sooner. */
const haste = 1.6

/**
 * The shortest way from one of the starts to one of the ends that stays in the area and keeps its distance from all
 * rectangles. It turns at their corners, and looks only at corners of those that stand in its way.
 */
export function detour(
  starts: readonly Point[],
  goals: readonly Point[],
  rects: readonly Rect[],
  area: Rect,
  room: number,
): Point[] | undefined {
  const isReached = ([x, y]: Point) => x >= area[0] && y >= area[1] && x <= area[2] && y <= area[3]
  const ends = goals.filter(isReached)
  const walls = rects.map((rect) => grown(rect, room - 1))
  const corners = new Map<Rect, Point[]>()
  const cornersOf = (wall: Rect): Point[] => {
    const known = corners.get(wall)
    if (known) return known
    const [left, top, right, bottom] = grown(wall, 1)
    const all: Point[] = [
      [left, top],
      [right, top],
      [right, bottom],
      [left, bottom],
    ]
    const reached = all.filter(isReached)
    corners.set(wall, reached)
    return reached
  }
  const left = (at: Point) => haste * Math.min(...ends.map((end) => distance(at, end)))

  const open: Step[] = starts
    .filter(isReached)
    .map((at) => ({ at, far: 0, whole: left(at), before: undefined }))
  const done = new Set<Point>()
  while (open.length) {
    const step = open.reduce((best, other) => (other.whole < best.whole ? other : best))
    open.splice(open.indexOf(step), 1)
    if (done.has(step.at)) continue
    done.add(step.at)
    if (ends.includes(step.at)) return wayTo(step)
    const targets = new Set(ends)
    // Grows while it is gone through: what hides a target has corners to go round.
    for (const at of targets) {
      if (done.has(at)) continue
      const wall = firstMet(step.at, at, walls)
      if (wall) for (const corner of cornersOf(wall)) targets.add(corner)
      else {
        const far = step.far + distance(step.at, at) + bend
        open.push({ at, far, whole: far + left(at), before: step })
      }
    }
  }
  return undefined
}

function wayTo(last: Step): Point[] {
  const way: Point[] = []
  for (let step: Step | undefined = last; step; step = step.before) way.unshift(step.at)
  return way
}
