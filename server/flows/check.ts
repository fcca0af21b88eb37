import type { Condition } from '../../common/condition/parse'
import { faultIn } from '../../common/fault'
import { sizeFault } from '../../common/flow/graph'
import { safeUrl } from '../../common/safe-url'
import { say, type Sentence, typed, type Words } from '../../common/sentence'
import type { DataModel } from '../company/model'
import type { Db } from '../core/database'
import { rememberedLookups, type Lookups } from '../core/lookups'
import { refuse } from '../core/operation'
import { mostApprovers, personCondition } from './approvers'
import { readFlowCondition, type RecordCondition } from './conditions'
import {
  approverCondition,
  branchCondition,
  entryCondition,
  isVote,
  nodeName,
  nodesAfter,
  type Flow,
  type FlowNode,
  type NodeSettings,
} from './flow'
import { crowdFault } from './route'
import { checkCondition, bodyFields, type Subject } from './matching'
import { knownTo, missingAt, type Known, type Missing } from './missing'
import { obstaclesIn, rightsFault, type FindObstacle } from './obstacles'

/** Every decision walks through the nodes that are left. */
export const largest = { nodes: 300, links: 600 }

export function checkSize(flow: Flow, model: DataModel): void {
  const fault = sizeFault(flow, largest)
  if (fault) refuse(say`审批流程“${model.title}”：${fault}`)
}

/** Finds what would stop a record on its way, or let it pass unasked, before the flow is published. */
export function checkFlow(db: Db, flow: Flow, model: DataModel, lookups = rememberedLookups(db)): Flow {
  const fail = (text: Words): never => refuse(say`审批流程“${model.title}”：${text}`)
  checkSize(flow, model)
  const starts = flow.nodeList.filter((node) => node.meta.prop === 'start')
  const [start] = starts
  if (!start || starts.length > 1) return fail('必须有一个开始节点')

  const known = factsOf(db, model, lookups)

  const checked = new Set<FlowNode>()
  /** The ids on the way to the node at hand. */
  const path = new Set<string>()

  /** The nodes to go on with. */
  function enter(node: FlowNode): FlowNode[] {
    const at = say`节点“${nodeName(node)}”`
    if (path.has(node.id)) fail(say`${at}在一个循环中`)
    if (checked.has(node)) return []
    checked.add(node)
    if (node.meta.prop === 'end') return []
    const next = nodesAfter(flow, node.id)
    if (!next.length) fail(say`${at}没有下一个节点`)
    if (next.length > 1 && next.some(({ meta }) => meta.prop !== 'condition' && meta.prop !== 'end')) {
      fail(say`${at}之后的分支只能是条件节点或结束节点`)
    }
    const fault = node === start ? undefined : nodeFault(at, node, model, known)
    if (fault) fail(fault)
    return next
  }

  function follow(node: FlowNode): void {
    const next = enter(node)
    path.add(node.id)
    next.forEach(follow)
    path.delete(node.id)
  }

  follow(start)
  const lost = flow.nodeList.find((node) => !checked.has(node))
  if (lost) fail(say`从开始节点不能到达${say`节点“${nodeName(lost)}”`}`)
  return flow
}

/** What all nodes of a flow are held against. */
interface Facts extends Known {
  obstacleTo: FindObstacle
}

const factsOf = (db: Db, model: DataModel, lookups: Lookups): Facts => ({
  ...knownTo(db, model, lookups),
  obstacleTo: obstaclesIn(db, model),
})

/** What is no fault, but may let records pass unasked: values that none of those is which are known. */
export function doubtsAbout(flow: Flow, model: DataModel, known: Known): Sentence[] {
  return flow.nodeList.flatMap((node) =>
    missingAt(node, model, known)
      .filter(({ kind }) => kind === 'unknown')
      .map(
        ({ setting, name }) =>
          say`${say`节点“${nodeName(node)}”`}的${setting}中，“${typed(name)}”不是已知的值，请核对`,
      ),
  )
}

const nouns: Record<Exclude<Missing['kind'], 'unknown'>, string> = {
  field: '字段',
  body: '表体',
  choice: '选项',
  person: '人员',
  position: '职位',
  role: '角色',
  department: '部门',
  company: '组织',
  component: '构件',
  part: '含有这一部分的编码',
  value: '值',
}

/** A node, as its faults name it. */
type At = Sentence

/** What the node asks for and the server can't do, or doesn't understand. */
function nodeFault(at: At, node: FlowNode, model: DataModel, known: Facts): Words | undefined {
  const { meta } = node
  const { prop, data = {} } = meta
  for (const missing of missingAt(node, model, known)) {
    if (missing.kind !== 'unknown')
      return say`${at}的${missing.setting}中，${nouns[missing.kind]}[${missing.name}]不存在`
  }
  if (prop === 'auto') return automaticFault(at, data)
  return (
    approverFault(at, data, model) ??
    crowdFault(at, meta, certainApprovers(known.lookups, data)) ??
    conditionFault(at, () => entryCondition(data), '入口条件', model) ??
    (prop === 'condition' ? branchFault(at, data, model) : undefined) ??
    (prop === 'cc' ? undefined : decisionFault(at, known.lookups, prop, data)) ??
    rightsFault(at, data, known.obstacleTo)
  )
}

/** How many are asked whatever the record says. */
function certainApprovers(db: Lookups, data: NodeSettings): number {
  const { pertype = '', veryperson, veryrole, verygroup } = data
  const entries = { 2: veryperson, 3: veryrole, 8: verygroup }[pertype] ?? []
  const isCertain = entries.every((entry) => !approverCondition(entry).tests.length)
  return isCertain && entries.length ? (mostApprovers(db, data) ?? 0) : 0
}

function automaticFault(at: At, data: NodeSettings): Words | undefined {
  switch (data.eventtype) {
    case 'callapi':
      return /^https?:/i.test(data.weburl ?? '') && safeUrl(data.weburl ?? '')
        ? undefined
        : say`${at}的WebAPI地址无效`
    case 'calldll':
      return undefined
    default:
      return say`${at}的自动处理方式不能执行`
  }
}

function decisionFault(
  at: At,
  db: Lookups,
  prop: FlowNode['meta']['prop'],
  data: NodeSettings,
): Words | undefined {
  const { passtype = 'count', ipasscount = 1, ipassrate } = data
  if (isVote(data)) {
    if (prop === 'work') return say`${at}是会办节点，不能表决`
    if (!['all', 'count', 'rate'].includes(passtype)) return say`${at}的表决方式无法识别`
    if (passtype === 'rate' && !(Number(ipassrate) >= 1 && Number(ipassrate) <= 100))
      return say`${at}的通过比例必须在 1 到 100 之间`
    if (passtype !== 'count') return undefined
  }
  if (!(Number(ipasscount) >= 1)) return say`${at}的通过人数必须大于 0`
  const most = mostApprovers(db, data) ?? Infinity
  return Number(ipasscount) > most ? say`${at}的通过人数是 ${ipasscount}，审批人却只有 ${most} 人` : undefined
}

/** Without a value the branch would always be taken. */
function branchFault(at: At, data: NodeSettings, model: DataModel): Words | undefined {
  const fault = conditionFault(at, () => branchCondition(data), '转入条件', model)
  return fault ?? (branchCondition(data).tests.length ? undefined : say`${at}没有设置转入条件`)
}

function conditionFault(
  at: At,
  read: () => RecordCondition,
  title: string,
  model: DataModel,
): Words | undefined {
  const fault = faultIn(() => {
    for (const { body, condition } of read().tests) {
      checkCondition(condition, bodyFields(model, body) ?? refuse(say`没有表体[${body}]`), model)
    }
  })
  return fault && say`${at}的${title}无效：${fault}`
}

function approverFault(at: At, data: NodeSettings, model: DataModel): Words | undefined {
  switch (data.pertype) {
    case '1':
      return undefined
    case '2':
      return entriesFault(at, data.veryperson, '人员', model)
    case '3':
      return entriesFault(at, data.veryrole, '职位', model)
    case '8':
      return entriesFault(at, data.verygroup, '角色', model)
    case '4':
      return levelFault(at, data.depzg, data.depzgcond, model)
    case '7':
      return levelFault(at, data.depfg, data.depfgcond, model)
    case '5':
      if (!(Number(data.depdeep) >= 1)) return say`${at}的主管级别必须是数字`
      return data.depdeepcond?.trim() ? departmentFault(at, data.depdeepcond, model) : undefined
    case '6':
      return searchFault(at, () => personCondition(data), '人员条件', 'people', model)
    default:
      return say`${at}没有选择审批人`
  }
}

function levelFault(at: At, level: unknown, text: string | undefined, model: DataModel): Words | undefined {
  if (String(level) === '-1') return departmentFault(at, text, model)
  return Number(level) >= 1 ? undefined : say`${at}的主管级别必须是数字`
}

const departmentFault = (at: At, text = '', model: DataModel) =>
  searchFault(at, () => readFlowCondition(text), '部门条件', 'departments', model)

function searchFault(
  at: At,
  read: () => Condition | undefined,
  title: string,
  subject: Subject,
  model: DataModel,
): Words | undefined {
  const fault = faultIn(() => checkCondition(read() ?? refuse('没有设置'), subject, model))
  return fault && say`${at}的${title}无效：${fault}`
}

function entriesFault(
  at: At,
  entries: NodeSettings['veryperson'] = [],
  title: string,
  model: DataModel,
): Words | undefined {
  if (!entries.length) return say`${at}没有选择${title}`
  for (const entry of entries) {
    const fault = conditionFault(at, () => approverCondition(entry), `${title}条件`, model)
    if (fault) return fault
  }
  return undefined
}
