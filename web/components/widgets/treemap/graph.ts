import { toRaw } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { textOf } from '@/lib/format/text'
import type { Row } from '@/components/host'

export interface GraphNode {
  /** As the row has it. */
  id: unknown
  text: string
  /** The row's own fields, as scripts and templates get them. */
  data: Row
  expanded: boolean
  /** What the format script made of the row. */
  markup?: string
  color?: string
  fontColor?: string
  width?: number
  height?: number
}

export interface GraphLink {
  from: unknown
  to: unknown
  text?: string
}

export interface Graph {
  rootId: unknown
  nodes: GraphNode[]
  links: GraphLink[]
}

/** Gives the markup of a row's node; nothing where its text will do. */
export type NodeFormat = (row: Row) => unknown

/** Rows with lists of rows in them, as nodes and links. Several rows at the top get a root of their own. */
export function graphOf(rows: readonly Row[], config: ControlDescriptor, format?: NodeFormat): Graph {
  const top = rows.filter(Boolean)
  const isSingle = top.length === 1
  const rootId = isSingle ? top[0]?.[textOf(config.idfield)] : 'root_0'
  const root: GraphNode = { id: rootId, text: '根节点', data: {}, expanded: true }
  const { nodes, links } = branchOf(top, rootId, config, format)
  return { rootId, nodes: isSingle ? nodes : [root, ...nodes], links }
}

/** The nodes of rows that hang below a node, with all that hangs below them. */
export function branchOf(
  rows: unknown,
  parentId: unknown,
  config: ControlDescriptor,
  format?: NodeFormat,
): Omit<Graph, 'rootId'> {
  const nodes: GraphNode[] = []
  const links: GraphLink[] = []
  const lineText = textOf(config.linetextfield)

  function walk(list: unknown, parent: unknown): void {
    if (!Array.isArray(list)) return
    for (const row of list as (Row | null | undefined)[]) {
      if (!row) continue
      const node = nodeOf(row, config, format)
      nodes.push(node)
      if (node.id !== parent)
        links.push({ from: parent, to: node.id, ...(lineText && { text: textOf(row[lineText]) }) })
      walk(row[textOf(config.itemsfield)], node.id)
    }
  }
  walk(rows, parentId)
  return { nodes, links }
}

function nodeOf(row: Row, config: ControlDescriptor, format: NodeFormat | undefined): GraphNode {
  /** What the row says in a field that the design may name. */
  const own = (setting: string): unknown => row[textOf(config[setting])]
  const left = [textOf(config.itemsfield), 'id', 'text']
  const data = Object.fromEntries(Object.entries(row).filter(([field]) => !left.includes(field)))
  const [color, fontColor] = ['nodecolorfiled', 'nodefontcolorfiled'].map((name) => textOf(own(name)))
  const [width, height] = ['nodewidthfiled', 'nodeheightfiled'].map((name) => Number(own(name)))
  // A script that writes into its row mustn't make the graph anew for ever.
  const markup = textOf(format?.(toRaw(row)))
  return {
    id: own('idfield'),
    text: textOf(own('textfield')),
    data,
    expanded: textOf(own('nodeexpandfiled')) !== '0',
    ...(markup && { markup }),
    ...(color && { color }),
    ...(fontColor && { fontColor }),
    ...(width && { width }),
    ...(height && { height }),
  }
}

const exampleParents = {
  b: 'a',
  b1: 'b',
  'b1-1': 'b1',
  'b1-2': 'b1',
  'b1-3': 'b1',
  'b1-4': 'b1',
  'b1-5': 'b1',
  'b1-6': 'b1',
  b2: 'b',
  'b2-1': 'b2',
  'b2-2': 'b2',
  c: 'a',
  c1: 'c',
  c2: 'c',
  c3: 'c',
}

/** What designers see. */
export const exampleGraph: Graph = {
  rootId: 'a',
  nodes: ['a', ...Object.keys(exampleParents)].map((id) => ({ id, text: id, data: {}, expanded: true })),
  links: Object.entries(exampleParents).map(([to, from]) => ({ from, to })),
}
