import type { OpReply } from '../reply'
import type { Tag } from '../wire/form'
import type { RecordLogLine } from '../wire/record'
import type { StoredComment, Visitor } from '../wire/record-data'
import type { ScheduleInfo } from '../wire/schedule'
import type { Tried } from '../wire/stamp'
import { post } from './way'

/** The record that something is kept for: its kind and its key. */
interface Target {
  target: string
  keyid: string
}

/** Whether it is to be on ("1") or off ("0"): a second try takes nothing back. */
interface Mark extends Target {
  count?: string
  usercode: string
  username: string
}

type Count = OpReply<{ count?: number | string }>

export const recordDataOperations = {
  // Favourites, likes and visits
  sysrun_getmystore: post<Target, Count>(),
  sysrun_savemystore: post<Mark, Count>(),
  sysrun_supportcount: post<Target, Count>(),
  sysrun_support: post<Mark, Count>(),
  sysrun_getcount: post<Target, Count>(),
  sysrun_savecount: post<Mark & { logtype?: string }, Count>(),
  sysrun_getcountperson: post<Target, OpReply<Visitor[]>>(),

  // Labels
  sysrun_getdataitems: post<{ classcode: string }, OpReply<Tag[]>>(),
  sysrun_getdatatag: post<Target, OpReply<Tag[]>>(),
  sysrun_savedatatag: post<{ data: string }>(),
  sysrun_deldatatag: post<Target & { tagcode: string }>(),

  // What people say
  sysrun_getcomment: post<{ sourceid: string; target: string }, OpReply<StoredComment[]>>(),
  sysrun_savecomment: post<Tried & { comment: string }, OpReply<StoredComment>>(),
  sysrun_savecommentapprove: post<
    { keyid: string; myapprove: string },
    OpReply<{ approve: number; myapprove: string }>
  >(),

  // Reminders, forwarding and the log
  sysrun_getschedule: post<{ curl: string }, OpReply<ScheduleInfo>>(),
  sysrun_saveschedule: post<{ data: string }, OpReply<string>>(),
  sysrun_savecirculate: post<
    Tried & { to: string; formid: string; keyid: string; vo: string; memo: string }
  >(),
  sysrun_volog: post<{ keyid: string }, OpReply<RecordLogLine[]>>(),
}
