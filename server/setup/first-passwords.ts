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
    rmSync(fileIn(dataFolderOf(db)), { force: true })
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
  const folder = dataFolderOf(db)
  const count = await handOut(db, folder, people)
  // Also those who have had one that others know.
  db.run(
    `update people set must_change = 1 where demo_password = 1 and code in (select code from ${colleagues})`,
  )
  return {
    note: count ? `First passwords, of ${count} who have not chosen their own: ${fileIn(folder)}` : '',
    hint: 'Who forgot their password gets a new one by: npm run password CODE',
  }
}

/**
 * Writes a new password for each of these people into a file, which its owner alone can read, beside those of others who
 * have not chosen their own since. Gives their number.
 */
export async function handOut(db: Db, folder: string, people: string[]): Promise<number> {
  const waiting = db
    .all<{ code: string }>(`select code from ${colleagues} where demo_password = 1 and password <> ''`)
    .map(({ code }) => code)
  const kept = readPasswords(folder).filter(([code]) => waiting.includes(code) && !people.includes(code))
  const made = people.map((code) => [code, makePassword()] as const)
  // First the file: whoever is in there alone, because this broke off, gets another one at the next start.
  writePasswords(folder, [...kept, ...made])
  for (const [code, password] of made)
    db.run(
      'update people set password = ?, demo_password = 1, must_change = 1 where code = ?',
      ...[await hashPassword(password), code],
    )
  return kept.length + made.length
}

export const fileIn = (folder: string): string => join(folder, 'first-passwords.txt')

/** By the codes of their owners. */
function readPasswords(folder: string): [code: string, password: string][] {
  const file = fileIn(folder)
  const lines = existsSync(file) ? readFileSync(file, 'utf8').split('\n') : []
  return lines.flatMap((line) => {
    const [, code, password] = /^(.+)\t(\S+)\s*$/.exec(line) ?? []
    return code && password ? [[code, password]] : []
  })
}

function writePasswords(folder: string, passwords: (readonly [code: string, password: string])[]): void {
  const file = fileIn(folder)
  if (!passwords.length) return rmSync(file, { force: true })
  const unfinished = `${file}.new`
  rmSync(unfinished, { force: true })
  const lines = passwords.map((entry) => `${entry.join('\t')}\n`).join('')
  writeFileSync(unfinished, lines, { mode: 0o600, flush: true })
  renameSync(unfinished, file)
}

/** Without letters and digits that look alike, and good enough for nobody to be asked for a better one. */
function makePassword(): string {
  const characters = 'abcdefghijkmnpqrstuvwxyz23456789'
  const password = Array.from({ length: 10 }, () => characters[randomInt(characters.length)]).join('')
  return newPasswordFault(password) ? makePassword() : password
}
