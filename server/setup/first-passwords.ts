/** What people sign in with before they have chosen a password of their own. */
import { randomInt } from 'node:crypto'
import { chownSync, existsSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { hashPassword } from '../accounts/password-check'
import { newPasswordFault } from '../accounts/password-rule'
import { signOutEverywhere } from '../accounts/sign-out'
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
  const folder = dataFolderOf(db)
  if (given) {
    const people = withoutPassword(db)
    await share(db, given, true)
    // Who had chosen one and forgot it has a secret of their own there.
    const waiting = codesOf(db, 'demo_password = 0 and must_change = 1')
    writePasswords(folder, passwordsOf(folder, waiting))
    return { people, note: '', hint: 'Password: the one in DEMO_PASSWORD' }
  }
  if (!companyOf(db).isForTrial) return giveOwn(db, folder)
  const people = withoutPassword(db)
  if (!people.length)
    return { people, note: '', hint: 'Password: printed by the first start; DEMO_PASSWORD=… sets a new one' }
  const password = makePassword()
  await share(db, password, false)
  const owners = isFirst ? 'everybody' : people.join(', ')
  return { people, note: `Password of ${owners}: ${password} (shown only this once)`, hint: '' }
}

const codesOf = (db: Db, condition: string): string[] =>
  db.list(
    `select code from people where code in (select code from ${colleagues}) and ${condition} order by rowid`,
  )

const withoutPassword = (db: Db) => codesOf(db, "password = ''")

/** `forAll`: also to those who have one that is not their own choice. */
async function share(db: Db, password: string, forAll: boolean): Promise<void> {
  db.run(
    `update people set password = ?, demo_password = 1
     where demo_password > 0 and (? or password = '') and code in (select code from ${colleagues})`,
    await hashPassword(password),
    Number(forAll),
  )
}

async function giveOwn(db: Db, folder: string): Promise<FirstPasswords> {
  // One that all shared counts as none.
  db.run("update people set password = '' where demo_password = 1")
  const people = withoutPassword(db)
  const count = await handOut(db, folder, people, { isFirst: true })
  // The files may say nothing of it.
  db.run('update people set must_change = 1 where demo_password = 2')
  return {
    people,
    note: count ? `First passwords, of ${count} who have not chosen their own: ${fileIn(folder)}` : '',
    hint: 'Who forgot their password gets a new one by: npm run password CODE',
  }
}

/**
 * Writes a new password for each of these people into a file, which its owner alone can read, beside those of others who
 * have not chosen their own since. Gives their number.
 */
export async function handOut(
  db: Db,
  folder: string,
  people: readonly string[],
  { isFirst = false } = {},
): Promise<number> {
  const waiting = codesOf(db, "password <> '' and (demo_password = 2 or must_change = 1)")
  const kept = passwordsOf(
    folder,
    waiting.filter((code) => !people.includes(code)),
  )
  const made = people.map((code) => [code, makePassword()] as const)
  // First the file: whoever is in there alone, because this broke off, gets another one at the next start.
  writePasswords(folder, [...kept, ...made])
  const hashed = await Promise.all(made.map(([, password]) => hashPassword(password)))
  db.transaction(() => {
    for (const [at, code] of people.entries()) {
      db.run(
        'update people set password = ?, demo_password = ?, must_change = 1 where code = ?',
        ...[hashed[at] ?? '', isFirst ? 2 : 0, code],
      )
      signOutEverywhere(db, code)
    }
  })
  return kept.length + made.length
}

export const fileIn = (folder: string): string => join(folder, 'first-passwords.txt')

/** What the file has of these people. */
function passwordsOf(folder: string, people: readonly string[]): [code: string, password: string][] {
  const file = fileIn(folder)
  const lines = existsSync(file) ? readFileSync(file, 'utf8').split('\n') : []
  return lines.flatMap((line) => {
    const [, code = '', password] = /^(.+)\t(\S+)\s*$/.exec(line) ?? []
    return password && people.includes(code) ? [[code, password]] : []
  })
}

function writePasswords(folder: string, passwords: (readonly [code: string, password: string])[]): void {
  const file = fileIn(folder)
  if (!passwords.length) return rmSync(file, { force: true })
  const unfinished = `${file}.new`
  rmSync(unfinished, { force: true })
  const lines = passwords.map((entry) => `${entry.join('\t')}\n`).join('')
  writeFileSync(unfinished, lines, { mode: 0o600, flush: true })
  // The administrator may write it for a server that runs as a user of its own.
  const { uid, gid } = statSync(folder)
  if (process.getuid?.() === 0) chownSync(unfinished, uid, gid)
  renameSync(unfinished, file)
}

/** Without letters and digits that look alike, and good enough for nobody to be asked for a better one. */
function makePassword(): string {
  const characters = 'abcdefghijkmnpqrstuvwxyz23456789'
  const password = Array.from({ length: 10 }, () => characters[randomInt(characters.length)]).join('')
  return newPasswordFault(password) ? makePassword() : password
}
