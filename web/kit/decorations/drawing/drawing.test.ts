import { expect, test } from 'vitest'
import { frames } from './frames'
import { ornaments } from './ornaments'

const kinds = [
  ...Object.entries(frames).map(([number, kind]) => [`frame ${number}`, kind] as const),
  ...Object.entries(ornaments).map(([number, kind]) => [`ornament ${number}`, kind] as const),
]

test.each(kinds)('%s fits small, flat and narrow rooms', (_, kind) => {
  const [width, height] = kind.least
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
