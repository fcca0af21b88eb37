import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { isIPv6 } from 'node:net'
import { promisify } from 'node:util'
import type { Db } from '../core/database'
import type { CallContext } from '../core/operation'
import { Refused, undecided } from '../core/refusal'
import { createTurns } from '../core/turns'

const derive = promisify<string, Buffer, number, Buffer>(scrypt)
const length = 32

type Attempt = Pick<CallContext, 'db' | 'now' | 'ip'>

/** How many failed attempts lock a name for the address that they come from, and for how long. */
export const mostFailures = 10
/** From all addresses together, which locks the name for everybody: one of them must not keep its owner out. */
export const mostFailuresOfName = 100
export const lockMinutes = 10

/**
 * Hashing takes the threads that read files, too. So two are left to them, and strangers who try out passwords wait
 * behind everybody else.
 */
const turns = createTurns({ atOnce: 2, forOne: 2, mostWaiting: 50 }, () => {
  throw undecided('登录的人太多，请稍后再试')
})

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
  { db, now, ip }: Attempt,
  person: string,
  password: string,
  wrong = '用户名或密码错误',
): Promise<string> {
  const address = networkOf(ip)
  return turns.during(address, async () => {
    const earliest = new Date(now.getTime() - lockMinutes * 60_000).toISOString()
    db.run('delete from failed_sign_ins where last < ?', earliest)
    const known = db.one<{ here: number; all: number }>(
      'select total(iif(address = ?, failures, 0)) as here, total(failures) as "all" from failed_sign_ins where person = ?',
      ...[address, counted(person)],
    )
    if (known && (known.here >= mostFailures || known.all >= mostFailuresOfName)) return locked
    // Counted before the slow comparison, so that many attempts at once are counted too.
    countFailure({ db, now, ip }, person)
    const found = db.one<{ password: string }>('select password from people where code = ?', person)
    if (!(await matches(password, found?.password ?? nobodysHash))) return wrong
    db.run(
      'update failed_sign_ins set failures = failures - 1 where person = ? and address = ?',
      ...[counted(person), address],
    )
    return ''
  })
}

export function countFailure({ db, now, ip }: Attempt, person: string): void {
  db.run(
    `insert into failed_sign_ins (person, address, failures, last) values (?, ?, 1, ?)
     on conflict do update set failures = failures + 1, last = excluded.last`,
    ...[counted(person), networkOf(ip), now.toISOString()],
  )
}

export function forgetFailures(db: Db, person: string): void {
  db.run('delete from failed_sign_ins where person = ?', counted(person))
}

/** After a sign-in: it gives no new tries to those who guess elsewhere. */
export function forgetFailuresHere({ db, ip }: Attempt, person: string): void {
  db.run('delete from failed_sign_ins where person = ? and address = ?', counted(person), networkOf(ip))
}

/** A computer gives itself as many IPv6 addresses as it likes: their first half is what it has from its network. */
function networkOf(ip: string): string {
  if (!isIPv6(ip) || ip.includes('.')) return ip
  const [before = [], behind = []] = ip.split('::').map((part) => part.split(':').filter(Boolean))
  const zeros = Array<string>(8 - before.length - behind.length).fill('0')
  return [...before, ...zeros, ...behind].slice(0, 4).join(':')
}

function counted(person: string): string {
  return person.slice(0, 100)
}
