import type { OpReply } from '../reply'

/** What opening the record of a task takes. */
export interface RecordPlace {
  /** The data model of its record; `cvoucherid` is the record's key. */
  cvoucherno: string
  cvoucherid: string
  cnodeid: string
  cversion: string
  /** The form that shows the record, if one does. */
  cformid: string
  /** The key where no node waits. */
  keyid: string
}

export interface ListedTask extends RecordPlace {
  /** Who submitted the record, and when. */
  ccommit: string
  dcommit: string
}

/** A task or a notice, in the server's words. All values are texts. */
export interface WaitingTask extends ListedTask, Urgency {
  ctitle: string
  /** Markup that the submitter had a part in. */
  cdescription: string
  bs_flowdetail_autoid: string
  /** How often approvers have changed the record. Some servers don't tell. */
  changes?: string
  /** "1" where the step wants a signature, which only the open record takes. Some servers don't tell. */
  bsign?: string
}

/** The data model of some tasks. */
export interface TaskGroup {
  cvoucherno: string
  ctitle: string
}

export interface WorkReply extends OpReply<{ main?: TaskGroup[]; children?: WaitingTask[] }> {
  result1?: WorkTotals
}

/** Which page of the tasks that are done. */
export interface DoneQuestion {
  page: number
  pagesize: number
  bdate: string
  edate: string
  /** What the user looks for. */
  memo: string
}

export interface DoneItem extends ListedTask {
  title: string
  des: string
  /** Names the decision when it is taken back. */
  version: string
  /** What the user has decided, and where the record stands. Some servers don't tell. */
  decided?: string
  cstate?: string
}

export interface DoneReply extends OpReply<DoneItem[]> {
  result1?: { pagecount?: number }
}

/** What the inbox's pages go by. The values are texts. */
export interface Urgency {
  bhold: string
  curgtype: string
  burgent: string
}

const is = (value: unknown, wanted = '') => String(value ?? '').trim() === wanted

/** A held and urgent task stands on both pages, unless its approver was urged. */
export const workPages = {
  normal: ({ bhold, curgtype, burgent }: Urgency) => !is(bhold, '1') && is(curgtype) && !is(burgent, '1'),
  urgent: ({ curgtype, burgent }: Urgency) => !is(curgtype) || is(burgent, '1'),
  held: ({ bhold, curgtype }: Urgency) => is(bhold, '1') && is(curgtype),
}

/** How many tasks there are, of which an answer may hold only the newest. Some servers don't tell. */
export interface WorkTotals {
  /** Those of the normal page, by data model. */
  groups: Record<string, number>
  urgent: number
  held: number
}
