/*
 * Leads links, lets `chooseWays` settle them, and checks where `placeTexts` puts their texts. The
 * rectangles are rebuilt from the centre and width of each text, 24 pixels high, without the gap
 * that `placeTexts` keeps around them. Branches from one node test texts against each other, a
 * short link tests a text against its arrow.
 */
import { expect, test } from 'vitest'
import { Crowd, type Rect } from './crowd'
import { lanes } from './drawn-links'
import { linkPath } from './link-path'
import { arrowOf, pointAt, type Line } from './lines'
import { cut, placeTexts } from './text-places'
import { chooseWays } from './tracks'

const page: Rect = [0, 0, 1000, 1000]
const box = (x: number, y: number): Rect => [x, y, x + 130, y + 70]
/**
 * Rectangles that only share an edge don't meet.
 */
const meet = (one: Rect, other: Rect) =>
  one[0] < other[2] && other[0] < one[2] && one[1] < other[3] && other[1] < one[3]
const touches = (line: Line, [left, top, right, bottom]: Rect) =>
  Array.from({ length: 400 }, (_, step) => pointAt(line, step / 399)).some(
    ([x, y]) => x >= left && x <= right && y >= top && y <= bottom,
  )

test.each([
  { branches: 3, gap: 110 },
  { branches: 5, gap: 110 },
  { branches: 8, gap: 110 },
  { branches: 8, gap: 250 },
])('texts of $branches branches stand on their own links over a gap of $gap', ({ branches, gap }) => {
  // Halfway down the column of ends: with 3 branches they lie at 0, 100 and 200, and the start at
  // 100.
  const start = box(0, 50 * (branches - 1))
  const ends = Array.from({ length: branches }, (_, place) => box(130 + gap, 100 * place))
  const nodes = new Crowd()
  for (const node of [start, ...ends]) nodes.add(node)
  const links = ends.map((end) => ({
    ways: lanes.map((beside) => ({ value: linkPath(start, end, { nodes, page }, beside) })),
  }))
  const { chosen, tracks } = chooseWays<Line, (typeof links)[0]>(links)
  // The text is 75 wide by its signs, 7 + 4 + 4 + 5 * 12, and 89 with padding, so it isn't cut.
  const texts = Array.from(chosen.values(), (value) => ({ ...cut('2. 一万到五万'), path: { value } }))
  const placed = [...placeTexts(texts, [start, ...ends], tracks, page)].map(([{ width, path }, { at }]) => {
    const rect: Rect = [at[0] - width / 2, at[1] - 12, at[0] + width / 2, at[1] + 12]
    return { rect, path: path.value }
  })

  for (const { rect, path } of placed) {
    expect(touches(path, rect)).toBe(true)
    const inWay = [start, ...ends, ...placed.map((other) => other.rect)].filter((other) => meet(rect, other))
    // A text meets itself, so exactly its own rectangle must be left; any node or other text would
    // add to the list.
    expect(inWay).toEqual([rect])
  }
  const covered = placed.flatMap(({ rect, path }) =>
    placed.filter((other) => other.path !== path && touches(other.path, rect)),
  )
  // Where there is little room, links cross in front of the branches.
  expect(covered.length).toBeLessThanOrEqual(gap > 200 ? 0 : branches)
})

test('a long text leaves the arrow of a short link free', () => {
  const [start, end] = [box(0, 100), box(250, 100)]
  const nodes = new Crowd()
  for (const node of [start, end]) nodes.add(node)
  const path = linkPath(start, end, { nodes, page })
  const { tracks } = chooseWays([{ ways: [{ value: path }] }])
  // The signs take 113 and the padding 14, which makes 127, while only 120 pixels lie between the
  // nodes. Centred on the line, the text would cover the arrow, which is handed over below as
  // something to avoid.
  const text = { ...cut('Customer orders ✓'), path: { value: path } }
  const arrow = arrowOf(path)
  const [{ at } = { at: [0, 0] }] = placeTexts([text], [start, end, arrow], tracks, page).values()
  const { width } = text
  expect(meet([at[0] - width / 2, at[1] - 12, at[0] + width / 2, at[1] + 12], arrow)).toBe(false)
})
