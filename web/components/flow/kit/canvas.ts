import type { FlowGraph, FlowLink, FlowNode } from '@common/flow/graph'
import type { MenuEntry } from '@/components/shared/dropdown/PointMenu.vue'

export type Point = [x: number, y: number]

/** Made when a menu opens. A group without entries draws nothing. */
export interface CanvasMenus<NodeMeta, LinkMeta> {
  canvas?(place: Point): MenuEntry[][]
  node?(node: FlowNode<NodeMeta>): MenuEntry[][]
  link?(link: FlowLink<LinkMeta>): MenuEntry[][]
}

export interface LinkLook {
  colour?: string
  /** While the pointer is on it. */
  hover?: string
  dotted?: boolean
  /** Lies over the others, as the way of a record does. */
  marked?: boolean
}

/** What the pointer has to do with. */
export interface Hand<Node> {
  near: Node | undefined
  /** A link on its way from a node to the pointer, or to the node that it would end at. */
  drawn: { start: Node; to: Point; end: Node | undefined } | undefined
}

/** What pages call on their canvas. */
export interface CanvasHandle<NodeMeta, LinkMeta> {
  addNode(node: Omit<FlowNode<NodeMeta>, 'id'> & { id?: string }): FlowNode<NodeMeta>
  /** Removes a node with its links, or a link. Where work would be lost, the user is asked and may say no. */
  remove(part: FlowNode<NodeMeta> | FlowLink<LinkMeta>): Promise<boolean>
  selectAll(): void
  /** The place on the canvas of a point in the window. */
  toCanvas(x: number, y: number): Point
  /** Brings a node into sight. */
  show(id: string): void
  /** The same, and gives it the focus. */
  lead(id: string): void
  /** The lists themselves, with their live `meta`. */
  toJSON(): Pick<FlowGraph<NodeMeta, LinkMeta>, 'origin' | 'nodeList' | 'linkList'>
}
