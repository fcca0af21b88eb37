import type { FlowGraph, FlowNode } from './graph'
import type { ListedField } from './map'

/** What records of a model are checked for, one node after another. */
export type RuleFlow = FlowGraph<RuleMeta, { title?: string }>
export type RuleNode = FlowNode<RuleMeta>

export type RuleKind = 'vovalidate' | 'sqlvalidate' | 'sqlexec' | 'voupdate' | 'for' | 'webapi'

export interface RuleMeta {
  prop: RuleKind | 'start' | 'end'
  name?: string
  desc?: string
  id: string
  title?: string
  onway?: string
  data?: RuleNodeData
}

export interface RuleNodeData {
  params?: RuleParameter[]
  rules?: (RecordRule & QueryRule)[]
}

export interface RuleParameter {
  paraname?: string
  /** Where its value comes from; "" for a fixed value. */
  paratype?: '' | 'head' | 'sum' | 'max' | 'min' | 'avg' | 'expression'
  dbtype?: 'number' | 'string' | 'date'
  /** The fixed value, or the text of the expression. */
  paravalue?: string
  /** The title of the body whose rows are summed up. */
  tabtext?: string
  field?: string
}

/** Of a node "vovalidate": where the conditions hold, the conclusions must. Both are about the node's parameters. */
export interface RecordRule {
  conditions?: RuleLine[]
  validates?: (RuleLine & { errmsg?: string })[]
}

/** Of a node "sqlvalidate": looks for records of another model, or asks the database. */
export interface QueryRule {
  linktype?: 'vo' | 'sql'
  voucherno?: string
  fields?: ListedField[]
  conditions?: RuleLine[]
  sql?: string
}

export interface RuleLine {
  and?: string
  left?: string
  field?: string
  /** A template of `condition/comparisons`, or a bare "=". */
  compare?: string
  value?: string
  right?: string
}
