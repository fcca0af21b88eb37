import { randomUUID } from 'node:crypto'
import { colleagues } from '../company/colleagues'
import type { Db } from '../core/database'
import { storeRow } from '../core/rows'

/** "code": the authorisation page vouches for the visitor; "openid": the visitor may be bound to a person. */
type TicketKind = 'code' | 'openid'

/** By which a browser is known to the page that plays the platform: its tickets count nowhere else. */
export const visitorCookie = 'demo_wechat_user'

const ticketMinutes = 15
/** Anybody can ask for them. */
const mostTickets = 10_000

export function issueTicket(db: Db, kind: TicketKind, identity: string, now: Date): string {
  const ticket = randomUUID()
  const expires = new Date(now.getTime() + ticketMinutes * 60_000).toISOString()
  db.run('delete from wechat_tickets where expires < ?', now.toISOString())
  db.run('insert into wechat_tickets values (?, ?, ?, ?)', ticket, kind, identity, expires)
  db.run('delete from wechat_tickets where rowid <= (select max(rowid) from wechat_tickets) - ?', mostTickets)
  return ticket
}

interface Shown {
  ticket: string
  /** The WeChat user of the browser that shows it. */
  visitor: string
}

/** Whether this visitor got the ticket, which is worth nothing afterwards. */
export function takeTicket(db: Db, kind: TicketKind, { ticket, visitor }: Shown, now: Date): boolean {
  const { changes } = db.run(
    'delete from wechat_tickets where ticket = ? and kind = ? and identity = ? and expires > ?',
    ...[ticket, kind, visitor, now.toISOString()],
  )
  return changes > 0
}

/** Who signs in without a password here; nobody who has to confirm a code or to choose a new one. */
export function personOfWeChatUser(db: Db, identity: string): string | undefined {
  return db.value(
    `select person from wechat_users join ${colleagues} on code = person
     where identity = ? and not (sms_check or must_change)`,
    identity,
  )
}

/** Lets the WeChat user sign in as this person from now on, unless the ticket is spent or somebody else's. */
export function bindWeChatUser(db: Db, person: string, shown: Shown, now: Date): boolean {
  if (!takeTicket(db, 'openid', shown, now)) return false
  storeRow(db, 'wechat_users', { identity: shown.visitor }, { person })
  return true
}
