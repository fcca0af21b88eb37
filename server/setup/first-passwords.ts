/** What people sign in with before they have chosen a password of their own. */
import { randomInt } from 'node:crypto'
import { existsSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { hashPassword } from '../accounts/password-check'
import { newPasswordFault } from '../accounts/password-rule'
import { colleagues } from '../company/colleagues'
import { companyOf, dataFolderOf } from '../company/company'
import type { Db } from '../core/database'

export interface FirstPasswords {
  /** Who has got one now. */
  people: string[]
  /** Said at once: should the start fail further on, nobody could ever learn a password that it shows. */
  note: string
  /** What people who can't sign in have to know. */
  hint: string
}

/**
 * Everybody who has none gets one. It is a secret of their own, to be replaced at the first sign-in, unless the company is
 * there to be tried out or has given one for all.
 */
export async function givePasswords(db: Db, given: string, isFirst: boolean): Promise<FirstPasswords> {
  const people = db
    .all<{ code: string }>(
      `select code from people where password = '' and code in (select code from ${colleagues}) order by rowid`,
    )
    .map(({ code }) => code)
  if (given) {
    await share(db, given, true)
    rmSync(fileOf(db), { force: true })
    return { people, note: '', hint: 'Password: the one in DEMO_PASSWORD' }
  }
  if (!companyOf(db).isForTrial) return { people, ...(await giveOwn(db, people)) }
  if (!people.length)
    return { people, note: '', hint: 'Password: printed by the first start; DEMO_PASSWORD=… sets a new one' }
  const password = makePassword()
  await share(db, password, false)
  const owners = isFirst ? 'everybody' : people.join(', ')
  return { people, note: `Password of ${owners}: ${password} (shown only this once)`, hint: '' }
}

/** `forAll`: also to those who have one that is not their own choice. */
async function share(db: Db, password: string, forAll: boolean): Promise<void> {
  db.run(
    `update people set password = ?
     where demo_password = 1 and (? or password = '') and code in (select code from ${colleagues})`,
    await hashPassword(password),
    Number(forAll),
  )
}

async function giveOwn(db: Db, people: string[]): Promise<Pick<FirstPasswords, 'note' | 'hint'>> {
  const waiting = db.all<{ code: string }>(
    `select code from ${colleagues} where demo_password = 1 and password <> ''`,
  )
  const kept = readPasswords(db).filter(([owner]) => waiting.some(({ code }) => code === owner))
  const made = people.map((code) => [code, makePassword()] as const)
  // Before the database knows them. After a start that broke off, the next one makes those anew that it doesn't know.
  writePasswords(db, [...kept, ...made])
  for (const [code, password] of made)
    db.run('update people set password = ? where code = ?', await hashPassword(password), code)
  // Also those who have had one that others know.
  db.run(
    `update people set must_change = 1 where demo_password = 1 and code in (select code from ${colleagues})`,
  )
  const count = kept.length + made.length
  return {
    note: count ? `First passwords, of ${count} who have not chosen their own: ${fileOf(db)}` : '',
    hint: 'Who forgot their password gets a new one by: npm run password CODE',
  }
}

const fileOf = (db: Db) => join(dataFolderOf(db), 'first-passwords.txt')

/** By the codes of their owners. */
function readPasswords(db: Db): [code: string, password: string][] {
  const file = fileOf(db)
  const lines = existsSync(file) ? readFileSync(file, 'utf8').split('\n') : []
  return lines.flatMap((line) => {
    const [, code, password] = /^(.+)\t(\S+)\s*$/.exec(line) ?? []
    return code && password ? [[code, password]] : []
  })
}

/** For the owner of the file alone, who hands them out. */
function writePasswords(db: Db, passwords: (readonly [code: string, password: string])[]): void {
  const file = fileOf(db)
  if (!passwords.length) return rmSync(file, { force: true })
  const unfinished = `${file}.new`
  rmSync(unfinished, { force: true })
  const lines = passwords.map((entry) => `${entry.join('\t')}\n`).join('')
  writeFileSync(unfinished, lines, { mode: 0o600, flush: true })
  renameSync(unfinished, file)
}

/** Without letters and digits that look alike, and good enough for nobody to be asked for a better one. */
export function makePassword(): string {
  const characters = 'abcdefghijkmnpqrstuvwxyz23456789'
  const password = Array.from({ length: 10 }, () => characters[randomInt(characters.length)]).join('')
  return newPasswordFault(password) ? makePassword() : password
}
