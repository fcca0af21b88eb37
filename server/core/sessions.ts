import { randomBytes } from 'node:crypto'
import { dayOf } from './dates'
import type { Db } from './database'
import type { Right, User } from './operation'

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
  code: string
  name: string
  rights: string
}

const hour = 3_600_000
/** How long a session that ran out can still be revived. */
const keptHours = 30 * 24
/** Activity is noted no more often than this. */
const notedEvery = 30_000

export function startSession(db: Db, person: string, now: Date, businessDate = ''): string {
  const info = randomBytes(24).toString('hex')
  const time = now.toISOString()
  db.run(
    'delete from sessions where last_active < ?',
    new Date(now.getTime() - keptHours * hour).toISOString(),
  )
  db.run('insert into sessions values (?, ?, ?, ?, ?)', info, person, businessDate, time, time)
  return info
}

/** The session of a flag, unless it ran out. Rights are those that its person has now. */
export function findSession(db: Db, info: string, now: Date, idleHours: number): Session | undefined {
  const row = db.one<SessionRow>(
    `select info, business_date, last_active, code, name, rights
     from sessions join people on person = code where info = ? and last_active > ?`,
    info,
    new Date(now.getTime() - idleHours * hour).toISOString(),
  )
  return (
    row && {
      info,
      user: { code: row.code, name: row.name, rights: row.rights.split(',') as Right[] },
      businessDate: row.business_date || dayOf(now),
      lastActive: row.last_active,
    }
  )
}

export function noteActivity(db: Db, { info, lastActive }: Session, now: Date): void {
  if (now.getTime() - Date.parse(lastActive) < notedEvery) return
  db.run('update sessions set last_active = ? where info = ?', now.toISOString(), info)
}
