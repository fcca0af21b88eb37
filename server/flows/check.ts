/*
 * Checks an approval flow against its data model by walking depth first from the only start node
 * along its links. The size check comes first; then follow and enter share the nodes already
 * checked, the ids on the current path and the doubts. For nodes between start and end, missing
 * names are looked up before nodeFault asks the smaller functions, which return words and leave
 * refusing to checkFlow. The first fault ends the walk, while values that are merely unknown are
 * collected and returned.
 */
import { faultIn } from '../../common/fault'
import { sizeFault } from '../../common/flow/graph'
import { safeUrl } from '../../common/safe-url'
import { say, type Sentence, typed, type Words } from '../../common/sentence'
import type { DataModel } from '../company/model'
import type { Db } from '../core/database'
import { rememberedLookups, type Lookups } from '../core/lookups'
import { refuse } from '../core/operation'
import { mostApprovers } from './approvers'
import { conditionAt } from './conditions'
import {
  approverCondition,
  branchCondition,
  isVote,
  namedApprovers,
  nodeName,
  nodesAfter,
  type Flow,
  type FlowNode,
  type NodeSettings,
} from './flow'
import { crowdFault } from './route'
import { checkCondition, bodyFields, type Subject } from './matching'
import { knownTo, missingAt, type Missing } from './missing'
import { conditionsOf } from './node-conditions'
import { obstaclesIn, rightsFault, type FindObstacle } from './obstacles'

/** Every decision walks through the nodes that are left. */
export const largest = { nodes: 300, links: 600 }

export function checkSize(flow: Flow, model: DataModel): void {
  const fault = sizeFault(flow, largest)
  if (fault) refuse(say`审批流程“${model.title}”：${fault}`)
}

/**
 * Refuses what would stop a record on its way, or let it pass unasked, before the flow is published. Gives what is no fault
 * and may do so, too: values that none of those is which are known.
 */
export function checkFlow(db: Db, flow: Flow, model: DataModel, lookups = rememberedLookups(db)): Sentence[] {
  const fail = (text: Words): never => refuse(say`审批流程“${model.title}”：${text}`)
  checkSize(flow, model)
  const starts = flow.nodeList.filter((node) => node.meta.prop === 'start')
  const [start] = starts
  if (!start || starts.length > 1) return fail('必须有一个开始节点')

  const known = { ...knownTo(db, model, lookups), findObstacle: obstaclesIn(db, model) }
  const doubts: Sentence[] = []

  const checked = new Set<FlowNode>()
  /** The ids on the way to the node at hand. */
  const path = new Set<string>()

  /** The nodes to go on with. */
  function enter(node: FlowNode): FlowNode[] {
    const at = say`节点“${nodeName(node)}”`
    // A node on the path is in checked too, so this must come before the shortcut below, which
    // would pass over a loop. In a → b → a the second a fails here; where two branches meet again,
    // the node has left the path and is just skipped.
    if (path.has(node.id)) fail(say`${at}在一个循环中`)
    if (checked.has(node)) return []
    checked.add(node)
    if (node.meta.prop === 'end') return []
    const next = nodesAfter(flow, node.id)
    if (!next.length) fail(say`${at}没有下一个节点`)
    // A single next node may be of any kind. With two, a condition beside an end passes, a
    // condition beside an approval doesn't.
    if (next.length > 1 && next.some(({ meta }) => meta.prop !== 'condition' && meta.prop !== 'end')) {
      fail(say`${at}之后的分支只能是条件节点或结束节点`)
    }
    if (node === start) return next
    for (const { kind, setting, name } of missingAt(node, model, known)) {
      // fail never returns, so only unknown values get as far as the doubts.
      if (kind !== 'unknown') fail(say`${at}的${setting}中，${nouns[kind]}[${name}]不存在`)
      doubts.push(say`${at}的${setting}中，“${typed(name)}”不是已知的值，请核对`)
    }
    const fault = nodeFault(at, node, model, known)
    if (fault) fail(fault)
    return next
  }

  // The id stays on the path only while the nodes behind it are walked. Without the delete,
  // branches that meet again would be refused as a loop.
  function follow(node: FlowNode): void {
    const next = enter(node)
    path.add(node.id)
    next.forEach(follow)
    path.delete(node.id)
  }

  follow(start)
  // Compares node objects, not ids: nodesAfter has to hand out the flow's own nodes, or reached
  // ones would count as lost.
  const lost = flow.nodeList.find((node) => !checked.has(node))
  if (lost) fail(say`从开始节点不能到达${say`节点“${nodeName(lost)}”`}`)
  return doubts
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
function nodeFault(
  at: At,
  node: FlowNode,
  model: DataModel,
  { lookups, findObstacle }: { lookups: Lookups; findObstacle: FindObstacle },
): Words | undefined {
  const { meta } = node
  const { prop, data = {} } = meta
  if (prop === 'auto') return automaticFault(at, data)
  // The order matters: each check runs only if those before it found nothing, so nobody is counted
  // until approvers have been chosen.
  return (
    approverFault(at, data) ??
    conditionFault(at, node, model) ??
    crowdFault(at, meta, certainApprovers(lookups, data)) ??
    // The branch would always be taken.
    (prop === 'condition' && !branchCondition(data).tests.length ? say`${at}没有设置转入条件` : undefined) ??
    (prop === 'cc' ? undefined : decisionFault(at, lookups, prop, data)) ??
    rightsFault(at, data, findObstacle)
  )
}

/** How many are asked whatever the record says. */
function certainApprovers(db: Lookups, data: NodeSettings): number {
  // One entry with a condition makes the whole count 0, even beside entries without any, because a
  // record may leave that entry out. Approvers who aren't named give 0 as well.
  const isCertain = namedApprovers(data)?.entries.every((entry) => !approverCondition(entry).tests.length)
  return isCertain ? (mostApprovers(db, data) ?? 0) : 0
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
    // Written as a negation so that a missing or unreadable rate, which becomes NaN, is refused
    // too. 1 and 100 pass, 0.5 doesn't.
    if (passtype === 'rate' && !(Number(ipassrate) >= 1 && Number(ipassrate) <= 100))
      return say`${at}的通过比例必须在 1 到 100 之间`
    // Votes by all or by rate need no number of people. Votes by count go on to the checks that
    // nodes without a vote get.
    if (passtype !== 'count') return undefined
  }
  if (!(Number(ipasscount) >= 1)) return say`${at}的通过人数必须大于 0`
  // Where the number of approvers can't be told, there is no upper limit: 3 needed of 2 is
  // refused, 3 of an unknown number passes.
  const most = mostApprovers(db, data) ?? Infinity
  return Number(ipasscount) > most ? say`${at}的通过人数是 ${ipasscount}，审批人却只有 ${most} 人` : undefined
}

/** Why one of the node's conditions can't be asked when a record is on its way. */
function conditionFault(at: At, node: FlowNode, model: DataModel): Words | undefined {
  const subjects = { record: undefined, people: 'people', departments: 'departments' } as const
  for (const [title, owner, place, subject] of conditionsOf<Subject | undefined>(node, subjects)) {
    const fault = faultIn(() => {
      const { tests } = conditionAt(owner, place)
      // Superiors one after another need no end. Nobody else is found without a condition.
      if (!tests.length && subject && node.meta.data?.pertype !== '5') refuse('没有设置')
      // Conditions on people or departments bring their subject along; only those on the record
      // look up the fields of the body they name.
      for (const { body, condition } of tests)
        checkCondition(condition, subject ?? bodyFields(model, body) ?? refuse(say`没有表体[${body}]`), model)
    })
    if (fault) return say`${at}的${title}无效：${fault}`
  }
  return undefined
}

const namedTitles = { person: '人员', position: '职位', role: '角色' }

function approverFault(at: At, data: NodeSettings): Words | undefined {
  const named = namedApprovers(data)
  if (named) return named.entries.length ? undefined : say`${at}没有选择${namedTitles[named.kind]}`
  switch (data.pertype) {
    case '1':
    case '6':
      return undefined
    case '4':
      return levelFault(at, data.depzg, -1)
    case '7':
      return levelFault(at, data.depfg, -1)
    case '5':
      return levelFault(at, data.depdeep)
    default:
      return say`${at}没有选择审批人`
  }
}

/**
 * Without nearest, only levels from 1 up pass. With nearest at -1, -1 passes as well, but 0 and
 * text that is no number never do.
 */
const levelFault = (at: At, level: unknown, nearest?: number): Words | undefined =>
  Number(level) >= 1 || Number(level) === nearest ? undefined : say`${at}的主管级别必须是数字`
