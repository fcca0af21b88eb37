/*
 * Checks that the colour scale of drawMap takes missing or zero bounds from the values on the map.
 */
import { expect, test } from 'vitest'
import { drawMap } from './draw'

const region = { map: '370000', parts: new Set(['青岛市', '济南市']) }
/**
 * The last row is no part of the region: its 9000 stays out of the scale, but remains a point.
 */
const rows = [
  { city: '青岛市', amount: '120' },
  { city: '济南市', amount: 80 },
  { city: '广东', amount: 9000 },
]

test.each([
  [
    { min: 0, max: 0 },
    { min: 80, max: 120 },
  ],
  [{ min: 50 }, { min: 50, max: 120 }],
  [undefined, { min: 80, max: 120 }],
])('the colour scale with the bounds %j spans what the map shows', (visualmap, expected) => {
  const config = { namefield: 'city', valuefield: 'amount', visualmap }
  const { option, points } = drawMap({ config, rows, bdev: false }, region)
  expect(option.visualMap).toMatchObject(expected)
  expect(points).toHaveLength(3)
})
