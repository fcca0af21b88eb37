import { companyOf } from '../company/company'
import type { Db } from '../core/database'
import { splitTitles } from '../flows/runs'
import { assignToForms } from '../forms/kept-for-grids'
import { dropCopiedNames } from './copied-names'
import { renewWords } from './field-words'
import { makeFirstPages } from './first-pages'
import { nameRecordsByForms, noteDataSetSavers } from './form-files'
import { givePasswords, type FirstPasswords } from './first-passwords'
import { renewMenu, renewStaff, renewTranslations } from './renew'
import { noteCompanies, noteDepartments } from './record-places'
import { isNewFile, takeFiles } from './take-files'
import { takeTypes } from './take-types'

interface Taken {
  isNew: boolean
  /** What has become of people, departments and records by a change of the files: each in a line. */
  news: string[]
}

/** Brings the database up to what the company's files say, all of it or nothing; `count` limits the rows that are made up. */
export function takeCompany(db: Db, now: Date, count?: number): Taken {
  return db.transaction(() => {
    takeTypes(db)
    // Before forms are read.
    if (isNewFile(db, 'records named by forms')) nameRecordsByForms(db)
    const isNew = !db.has('select 1 from people limit 1')
    // Before people move.
    const models = [...companyOf(db).models.values()]
    if (isNewFile(db, 'companies of records')) for (const model of models) noteCompanies(db, model)
    if (isNewFile(db, 'departments of records')) for (const model of models) noteDepartments(db, model)
    const news = renewStaff(db)
    renewTranslations(db)
    // Before pages are made anew: their keys say where it belongs.
    if (isNewFile(db, 'forms of grids')) assignToForms(db)
    if (isNewFile(db, 'savers of data sets')) noteDataSetSavers(db)
    if (isNewFile(db, 'titles in pieces')) splitTitles(db)
    takeFiles(db, count, now)
    makeFirstPages(db, now)
    if (isNewFile(db, 'names in lists')) dropCopiedNames(db, now)
    renewWords(db, now)
    renewMenu(db)
    if (isNew) companyOf(db).begin?.(db, now)
    return { isNew, news }
  })
}

/** Takes the company in, and sees to it that everybody can sign in. */
export async function prepareCompany(
  db: Db,
  givenPassword: string,
  now: Date,
): Promise<FirstPasswords & Pick<Taken, 'news'>> {
  const { isNew, news } = takeCompany(db, now)
  return { news, ...(await givePasswords(db, givenPassword, isNew)) }
}
