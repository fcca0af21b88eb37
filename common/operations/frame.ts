import type { OpReply } from '../reply'
import type {
  DateReply,
  FoundFunction,
  FunctionGroup,
  ImageMenuReply,
  MenuNode,
  MenuReply,
  News,
  PublicFunction,
  Tile,
} from '../wire/frame'
import type { Stamped, StampedReply, Tried } from '../wire/stamp'
import { get, post, type Nothing } from './way'

export const frameOperations = {
  /** The phone app's banner. */
  appimg: get<Nothing, OpReply<{ imglist?: string[]; interval?: number | string }>>(),
  getappmenulist1: post<{ userid: string; mcode: string }, OpReply<Tile[]>>(),
  logindate: get<Nothing, OpReply<string>>(),
  sysrun_authset: get(),
  sysrun_date: get<Nothing, DateReply>(),
  /** What the request of this name was answered; `null` when it has not been carried out, and won't be. */
  sysrun_earlieranswer: post<{ request?: string }, OpReply<{ answer?: unknown }>>({ typeid: false }),
  /** Another one as soon as a translation has changed. */
  sysrun_getlangver: post<Nothing, OpReply<string>>(),
  /** "1" as `hidedb`: without the functions that show tasks. */
  sysrun_getmenu: get<{ hidedb?: string; mcode: string }, MenuReply>({ typeid: false }),
  sysrun_getwebmsg: get<Nothing, OpReply<News>>(),
  sysrun_hidwebmsg: post<{ keys: string }>(),
  sysrun_imgmenuinfo: get<{ code: string }, ImageMenuReply>(),
  sysrun_menufav: post<{ menucode: string; bfav: string }>(),
  sysrun_menulog: post<{ menucode: string }>(),
  sysrun_menuvalidate: get<{ code: string }, OpReply<MenuNode>>(),
  sysrun_platmenu: get<{ key: string }, OpReply<FunctionGroup[]>>(),
  /** Some servers answer by an empty text. */
  sysrun_publicfun: get<Nothing, OpReply<PublicFunction[]> | ''>(),
  sysrun_refreshcache: get<{ key: string; code: string }>(),
  sysrun_searchfun: get<{ key: string }, OpReply<FoundFunction[]>>(),
  sysrun_unreamsgcount: post<Nothing, OpReply<number | string>>(),
  systime: get<Nothing, OpReply & { time?: string }>(),
  /** The record of a main frame or its text, which is empty where there is none. */
  vue_getmainform: post<{ design?: string; key: string }, StampedReply<Record<string, unknown> | string>>(),
  vue_savemainform: post<Stamped & Tried & { key: string; config: string }, StampedReply>(),
}
