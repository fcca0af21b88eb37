import type { FlowGraph, FlowLink, FlowNode } from '@common/flow/graph'
import type { Point } from './canvas'

/** What stands on a canvas, and where. What nodes and links are set to is no part of it, and stays as it is. */
export interface Drawing {
  places: ReadonlyMap<FlowNode, Point>
  links: readonly FlowLink[]
}

export const drawingOf = ({ nodeList, linkList }: FlowGraph): Drawing => ({
  places: new Map(nodeList.map((node) => [node, [...node.coordinate]])),
  links: [...linkList],
})

function draw(graph: FlowGraph, { places, links }: Drawing): void {
  graph.nodeList = [...places.keys()]
  graph.linkList = [...links]
  for (const [node, [x, y]] of places) node.coordinate = [x, y]
}

const longest = 100

/** The steps on a canvas that can be taken back. */
export function drawnSteps(graph: () => FlowGraph) {
  let before: Drawing[] = []
  let after: Drawing[] = []
  function go(from: Drawing[], to: Drawing[]): boolean {
    const drawing = from.pop()
    if (!drawing) return false
    to.push(drawingOf(graph()))
    draw(graph(), drawing)
    return true
  }
  return {
    note(drawing: Drawing): void {
      before = [...before, drawing].slice(-longest)
      after = []
    },
    forget: () => void (before = after = []),
    undo: () => go(before, after),
    redo: () => go(after, before),
  }
}
