import type { Point } from './canvas'
import { grown, hull, within, type Crowd, type Rect } from './crowd'
import { detour, firstMet } from './detour'
import { ahead, curve, distance, rounded, sidesOf, type Line, type Side } from './lines'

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
  for (const { from, to, far } of pairs.slice(0, tries)) {
    if (far < shortest) continue
    const line = curve(from, to, beside)
    const hindrance = inWay(line, start, end, ground, nearest)
    if (!hindrance) return made(line, hindrances)
    if (hindrance !== ground.page) hindrances.push(hindrance)
  }

  const near = within(grown(hull([start, end]), around), ground.page)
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
  const { from, to } = pairs[0] as Pair
  return made(rounded([from.at, to.at], 0))
}

/** Whether a link can stay as it is though nodes have moved. */
export function isStill(path: LinkPath, start: Rect, end: Rect, ground: Ground): boolean {
  const { shapedBy } = path
  return (
    shapedBy[0] === start &&
    shapedBy[1] === end &&
    shapedBy.every((node) => ground.nodes.in(node).includes(node)) &&
    !inWay(path, start, end, ground, Math.min(...rooms) - 1)
  )
}

interface Pair {
  from: Side
  to: Side
  far: number
}

/** Where a link may begin and end, the nearest first. */
function sidePairs(start: Rect, end: Rect, beside: number): Pair[] {
  const pairs: Pair[] = []
  for (let side = 0; side < 4; side++)
    for (let other = 0; other < 4; other++) {
      // Arcs lie in each other, all else side by side.
      const isArc = side === other
      const axis = side % 2
      const by = isArc && (start[axis] as number) < (end[axis] as number) ? -beside : beside
      const from = sidesOf(start, by)[side] as Side
      const to = sidesOf(end, isArc ? -by : by)[other] as Side
      pairs.push({ from, to, far: distance(from.at, to.at) })
    }
  return pairs.sort((one, another) => one.far - another.far)
}

type Doors = Map<Point, Point>

/** The points outside a node from which one gets to its sides, each with that of the side. Other nodes may cover some. */
function doorsOf(own: Rect, nodes: readonly Rect[], gap: number, beside: number): Doors {
  const others = nodes.filter((node) => node !== own)
  const open = sidesOf(own, beside).filter((side) => !firstMet(side.at, ahead(side, gap), others))
  return new Map(open.map((side) => [ahead(side, gap), side.at]))
}

/** What a line meets: the page's edge, or a node that isn't its own or that it doesn't come to from outside. */
function inWay(
  { points }: Line,
  start: Rect,
  end: Rect,
  { nodes, page }: Ground,
  room: number,
): Rect | undefined {
  const area = hull(points.map(([x, y]) => [x, y, x, y]))
  if (within(area, page).some((edge, index) => edge !== area[index])) return page
  const near = nodes.in(grown(area, room))
  const walls = near.map((node) => grown(node, node === start || node === end ? -1 : room))
  for (let index = 1; index < points.length; index++) {
    const wall = firstMet(points[index - 1] as Point, points[index] as Point, walls)
    if (wall) return near[walls.indexOf(wall)]
  }
  return undefined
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
