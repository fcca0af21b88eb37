import { expect, test } from 'vitest'
import { Crowd, type Rect } from './crowd'
import { linkPath } from './link-path'
import { cut, placeTexts } from './text-places'
import { Tracks } from './tracks'

const box = (x: number, y: number): Rect => [x, y, x + 130, y + 70]

test('texts of links that run side by side stand apart, and none lies under a node', () => {
  const start = box(0, 200)
  const ends = [0, 100, 200, 300, 400].map((y) => box(300, y))
  const ground = { nodes: new Crowd(), page: [0, 0, 1000, 1000] as const }
  const texts = ends.map((end) => ({
    ...cut('订单金额大于一万元'),
    path: { value: linkPath(start, end, ground) },
  }))
  const rects = [...placeTexts(texts, [start, ...ends], new Tracks())].map(
    ([
      { width },
      {
        at: [x, y],
      },
    ]): Rect => [x - width / 2, y - 12, x + width / 2, y + 12],
  )
  const all = [start, ...ends, ...rects]
  const meet = (one: Rect, other: Rect) =>
    one[0] < other[2] && other[0] < one[2] && one[1] < other[3] && other[1] < one[3]
  expect(rects.filter((rect) => all.some((other) => other !== rect && meet(rect, other)))).toEqual([])
})
