import type { FlowNode } from '@common/flow/graph'
import type { Point } from '../kit/canvas'

const gap = 40
const height = 70

/** Where a new node covers none that is there, in the part of the canvas between two corners; else at the first. */
export function freePlace(
  nodes: readonly FlowNode[],
  width: number,
  [left, top]: Point,
  [right, bottom]: Point,
): Point {
  const covers = (x: number, y: number) =>
    nodes.some(
      ({ coordinate, ...node }) =>
        x < coordinate[0] + node.width &&
        x + width > coordinate[0] &&
        y < coordinate[1] + node.height &&
        y + height > coordinate[1],
    )
  for (let y = top + gap; y + height < bottom; y += height + gap) {
    for (let x = left + gap; x + width < right; x += width + gap) if (!covers(x, y)) return [x, y]
  }
  return [left + gap, top + gap]
}
