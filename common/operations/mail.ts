import type { OpReply } from '../reply'
import type {
  Contact,
  MailAccount,
  MailAttachment,
  MailRequest,
  MailSignature,
  Colleague,
  ReceivedMail,
  ReceivedRow,
  StoredMail,
  WrittenRow,
} from '../wire/mail'
import type { Tried } from '../wire/stamp'
import { get, post, type Nothing } from './way'

export const mailOperations = {
  // The folders
  myrec: get<Nothing, OpReply<ReceivedRow[]>>(),
  mysent: get<Nothing, OpReply<WrittenRow[]>>(),
  mydraft: get<Nothing, OpReply<WrittenRow[]>>(),
  mydel: get<Nothing, OpReply<ReceivedRow[]>>(),
  recmail: get(),
  delmail: post<{ mailids: string }>(),
  delmail1: post<{ mailids: string }>(),
  delmysent: post<{ keys: string }>(),

  // One mail
  recmaildata: get<{ mailid: string }, OpReply<ReceivedMail> & { result1?: MailAttachment[] }>(),
  maildata: get<{ key: string }, OpReply<StoredMail>>(),
  maildata1: get<{ key: string }, OpReply<StoredMail>>(),
  downatt: get<{ attid: string }>(),
  savemail: post<MailRequest, OpReply<string>>(),
  sendmail: post<MailRequest, OpReply<string>>(),
  gettmp: get<Nothing, OpReply<Partial<MailSignature> | null>>(),
  savetmp: post<{ data: string }>(),

  // Who writes to whom
  myaccount: get<Nothing, OpReply<{ email: string; defaccount: string }[]>>(),
  person: get<Nothing, OpReply<Colleague[]>>(),
  mycontact: get<Nothing, OpReply<Contact[]>>(),
  sysrun_getmailaccount: post<{ code: string }, OpReply<MailAccount[]>>(),
  sysrun_savemailaccount: post<Tried & { data: string }>(),
  sysrun_deletemailaccount: post<{ mailid: string }>(),
  sysrun_testmailaccount: post<{ data: string }>(),
}
