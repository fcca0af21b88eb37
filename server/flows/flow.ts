import { isOn } from '../../common/design'
import type { DataModel } from '../records/model'
import { conditionOf, type ConditionRow, type RecordCondition } from './conditions'
import { checkText } from './matching'

/** An approval flow as its designer stores it; what only the drawing needs is kept and not read. */
export interface Flow {
  nodeList: FlowNode[]
  linkList: { startId: string; endId: string }[]
}

export interface FlowNode {
  /** Tasks and links name the node by it. */
  id: string
  meta: {
    prop: 'start' | 'condition' | 'approval' | 'cc' | 'work' | 'auto' | 'end'
    desc?: string
    data?: NodeSettings
  }
}

/** Numbers may be texts, flags "1", 1 or true. */
export interface NodeSettings {
  /** How approvers are found; `approvers.ts` knows the kinds. */
  pertype?: string
  veryperson?: ApproverEntry[]
  veryrole?: ApproverEntry[]
  verygroup?: ApproverEntry[]
  depzg?: number | string
  depfg?: number | string
  depdeep?: number | string
  cond?: string
  arrpercond?: ConditionRow[]
  spcondguide?: string
  notcombine?: string
  bsign?: boolean | string
  incond?: string
  arrincond?: ConditionRow[]
  incondguide?: string
  inguidetype?: string
  ifcond?: string
  arrifcond?: ConditionRow[]
  ifcondguide?: string
  ifguidetype?: string
  editinfo?: FieldRight[]
  /** Every approver votes. */
  checkjoin?: string
  passtype?: 'all' | 'count' | 'rate'
  ipasscount?: number | string
  ipassrate?: number | string
  allreject?: string
  passway?: 'end' | 'next'
  notpassway?: 'reject' | 'next'
}

export interface ApproverEntry {
  copercode?: string
  cposcode?: string
  cgroupcode?: string
  cond?: string
  arrcond?: ConditionRow[]
  condguide?: string
  guidetype?: string
}

/** What approvers may do with a field of the record, or must. */
export interface FieldRight {
  FieldName: string
  /** "是" for a field of the head. */
  IsHead?: string
  /** The body that the field belongs to. */
  ViewName?: string
  Editable?: unknown
  Notnull?: unknown
  Hidden?: unknown
}

export const entryCondition = (data: NodeSettings): RecordCondition =>
  conditionOf(data.incondguide, data.arrincond, data.incond, data.inguidetype)

export const branchCondition = (data: NodeSettings): RecordCondition =>
  conditionOf(data.ifcondguide, data.arrifcond, data.ifcond, data.ifguidetype)

export const approverCondition = (entry: ApproverEntry): RecordCondition =>
  conditionOf(entry.condguide, entry.arrcond, entry.cond, entry.guidetype)

export function nodeOf(flow: Flow, id: string): FlowNode | undefined {
  return flow.nodeList.find((node) => node.id === id)
}

export function nodesAfter(flow: Flow, id: string): FlowNode[] {
  return flow.linkList.filter((link) => link.startId === id).flatMap((link) => nodeOf(flow, link.endId) ?? [])
}

const approverKinds = ['1', '2', '3', '4', '5', '6', '7', '8']

/** Finds what would stop a record on its way, before the flow is published, and gives the flow back. */
export function checkFlow(flow: Flow, model: DataModel): Flow {
  const fault = (text: string) => new Error(`审批流程“${model.title}”：${text}`)
  const starts = flow.nodeList.filter((node) => node.meta.prop === 'start')
  const [start] = starts
  if (!start || starts.length > 1) throw fault('必须有一个开始节点')

  const checked = new Set<string>()
  function follow(node: FlowNode, path: readonly string[]): void {
    const name = node.meta.desc ?? node.meta.prop
    if (path.includes(node.id)) throw fault(`节点“${name}”在一个循环中`)
    if (checked.has(node.id)) return
    checked.add(node.id)
    if (node.meta.prop === 'end') return
    const next = nodesAfter(flow, node.id)
    if (!next.length) throw fault(`节点“${name}”没有下一个节点`)
    if (next.length > 1 && next.some(({ meta }) => meta.prop !== 'condition' && meta.prop !== 'end')) {
      throw fault(`节点“${name}”之后的分支只能是条件节点或结束节点`)
    }
    if (node !== start) checkNode(node, name)
    for (const one of next) follow(one, [...path, node.id])
  }

  function checkNode({ meta: { prop, data = {} } }: FlowNode, name: string): void {
    if (prop === 'auto') throw fault(`服务器不能执行自动节点“${name}”`)
    if (!approverKinds.includes(data.pertype ?? '')) throw fault(`节点“${name}”没有选择审批人`)
    const levels = { 4: data.depzg, 5: data.depdeep, 7: data.depfg }[data.pertype ?? '']
    if (['4', '5', '7'].includes(data.pertype ?? '') && !(Number(levels) >= 1)) {
      throw fault(`节点“${name}”的主管级别必须是数字`)
    }
    const entries = [data.veryperson, data.veryrole, data.verygroup].flatMap((list) => list ?? [])
    for (const condition of [
      entryCondition(data),
      branchCondition(data),
      ...entries.map(approverCondition),
    ]) {
      for (const { body, text } of condition.parts) {
        const reason = checkText(model, body, text)
        if (reason) throw fault(`节点“${name}”的条件无效：${reason}`)
      }
    }
  }

  follow(start, [])
  return flow
}

/** The approvers of the node vote, and the count of votes decides. */
export const isVote = (data: NodeSettings): boolean => isOn(data.checkjoin)
