import type { Db } from '../core/database'
import { refuse } from '../core/operation'
import { megabyte } from '../core/quota'

const mostMails = 10_000
const mostMegabytes = 2000

export interface Room {
  mails: number
  bytes: number
}

/** What a person's mails and their attachments leave free. */
export function roomOf(db: Db, person: string): Room {
  const { count = 0, size = 0 } =
    db.one<{ count: number; size: number }>(
      `select count(*) as count, total(octet_length(content) +
         (select total(size) from files where model = 'mail' and record_key = mails.id)) as size
       from mails where owner = ?`,
      person,
    ) ?? {}
  return { mails: mostMails - count, bytes: mostMegabytes * megabyte - size }
}

/** What fetching may take: whoever gets more mails than there is room for can still write some. */
export function roomForFetching(db: Db, person: string): Room {
  const { mails, bytes } = roomOf(db, person)
  return { mails: mails - mostMails / 20, bytes: bytes - (mostMegabytes / 20) * megabyte }
}

export const isFull = ({ mails, bytes }: Room): boolean => mails <= 0 || bytes <= 0

export const fullMailbox = `最多保存 ${mostMails} 封邮件，合计 ${mostMegabytes} MB，请先彻底删除一些邮件`

export function checkRoom(db: Db, person: string): void {
  if (isFull(roomOf(db, person))) refuse(`邮箱已满：${fullMailbox}`)
}
