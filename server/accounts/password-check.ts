import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import type { Db } from '../core/database'
import { networkOf } from '../core/network'
import type { CallContext } from '../core/operation'
import { browserCookie, isBrowserName, placeOf, type Visit } from '../core/places'
import { Refused, undecided } from '../core/refusal'
import { storeRow } from '../core/rows'
import { createTurns } from '../core/turns'

const derive = promisify<string, Buffer, number, Buffer>(scrypt)
const length = 32

type Attempt = Visit & Pick<CallContext, 'db' | 'now'>

/** How many failed attempts lock a name for the place that they come from, and for how long. */
export const mostFailures = 10
/**
 * From all addresses together, which locks the name: one of them must not keep its owner out. Where its owner has signed in
 * before, only what is tried there counts.
 */
export const mostFailuresOfName = 100
export const lockMinutes = 10
/** How long a place is remembered, in days. */
const keptDays = 90
/** Of one person: whoever has more can't keep others waiting from all of them. */
const mostPlaces = 30

const refuseMore = () => {
  throw undecided('登录的人太多，请稍后再试')
}
/** Hashing takes the threads that read files, too, so there are fewer turns than threads. */
const turns = createTurns({ atOnce: 2, forOne: 2, mostWaiting: 50 }, refuseMore)
/** Of those who try a name where it has never signed in: however many they are, they wait for each other alone. */
const strangersTurns = createTurns({ atOnce: 1, forOne: 1, mostWaiting: 50 }, refuseMore)

/** `asker` is an address, as in whatever else is checked here. */
export async function hashPassword(password: string, asker = ''): Promise<string> {
  const salt = randomBytes(16)
  const hash = await turns.during(asker, () => derive(password, salt, length))
  return `${salt.toString('hex')}:${hash.toString('hex')}`
}

async function matches(password: string, hash: string): Promise<boolean> {
  const [salt = '', expected = ''] = hash.split(':')
  const found = await derive(password, Buffer.from(salt, 'hex'), length)
  const wanted = Buffer.from(expected, 'hex')
  return wanted.length === length && timingSafeEqual(found, wanted)
}

const locked = '登录失败次数过多，请稍后再试'

/** A name that is locked for a while says nothing about the password, and phones keep theirs. */
export const faultRefusal = (fault: string, rest?: Record<string, unknown>): Refused =>
  fault === locked ? undecided(fault) : new Refused(fault, rest)

/** Stands in for the password of a name that nobody has: the answer takes as long and reads the same. */
const nobodysHash = `${'00'.repeat(16)}:${'00'.repeat(length)}`

/**
 * Says why the password is not accepted; nothing when it is the person's. Failures lock the name for a while, and
 * they count until the sign-in is complete: its later steps can fail too.
 */
export function passwordFault(
  attempt: Attempt,
  person: string,
  password: string,
  wrong = '用户名或密码错误',
): Promise<string> {
  const { db, now } = attempt
  const place = placeOf(db, attempt, counted(person))
  const isKnown = db.has(
    'select 1 from sign_in_places where person = ? and address = ?',
    counted(person),
    place,
  )
  return (isKnown ? turns : strangersTurns).during(place, async () => {
    const earliest = new Date(now.getTime() - lockMinutes * 60_000).toISOString()
    db.run('delete from failed_sign_ins where last < ?', earliest)
    const failures = db.one<{ here: number; all: number }>(
      'select total(iif(address = ?, failures, 0)) as here, total(failures) as "all" from failed_sign_ins where person = ?',
      ...[place, counted(person)],
    )
    if (failures && (failures.here >= mostFailures || (failures.all >= mostFailuresOfName && !isKnown)))
      return locked
    // Counted before the slow comparison, so that many attempts at once are counted too.
    countFailure(attempt, person)
    const hash = db.value('select password from people where code = ?', person)
    if (!(await matches(password, hash ?? nobodysHash))) return wrong
    db.run(
      'update failed_sign_ins set failures = failures - 1 where person = ? and address = ?',
      ...[counted(person), place],
    )
    return ''
  })
}

export function countFailure(attempt: Attempt, person: string): void {
  const { db, now } = attempt
  db.run(
    `insert into failed_sign_ins (person, address, failures, last) values (?, ?, 1, ?)
     on conflict do update set failures = failures + 1, last = excluded.last`,
    ...[counted(person), placeOf(db, attempt, counted(person)), now.toISOString()],
  )
}

export function forgetFailures(db: Db, person: string): void {
  db.run('delete from failed_sign_ins where person = ?', counted(person))
}

/** After a sign-in: it gives no new tries to those who guess elsewhere. */
export function trustPlace(context: Attempt & Pick<CallContext, 'setCookie'>, person: string): void {
  const { db, now, ip, cookie, setCookie } = context
  const name = counted(person)
  db.run('delete from failed_sign_ins where person = ? and address = ?', name, placeOf(db, context, name))
  const known = cookie(browserCookie)
  const browser = isBrowserName(known) ? known : randomBytes(24).toString('hex')
  setCookie(browserCookie, browser, keptDays)
  for (const address of [networkOf(ip), browser])
    storeRow(db, 'sign_in_places', { person: name, address }, { last: now.toISOString() })
  const oldest = new Date(now.getTime() - keptDays * 86_400_000)
  db.run('delete from sign_in_places where last < ?', oldest.toISOString())
  db.run(
    `delete from sign_in_places where person = ? and address not in
       (select address from sign_in_places where person = ? order by last desc limit ?)`,
    ...[name, name, mostPlaces],
  )
}

function counted(person: string): string {
  return person.slice(0, 100)
}
