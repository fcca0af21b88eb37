import type { OpReply } from '../reply'
import type { RecordData } from '../wire/record-data'
import type { DesignReply } from '../wire/form'
import type { Stamped, Tried } from '../wire/stamp'
import { get, post } from './way'

export const formOperations = {
  clearuserdefcolumndata: post<{ gridkey?: string; formid: string }>({ typeid: false }),
  docompute: post<{ code: string }>({ plain: true }),
  exreflection: post<{ assembly: string; classname: string; method: string; para: string }>({
    calledBy: 'reflection',
  }),
  getuserdefcolumndata: post<{ gridkey?: string; formid: string }>({ typeid: false }),
  getuserdeffilter: post<{ gridkey: string; formid: string }>({ typeid: false }),
  savetemp: post<{ data: string }>(),
  saveuserdefcolumndata: post<{ gridkey?: string; formid: string }>({ typeid: false }),
  saveuserdeffilter: post<{ gridkey: string; formid: string; data: string }>({ typeid: false }),
  sysrun_commitform: post<{ formid: unknown }>(),
  sysrun_copyform: post<Tried & { formid: string; newformname: string }>(),
  sysrun_copyvouher: post<{ vo: string; key: string; bodyf: string }, OpReply<{ data?: RecordData }>>({
    typeid: false,
  }),
  sysrun_deletetempdata: post<{ keyid: string }>(),
  sysrun_deletevo: post<{ zolva_timstamp?: unknown; vo: string; key: string }>(),
  sysrun_delfiltersolution: post<{ key: string }>(),
  sysrun_editform: post<{ formid: unknown }>(),
  sysrun_formdata: get<{ gkeys?: string; formid: string; srvtype?: string }>({ typeid: false }),
  sysrun_getcss: post<Stamped>(),
  sysrun_getfiltersolution: post<{ gridkey: string; formid: string }>(),
  sysrun_getfiltersolution1: post<{ gridkey: string; formid: string }>(),
  sysrun_getfiltersolutionbykey: post<{ key: string }>(),
  sysrun_getheadhiddenfield: post<{ formid: string; gridname: string }>(),
  sysrun_getportalpart: get({ typeid: false }),
  sysrun_getusertmp: get<{ key: string }>(),
  sysrun_getusertmplist: get(),
  sysrun_getvofieldenum: post<{ vo: string; field?: string; table?: string; held?: string }>({
    typeid: false,
  }),
  sysrun_loadtempdata: post<{ vo: string; formid: string }>(),
  sysrun_savecss: post<Stamped & Tried & { data: string }>(),
  sysrun_savefiltersolution: post<Tried & { data: string; name: string; formid: string }>(),
  sysrun_saveheadhiddenfield: post<{ formid: string; data: string }>(),
  sysrun_savetempdata: post<
    Tried & { keyid: string; vo: string; formid: string; data: string; unanswered: string }
  >(),
  sysrun_saveusertmp: post<Stamped & Tried & { data: string; key: string }>(),
  sysrun_savevodata: post<{
    editkey: string
    attempt: number
    lostfields: string
    head: string
    body: string
    bodydel: string
    filedel: string
    savekey?: string
    vo: string
    formid: string
    task: string
    tempkeyid: string
    tempnewid?: string
    tempattempt?: number
    unanswered: string
  }>({ typeid: false }),
  sysrun_tovouher: get<{ formid: string; key: string; direction: string }, OpReply<string>>(),
  sysrun_voucherdata: get<{ formid: string; key: string; node: string; approvetype: string; bodyf: string }>({
    typeid: false,
  }),
  vue_getdesignmodel: get<{ formid: string; design?: string }, DesignReply>({ typeid: false }),
  vue_getdesignmodelpart: get<{ formid: string; design?: string }>({ typeid: false }),
  vue_savedesignmodel: post<Stamped & Tried>({ typeid: false }),
  vue_savedesignmodelpart: post<Stamped & Tried>({ typeid: false }),
}
