import { randomInt } from 'node:crypto'
import { hashPassword } from '../accounts/password-check'
import { newPasswordFault } from '../accounts/password-rule'
import { colleagues } from '../company/colleagues'
import { companyOf } from '../company/company'
import type { Db } from '../core/database'
import { assignToForms } from '../forms/kept-for-grids'
import { renewChoices } from './field-choices'
import { makeFirstPages } from './first-pages'
import { noteDataSetSavers } from './form-files'
import { renewMenu, renewStaff, renewTranslations } from './renew'
import { isNewFile, takeFiles } from './take-files'
import { takeTypes } from './take-types'

/** Brings the database up to what the company's files say, all of it or nothing; `count` limits the rows that are made up. */
export function takeCompany(db: Db, now: Date, count?: number): { isNew: boolean } {
  return db.transaction(() => {
    takeTypes(db)
    const isNew = !db.one('select 1 from people limit 1')
    renewStaff(db)
    renewTranslations(db)
    // Before pages are made anew: their keys say where it belongs.
    if (isNewFile(db, 'forms of grids')) assignToForms(db)
    if (isNewFile(db, 'savers of data sets')) noteDataSetSavers(db)
    takeFiles(db, count, now)
    makeFirstPages(db, now)
    renewChoices(db, now)
    renewMenu(db)
    if (isNew) companyOf(db).begin?.(db, now)
    return { isNew }
  })
}

/** The password of people who have none of their own yet, where it was made now. */
export interface FirstPassword {
  people: string[]
  password: string
  /** Nobody has been there before. */
  isFirst: boolean
}

/**
 * Takes the company in. New people share one password until they choose their own: the given one, or one made now.
 * A given password later replaces it for them.
 */
export async function prepareCompany(
  db: Db,
  givenPassword: string,
  now: Date,
): Promise<FirstPassword | undefined> {
  const { isNew } = takeCompany(db, now)
  const people = db
    .all<{ code: string }>(
      `select code from people where password = '' and code in (select code from ${colleagues}) order by rowid`,
    )
    .map(({ code }) => code)
  if (!people.length && !givenPassword) return undefined
  const password = givenPassword || makePassword()
  db.run(
    `update people set password = ?
     where demo_password = 1 and (? or password = '') and code in (select code from ${colleagues})`,
    await hashPassword(password),
    Number(Boolean(givenPassword)),
  )
  return givenPassword ? undefined : { people, password, isFirst: isNew }
}

/** Without letters and digits that look alike, and good enough for nobody to be asked for a better one. */
function makePassword(): string {
  const characters = 'abcdefghijkmnpqrstuvwxyz23456789'
  const password = Array.from({ length: 10 }, () => characters[randomInt(characters.length)]).join('')
  return newPasswordFault(password) ? makePassword() : password
}
