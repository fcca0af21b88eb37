import { parseRecord } from '../record-text'

/** What flow designers store: nodes and links, with what each designer says of them in `meta`. Unknown keys stay. */
export interface FlowGraph<NodeMeta = unknown, LinkMeta = unknown> {
  /** Pixels; kept as they are stored, which may be texts. */
  width: number | string
  height: number | string
  origin: [number, number]
  nodeList: FlowNode<NodeMeta>[]
  linkList: FlowLink<LinkMeta>[]
}

export interface FlowNode<Meta = unknown> {
  /** Links name the node by it, and so does the server. */
  id: string
  width: number
  height: number
  /** Its place, counted from the graph's origin. */
  coordinate: [number, number]
  meta: Meta
}

export interface FlowLink<Meta = unknown> {
  id: string
  startId: string
  endId: string
  meta?: Meta
}

const defaultSize = 4000

/** Reads a stored graph; what it lacks is added. */
export function readGraph<NodeMeta, LinkMeta>(text: string): FlowGraph<NodeMeta, LinkMeta> {
  const stored = parseRecord<Partial<FlowGraph<NodeMeta, LinkMeta>> | null>(text) ?? {}
  return Object.assign(stored, {
    width: stored.width ?? defaultSize,
    height: stored.height ?? defaultSize,
    origin: stored.origin ?? [0, 0],
    nodeList: stored.nodeList ?? [],
    linkList: stored.linkList ?? [],
  } satisfies FlowGraph<NodeMeta, LinkMeta>)
}

/** Whether a way leads from the node back to itself. A cycle further up doesn't count. */
export function liesOnCycle({ linkList }: Pick<FlowGraph, 'linkList'>, id: string): boolean {
  const reached = new Set<string>()
  const waiting = [id]
  for (const from of waiting) {
    for (const { startId, endId } of linkList) {
      if (startId !== from || reached.has(endId)) continue
      reached.add(endId)
      waiting.push(endId)
    }
  }
  return reached.has(id)
}
