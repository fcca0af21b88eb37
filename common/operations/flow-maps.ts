/*
 * Types the requests that load, save and test flow maps and rule flows, with look-ups of forms and
 * fields beside them. Both saves send the same `SentFlow` and get a stamped reply.
 */
import type { ListedField, NodeRecords } from '../flow/map'
import type { OpReply } from '../reply'
import type { FlowReply, ListedForm } from '../wire/flow'
import type { Stamped, StampedReply, Tried } from '../wire/stamp'
import { post } from './way'

interface SentFlow extends Stamped, Tried {
  flowcode: string
  data: string
}

interface RelatedReply extends OpReply<NodeRecords[]> {
  /** The node of the record that was asked about. */
  result1?: { curnodeid?: string }
}

/**
 * `flowOperations` is spread after this table, so for a key in both the later entry would silently
 * win: `sysrun_getvofields1` here and `sysrun_getvofields` there have to stay distinct.
 */
export const flowMapOperations = {
  sysrun_computeflowmap: post<{ flowcode: string; vo: string; formid: string; key: string }, RelatedReply>(),
  /** "1" as `bshow`: to be looked at. */
  sysrun_getflowmap: post<{ flowcode: string; bshow?: string }, FlowReply>(),
  sysrun_getformbymodel: post<{ vo: string }, OpReply<ListedForm[]>>(),
  sysrun_getruleflow: post<{ flowcode: string }, FlowReply>(),
  sysrun_getvofields1: post<{ voucherno: string }, ListedField[]>(),
  sysrun_saveflowmap: post<SentFlow, StampedReply>(),
  sysrun_saveruleflow: post<SentFlow, StampedReply>(),
  sysrun_testflowmap: post<{ flowcode: string }>(),
}
