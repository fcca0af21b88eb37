import type { ConditionRow } from './conditions'
import type { FlowGraph, FlowNode } from './graph'

/** How records of a model are approved, as its designer stores it. */
export type ApprovalFlow = FlowGraph<ApprovalMeta, { desc?: string }>
export type ApprovalNode = FlowNode<ApprovalMeta>

export type NodeKind = 'start' | 'condition' | 'approval' | 'cc' | 'work' | 'auto' | 'end'

export interface ApprovalMeta {
  prop: NodeKind
  /** The kind's name, above the node. */
  name?: string
  /** What the designer calls the node. */
  desc?: string
  /** Shown to the designer; tasks and links name the node by its own `id`. */
  id?: string
  /** "1": on the way of a record that was tried or is shown. */
  onway?: string
  data?: NodeSettings
}

/** Numbers may be texts, flags "1", 1 or true. */
export interface NodeSettings {
  /** How approvers are found: `approversOf` on the server has the meanings. */
  pertype?: string
  veryperson?: ApproverEntry[]
  veryrole?: ApproverEntry[]
  verygroup?: ApproverEntry[]
  /** Which head, or which leader in charge, counted upwards; "-1": the nearest whose department meets the condition. */
  depzg?: number | string
  depzgcond?: string
  depfg?: number | string
  depfgcond?: string
  /** Heads one after another, up to this level or the department that meets the condition. */
  depdeep?: number | string
  depdeepcond?: string
  /** Whoever meets this: lines or text. */
  cond?: string
  arrpercond?: ConditionRow[]
  spcondguide?: string
  /** Reminders beside the message: by the phone app, mail and text message. */
  bwx?: unknown
  bemail?: unknown
  bmobile?: unknown
  notcombine?: unknown
  bsign?: unknown
  /** The node is passed over unless this holds. */
  incond?: string
  arrincond?: ConditionRow[]
  incondguide?: string
  inguidetype?: string
  /** The branch that begins here is taken where this holds. */
  ifcond?: string
  arrifcond?: ConditionRow[]
  ifcondguide?: string
  ifguidetype?: string
  editinfo?: FieldRight[]
  /** Markup for the approvers. */
  notice?: string
  /** Every approver votes. */
  checkjoin?: unknown
  passtype?: 'all' | 'count' | 'rate'
  ipasscount?: number | string
  ipassrate?: number | string
  allreject?: unknown
  passway?: 'end' | 'next'
  notpassway?: 'reject' | 'next'
  ihour?: number | string
  /** What an automatic node does. */
  eventtype?: 'calldll' | 'callapi' | 'outflow'
  weburl?: string
  webapiwait?: unknown
  assmname?: string
  classname?: string
}

/** Somebody chosen by the designer, with what the picker listed, and when they count. */
export interface ApproverEntry {
  copercode?: string
  copername?: string
  cposcode?: string
  cposname?: string
  cgroupcode?: string
  cgroupname?: string
  cond?: string
  arrcond?: ConditionRow[]
  condguide?: string
  guidetype?: string
}

/** What approvers may do with a field of the record, or must. */
export interface FieldRight {
  FieldName: string
  FieldTitle?: string
  /** "是" for a field of the head. */
  IsHead?: string
  /** The body that the field belongs to, with its title. */
  ViewName?: string
  Tabtext?: string
  Editable?: unknown
  Notnull?: unknown
  Hidden?: unknown

  // Told with the fields of a model, and not stored.
  /** The paths of the fields that forms change with it. */
  Following?: string[]
  /** No form over the model shows it. */
  Absent?: boolean
}

/** The body that a field belongs to; empty for the head. */
export const bodyOf = ({ IsHead, ViewName = '' }: Pick<FieldRight, 'IsHead' | 'ViewName'>): string =>
  IsHead === '是' ? '' : ViewName

/** What guided conditions about people may name. */
export const personFields = [
  { code: 'copercode', name: '人员编号' },
  { code: 'copername', name: '人员名称' },
  { code: 'cdepcode', name: '部门编号' },
  { code: 'ccorpcode', name: '组织编号' },
  { code: 'cposition', name: '职位编号' },
] as const

/** A row of a record's way, for the test run and the progress view. */
export interface FlowDetail {
  /** The node's `id`. */
  cnodeid: string
  copername: string
  igrade: number
  /** "1": waits for this person now. */
  bready: string
  bpass: string
  /** "notice" for people who are only told. */
  cverytype: string
  cmemo: string
  ddate: string
  dcompdate: string
  cstate: string
}

/** What became of a record that was submitted for a try. */
export interface FlowTrial {
  flowdetail: FlowDetail[]
  /** Whether it passes when everybody agrees. */
  passed: boolean
}

/** The flow that records take now, as its designer is told of it. */
export interface FlowInUse {
  /** Counts the publications of its data model. */
  version: number
  time: string
  /** Who published it; empty when nobody knows. */
  person: string
  /** How many records are on their way, by this or by an earlier flow. */
  running: number
  /** 1 when nobody has saved another one since, so that a publication would replace nothing. */
  latest?: number
}
