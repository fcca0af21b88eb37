import { expect, test } from 'vitest'
import { linkPath, type Box } from './link-path'
import { placeTexts } from './text-places'

const box = (x: number, y: number): Box => ({ coordinate: [x, y], width: 130, height: 70 })

test('texts of links that run side by side stand apart, and none lies under a node', () => {
  const start = box(0, 200)
  const ends = [0, 100, 200, 300, 400].map((y) => box(300, y))
  const texts = ends.map((end, index) => ({
    id: String(index),
    text: '订单金额大于一万元',
    shape: { value: linkPath(start, end) },
  }))
  const rects = placeTexts(texts, [start, ...ends]).map(({ shape, along, beside, shown }) => {
    const [x, y] = shape.value.at(along)
    return { x, y: y + beside, width: 12 * shown.length + 14, height: 24 }
  })
  const nodes = [start, ...ends].map(({ coordinate: [x, y] }) => ({
    x: x + 65,
    y: y + 35,
    width: 130,
    height: 70,
  }))
  const all = [...nodes, ...rects]
  const meet = (one: (typeof all)[0], other: (typeof all)[0]) =>
    Math.abs(one.x - other.x) < (one.width + other.width) / 2 &&
    Math.abs(one.y - other.y) < (one.height + other.height) / 2
  expect(rects.filter((rect) => all.some((other) => other !== rect && meet(rect, other)))).toEqual([])
})
