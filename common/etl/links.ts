/*
 * Decides whether a link may be drawn between two nodes of a graph. `linkFault` gathers both ends,
 * the graph and the inputs that the end already has, and puts them to an ordered list of rules.
 * The first rule that holds supplies the text and tone of the refusal.
 */
import { say, type Words } from '../sentence'
import type { EtlNode } from './process'
import { inputsOf, type NodesAndLinks } from './sources'

/** Why a link can't be drawn. Some have no text: they are refused without a word. */
export interface LinkFault {
  text: Words
  tone: FaultTone
}

type FaultTone = 'note' | 'warning' | 'failure'

/**
 * Held against the start of a link that leads to a `sum` or a `union`.
 */
const databaseKinds = new Set(['tablein', 'sqlin', 'link', 'sum', 'union'])

/** Notes stand for themselves. */
export const outputIntercept = ({ meta }: EtlNode): boolean => meta.prop !== 'desc'

/**
 * True means that the link is refused.
 */
type Rule = (ends: { start: EtlNode; end: EtlNode; inputs: EtlNode[]; graph: NodesAndLinks }) => boolean

const nodeTypeOf = ({ meta }: EtlNode) => meta.name
/**
 * An absent connection becomes an empty text, so two nodes without one count as being on the same.
 */
const connectionOf = ({ meta }: EtlNode) => String(meta.conncode ?? '')
const joinsTables = (node: EtlNode) => nodeTypeOf(node) === 'link' || nodeTypeOf(node) === 'union'

/** The first that holds refuses the link. */
const rules: readonly [holds: Rule, text: string | ((start: EtlNode) => Words), tone?: FaultTone][] = [
  [
    ({ start, graph }) => graph.linkList.some(({ startId }) => startId === start.id),
    ({ meta }) => say`节点${meta.desc}只能有一条连出线`,
    'warning',
  ],
  [({ start }) => nodeTypeOf(start) === 'dataout', '结果集输出节点不允许添加后续节点', 'warning'],
  [
    ({ end, inputs }) => nodeTypeOf(end) === 'dataout' && inputs.length > 0,
    '结果集输出节点只能有一个前置节点',
    'warning',
  ],
  [
    ({ start, end }) => nodeTypeOf(end) === 'union' && !databaseKinds.has(nodeTypeOf(start)),
    '数据库聚合节点前置只能是:数据库表关联 表/视图输入 SQL输入 聚合 合并 之一',
    'failure',
  ],
  [
    ({ start, end }) => nodeTypeOf(end) === 'sum' && !databaseKinds.has(nodeTypeOf(start)),
    '数据库聚合节点前置只能是:数据库表关联 表/视图输入 SQL输入 数据库表关联 数据库表合并 之一',
    'failure',
  ],
  [({ start, end }) => nodeTypeOf(start) === nodeTypeOf(end) && start.meta.prop === 'in', ''],
  [({ end, inputs }) => nodeTypeOf(end) === 'link1' && inputs.length >= 2, '只允许2张表关联', 'warning'],
  [
    ({ start, end }) => joinsTables(end) && nodeTypeOf(start) !== 'tablein' && nodeTypeOf(start) !== 'sqlin',
    '不允许关联或合并',
    'failure',
  ],
  [
    ({ start, end, inputs }) =>
      joinsTables(end) && inputs.some((input) => connectionOf(input) !== connectionOf(start)),
    '不同数据库之间无法关联或合并',
    'failure',
  ],
]

/** Why no link may lead from one node to the other, if so. */
export function linkFault(start: EtlNode, end: EtlNode, graph: NodesAndLinks): LinkFault | undefined {
  // These are the inputs before the new link, so a `link1` that has two refuses the third.
  const ends = { start, end, graph, inputs: inputsOf(graph, end) }
  // An `excelin` drawn to a `union` breaks two rules, and only the earlier one is reported. The
  // order of the rules decides what the user reads.
  const broken = rules.find(([holds]) => holds(ends))
  if (!broken) return undefined
  const [, text, tone = 'note'] = broken
  // An empty text is still a fault, so callers must go by the object and not by its text to know a
  // refused link.
  return { text: typeof text === 'string' ? text : text(start), tone }
}
