import type { OpReply } from '../reply'
import type { MailAccount } from '../wire/mail'
import type { Tried } from '../wire/stamp'
import { get, post } from './way'

export const mailOperations = {
  delmail: post(),
  delmail1: post(),
  delmysent: post(),
  downatt: get(),
  gettmp: get(),
  maildata: get<{ key: string }>(),
  maildata1: get<{ key: string }>(),
  myaccount: get(),
  mycontact: get(),
  mydel: get(),
  mydraft: get(),
  myrec: get(),
  mysent: get(),
  person: get(),
  recmail: get(),
  recmaildata: get<{ mailid: string }>(),
  savemail: post<{
    data: string
    savetype: string
    editkey: string
    basekey: string
    copytype: string
    files: string
  }>(),
  savetmp: post<{ data: string }>(),
  sendmail: post<{
    data: string
    savetype: string
    editkey: string
    basekey: string
    copytype: string
    files: string
  }>(),
  sysrun_deletemailaccount: post<{ mailid: string }>(),
  sysrun_getmailaccount: post<{ code: string }, OpReply<MailAccount[]>>(),
  sysrun_savemailaccount: post<Tried & { data: string }>(),
  sysrun_testmailaccount: post<{ data: string }>(),
}
