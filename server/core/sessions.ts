import { randomBytes } from 'node:crypto'
import { dayOf, readDay } from './dates'
import type { Db } from './database'
import type { CallContext, Right, SessionClaim, User } from './operation'

export interface Session {
  info: string
  user: User
  businessDate: string
  lastActive: string
}

interface SessionRow {
  info: string
  business_date: string
  last_active: string
  company: string
  code: string
  name: string
  rights: string
}

export const sessionCookie = 'zolva_session'

const hour = 3_600_000
/** How long a session that ran out can still be revived. */
const keptHours = 30 * 24
/** Of one person, on all their devices. */
const mostSessions = 1000
/** Activity is noted no more often than this. */
const notedEvery = 30_000

interface Start {
  businessDate?: string | undefined
  /** How many hours a session lives without activity. */
  sessionHours?: number
}

export function startSession(
  db: Db,
  person: string,
  now: Date,
  { businessDate = '', sessionHours = 0 }: Start = {},
): string {
  const info = randomBytes(24).toString('hex')
  const time = now.toISOString()
  db.run('delete from sessions where last_active < ?', hoursBefore(now, sessionHours + keptHours))
  db.run(
    `insert into sessions (info, person, company, business_date, started, last_active)
     select ?, people.code, company, ?, ?, ? from people join departments on departments.code = department
     where people.code = ?`,
    info,
    businessDate,
    time,
    time,
    person,
  )
  db.run(
    `delete from sessions where info in
       (select info from sessions where person = ? order by last_active desc limit -1 offset ?)`,
    person,
    mostSessions,
  )
  return info
}

/**
 * Signs somebody in on a browser that may have a session already. Whoever signs in again goes on with theirs, and so with
 * the company chosen there; it ends with the sign-out, as do all tokens that name it. Somebody else's ends here: one
 * browser has one user.
 */
export function renewSession(
  db: Db,
  known: string,
  { person, now, ...start }: { person: string; now: Date } & Start,
): string {
  if (!canRevive(db, { info: known, person })) {
    endSession(db, known)
    return startSession(db, person, now, start)
  }
  reviveSession(db, known, now)
  if (start.businessDate !== undefined)
    db.run('update sessions set business_date = ? where info = ?', start.businessDate, known)
  return known
}

/** The session that is claimed, unless it is over. Rights are those that its person has now. */
export function findSession(
  db: Db,
  { info, person }: SessionClaim,
  now: Date,
  idleHours: number,
): Session | undefined {
  const row = db.one<SessionRow>(
    `select info, business_date, last_active, company, code, name, rights
     from sessions join people on person = code where info = ? and ended = 0 and last_active > ?`,
    info,
    hoursBefore(now, idleHours),
  )
  if (!row || (person !== undefined && person !== row.code)) return undefined
  const { code, name, company } = row
  return {
    info,
    user: { code, name, rights: row.rights.split(',') as Right[], company },
    businessDate: row.business_date || dayOf(now),
    lastActive: row.last_active,
  }
}

/** The flag of this person's living session, when the request carries it: in its header or in its cookie. */
export function sessionInRequest(context: CallContext<User | undefined>, person: string): string | undefined {
  const { db, now, settings, claim, cookie } = context
  return [claim.info, cookie(sessionCookie)].find((info) =>
    findSession(db, { info, person }, now, settings.sessionHours),
  )
}

/** Whether a session without activity could go on: it was not signed out, and the claim is right. */
export function canRevive(db: Db, { info, person }: SessionClaim, date = ''): boolean {
  const row = db.one<{ person: string; business_date: string }>(
    'select person, business_date from sessions where info = ? and ended = 0',
    info,
  )
  return (
    row !== undefined &&
    (person === undefined || person === row.person) &&
    (!date || !row.business_date || readDay(date) === row.business_date)
  )
}

export const isSignedOut = (db: Db, info: string): boolean =>
  db.one('select 1 from sessions where info = ? and ended = 1', info) !== undefined

export function reviveSession(db: Db, info: string, now: Date): void {
  db.run('update sessions set last_active = ? where info = ? and ended = 0', now.toISOString(), info)
}

export function endSession(db: Db, info: string): void {
  db.run("update sessions set ended = 1, push_id = '' where info = ?", info)
}

export function endOtherSessions(db: Db, person: string, keptInfo = ''): void {
  db.run("update sessions set ended = 1, push_id = '' where person = ? and info <> ?", person, keptInfo)
}

/** Notices for a phone go to whoever signed in on it last. */
export function notePushId(db: Db, info: string, pushId: string): void {
  db.run("update sessions set push_id = '' where push_id = ? and info <> ?", pushId, info)
  db.run('update sessions set push_id = ? where info = ?', pushId, info)
}

export function pushIdsOf(db: Db, person: string): string[] {
  return db
    .all<{ push_id: string }>("select push_id from sessions where person = ? and push_id <> ''", person)
    .map(({ push_id }) => push_id)
}

export function noteActivity(db: Db, { info, lastActive }: Session, now: Date, idleHours: number): void {
  // A session of seconds, for trying what follows, has to be prolonged too.
  const pause = Math.min(notedEvery, (idleHours * hour) / 10)
  if (now.getTime() - Date.parse(lastActive) < pause) return
  reviveSession(db, info, now)
}

function hoursBefore(now: Date, hours: number): string {
  return new Date(now.getTime() - hours * hour).toISOString()
}
