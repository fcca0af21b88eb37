import { companyOf } from '../company/company'
import type { Db } from '../core/database'
import { splitTitles } from '../flows/runs'
import { assignToForms } from '../forms/kept-for-grids'
import { renewWords } from './field-words'
import { makeFirstPages } from './first-pages'
import { noteDataSetSavers } from './form-files'
import { givePasswords, type FirstPasswords } from './first-passwords'
import { renewMenu, renewStaff, renewTranslations } from './renew'
import { noteCompanies } from './record-companies'
import { isNewFile, takeFiles } from './take-files'
import { takeTypes } from './take-types'

/** Brings the database up to what the company's files say, all of it or nothing; `count` limits the rows that are made up. */
export function takeCompany(db: Db, now: Date, count?: number): { isNew: boolean } {
  return db.transaction(() => {
    takeTypes(db)
    const isNew = !db.one('select 1 from people limit 1')
    // Before people move.
    if (isNewFile(db, 'companies of records'))
      for (const model of companyOf(db).models.values()) noteCompanies(db, model)
    renewStaff(db)
    renewTranslations(db)
    // Before pages are made anew: their keys say where it belongs.
    if (isNewFile(db, 'forms of grids')) assignToForms(db)
    if (isNewFile(db, 'savers of data sets')) noteDataSetSavers(db)
    if (isNewFile(db, 'titles in pieces')) splitTitles(db)
    takeFiles(db, count, now)
    makeFirstPages(db, now)
    renewWords(db, now)
    renewMenu(db)
    if (isNew) companyOf(db).begin?.(db, now)
    return { isNew }
  })
}

/** Takes the company in, and sees to it that everybody can sign in. */
export async function prepareCompany(db: Db, givenPassword: string, now: Date): Promise<FirstPasswords> {
  const { isNew } = takeCompany(db, now)
  return givePasswords(db, givenPassword, isNew)
}
