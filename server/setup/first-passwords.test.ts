/*
 * Follows first passwords through repeated starts of a company of two, comparing three things: the
 * file that lists them, the flags in the `people` table and what the password check accepts. Each
 * test opens the company, changes people, passwords or the file in between, and opens it again,
 * since a start is what hands out, keeps or drops passwords. `handOut` is also called directly, as
 * for somebody who has forgotten theirs.
 */
import { existsSync, readFileSync, rmSync, statSync } from 'node:fs'
import { expect, it, onTestFinished } from 'vitest'
import { hashPassword, passwordFault } from '../accounts/password-check'
import type { Person } from '../company/company'
import type { Db } from '../core/database'
import { newFolder } from './company-testing'
import { fileIn, handOut } from './first-passwords'
import { prepareCompany } from './prepare'

const file = 'company/people.json'

/** A company of Ana and Ben. */
function smallCompany() {
  const company = newFolder()
  const data = `${company.folder}/data`
  company.write({ [file]: ['ana', 'ben'].map((code) => ({ code, name: code })) })
  return {
    ...company,
    data,
    // Can be called repeatedly on one folder, each call being another start. Earlier connections
    // stay open until the test ends, because tests go on reading through the first one what later
    // starts have changed.
    async open(given = ''): Promise<Db> {
      const { db } = company.start()
      onTestFinished(() => {
        db.close()
      })
      await prepareCompany(db, given, new Date())
      return db
    },
    // Each line is a code and a password with a tab between. `trim` takes off the last line break,
    // which would otherwise give an empty entry. Throws if there is no file.
    passwords: (): Record<string, string> =>
      Object.fromEntries(
        readFileSync(fileIn(data), 'utf8')
          .trim()
          .split('\n')
          .map((line) => line.split('\t')),
      ),
  }
}

const accepts = async (db: Db, person: string, password = '') =>
  !(await passwordFault({ db, now: new Date(), ip: '', cookie: () => '' }, person, password))

const toChoose = (db: Db) =>
  db
    .all<{ code: string }>('select code from people where must_change = 1 order by code')
    .map(({ code }) => code)

/** As the sign-in page does. */
const choose = async (db: Db, person: string, password: string) =>
  db.run(
    'update people set password = ?, demo_password = 0, must_change = 0 where code = ?',
    ...[await hashPassword(password), person],
  )

it('gives everybody a secret of their own, in a file that knows them until they have chosen another', async () => {
  const { data, edit, open, passwords } = smallCompany()
  const db = await open()
  const first = passwords()
  expect(Object.keys(first)).toEqual(['ana', 'ben'])
  expect(statSync(fileIn(data)).mode & 0o777).toBe(0o600)
  expect(await accepts(db, 'ana', first.ana)).toBe(true)
  expect(await accepts(db, 'ana', first.ben)).toBe(false)
  expect(toChoose(db)).toEqual(['ana', 'ben'])

  await choose(db, 'ana', 'plum-Tree-7')
  edit<Person[]>(file, (people) => people.push({ code: 'eva', name: 'Eva' }))
  await open()
  // Choosing cleared Ana's flags, so her line is dropped. Ben's is carried over unchanged, since
  // the database has only a hash from which it couldn't be written again.
  expect(passwords()).toEqual({ ben: first.ben, eva: expect.any(String) as string })
  expect(toChoose(db)).toEqual(['ben', 'eva'])

  // Somebody has forgotten theirs.
  await handOut(db, data, ['ana'])
  // Lines that are kept come first and new ones behind them, so Ana is now last.
  expect(Object.keys(passwords())).toEqual(['ben', 'eva', 'ana'])
  expect(await accepts(db, 'ana', 'plum-Tree-7')).toBe(false)
  expect(await accepts(db, 'ana', passwords().ana)).toBe(true)
  expect(toChoose(db)).toEqual(['ana', 'ben', 'eva'])

  // With nobody left waiting, the list to write is empty, and the file is removed rather than left
  // without lines.
  for (const person of ['ana', 'ben', 'eva']) await choose(db, person, 'plum-Tree-7')
  await open()
  expect(existsSync(fileIn(data))).toBe(false)
})

it('leaves passwords that were handed out as they are when the file is put away', async () => {
  const { data, open, passwords } = smallCompany()
  const db = await open()
  const { ben } = passwords()
  rmSync(fileIn(data))
  await open()
  // Ben still has a password in the database, so the start makes no new one, even though the file
  // no longer knows it.
  expect(await accepts(db, 'ben', ben)).toBe(true)
  expect(toChoose(db)).toEqual(['ana', 'ben'])
})

it('leaves nobody with a password that nobody knows when a start breaks off', async () => {
  const { open, passwords } = smallCompany()
  const db = await open()
  const { ana } = passwords()
  // The file was written, and Ben's had not reached the database.
  db.run("update people set password = '' where code = 'ben'")
  await open()
  // Ana's line is taken over from the file. Ben counts as having none, so his old line is left out
  // and he gets a new password in both places.
  expect(passwords().ana).toBe(ana)
  expect(await accepts(db, 'ben', passwords().ben)).toBe(true)
})

it('keeps one that all share while the company gives it, but for those who have chosen another before', async () => {
  const { data, edit, open, passwords } = smallCompany()
  const shared = 'plum-Tree-7'
  const db = await open(shared)
  expect(toChoose(db)).toEqual([])
  await choose(db, 'ana', 'pear-Tree-8')
  // Called without `isFirst`, this sets `demo_password` to 0, which keeps the shared password from
  // replacing Ana's at the next start.
  await handOut(db, data, ['ana'])
  const { ana } = passwords()
  edit<Person[]>(file, (people) => {
    for (const person of people) person.mustChangePassword = true
  })
  await open(shared)
  expect(toChoose(db)).toEqual(['ana', 'ben'])
  expect([await accepts(db, 'ana', ana), await accepts(db, 'ben', shared)]).toEqual([true, true])

  // Once no shared password is given, those who still had it lose it and get their own. Ana's
  // stays, as hers was not shared.
  await open()
  expect(passwords()).toEqual({ ana, ben: expect.any(String) as string })
  expect(await accepts(db, 'ben', shared)).toBe(false)
  expect(await accepts(db, 'ben', passwords().ben)).toBe(true)
  expect(toChoose(db)).toEqual(['ana', 'ben'])
})

it('signs nobody in by what somebody who has left was known by', async () => {
  const { edit, open } = smallCompany()
  const db = await open()
  // Ties a sign-in from outside to Ben, who is the last in the file and so the one that `pop`
  // removes.
  db.run("insert into wechat_users values ('phone', 'ben')")
  edit<Person[]>(file, (people) => people.pop())
  await open()
  expect(db.all('select person from wechat_users')).toEqual([])
})
