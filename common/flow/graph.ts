import { addTo } from '../add-to'
import { parseRecord } from '../record-text'
import { say, type Words } from '../sentence'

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

type Links = readonly Pick<FlowLink, 'startId' | 'endId'>[]

/** More than a page can show; what goes through a flow counts on it. */
export const largest = { nodes: 1000, links: 2000 }

/** Why a flow can't be as large as it is. */
export function sizeFault(
  { nodeList, linkList }: Record<'nodeList' | 'linkList', unknown[]>,
  { nodes, links } = largest,
): Words | undefined {
  const isSmall = nodeList.length <= nodes && linkList.length <= links
  return isSmall ? undefined : say`流程最多 ${nodes} 个节点和 ${links} 条连线，请分成几个流程`
}

/** Where the links from each node lead, in their order. */
export function endsOf(links: Links): Map<string, string[]> {
  const ends = new Map<string, string[]>()
  for (const { startId, endId } of links) addTo(ends, startId, endId)
  return ends
}

/** The nodes from which a way leads back to themselves. A cycle further up doesn't count. */
export function nodesOnCycles({ linkList }: { linkList: Links }): Set<string> {
  const ends = endsOf(linkList)
  const starts = endsOf(linkList.map(({ startId, endId }) => ({ startId: endId, endId: startId })))
  const begun = new Set<string>()
  /** Each node stands behind those to which it leads, but for the ones that lead back to it. */
  const ended = new Set<string>()
  // Not by recursion: a way may have thousands of nodes.
  const way = [...ends.keys()]
  for (let id = way.at(-1); id !== undefined; id = way.at(-1)) {
    if (begun.has(id)) {
      ended.add(id)
      way.pop()
    } else {
      begun.add(id)
      way.push(...(ends.get(id) ?? []).filter((next) => !begun.has(next)))
    }
  }

  const onCycles = new Set(linkList.flatMap(({ startId, endId }) => (startId === endId ? [startId] : [])))
  const left = new Set(ended)
  for (const id of [...ended].reverse()) {
    const group = new Set(left.delete(id) ? [id] : [])
    // What is found on the way is visited too.
    for (const each of group)
      for (const before of starts.get(each) ?? []) if (left.delete(before)) group.add(before)
    if (group.size > 1) for (const each of group) onCycles.add(each)
  }
  return onCycles
}
