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

/** What a flow asks about the record and about people. */
export interface World {
  meets: (condition: RecordCondition) => boolean
  /** One list of people for each step that the node takes. */
  peopleAt: (node: FlowNode) => string[][]
  /** Does what an automatic node is there for. When that fails, nothing of what led to it happens. */
  act: (node: FlowNode) => void
  /** Tells what the record says now: two answers are the same as long as nobody has changed it. */
  content: () => string
  nameOf: (person: string) => string
}

/** The steps behind a node, as the record stands now. */
export function stepsAfter(flow: Flow, id: string, world: World): Step[] {
  const next = nextNode(flow, id, world)
  return next ? stepsFrom(flow, next, world) : []
}

/** The steps from a node on, whether its entry condition holds or not. */
export function stepsFrom(flow: Flow, node: FlowNode, world: World): Step[] {
  const { prop, data = {} } = node.meta
  if (prop === 'end') return []
  const isEntered = world.meets(entryCondition(data))
  const lists = isEntered ? world.peopleAt(node) : []
  return [
    ...lists.filter((people) => people.length).map((people) => ({ node, people })),
    ...stepsAfter(flow, node.id, world),
  ]
}

/** The first branch whose condition holds, or else the way without a condition. */
function nextNode(flow: Flow, id: string, { meets }: World): FlowNode | undefined {
  const choices = nodesAfter(flow, id)
  const isOpen = ({ meta }: FlowNode) => meta.prop === 'condition' && meets(branchCondition(meta.data ?? {}))
  const from = nodeOf(flow, id)
  return (
    choices.find(isOpen) ??
    choices.find(({ meta }) => meta.prop !== 'condition') ??
    refuse(`流程在“${from ? nodeName(from) : '开始'}”之后没有符合条件的分支，请联系流程设计人员`)
  )
}
