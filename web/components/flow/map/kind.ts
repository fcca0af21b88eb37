import type { Component } from 'vue'
import type { FieldPair, MapLink } from '@common/flow/map'
import type { StoredFlow } from '@common/wire/flow'
import type { PanelRow } from '@/components/designer/panel/rows'

/** What nodes have in common, whatever they stand for. */
export interface DrawnMeta {
  prop: string
  name?: string
  desc?: string
  id: string
  title?: string
  titlecolor?: string
  onway?: string
}

/** What the designer of one kind of flow does differently: the page is the same for all. */
export interface FlowKind<Meta extends DrawnMeta> {
  name: string
  read: 'sysrun_getflowmap' | 'sysrun_getruleflow'
  write: 'sysrun_saveflowmap' | 'sysrun_saveruleflow'
  drawerWidth: number
  /** The entries of the canvas menu. A node gets its `id` when it is added. */
  nodes: readonly { label: string; meta(): Omit<Meta, 'id'> }[]
  heading(meta: Meta): string
  /** Stands below it, unless the node has a description. */
  detail(meta: Meta): string
  nodeRows(meta: Meta): readonly PanelRow[]
  linkRows(start: Meta | undefined, end: Meta | undefined): readonly PanelRow[]
  /** Whose fields the conditions of a node's links name, where they name any. */
  modelOf?(meta: Meta): string | undefined
  /** What still keeps a node or a link from being saved, beside what holds for every flow. */
  nodeFault?(meta: Meta): string | undefined
  linkFault?(link: MapLink, start: Meta | undefined, end: Meta | undefined): string | undefined
  /** Whether both sides of a link's condition may name something. */
  isReadable?(pair: FieldPair, start: Meta | undefined, end: Meta | undefined): boolean
  /** Each answer of the server to `read`. */
  loaded?(result: StoredFlow): void
  /** The dialog of "测试"; it gets `flowcode`. */
  trial?: Component
}

export const isEnd = ({ prop }: DrawnMeta): boolean => prop === 'start' || prop === 'end'
