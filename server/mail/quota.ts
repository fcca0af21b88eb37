import { say } from '../../common/sentence'
import type { Db } from '../core/database'
import { refuse } from '../core/operation'
import { megabyte } from '../core/quota'
import type { AccountRow } from './accounts'

export const mostMails = 10_000
export const mostMegabytes = 2000

export interface Room {
  mails: number
  bytes: number
}

/** What a person's mails take, with their attachments; or only those of a kind. */
function usedBy(db: Db, person: string, kind = 'true', ...values: string[]): Room {
  const { mails = 0, bytes = 0 } =
    db.one<Room>(
      `select count(*) as mails, total(size +
         (select total(size) from files where model = 'mail' and record_key = mails.id)) as bytes
       from mails where owner = ? and ${kind}`,
      ...[person, ...values],
    ) ?? {}
  return { mails, bytes }
}

/** What a person's mails leave free. */
export function roomOf(db: Db, person: string): Room {
  const { mails, bytes } = usedBy(db, person)
  return { mails: mostMails - mails, bytes: mostMegabytes * megabyte - bytes }
}

/** What a colleague may still send them: as much as that one has sent already stays free for others. */
export function roomFor(db: Db, person: string, sender: string): Room {
  const free = roomOf(db, person)
  const sent = usedBy(db, person, "internal = 1 and sender = ? and folder in ('inbox', 'trash')", sender)
  return { mails: free.mails - sent.mails, bytes: free.bytes - sent.bytes }
}

/** Stays free for writing, however many mails arrive. */
const forWriting = { mails: 500, megabytes: 100 }

/** How much of the room a mailbox may take when it is opened for the first time. */
const firstShare = 0.75

/** What fetching may take. The first time, which may need several attempts, something is left for new mails. */
export function roomForFetching(db: Db, { owner, email }: AccountRow, isFirst: boolean): Room {
  const room = roomOf(db, owner)
  const free = { mails: room.mails - forWriting.mails, bytes: room.bytes - forWriting.megabytes * megabyte }
  if (!isFirst) return free
  const taken = usedBy(db, owner, "account = ? and folder in ('inbox', 'trash')", email)
  const share = (name: keyof Room) => firstShare * (free[name] + taken[name]) - taken[name]
  return { mails: share('mails'), bytes: share('bytes') }
}

export const isFull = ({ mails, bytes }: Room): boolean => mails <= 0 || bytes <= 0

export const quotaText = say`最多保存 ${mostMails} 封邮件，合计 ${mostMegabytes} MB`

export const keptForWriting = say`其中 ${forWriting.mails} 封、${forWriting.megabytes} MB 留给写信`

export function checkRoom(db: Db, person: string): void {
  if (isFull(roomOf(db, person))) refuse(say`邮箱已满：${quotaText}，请先彻底删除一些邮件`)
}
