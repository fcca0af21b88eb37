/*
 * Finds the first reason why an approval flow can't be saved, and lists the nodes that leave the
 * approval to the submitter. faultOf first asks for a start and an end, then goes through the
 * nodes, checking the settings of each before its links. The facts about links are gathered once
 * for the whole flow and then looked up by node id.
 */
import { isEmptyText } from '@common/blank'
import type { ApprovalFlow, ApprovalNode, NodeSettings } from '@common/flow/approval'
import { isConditionSet } from '@common/flow/conditions'
import { endsOf, nodesOnCycles } from '@common/flow/graph'
import { getLang, getPhrase } from '@/lib/translation'
import { isEnd } from './node-kinds'

/**
 * Without a node the fault concerns the flow as a whole, such as a missing start.
 */
export interface FlowFault {
  text: string
  node?: ApprovalNode
}

/** What a flow still lacks before it can be saved: the first fault in the order of the nodes. */
export function faultOf(flow: ApprovalFlow): FlowFault | undefined {
  const has = (kind: string) => flow.nodeList.some(({ meta }) => meta.prop === kind)
  if (!has('start')) return { text: '未找到开始节点' }
  if (!has('end')) return { text: '未找到结束节点' }
  const linkFault = linkFaults(flow)
  for (const node of flow.nodeList) {
    // An end node needs neither settings nor a way on, which the checks below would demand.
    if (isEnd(node)) continue
    const { desc, name, prop, data = {} } = node.meta
    const named = `[${getLang(desc || (name ?? ''))}]`
    const missing = missingSetting(data, prop === 'condition')
    if (missing) return { text: getPhrase('节点', desc || named, missing), node }
    const misled = linkFault(node.id)
    if (misled) return { text: getPhrase('节点', named, misled), node }
  }
  return undefined
}

/** The nodes that wait for the submitter to approve: all new ones do, and branches are easily left so. */
export const nodesAskingSubmitters = (flow: ApprovalFlow): string[] =>
  flow.nodeList
    .filter(({ meta: { prop, data } }) => prop !== 'cc' && prop !== 'auto' && data?.pertype === '1')
    .map(({ meta }) => meta.desc || getLang(meta.name ?? ''))

function missingSetting(data: NodeSettings, isBranch: boolean): string | undefined {
  const { pertype, eventtype } = data
  const callsWeb = eventtype === 'outflow' || eventtype === 'callapi'
  const isOpen = isConditionSet(data.arrifcond, data.ifcond)
  // The order decides which fault is named when several apply: with pertype '2', nobody chosen and
  // no pass count, the missing approver is reported.
  const tests: [boolean, string][] = [
    [pertype === '2' && !data.veryperson?.length, '未设置审批人'],
    [callsWeb && isEmptyText(data.weburl), '未设置webapi地址'],
    [eventtype === 'calldll' && isEmptyText(data.assmname), '未设置程序集名称'],
    [eventtype === 'calldll' && isEmptyText(data.classname), '未设置类名'],
    [pertype === '3' && !data.veryrole?.length, '未设置审批职位'],
    [pertype === '4' && isEmptyText(data.depzg), '未设置部门主管层级'],
    [pertype === '7' && isEmptyText(data.depfg), '未设置部门分管领导层级'],
    [pertype === '5' && isEmptyText(data.depdeep), '未设置终止部门主管层级'],
    [isBranch && !isOpen, '未设置转入条件'],
    [!Number(data.ipasscount) && !isOpen, '未设置通过人数'],
  ]
  return tests.find(([isMissing]) => isMissing)?.[1]
}

/** What is wrong with the links at a node. */
function linkFaults(flow: ApprovalFlow): (id: string) => string | undefined {
  const kinds = new Map(flow.nodeList.map((node) => [node.id, node.meta.prop]))
  const ends = endsOf(flow.linkList)
  const reached = new Set(flow.linkList.map(({ endId }) => endId))
  const onCycles = nodesOnCycles(flow)
  // The order matters here too: a node without any link is reported as unconnected before its
  // missing way on is considered. A single way may lead to any kind of node, but of several each
  // must lead to a condition or an end; one to an approval beside one to a condition is a fault.
  return (id) => {
    const branches = (ends.get(id) ?? []).map((end) => kinds.get(end))
    if (!branches.length && !reached.has(id)) return '未连线'
    if (onCycles.has(id)) return '存在重复连线'
    if (branches.length > 1 && branches.some((kind) => kind !== 'condition' && kind !== 'end'))
      return '目标连线应为分支节点'
    return branches.length ? undefined : '未连接结束节点'
  }
}
