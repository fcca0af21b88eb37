import { expect, test } from 'vitest'
import { guidePosition } from './drag-size'

// With 300 wide and a gap of 10, "container-text" has an upper bound of 276 and a lower one of
// 278; the lower is applied last and wins.
test.each([
  [300, 1000, 'main', 300],
  [100, 1000, 'main', 230],
  [600, 1000, 'main', 400],
  [100, 1000, 'container-right', 190],
  [600, 300, 'container-right', 230],
  [10, 300, 'container-text', 278],
  [600, 300, 'container-text', 278],
  [100, 1000, 'container-right wide', 230],
])('mouse at %i of %i before "%s"', (x, width, sibling, expected) => {
  expect(guidePosition({ x, gap: 10, width, sibling })).toBe(expected)
})
