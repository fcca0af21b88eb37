import type { OpReply } from '../reply'
import type { PlatformFunction } from '../wire/designing'
import type { ParameterDefinition } from '../wire/data-set'
import type { Stamped, Tried } from '../wire/stamp'
import { get, post, type Nothing } from './way'

export const designingOperations = {
  design_datamodel: get<{ formid: string }>({ calledBy: 'sysdesign_datamodel', typeid: false }),
  sysrun_deldatacollection: post<{ ds: string }>({ typeid: false }),
  sysrun_entity: post<{ vo: string; btb: string }>(),
  sysrun_formula: get<Nothing, OpReply<PlatformFunction[]>>({ typeid: false }),
  sysrun_getcodedemo: post(),
  sysrun_getdatacollection: get<{ formid: string }>({ typeid: false }),
  sysrun_getdatalistlist: post<{ psize: number; pnum: number; filter: string }>({ typeid: false }),
  sysrun_getdesigns: post<{ descending: number; search: string; kind: string; order: string; page: number }>({
    typeid: false,
  }),
  sysrun_getdmlist: post<{ psize: number; pnum: number; filter: string }>({ typeid: false }),
  sysrun_getreferformlist: post<{ psize: number; pnum: number; filter: string }>({ typeid: false }),
  sysrun_getreferlist: post<{ psize: number; pnum: number; filter: string; type?: string }>({
    typeid: false,
  }),
  sysrun_newdesign: post<Tried & { kind: string; code: string; title: string; model: string }>({
    typeid: false,
  }),
  sysrun_savecodedemo: post<Stamped & Tried & { doc: string }>(),
  sysrun_savedatacollection: post<Tried & { ds: string }>({ typeid: false }),
  sysrun_tableaudit: get(),
  sysrun_viewaudit: get(),
  sysrun_viewtext: get<{ name: string }>(),
  vue_delformpara: post<Stamped & { formid: string; paraname: string }>(),
  vue_getformpara: post<{ formid: string }, OpReply<ParameterDefinition[]>>(),
  vue_saveformpara: post<Tried & { formid: string; parainfo: string }>(),
}
