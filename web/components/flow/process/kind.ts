import type { Component } from 'vue'
import type { NodeGroup } from '@common/etl/palette'
import type { LinkFault } from '@common/etl/links'
import type { EtlGraph, EtlMeta, EtlNode, ProcessParameter } from '@common/etl/process'
import type { PanelRow } from '@/components/designer/panel/rows'
import type { FlowTool } from '../kit/FlowToolbar.vue'
import type { ProcessPage } from './page'

/** What one designer does differently: the page is the same for data-processing processes and for task flows. */
export interface ProcessKind<Page extends ProcessPage = ProcessPage> {
  /** For screen readers. */
  name: string
  /** Operations of the server, and what its answers call a flow's code and name. */
  operations: {
    read: 'sysrun_getpro' | 'sysrun_getproflow'
    write: 'sysrun_saveprodata' | 'sysrun_saveproflowdata'
    publish: 'sysrun_processpub' | 'sysrun_processflowpub'
  }
  codeKey: 'cprocode' | 'cflowcode'
  nameKey: 'cproname' | 'cflowname'
  /** A new one is given its code on the page. Without it, any other has nothing to draw on. */
  takesCode?: boolean
  parameters(): ProcessParameter[]
  palette(page: Page): readonly NodeGroup[]
  /** Why a node can't be added, or a graph not be saved. A message may name the node to look at. */
  dropFault?(meta: Omit<EtlMeta, 'id'>, graph: EtlGraph): string | undefined
  saveFault?(graph: EtlGraph): { text: string; node: EtlNode } | undefined
  /** What will stop the graph when it runs, though it can be published. */
  publishGap?(graph: EtlGraph): string
  linkFault?(start: EtlNode, end: EtlNode, graph: EtlGraph): LinkFault | undefined
  /** What the drawer shows below the node's id and description. */
  rows(meta: EtlMeta, page: Page): readonly PanelRow[]
  /** The tools of the first group, of which both designers share some. */
  tools(usual: Record<'save' | 'parameters' | 'publish', FlowTool>, page: Page): FlowTool[]
  /** Completes what a stored graph lacks. */
  loaded?(graph: EtlGraph): void
  /** A node is being opened. */
  opened?(meta: EtlMeta): void
  /** Stand in the head of a node's card; each gets `page` and `meta`. */
  marks?: readonly Component[]
  /** Whatever opens over the page; gets `page`. */
  dialogs: readonly Component[]
}
