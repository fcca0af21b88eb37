/*
 * Draws every frame and ornament in its smallest room and in two stretched ones, and searches the
 * paths for numbers that no drawing can use. For frames it also samples points along the lines and
 * checks that none reaches into the area that `lines` leaves for the content.
 */
import { expect, test } from 'vitest'
import { frames } from './frames'
import { ornaments } from './ornaments'
import type { Room } from './shape'

const kinds = [
  ...Object.entries(frames).map(([number, kind]) => [`frame ${number}`, kind] as const),
  ...Object.entries(ornaments).map(([number, kind]) => [`ornament ${number}`, kind] as const),
]

test.each(kinds)('%s fits small, flat and narrow rooms', (_, kind) => {
  const [width, height] = kind.least
  // The last room has a text twice as wide as itself, so sizes that are derived from the text have
  // to be limited by the room.
  const rooms = [
    { width, height, text: 0 },
    { width: 4000, height, text: 300 },
    { width, height: 4000, text: 2 * width },
  ]
  for (const room of rooms) {
    const shapes = kind.shapes({ ...room, isReversed: false, seconds: 6 })
    // A length below 0 becomes "--" where its opposite is written.
    expect(shapes.map(({ path, place }) => `${path} ${place}`).join()).not.toMatch(/NaN|Infinity|--/)
  }
})

/** Places along the lines that a path draws, which may hold points alone. */
function placesOn(path: string): [x: number, y: number][] {
  return path.split('M').flatMap((line) => {
    const points = [...line.matchAll(/([\d.]+),([\d.]+)/g)].map(([, x, y]) => [Number(x), Number(y)] as const)
    return points.flatMap(([x, y], at) => {
      const [nextX, nextY] = points[at + 1] ?? [x, y]
      // Runs from 0 to 0.98; the end of a line is the start of the next. The last point is paired
      // with itself, so it is checked too.
      const steps = Array.from({ length: 50 }, (_, step) => step / 50)
      return steps.map((part): [number, number] => [x + (nextX - x) * part, y + (nextY - y) * part])
    })
  })
}

test.each(Object.entries(frames))('nothing of frame %s lies on what it holds', (_, frame) => {
  const [width, height] = frame.least
  const [top, right, bottom, left] = frame.lines
  const room: Room = { width: 2 * width, height: 2 * height, text: 0, isReversed: false, seconds: 6 }
  // Shapes with a place have coordinates of their own, not those of the room, and a glow may
  // spread inwards.
  const lines = frame.shapes(room).filter(({ place, blur }) => !place && !blur)
  const inside = lines.flatMap(({ path, width: stroke = 0 }) =>
    placesOn(path).filter(([x, y]) => {
      // Half of a stroke lies on either side of its line: one of width 3 at x 2 reaches 3.5.
      // Filled shapes without a stroke count with 0.
      const edge = stroke / 2
      const isWithin = x + edge > left && x - edge < room.width - right
      return isWithin && y + edge > top && y - edge < room.height - bottom
    }),
  )
  expect(inside).toEqual([])
})
