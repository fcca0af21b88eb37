import { randomUUID } from 'node:crypto'
import { colleagues } from '../company/colleagues'
import type { Db } from '../core/database'

/** "code": the authorisation page vouches for the visitor; "openid": the visitor may be bound to a person. */
type TicketKind = 'code' | 'openid'

const ticketMinutes = 15

export function issueTicket(db: Db, kind: TicketKind, identity: string, now: Date): string {
  const ticket = randomUUID()
  const expires = new Date(now.getTime() + ticketMinutes * 60_000).toISOString()
  db.run('delete from wechat_tickets where expires < ?', now.toISOString())
  db.run('insert into wechat_tickets values (?, ?, ?, ?)', ticket, kind, identity, expires)
  return ticket
}

/** The WeChat user behind a ticket, which is worth nothing afterwards. */
export function takeTicket(db: Db, kind: TicketKind, ticket: string, now: Date): string | undefined {
  return db.one<{ identity: string }>(
    'delete from wechat_tickets where ticket = ? and kind = ? and expires > ? returning identity',
    ticket,
    kind,
    now.toISOString(),
  )?.identity
}

export function personOfWeChatUser(db: Db, identity: string): string | undefined {
  return db.one<{ person: string }>(
    `select person from wechat_users join ${colleagues} on code = person where identity = ?`,
    identity,
  )?.person
}

/** Lets the WeChat user behind the ticket sign in as this person from now on, unless the ticket is spent. */
export function bindWeChatUser(db: Db, openid: string, person: string, now: Date): boolean {
  const identity = takeTicket(db, 'openid', openid, now)
  if (!identity) return false
  db.run(
    'insert into wechat_users values (?, ?) on conflict (identity) do update set person = excluded.person',
    identity,
    person,
  )
  return true
}
