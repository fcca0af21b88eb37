import type { OpReply } from '../reply'
import type { MessageReply, PublicFunction } from '../wire/frame'
import type { Stamped, Tried } from '../wire/stamp'
import { get, post, type Nothing } from './way'

export const frameOperations = {
  appimg: get<Nothing, OpReply<{ imglist?: string[]; interval?: number | string }>>(),
  getappmenulist1: post<{ userid: string; mcode: string }>(),
  logindate: get(),
  sysrun_authset: get(),
  sysrun_date: get<Nothing, OpReply<string>>(),
  sysrun_earlieranswer: post<{ request?: string }, OpReply<{ answer?: unknown }>>({ typeid: false }),
  sysrun_getlangver: post<Nothing, OpReply<string | number>>(),
  sysrun_getmenu: get<{ hidedb?: string; mcode: string }>({ typeid: false }),
  sysrun_getwebmsg: get<Nothing, MessageReply>(),
  sysrun_hidwebmsg: post<{ keys: string }>(),
  sysrun_imgmenuinfo: get<{ code: string }>(),
  sysrun_menufav: post<{ menucode: string; bfav: string }>(),
  sysrun_menulog: post<{ menucode: string }>(),
  sysrun_menuvalidate: get<{ code: string }>(),
  sysrun_platmenu: get<{ key: string }>(),
  sysrun_publicfun: get<Nothing, OpReply<PublicFunction[]> | ''>(),
  sysrun_refreshcache: get<{ key: string; code: string }>(),
  sysrun_searchfun: get<{ key: string }>(),
  sysrun_unreamsgcount: post(),
  systime: get<Nothing, OpReply & { time?: string }>(),
  vue_getmainform: post<{ design?: string; key: string }>(),
  vue_savemainform: post<Stamped & Tried & { key: string; config: string }>(),
}
