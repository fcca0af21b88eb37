import type { Point } from './canvas'
import { areaOf, grown, hull, isMet, within, type Crowd, type Rect } from './crowd'
import { detour, firstMet, takeLeast } from './detour'
import { ahead, bendOf, curve, distance, rounded, sidesOf, type Line, type Side } from './lines'

export interface LinkPath extends Line {
  /** The nodes that it joins and goes around: as long as they stay and nobody else gets in its way, so does it. */
  shapedBy: readonly Rect[]
}

/** What links have to mind. */
export interface Ground {
  nodes: Pick<Crowd, 'in'>
  page: Rect
}

/** An arrow needs so much room between two nodes to be seen. */
const shortest = 24
/** How near a soft line may come to nodes that aren't its own. */
const nearest = 6
/** How many pairs of sides are tried. */
const tries = 8
/** How far straight lines stay away from nodes: as far as there is room. */
const rooms = [14, 8, 4]
/** How far beside the two nodes a way is sought before it is on the whole page. */
const around = 200

/**
 * A soft line between two sides of the nodes, the nearest that nobody stands between. Where there are none, straight lines
 * lead around the nodes, and over them where there is no way around. `beside` moves it aside.
 */
export function linkPath(start: Rect, end: Rect, ground: Ground, beside = 0): LinkPath {
  const made = (line: Line, minded: readonly Rect[] = []) => ({ ...line, shapedBy: [start, end, ...minded] })
  if (start === end) return made(loop(start, ground.page))

  const pairs = sidePairs(start, end, beside)
  const hindrances: Rect[] = []
  for (let tried = 0; tried < tries; tried++) {
    const { from, to, far } = takeLeast(pairs, 'far')
    if (far < shortest) continue
    const bend = bendOf(from, to, beside)
    const inWay = hindrancesIn(areaOf(bend), start, end, ground, nearest)
    let hindrance: Rect | undefined
    const line = curve(bend, inWay && ((one, other) => !(hindrance = inWay(one, other))))
    if (line) return made(line, hindrances)
    if (hindrance && hindrance !== ground.page) hindrances.push(hindrance)
  }

  const near = within(grown(hull(start, end), around), ground.page)
  for (const area of [near, ground.page])
    for (const room of rooms) {
      // What is moved aside stays aside around corners.
      const gap = room * (1 + Math.abs(beside) / 14)
      const nodes = ground.nodes.in(grown(area, gap))
      const [exits, entries] = [start, end].map((own) => doorsOf(own, nodes, gap, beside)) as [Doors, Doors]
      const way = detour([...exits.keys()], [...entries.keys()], nodes, area, gap)
      const [from, to] = [exits.get(way?.[0] as Point), entries.get(way?.at(-1) as Point)]
      if (!way || !from || !to) continue
      const corners = way.slice(1, -1).flatMap(([x, y]) => ground.nodes.in(grown([x, y, x, y], gap + 1)))
      return made(rounded([from, ...way, to], room * 1.7), [...hindrances, ...corners])
    }
  // Moved aside it needs more room.
  if (beside) return linkPath(start, end, ground)
  const { from, to } = takeLeast(sidePairs(start, end, 0), 'far')
  return made(rounded([from.at, to.at], 0))
}

/** Whether a link can stay as it is though nodes have moved. */
export function isStill(path: LinkPath, start: Rect, end: Rect, ground: Ground): boolean {
  const { shapedBy, points } = path
  const inWay = hindrancesIn(areaOf(points), start, end, ground, Math.min(...rooms) - 1)
  return (
    shapedBy[0] === start &&
    shapedBy[1] === end &&
    shapedBy.every((node) => ground.nodes.in(node).includes(node)) &&
    !(inWay && points.some((point, index) => inWay(points[index - 1] ?? point, point)))
  )
}

interface Pair {
  from: Side
  to: Side
  far: number
}

/** Where a link may begin and end. */
function sidePairs(start: Rect, end: Rect, beside: number): Pair[] {
  const [starts, ends] = [sidesOf(start, beside), sidesOf(end, beside)]
  const [oppositeStarts, oppositeEnds] = [sidesOf(start, -beside), sidesOf(end, -beside)]
  const pairs: Pair[] = []
  for (let side = 0; side < 4; side++)
    for (let other = 0; other < 4; other++) {
      // Arcs lie in each other, all else side by side.
      const isArc = side === other
      const axis = side % 2
      const isOpposite = isArc && (start[axis] as number) < (end[axis] as number)
      const from = (isOpposite ? oppositeStarts : starts)[side] as Side
      const to = (isArc && !isOpposite ? oppositeEnds : ends)[other] as Side
      pairs.push({ from, to, far: distance(from.at, to.at) })
    }
  return pairs
}

type Doors = Map<Point, Point>

/** The points outside a node from which one gets to its sides, each with that of the side. Other nodes may cover some. */
function doorsOf(own: Rect, nodes: readonly Rect[], gap: number, beside: number): Doors {
  const others = nodes.filter((node) => node !== own)
  const open = sidesOf(own, beside).filter((side) => !firstMet(side.at, ahead(side, gap), others))
  return new Map(open.map((side) => [ahead(side, gap), side.at]))
}

/**
 * Tells what a piece of a line meets: the page's edge, or a node that isn't its own or that it doesn't come to from outside.
 * Most lines lie where there is nothing to meet.
 */
function hindrancesIn(
  area: Rect,
  start: Rect,
  end: Rect,
  { nodes, page }: Ground,
  room: number,
): ((from: Point, to: Point) => Rect | undefined) | undefined {
  const others = nodes.in(grown(area, room)).filter((node) => node !== start && node !== end)
  const own = [start, end].filter((node) => isMet(grown(node, -1), area))
  if (!others.length && !own.length && within(area, page).every((edge, index) => edge === area[index]))
    return undefined
  return (from, to) =>
    to[0] < page[0] || to[1] < page[1] || to[0] > page[2] || to[1] > page[3]
      ? page
      : (firstMet(from, to, own, -1) ?? firstMet(from, to, others, room))
}

/** A link from a node to itself, around the upper right corner if the page has room there. */
function loop([left, top, right, bottom]: Rect, page: Rect): Line {
  const [x, y] = [(left + right) / 2, (top + bottom) / 2]
  const [side, outer] = right + shortest > page[2] ? [left, left - shortest] : [right, right + shortest]
  const [edge, upper] = top - shortest < page[1] ? [bottom, bottom + shortest] : [top, top - shortest]
  return rounded(
    [
      [x, edge],
      [x, upper],
      [outer, upper],
      [outer, y],
      [side, y],
    ],
    shortest,
  )
}
