import { randomBytes } from 'node:crypto'
import { isSameCode } from '../../common/same-code'
import { dayOf } from './dates'
import { ifWritable, type Db } from './database'
import type { CallContext, ChosenDate, Right, SessionClaim, User } from './operation'

export interface Session {
  info: string
  user: User
  businessDate: string
  lastActive: string
}

interface SessionRow {
  info: string
  business_date: string
  date_chosen_on: string
  last_active: string
  company: string
  code: string
  name: string
  rights: string
}

export const sessionCookie = 'zolva_session'

const hour = 3_600_000
/** How long a session that ran out goes on without a password. */
export const reconnectMinutes = 5
/** How long a sign-in finds it again, with the company chosen there. */
const keptHours = 30 * 24
/** Of one person, on all their devices. */
const mostSessions = 1000
/** Activity is noted no more often than this. */
const notedEvery = 30_000

/** Where people may work: in the company of their department, and in others that are named for them. */
export const workplaces = `
  (select p.code as person, c.code, c.name, c.code = d.company as is_own
   from people p join departments d on d.code = p.department join companies c on c.code = d.company or c.closed = 0
     and exists (select 1 from other_companies o where o.person = p.code and o.company = c.code))`

interface Start {
  chosenDate?: ChosenDate | undefined
  /** How many hours a session lives without activity. */
  sessionHours?: number
}

export function startSession(
  db: Db,
  person: string,
  now: Date,
  { chosenDate, sessionHours = 0 }: Start = {},
): string {
  const info = randomBytes(24).toString('hex')
  const time = now.toISOString()
  db.run('delete from sessions where last_active < ?', hoursBefore(now, sessionHours + keptHours))
  db.run(
    `insert into sessions (info, person, company, company_chosen, business_date, date_chosen_on, started, last_active)
     select ?, people.code, company, 0, ?, ?, ?, ? from people join departments on departments.code = department
     where people.code = ?`,
    info,
    chosenDate?.date ?? '',
    chosenDate?.chosenOn ?? '',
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
  if (start.chosenDate) {
    const { date, chosenOn } = start.chosenDate
    db.run('update sessions set business_date = ?, date_chosen_on = ? where info = ?', date, chosenOn, known)
  }
  return known
}

/** The session that is claimed, unless it is over. Rights and company are those that its person has now. */
export function findSession(
  db: Db,
  { info, person }: SessionClaim,
  now: Date,
  idleHours: number,
): Session | undefined {
  const row = db.one<SessionRow>(
    `select info, business_date, date_chosen_on, last_active, p.code, p.name, rights,
       coalesce(
         (select w.code from ${workplaces} w where w.person = p.code and w.code = s.company and company_chosen = 1),
         d.company
       ) as company
     from sessions s join people p on p.code = s.person join departments d on d.code = p.department
     where info = ? and ended = 0 and last_active > ?`,
    info,
    hoursBefore(now, idleHours),
  )
  if (!row || (person !== undefined && !isSameCode(person, row.code))) return undefined
  const { code, name, company } = row
  const today = dayOf(now)
  return {
    info,
    user: { code, name, rights: row.rights.split(',') as Right[], company },
    businessDate: (row.date_chosen_on === today && row.business_date) || today,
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

/**
 * Gives the browser the cookie of its living session, by which it is known in what it opens by itself: that goes when the
 * browser closes, while the client keeps the session. Only the client's header proves whose browser it is: fields can stand
 * in an address that somebody else has written.
 */
export function renewCookie(
  { claim, cookie, setCookie }: Pick<CallContext, 'claim' | 'cookie' | 'setCookie'>,
  info: string,
): void {
  const isProven = claim.person !== undefined && claim.info === info
  if (isProven && cookie(sessionCookie) !== info) setCookie(sessionCookie, info)
}

/** Whether a session that has run out just now goes on at a press. Later, whoever sits there has to sign in. */
export const mayReconnect = (db: Db, claim: SessionClaim, now: Date, idleHours: number): boolean =>
  findSession(db, claim, now, idleHours + reconnectMinutes / 60) !== undefined

/** Whether a session without activity could go on: it was not signed out, and the claim is right. */
export function canRevive(db: Db, { info, person }: SessionClaim): boolean {
  const owner = db.value('select person from sessions where info = ? and ended = 0', info)
  return owner !== undefined && (person === undefined || isSameCode(person, owner))
}

export const isSignedOut = (db: Db, info: string): boolean =>
  db.has('select 1 from sessions where info = ? and ended = 1', info)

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
  return db.list("select push_id from sessions where person = ? and push_id <> ''", person)
}

/** Where it can't be noted, a later request will do. */
export function noteActivity(db: Db, { info, lastActive }: Session, now: Date, idleHours: number): void {
  // A session of seconds, for trying what follows, has to be prolonged too.
  const pause = Math.min(notedEvery, (idleHours * hour) / 10)
  if (now.getTime() - Date.parse(lastActive) < pause) return
  ifWritable(db, () => reviveSession(db, info, now))
}

function hoursBefore(now: Date, hours: number): string {
  return new Date(now.getTime() - hours * hour).toISOString()
}
