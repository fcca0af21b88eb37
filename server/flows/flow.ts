import { isOn } from '../../common/design'
import type { ApprovalFlow, ApprovalMeta, ApproverEntry, NodeSettings } from '../../common/flow/approval'
import * as places from '../../common/flow/condition-places'
import { endsOf, sizeFault, type FlowNode as GraphNode } from '../../common/flow/graph'
import { onceFor } from '../../common/read-once'
import { say } from '../../common/sentence'
import { parseLongJson } from '../core/long-json'
import { isRecordList, parseSent, refuse } from '../core/operation'
import { conditionAt } from './conditions'

export type { ApproverEntry, FieldRight, NodeSettings } from '../../common/flow/approval'

/** An approval flow as far as the server reads it; what only the drawing needs is kept. */
export interface Flow {
  nodeList: FlowNode[]
  linkList: Pick<ApprovalFlow['linkList'][number], 'startId' | 'endId'>[]
}

/** Tasks and links name the node by its id. */
export type FlowNode = Pick<GraphNode<ApprovalMeta>, 'id' | 'meta'>

/** A flow as a designer stored it. A setting that is null was never made. */
export const readFlow = <Graph = Flow>(text: string): Graph =>
  JSON.parse(text, (_, value: unknown) => value ?? undefined) as Graph

/** One that may have megabytes, while other requests go on. */
export const readLongFlow = async <Graph>(text: string): Promise<Graph> =>
  (await parseLongJson(text, readFlow)) as Graph

/** A graph that a designer sent, as it is stored. */
export async function sentGraph(data: string): Promise<string> {
  const graph = (await parseSent(data)) as Record<string, unknown> | undefined
  const { nodeList, linkList } = graph ?? {}
  const isGraph =
    isRecordList(nodeList) && nodeList.every(({ meta }) => isRecordList([meta])) && isRecordList(linkList)
  if (!isGraph) return refuse('流程格式无效，没有保存')
  const tooLarge = sizeFault({ nodeList, linkList })
  return tooLarge ? refuse(say`没有保存：${tooLarge}`) : JSON.stringify(graph)
}

export const entryCondition = (data: NodeSettings) => conditionAt(data, places.entryCondition)
export const branchCondition = (data: NodeSettings) => conditionAt(data, places.branchCondition)
export const approverCondition = (entry: ApproverEntry) => conditionAt(entry, places.approverCondition)

const namedKinds = {
  2: { kind: 'person', list: 'veryperson', code: 'copercode' },
  3: { kind: 'position', list: 'veryrole', code: 'cposcode' },
  8: { kind: 'role', list: 'verygroup', code: 'cgroupcode' },
} as const

/** The people, positions or roles that a node names one by one, where it finds its approvers so. */
export function namedApprovers(data: NodeSettings) {
  const found = (namedKinds as Partial<Record<string, (typeof namedKinds)[2 | 3 | 8]>>)[data.pertype ?? '']
  if (!found) return undefined
  const { kind, list, code } = found
  return { kind, entries: data[list] ?? [], codeOf: (entry: ApproverEntry) => String(entry[code] ?? '') }
}

/** Flows are asked for their nodes again and again, and never get other ones. */
const waysOf = onceFor(({ nodeList, linkList }: Flow) => ({
  // Where two nodes have one id, links lead to the first.
  nodes: new Map([...nodeList].reverse().map((node) => [node.id, node])),
  ends: endsOf(linkList),
}))

export const nodeOf = (flow: Flow, id: string): FlowNode | undefined => waysOf(flow).nodes.get(id)

export const nodesAfter = (flow: Flow, id: string): FlowNode[] =>
  (waysOf(flow).ends.get(id) ?? []).flatMap((end) => nodeOf(flow, end) ?? [])

export const isBranch = ({ meta }: FlowNode): boolean => meta.prop === 'condition'

export const nodeName = ({ meta: { desc, name, prop } }: FlowNode): string => desc || name || prop

/** The approvers of the node vote, and the count of votes decides. */
export const isVote = (data: NodeSettings): boolean => isOn(data.checkjoin)
