/*
 * Lays out nodes, draws links between them and looks at the lines that win, sampled as 400 points
 * each. `waysOf` takes the same steps as the page, without Vue: a crowd of rectangles, one way per
 * lane from `linkPath`, then `chooseWays`. One test wants the points outside of foreign nodes and
 * on the page, the other wants links of one column apart from each other.
 */
import { expect, test } from 'vitest'
import { Crowd, type Rect } from './crowd'
import { lanes } from './drawn-links'
import { linkPath } from './link-path'
import { pointAt, type Line } from './lines'
import { chooseWays } from './tracks'

const page: Rect = [0, 0, 4000, 1500]
const box = ([x, y]: readonly [number, number]): Rect => [x, y, x + 130, y + 70]
/**
 * 20 columns and 10 rows with 60 pixels free between neighbours both ways; the last node ends at
 * 3780, 1280, so the page has room around the grid.
 */
const grid = Array.from(
  { length: 200 },
  (_, at) => [40 + (at % 20) * 190, 40 + Math.floor(at / 20) * 130] as const,
)

function waysOf(
  places: readonly (readonly [number, number])[],
  links: readonly (readonly [number, number])[],
) {
  const rects = places.map(box)
  const nodes = new Crowd()
  for (const rect of rects) nodes.add(rect)
  const all = links.map(([from, to]) => {
    // `linkPath` and the filter below tell nodes apart by identity, so both ends must be the
    // objects that are in the crowd; a link from 0 to 0 becomes a loop that way.
    const [start, end] = [rects[from], rects[to]] as [Rect, Rect]
    const ways = lanes.map((beside) => ({ value: linkPath(start, end, { nodes, page }, beside) }))
    return { others: rects.filter((rect) => rect !== start && rect !== end), ways }
  })
  return [...chooseWays<Line, (typeof all)[0]>(all).chosen].map(([{ others }, way]) => ({
    others,
    points: Array.from({ length: 400 }, (_, at) => pointAt(way, at / 399)),
  }))
}

const isIn = ([left, top, right, bottom]: Rect, [x, y]: readonly [number, number]) =>
  x > left && x < right && y > top && y < bottom

test.each([
  [
    'past the next in a column',
    [
      [200, 20],
      [200, 150],
      [200, 280],
    ],
    [
      [0, 1],
      [1, 2],
      [0, 2],
      [2, 0],
    ],
  ],
  [
    'past the next in a row with little room',
    [
      [20, 200],
      [170, 200],
      [320, 200],
    ],
    [
      [0, 2],
      [2, 0],
    ],
  ],
  [
    'at the edge of the page',
    [
      [0, 0],
      [0, 75],
      [0, 150],
    ],
    [
      [0, 2],
      [2, 0],
      [0, 1],
    ],
  ],
  [
    'in a row at the top edge',
    [
      [0, 0],
      [160, 0],
      [320, 0],
    ],
    [
      [0, 2],
      [2, 0],
      [0, 2],
      [0, 0],
    ],
  ],
  [
    'between nodes that cover each other',
    [
      [200, 200],
      [260, 240],
      [420, 260],
    ],
    [
      [0, 1],
      [0, 2],
    ],
  ],
  [
    'stored twice, and back',
    [
      [200, 200],
      [500, 200],
    ],
    [
      [0, 1],
      [0, 1],
      [1, 0],
    ],
  ],
  ['across 200 nodes', grid, grid.map((_, at) => [at, (at * 7 + 23) % 200] as const)],
] as const)('links %s go around other nodes and stay on the page', (_, places, links) => {
  for (const { points, others } of waysOf(places, links)) {
    expect(others.filter((other) => points.some((point) => isIn(other, point)))).toEqual([])
    // `isIn` leaves out the border, so the area begins at -1: a link may start at y = 0, on the
    // top side of a node at the page's edge.
    expect(points.filter((point) => !isIn([-1, -1, page[2], page[3]], point))).toEqual([])
  }
})

test('links that would lie on each other run side by side', () => {
  const column = [20, 150, 280, 410].map((y) => [200, y] as const)
  const ways = waysOf(column, [
    [0, 2],
    [1, 3],
    [0, 3],
    [3, 0],
    [0, 1],
    [1, 0],
    [1, 0],
  ])
  // The first and last quarter are left out, as links of the same node may meet there.
  const middles = ways.map(({ points }) => points.slice(100, 300))
  for (const [index, own] of middles.entries())
    for (const other of middles.slice(index + 1)) {
      const touching = own.filter(([x, y]) =>
        other.some((point) => Math.hypot(point[0] - x, point[1] - y) < 4),
      )
      // Fewer than 50 of the 200 points may be near the other link: enough for a crossing, too few
      // for running along it.
      expect(touching.length).toBeLessThan(own.length / 4)
    }
})
