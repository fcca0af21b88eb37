import type { FlowDetail, FlowInUse } from '../flow/approval'
import type { OpReply } from '../reply'
import type { FlowReply } from './flow'

/** What a flow node asks of the fields while its approver works. */
export interface FieldRules {
  require?: string[]
  hiddenfield?: string[]
  editable?: string[]
}

export interface BodyFieldRules extends FieldRules {
  /** A data source. */
  bodyname: string
}

/** A branch of the tree in which people are picked. */
export interface Department {
  value: string
  label: string
  items?: Department[]
}

/** One step of one approver, or one person told, in a flow version. */
export interface ApprovalStep {
  cgrade: number | string
  cnodeid: string
  cnodename: string
  copercode: string
  copername: string
  cposname: string
  cstate: string
  cmemo: string
  ccheckmemo: string
  cactiontype: string
  bcheckjoin: string
  bdelegate: string
  bready: string
  /** The step waits for somebody who has left the company. */
  bleft?: string
  /** The user may hand it to others. */
  bredirect?: string
  bpass: string
  /** "1": the record can be returned to this step now. Some servers don't tell. */
  breturn?: string
  cverytype: string
  cimgurl: string
  csign: string
  curgtype: string
  curgmemo: string
  burgent: string
  /** Attachments as record text. */
  cfiles: string
  ddate: string
  dcompdate: string
  cversion: string
  cvoucherno: string
}

export interface StepsReply extends OpReply<ApprovalStep[]> {
  /** The log of the flow. */
  result1?: FlowNote[]
}

export interface FlowNote {
  ddate: string
  cmemo: string
}

/** One submission of a record. */
export interface FlowVersion {
  cversion: string
  dcommit: string
}

export interface WayReply extends OpReply<FlowDetail[]> {
  /** The record is approved. */
  passed?: boolean
}

export interface ApprovalFlowReply extends FlowReply {
  /** Some servers don't tell. */
  inuse?: FlowInUse | null
}

export interface ApprovalReply extends OpReply {
  /** 0 when the approval failed. */
  success?: number | string | boolean
}

/** The user's approval task on the loaded record. */
export interface ApprovalTaskInfo {
  verytype: string
  node: string
  detailid: string
  spkeyid: string
  bcheckjoin: string
}

/** What the flow node at work allows: `brefuse`, `bback`, `battch` "0" forbid, `sign` "1" demands. */
export interface TaskSettings {
  passmemo?: string
  rejectmemo?: string
  backmemo?: string
  brefuse?: string
  bback?: string
  sign?: string
  battch?: string
  bcheckjoin?: string
  /** "0": the record is somebody else's to take back. */
  bwithdraw?: string
}
