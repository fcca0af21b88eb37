import { refuse } from '../core/operation'
import type { RecordCondition } from './conditions'
import {
  branchCondition,
  entryCondition,
  nodeOf,
  nodesAfter,
  nodeName,
  type Flow,
  type FlowNode,
} from './flow'

/** A node on a record's way, with the people who act there together. */
export interface Step {
  node: FlowNode
  people: string[]
}

/** All that a record's way asks of people and tells them: every decision reads it. */
export const mostTasks = 3000
export const tooManyTasks = `一张单据的审批和知会合计最多 ${mostTasks} 人次`
/** How many people decide together; copies may go to all. */
export const mostDeciding = 500

/** Why so many people can't be asked or told in one step. */
export function crowdFault({ prop }: FlowNode['meta'], people: number): string | undefined {
  const most = prop === 'cc' ? mostTasks : mostDeciding
  return people > most ? `有 ${people} 人，最多 ${most} 人` : undefined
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

/** The steps behind a node, as the record stands now. */
export const stepsAfter = (flow: Flow, id: string, world: World): Step[] =>
  stepsFrom(flow, nextNode(flow, id, world), world)

/** The steps from a node on, whether its entry condition holds or not. */
export function stepsFrom(flow: Flow, first: FlowNode, world: World): Step[] {
  const steps: Step[] = []
  let tasks = 0
  for (let node = first; node.meta.prop !== 'end'; node = nextNode(flow, node.id, world)) {
    if (!world.meets(entryCondition(node.meta.data ?? {}))) continue
    for (const people of world.peopleAt(node)) {
      const crowded = crowdFault(node.meta, people.length)
      if (crowded) refuse(`流程节点“${nodeName(node)}”${crowded}`)
      tasks += people.length
      if (people.length) steps.push({ node, people })
    }
    if (tasks > mostTasks) refuse(tooManyTasks)
  }
  return steps
}

/** The first branch whose condition holds, or else the way without a condition. */
function nextNode(flow: Flow, id: string, { meets }: World): FlowNode {
  const choices = nodesAfter(flow, id)
  const isOpen = ({ meta }: FlowNode) => meta.prop === 'condition' && meets(branchCondition(meta.data ?? {}))
  const from = nodeOf(flow, id)
  return (
    choices.find(isOpen) ??
    choices.find(({ meta }) => meta.prop !== 'condition') ??
    refuse(`流程在“${from ? nodeName(from) : '开始'}”之后没有符合条件的分支，请联系流程设计人员`)
  )
}
