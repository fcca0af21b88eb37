import { isOn } from '../../common/design'
import { faultIn } from '../../common/fault'
import { say, type Sentence, type Words } from '../../common/sentence'
import { refuse, Refused } from '../core/operation'
import { followsRecord } from './approvers'
import type { RecordCondition } from './conditions'
import {
  branchCondition,
  entryCondition,
  isBranch,
  nodeOf,
  nodesAfter,
  nodeName,
  type Flow,
  type FlowNode,
} from './flow'

/** A node on a record's way, with the people who act there together. */
interface Step {
  node: FlowNode
  people: string[]
}

/** All that a record's way asks of people and tells them: every decision reads it. */
export const mostTasks = 3000
export const tooManyTasks = say`一张单据的审批和知会合计最多 ${mostTasks} 人次`
/** How many people decide together; copies may go to all. */
export const mostDeciding = 500

/** Why so many people can't be asked or told in one step. */
export function crowdFault(node: Words, { prop }: FlowNode['meta'], people: number): Words | undefined {
  const most = prop === 'cc' ? mostTasks : mostDeciding
  return people > most ? say`${node}有 ${people} 人，最多 ${most} 人` : undefined
}

/** What a flow asks about the record and about people. */
export interface World {
  meets: (condition: RecordCondition) => boolean
  /** One list of people for each step that the node takes. */
  peopleAt: (node: FlowNode) => string[][]
  /**
   * Does what an automatic node is there for, and tells whether the record may be another one now. When that fails,
   * nothing of what led to it happens.
   */
  act: (node: FlowNode) => boolean
  /** Tells what the record says now: two answers are the same as long as nobody has changed it. */
  content: () => string
  nameOf: (person: string) => string
}

/** What a way depends on. */
export type Asked = Pick<World, 'meets' | 'peopleAt'>

/** A record's way as far as it can be told now. */
export interface Way {
  steps: Step[]
  /** Where it leads on depends on what somebody on it may still write into the record. */
  isOpen: boolean
  /** Why it leads nowhere as yet. */
  stop?: Undecided
}

/** Whom a node has asked, or was to ask, step by step, when the record last came to it. */
export type Expected = (node: string) => string[][]

/** What the record doesn't say yet may still be written on its way. */
class Undecided extends Refused {
  /** `asked` are the conditions of which it meets none, where that is the reason. */
  constructor(
    said: Sentence,
    readonly asked: readonly RecordCondition[] = [],
  ) {
    super(said)
  }
}

/** The way behind a node, as the record stands now, with the steps that lead to it. */
export function wayAfter(
  flow: Flow,
  id: string,
  world: Asked,
  expected: Expected = () => [],
  before: Step[] = [],
): Way {
  const steps = [...before]
  try {
    follow(flow, id, world, expected, steps)
    return { steps, isOpen: false }
  } catch (error) {
    if (error instanceof Undecided && steps.some(mayWrite)) return { steps, isOpen: true, stop: error }
    throw error
  }
}

/** The way from a node that somebody has sent the record back to: it is asked whatever the flow would say now. */
export function wayBackTo(flow: Flow, node: FlowNode, world: World, expected: Expected): Way {
  const named = stepsAt(node, world, expected, true)
  const steps = named.length ? named : expected(node.id).map((people) => ({ node, people }))
  return wayAfter(flow, node.id, world, expected, steps)
}

function follow(flow: Flow, id: string, world: Asked, expected: Expected, steps: Step[]): void {
  for (
    let node = nextNode(flow, id, world);
    node.meta.prop !== 'end';
    node = nextNode(flow, node.id, world)
  ) {
    const { meta } = node
    const isEntered = answerAt(node, '入口条件', () => world.meets(entryCondition(meta.data ?? {})))
    if (isEntered) steps.push(...stepsAt(node, world, expected))
    if (tasksIn(steps) > mostTasks) refuse(tooManyTasks)
  }
}

const mayWrite = ({ node: { meta } }: Step): boolean =>
  meta.data?.eventtype === 'calldll' || Boolean(meta.data?.editinfo?.some(({ Editable }) => isOn(Editable)))

/**
 * Whoever answers to nobody needs no superior's approval, and copies may find nobody. Where the company has changed so that
 * a node names nobody any more, those are asked whom it named before: they can hand over.
 */
function stepsAt(node: FlowNode, world: Asked, expected: Expected, isChosen = false): Step[] {
  const named = answerAt(node, '审批人', () => world.peopleAt(node))
  const isNamed = !named.length || named.some((people) => people.length) || node.meta.prop === 'cc'
  const isUndecided = !isChosen && followsRecord(node.meta.data ?? {})
  const lists = isNamed ? named : isUndecided ? [] : expected(node.id)
  if (!isNamed && !lists.length) {
    const fault = say`流程节点“${nodeName(node)}”没有审批人，请联系流程设计人员`
    if (isUndecided) throw new Undecided(fault)
    refuse(fault)
  }
  return lists.flatMap((people) => {
    const crowded = crowdFault(say`流程节点“${nodeName(node)}”`, node.meta, people.length)
    if (crowded) refuse(crowded)
    return people.length ? { node, people } : []
  })
}

const tasksIn = (steps: Step[]): number => steps.reduce((sum, { people }) => sum + people.length, 0)

/** What can't be answered, because the company has lost what the node names, stops the record and is told. */
function answerAt<Answer>(node: FlowNode, setting: string, ask: () => Answer): Answer {
  const answers: Answer[] = []
  const fault = faultIn(() => answers.push(ask()))
  if (fault) {
    refuse(
      say`流程节点“${nodeName(node)}”的${setting}无法判断：${fault}。请联系流程设计人员修改流程；重新发布后，审批中的单据需要退回并重新提交`,
    )
  }
  return answers[0] as Answer
}

/** The first branch whose condition holds, or else the way without a condition. */
function nextNode(flow: Flow, id: string, { meets }: Asked): FlowNode {
  const choices = nodesAfter(flow, id)
  const isOpen = (node: FlowNode) =>
    isBranch(node) && answerAt(node, '转入条件', () => meets(branchCondition(node.meta.data ?? {})))
  const next = choices.find(isOpen) ?? choices.find(({ meta }) => meta.prop !== 'condition')
  if (next) return next
  const from = nodeOf(flow, id)
  throw new Undecided(
    say`流程在“${from ? nodeName(from) : '开始'}”之后没有符合条件的分支，请联系流程设计人员`,
    choices.map(({ meta }) => branchCondition(meta.data ?? {})),
  )
}
