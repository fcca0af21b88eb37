import type { StampedReply } from './stamp'

/** A flow that somebody draws: how records are approved or belong together, or what follows from their fields. */
export interface StoredFlow {
  /** Text of its graph. */
  cflowdata?: string
  /** Not every server names what it sends. */
  cflowname?: string | undefined
  /** The data model that the flow belongs to. */
  cvoucherno?: string | undefined
  cvouchername?: string | undefined
}

export type FlowReply = StampedReply<StoredFlow | null>

/** A form over a data model. */
export interface ListedForm {
  formid: string
  ctitle: string
}
