/*
 * Finds the first reason why a drawn flow can't be saved yet, with the node or link it belongs to.
 * The rules of the flow's kind are passed in as functions and give warnings, while the rules that
 * hold for every flow, on missing links and cycles, give notes.
 */
import { nodesOnCycles, type FlowGraph, type FlowNode } from '@common/flow/graph'
import type { MapLink, MapLinkMeta } from '@common/flow/map'
import type { Tone } from '@/lib/messages'
import { getPhrase } from '@/lib/translation'
import { isEnd, type DrawnMeta, type FlowKind } from './kind'

export interface FlowFault<Meta> {
  text: string
  tone: Tone
  node?: FlowNode<Meta>
  link?: MapLink
}

/** What a flow still lacks before it can be saved: the first fault in the order of its nodes, then of its links. */
export function faultOf<Meta extends DrawnMeta>(
  flow: FlowGraph<Meta, MapLinkMeta>,
  { nodeFault, linkFault }: Pick<FlowKind<Meta>, 'nodeFault' | 'linkFault'>,
): FlowFault<Meta> | undefined {
  const onCycles = nodesOnCycles(flow)
  const linked = new Set(flow.linkList.flatMap(({ startId, endId }) => [startId, endId]))
  for (const node of flow.nodeList) {
    const { title = '' } = node.meta
    // Asked before the exemption below, so start and end nodes must meet the rules of their kind
    // too.
    const missing = nodeFault?.(node.meta)
    if (missing) return { text: getPhrase('节点', title, missing), tone: 'warning', node }
    if (isEnd(node.meta)) continue
    // A node that stands alone in its flow needs no link.
    if (flow.nodeList.length > 1 && !linked.has(node.id))
      return { text: getPhrase('节点', `[${title}]`, '未连线'), tone: 'note', node }
    if (onCycles.has(node.id))
      return { text: getPhrase('节点', `[${title}]`, '存在重复连线'), tone: 'note', node }
  }
  // A link whose node is gone finds no entry here, so `linkFault` has to cope with undefined.
  const metas = new Map(flow.nodeList.map(({ id, meta }) => [id, meta]))
  for (const link of flow.linkList) {
    const missing = linkFault?.(link, metas.get(link.startId), metas.get(link.endId))
    if (missing) return { text: getPhrase('连线', link.meta?.title ?? '', missing), tone: 'warning', link }
  }
  return undefined
}
