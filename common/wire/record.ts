import type { OpReply } from '../reply'
import type { ApprovalTaskInfo, BodyFieldRules, FieldRules, TaskSettings } from './approval'

/**
 * What a client says of a record's head or of one of its lines, on its way to the tables. A field that is absent is not
 * meant, and keeps what is stored; `null` empties it. So no value here is `undefined`, which JSON would leave out.
 */
export type RowFromClient = Record<string, NonNullable<unknown> | null>

export interface RecordFromClient {
  head: RowFromClient
  /** New and changed rows by body. */
  bodies: Record<string, RowFromClient[]>
  deleted: Record<string, RowFromClient[]>
}

/** What a refused save tells beside its reason. */
export interface SaveRefusal {
  /** An earlier save has stored the record under it. */
  KeyID?: string
  /** For which its user works by now: the new record was entered for another company. */
  company?: string
}

/** Fields that a form may still ask for, while its model has lost them: of the head, and of the bodies by their names. */
export interface LostFields {
  head: string[]
  bodies: Record<string, string[]>
}

/** A record as the server sends it: its head, none or one row, and the rows of each body. */
export type RecordData = Record<string, Record<string, unknown>[] | undefined>

export interface RecordReply extends OpReply<{
  data?: RecordData
  approveset?: TaskSettings
  fieldinfo?: { head?: FieldRules[]; body?: BodyFieldRules[] }
  /** Why the task that the page was opened for waits no more. */
  ended?: string | undefined
}> {
  result1?: ApprovalTaskInfo | null
}

/** What somebody did with a record. */
export interface RecordLogLine {
  ddate: string
  cmemo: string
  /** "add", "edit", "view" or "flow". */
  ctype?: string | undefined
  copercode: string
  copername?: string | undefined
}
