import type { SchemaColumn } from '../etl/field-lists'
import type { ProcessHeader } from '../etl/process'
import type { OpReply } from '../reply'
import type { Connection, ListedProcess, ProcessReply, TrialReply } from '../wire/etl'
import type { Stamped, StampedReply, Tried } from '../wire/stamp'
import { get, post, type Nothing } from './way'

interface SentGraph extends Stamped, Tried {
  code: string
  data: string
  paralist: string
}

export const etlOperations = {
  /** The rows that a node had in a trial. */
  dataCore_nodedata: get<{ ver: string; nodeid: string }, Record<string, unknown>[] | null>(),
  /** The columns that a node can read; `data` is the text of its `EtlMeta`, and its query may name parameters of the page. */
  datacore_schema: get<{ data: string; paralist: string }, OpReply<SchemaColumn[]>>(),
  datacore_test: get<{ taskcode: string }, TrialReply>(),
  sysrun_conninfo: post<Nothing, OpReply<Connection[]>>(),
  sysrun_getpro: post<{ code: string }, ProcessReply>(),
  sysrun_getproflow: get<{ code: string }, ProcessReply>(),
  sysrun_processflowpub: post<Stamped & { code: string }, StampedReply>(),
  sysrun_processpub: post<Stamped & { code: string }, StampedReply>(),
  sysrun_savepro: post<Stamped & Tried & ProcessHeader, StampedReply>(),
  sysrun_saveprodata: post<SentGraph, StampedReply>(),
  sysrun_saveproflowdata: post<SentGraph, StampedReply>(),
  sysrun_tasklist: get<{ code: string }, OpReply<ListedProcess[]>>(),
}
