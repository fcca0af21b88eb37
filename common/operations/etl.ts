import type { Stamped, Tried } from '../wire/stamp'
import { get, post } from './way'

export const etlOperations = {
  dataCore_nodedata: get<{ ver: string; nodeid: string }>(),
  datacore_schema: get<{ data: string }>(),
  datacore_test: get<{ taskcode: string }>(),
  sysrun_conninfo: post(),
  sysrun_getpro: post<{ code: string }>(),
  sysrun_getproflow: get<{ code: string }>(),
  sysrun_processflowpub: post<Stamped & { code: string }>(),
  sysrun_processpub: post<Stamped & { code: string }>(),
  sysrun_savepro: post<Stamped & Tried & { code: string; name: string; memo: string }>(),
  sysrun_saveprodata: post<Stamped & Tried & { code: string; data: string; paralist: string }>(),
  sysrun_saveproflowdata: post<Stamped & Tried & { code: string; data: string; paralist: string }>(),
  sysrun_tasklist: get<{ code: string }>(),
}
