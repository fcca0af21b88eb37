import { randomBytes, randomInt } from 'node:crypto'
import type { Db } from '../core/database'
import type { ChosenDate } from '../core/operation'
import { insertRow, updateRow } from '../core/rows'

/** A sign-in between its steps: the password was right, but there is no session yet. */
export interface PendingSignIn {
  flag: string
  chosenDate: ChosenDate
  /** The ticket of the WeChat user who is to be bound at the end. */
  openid: string
  /** Nothing but a new password is missing. */
  confirmed: boolean
}

interface PendingRow {
  flag: string
  business_date: string
  date_chosen_on: string
  openid: string
  confirmed: number
}

export const pendingCookie = 'zolva_pending'

const pendingMinutes = 15
const codeMinutes = 5
const codeTries = 5
const secondsBetweenCodes = 60

export function startPending(db: Db, person: string, start: Omit<PendingSignIn, 'flag'>, now: Date): string {
  const flag = randomBytes(24).toString('hex')
  db.run('delete from pending_sign_ins where expires < ?', now.toISOString())
  insertRow(db, 'pending_sign_ins', {
    flag,
    person,
    business_date: start.chosenDate.date,
    date_chosen_on: start.chosenDate.chosenOn,
    openid: start.openid,
    confirmed: Number(start.confirmed),
    expires: later(now, pendingMinutes),
  })
  return flag
}

export function findPending(db: Db, flag: string, person: string, now: Date): PendingSignIn | undefined {
  const row = db.one<PendingRow>(
    `select flag, business_date, date_chosen_on, openid, confirmed from pending_sign_ins
     where flag = ? and person = ? and expires > ?`,
    flag,
    person,
    now.toISOString(),
  )
  if (!row) return undefined
  const chosenDate = { date: row.business_date, chosenOn: row.date_chosen_on }
  return { flag, chosenDate, openid: row.openid, confirmed: row.confirmed === 1 }
}

function endPending(db: Db, flag: string): void {
  db.run('delete from pending_sign_ins where flag = ?', flag)
}

export function endOtherPending(db: Db, person: string, keptFlag = ''): void {
  db.run('delete from pending_sign_ins where person = ? and flag <> ?', person, keptFlag)
}

/** Makes the code that confirms the sign-in; nothing when its person got one just now. */
export function makeCode(db: Db, flag: string, person: string, now: Date): string | undefined {
  const recent = db.has(
    'select 1 from pending_sign_ins where person = ? and code_sent > ?',
    person,
    later(now, -secondsBetweenCodes / 60),
  )
  if (recent) return undefined
  const code = String(randomInt(1_000_000)).padStart(6, '0')
  const sent = { code, code_sent: now.toISOString(), code_tries: 0, expires: later(now, pendingMinutes) }
  updateRow(db, 'pending_sign_ins', { flag }, sent)
  return code
}

/** Says why the typed code does not confirm the sign-in; nothing when it does: then the flag is spent. */
export function codeFault(db: Db, flag: string, typed: string, now: Date): string {
  const made = db.value(
    "select code from pending_sign_ins where flag = ? and code <> '' and code_sent > ? and code_tries < ?",
    flag,
    later(now, -codeMinutes),
    codeTries,
  )
  if (!made) return '短信验证码已失效，请重新发送'
  if (typed === made) {
    endPending(db, flag)
    return ''
  }
  db.run('update pending_sign_ins set code_tries = code_tries + 1 where flag = ?', flag)
  return '短信验证码错误'
}

function later(now: Date, minutes: number): string {
  return new Date(now.getTime() + minutes * 60_000).toISOString()
}
