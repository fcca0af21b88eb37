import type { Tried } from '../wire/stamp'
import { post } from './way'

export const recordDataOperations = {
  sysrun_deldatatag: post<{ target: string; keyid: string; tagcode: string }>(),
  sysrun_getcomment: post<{ sourceid: string; target: string }>(),
  sysrun_getcount: post<{ keyid: string; target: string }>(),
  sysrun_getcountperson: post<{ keyid: string; target: string }>(),
  sysrun_getdataitems: post<{ classcode: string }>(),
  sysrun_getdatatag: post<{ target: string; keyid: string }>(),
  sysrun_getmystore: post<{ keyid: string; target: string }>(),
  sysrun_getschedule: post<{ curl: string }>(),
  sysrun_savecirculate: post<
    Tried & { to: string; formid: string; keyid: string; vo: string; memo: string }
  >(),
  sysrun_savecomment: post<Tried & { comment: string }>(),
  sysrun_savecommentapprove: post<{ keyid: string; myapprove: string }>(),
  sysrun_savecount: post<{
    keyid: string
    target: string
    count?: string
    usercode: string
    username: string
  }>(),
  sysrun_savedatatag: post<{ data: string }>(),
  sysrun_savemystore: post<{
    keyid: string
    target: string
    count?: string
    usercode: string
    username: string
  }>(),
  sysrun_saveschedule: post<{ data: string }>(),
  sysrun_support: post<{
    keyid: string
    target: string
    count?: string
    usercode: string
    username: string
  }>(),
  sysrun_supportcount: post<{ keyid: string; target: string }>(),
  sysrun_volog: post<{ keyid: string }>(),
}
