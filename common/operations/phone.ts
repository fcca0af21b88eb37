import type { OpReply } from '../reply'
import type { LetterGroup, Person } from '../wire/contact'
import type { Tile } from '../wire/frame'
import type { CheckRow, Shift, StoredCheckGroup, StoredMessage, WorkItem } from '../wire/phone'
import type { Waiting } from '../wire/waiting'
import { post, type Nothing } from './way'

interface Paged<Row, More> extends OpReply<Row[]> {
  result1?: More
}

const workList = post<
  { pagenum: number; filter: string; after: string },
  Paged<WorkItem, { pagecount: number; notecount: number | string }>
>()

/** The phone app alone asks for them, under addresses of its own. */
export const phoneOperations = {
  sysrun_appver: post<Nothing, OpReply<string>>(),
  sysrun_clearlogin: post<{ usercode: string }>(),
  saveUserPwdForApp: post<{ usercode: string; pwd: string; pwd1: string }>(),
  getappmenulist: post<{ userid: string }, Paged<Tile, { hasCheckIn?: boolean }>>(),
  GetContactList: post<Nothing, Paged<Person, LetterGroup[]>>(),

  // Work
  sysrun_myremind: post<
    Nothing,
    OpReply<{ notecount: number | string; unread?: number; waiting?: Waiting }>
  >(),
  sysrun_mywork: workList,
  sysrun_mynotice: workList,
  sysrun_myapproved: workList,
  sysrun_myapply: workList,

  // Messages
  sysrun_getappmsg: post<
    { code: string; page: number; after: string; bunread?: string; cmsg?: string },
    Paged<StoredMessage, { next: boolean; unread: number }>
  >(),
  sysrun_setmsgread: post<{ key: string }>(),
  sysrun_delwxmsg: post<{ ids: string }>(),
  sysrun_saveappmsg: post<{ code: string; msg: string }>(),

  // Check-ins
  sysrun_getckgroup: post<{ usercode: string }, Paged<StoredCheckGroup, Shift[]>>(),
  sysrun_verifycheck: post<{ data: string }>(),
  sysrun_savecheck: post<{ data: string }>(),
  sysrun_getcheck: post<
    { begin: string; end: string; opercode: string; workcode: string },
    Paged<CheckRow, string[]>
  >(),
}
