import type { FlowNode } from '@common/flow/graph'
import type { Point } from './canvas'

export type Box = Pick<FlowNode, 'coordinate' | 'width' | 'height'>

interface Side {
  at: Point
  /** Where the side looks. */
  out: Point
}

/** The middles of a node's sides: links begin and end there. */
export function sidesOf({ coordinate: [x, y], width, height }: Box): Side[] {
  return [
    { at: [x + width / 2, y], out: [0, -1] },
    { at: [x + width, y + height / 2], out: [1, 0] },
    { at: [x + width / 2, y + height], out: [0, 1] },
    { at: [x, y + height / 2], out: [-1, 0] },
  ]
}

const distance = ([x1, y1]: Point, [x2, y2]: Point) => Math.hypot(x2 - x1, y2 - y1)

/** Half a side belongs to each direction, where two nodes lead to each other. */
const lane = 9

export interface LinkPath {
  path: string
  /** The point after a share of its way, from 0 to 1. */
  at(along: number): Point
}

function nearestSides(starts: Side[], ends: Side[]): [from: Side, to: Side] {
  let best = [starts[0], ends[0]] as [Side, Side]
  let least = Infinity
  for (const from of starts)
    for (const to of ends) {
      const far = (from.at[0] - to.at[0]) ** 2 + (from.at[1] - to.at[1]) ** 2
      if (far < least) [best, least] = [[from, to], far]
    }
  return best
}

/** A soft line between the nearest sides of two nodes; `isPaired` keeps it beside the one that leads back. */
export function linkPath(start: Box, end: Box, isPaired = false): LinkPath {
  const [from, to] = nearestSides(sidesOf(start), sidesOf(end))
  const shift = ({ at: [x, y], out: [across, along] }: Side, by: number): Point =>
    isPaired ? [x + Math.abs(along) * by, y + Math.abs(across) * by] : [x, y]
  // The two directions of a pair see the same sides, so their order tells them apart.
  const by = start.coordinate[0] + start.coordinate[1] < end.coordinate[0] + end.coordinate[1] ? lane : -lane
  return curve({ at: shift(from, by), out: from.out }, { at: shift(to, by), out: to.out })
}

/** The line that follows the pointer while a link is being drawn. */
export function openPath(start: Box, to: Point): string {
  const from = sidesOf(start).reduce((best, side) =>
    distance(side.at, to) < distance(best.at, to) ? side : best,
  )
  return curve(from, { at: to, out: [-from.out[0], -from.out[1]] }).path
}

function curve(from: Side, to: Side): LinkPath {
  const bend = Math.min(80, Math.max(20, distance(from.at, to.at) / 2.5))
  const [a, d] = [from.at, to.at]
  const b: Point = [a[0] + from.out[0] * bend, a[1] + from.out[1] * bend]
  const c: Point = [d[0] + to.out[0] * bend, d[1] + to.out[1] * bend]
  const at = (along: number): Point => {
    const rest = 1 - along
    const on = (axis: 0 | 1) =>
      rest ** 3 * a[axis] +
      3 * rest ** 2 * along * b[axis] +
      3 * rest * along ** 2 * c[axis] +
      along ** 3 * d[axis]
    return [on(0), on(1)]
  }
  return { path: `M${a.join()}C${b.join()} ${c.join()} ${d.join()}`, at }
}
