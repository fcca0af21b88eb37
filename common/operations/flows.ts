import type { Stamped, Tried } from '../wire/stamp'
import { get, post } from './way'

export const flowOperations = {
  editflow: post<{ key: string }>(),
  saveflowmsg: post<{
    veryoper: string
    key: string
    version: string
    nodeid: string
    voucherno: string
    msg: string
    level: string
  }>({ plain: true }),
  setmsgcardread: post<{ keyid: unknown }>(),
  sysrun_approveread: post<{ keys: string }>(),
  sysrun_backveryvoucher: post<{
    version: string
    zolva_timstamp: unknown
    info: string
    ispass: string
    memo: string
    task: string
    notify: string
    notifymemo: string
  }>(),
  sysrun_flowcommit: post<{
    comtype: string
    flowtest: string
    vo: string
    formid: string
    key: string
    urgent?: string
    zolva_timstamp?: unknown
    userid?: string
  }>(),
  sysrun_flowgetback: post<{ ver: string }>(),
  sysrun_flowholdup: get<{ version: string; nodeid: string }>(),
  sysrun_flowvery: post<{
    info: string
    ispass: string
    memo: string
    notify?: string
    notifymeo?: string
    changes?: string
    backgrade?: string
    unasked?: string
    version?: string
    verytype?: string
    backnodeid?: string
    urgent?: string
    msgflag?: unknown
    zolva_timstamp?: unknown
    task?: string
    notifymemo?: string
  }>(),
  sysrun_getapprove: get<{ vo: string; version: string }>(),
  sysrun_getdeptreejson: get(),
  sysrun_getflowdata: post<{ voucherno: string; flowview: string; key?: string }>(),
  sysrun_getflowdetail: get<{ vo: string; key: string }>(),
  sysrun_getflowlog: get<{ vo: string; version: string }>(),
  sysrun_getgroup: post(),
  sysrun_gethistoryflow: get<{ vo: string; key: string }>(),
  sysrun_getmywork: post<{ verytype: string; all: string; memo: string; pagesize: number; keys: string }>(),
  sysrun_getpersonjson: get<{ dep?: string; cond?: string; page?: number; psize?: number }>(),
  sysrun_getposition: post(),
  sysrun_getvofields: post<{ voucherno: string }>(),
  sysrun_jwspdata: post<{ page: number; pagesize: number; bdate: string; edate: string; memo: string }>(),
  sysrun_pubflowdata: post<Stamped & { voucherno: string }>(),
  sysrun_saveflowcheck: post<{
    cktype?: string
    verytype?: string
    percode: string
    memo: string
    version: string
    nodeid: string
    vo: string
  }>(),
  sysrun_saveflowdata: post<Stamped & Tried & { data: string; voucherno: string }>(),
  sysrun_saveflowredirect: post<{
    version: string
    nodeid: string
    veryoper?: string
    percode: string
    memo: string
    vo?: string
  }>(),
  sysrun_tzdata: post<{ page: number; pagesize: number; bdate: string; edate: string; memo: string }>(),
  sysrun_vouchervery: get<{ zolva_timstamp: unknown; vo: string; key: string; vtype: string }>(),
}
