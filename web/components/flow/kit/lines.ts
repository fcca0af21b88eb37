import type { Point } from './canvas'
import type { Rect } from './crowd'

export interface Line {
  /** As SVG draws it. */
  path: string
  /** Points on it, near enough to each other to stand for it. */
  points: readonly Point[]
}

export interface Side {
  at: Point
  /** Where the side looks. */
  out: Point
}

/** The middles of a node's sides, where links begin and end, or points that lie so far beside them. */
export function sidesOf([left, top, right, bottom]: Rect, beside = 0): Side[] {
  const within = (length: number) => Math.max(-length / 2 + 4, Math.min(length / 2 - 4, beside))
  const x = (left + right) / 2 + within(right - left)
  const y = (top + bottom) / 2 + within(bottom - top)
  return [
    { at: [x, top], out: [0, -1] },
    { at: [right, y], out: [1, 0] },
    { at: [x, bottom], out: [0, 1] },
    { at: [left, y], out: [-1, 0] },
  ]
}

export const distance = ([x1, y1]: Point, [x2, y2]: Point): number => Math.hypot(x2 - x1, y2 - y1)

export const ahead = ({ at: [x, y], out }: Side, far: number): Point => [x + out[0] * far, y + out[1] * far]

/** The point that lies so many pixels from one point towards another. */
function towards(from: Point, to: Point, far: number): Point {
  const share = far / (distance(from, to) || 1)
  return [from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share]
}

/** The point after a share of the line, from 0 to 1. */
export function pointAt({ points }: Line, along: number): Point {
  const lengthTo = (index: number) => distance(points[index - 1] as Point, points[index] as Point)
  let left = 0
  for (let index = 1; index < points.length; index++) left += along * lengthTo(index)
  for (let index = 1; index < points.length; index++) {
    const length = lengthTo(index)
    if (left <= length) return towards(points[index - 1] as Point, points[index] as Point, left)
    left -= length
  }
  return points.at(-1) as Point
}

/** What the arrow at its end covers. */
export function arrowOf({ points }: Line): Rect {
  const [x, y] = towards(points.at(-1) as Point, points.at(-2) as Point, 7)
  return [x - 7, y - 7, x + 7, y + 7]
}

/** A soft line that leaves one side and enters another. One that comes back to the same side is an arc, `wider` or not. */
export function curve(from: Side, to: Side, wider = 0): Line {
  const far = distance(from.at, to.at)
  const isArc = from.out[0] === to.out[0] && from.out[1] === to.out[1]
  const bend = isArc ? Math.min(150, far / 3 + 30) + 2 * wider : Math.min(80, Math.max(20, far / 2.5))
  const [a, b, c, d] = [from.at, ahead(from, bend), ahead(to, bend), to.at]
  const steps = Math.ceil(far / 24) + 4
  const points = Array.from({ length: steps + 1 }, (_, step): Point => {
    const along = step / steps
    const rest = 1 - along
    const on = (axis: 0 | 1) =>
      rest ** 3 * a[axis] +
      3 * rest ** 2 * along * b[axis] +
      3 * rest * along ** 2 * c[axis] +
      along ** 3 * d[axis]
    return [on(0), on(1)]
  })
  return { path: `M${a.join()}C${b.join()} ${c.join()} ${d.join()}`, points }
}

/** Straight lines from point to point with soft bends. */
export function rounded(points: readonly Point[], radius: number): Line {
  const last = points.length - 1
  let path = `M${String(points[0])}`
  for (let index = 1; index < last; index++) {
    const [before, corner, after] = points.slice(index - 1, index + 2) as [Point, Point, Point]
    // Two bends share the line between them; before an arrow a bit of it stays straight.
    const reach = (other: Point, isOuter: boolean) =>
      towards(corner, other, Math.min(radius, distance(corner, other) * (isOuter ? 0.8 : 0.5))).join()
    path += `L${reach(before, index === 1)}Q${corner.join()} ${reach(after, index === last - 1)}`
  }
  return { path: `${path}L${String(points[last])}`, points }
}

/** The line that follows the pointer while a link is being drawn. */
export function openPath(start: Rect, to: Point): string {
  const from = sidesOf(start).reduce((best, side) =>
    distance(side.at, to) < distance(best.at, to) ? side : best,
  )
  return curve(from, { at: to, out: [-from.out[0], -from.out[1]] }).path
}
