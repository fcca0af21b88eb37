import { toRaw } from 'vue'
import type { FlowGraph, FlowLink, FlowNode } from '@common/flow/graph'
import { createHistory, type History } from '@/components/designer/core/history'
import type { Point } from './canvas'

type Part = FlowNode | FlowLink

/** What stands on a canvas, and how it is set. */
interface Drawing {
  places: ReadonlyMap<FlowNode, Point>
  /** Of nodes and links, as texts. */
  settings: ReadonlyMap<Part, string>
}

/** What trials and open drawers leave in settings is nobody's step. */
const marks = ['onway', 'key1', 'error', 'sqlstr']

const settingsOf = ({ meta }: Part): string =>
  JSON.stringify(
    Object.fromEntries(Object.entries(toRaw(meta) ?? {}).filter(([name]) => !marks.includes(name))),
  )

/** Equal texts are those of the drawing before, since large flows are kept many times. */
export function drawingOf({ nodeList, linkList }: FlowGraph, before?: Drawing): Drawing {
  const textOf = (part: Part) => {
    const [text, known] = [settingsOf(part), before?.settings.get(part)]
    return text === known ? known : text
  }
  return {
    places: new Map(nodeList.map((node) => [node, [...node.coordinate]])),
    settings: new Map([...nodeList, ...linkList].map((part) => [part, textOf(part)])),
  }
}

/** The nodes and links of a drawing that are new there, or stand or are set otherwise than in another one. */
export function changedIn(drawing: Drawing, other: Drawing): Part[] {
  const isMoved = (part: Part) =>
    drawing.places.get(part as FlowNode)?.join() !== other.places.get(part as FlowNode)?.join()
  return [...drawing.settings]
    .filter(([part, text]) => text !== other.settings.get(part) || isMoved(part))
    .map(([part]) => part)
}

/** Nodes and links stay the same objects, by which drawers know them. */
function setTo(part: Part, text: string): void {
  if (settingsOf(part) === text) return
  const stored = JSON.parse(text) as object
  const meta = (part.meta ??= {}) as Record<string, unknown>
  for (const name of Object.keys(meta))
    if (!marks.includes(name) && !Object.hasOwn(stored, name)) delete meta[name]
  Object.assign(meta, stored)
}

/** The steps on a canvas and in the settings beside it. */
export function drawnSteps(graph: () => FlowGraph): History {
  let last: Drawing | undefined
  return createHistory<Drawing>({
    stateOf: () => (last = drawingOf(graph(), last)),
    isSame: (one, other) => one.settings.size === other.settings.size && !changedIn(one, other).length,
    restore(drawing) {
      graph().nodeList = [...drawing.places.keys()]
      graph().linkList = [...drawing.settings.keys()].filter((part) => 'startId' in part)
      for (const [node, [x, y]] of drawing.places) node.coordinate = [x, y]
      for (const [part, text] of drawing.settings) setTo(part, text)
    },
    longest: 100,
  })
}
