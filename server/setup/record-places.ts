/** Records keep in which company and department they were entered: who moves to another one leaves them there. */
import { companyOf } from '../company/company'
import { withClosedOnes } from '../company/departments'
import { tableOf, type DataModel } from '../company/model'
import type { Db } from '../core/database'
import { quoteName } from '../core/quote-name'

/** Where none is noted yet, it is that in which their maker works now. */
export function noteCompanies(db: Db, model: DataModel): void {
  db.run(
    `update ${tableOf(model)} set zolva_company = d.company
     from people p join departments d on d.code = p.department where p.code = zolva_maker and zolva_company = ''`,
  )
}

/** What a new record begins with, where its model keeps the department of its maker, and the column that it names. */
const departmentMacros: Partial<Record<string, string>> = {
  '@@depcode': 'code',
  '@@depid': 'code',
  '@@depname': 'name',
}

/**
 * The same, unless the maker has moved to another company since: then it is the department that the record itself names,
 * or nobody knows.
 */
export function noteDepartments(db: Db, model: DataModel): void {
  const table = tableOf(model)
  const isUnknown = "zolva_department = '' and zolva_maker <> ''"
  db.run(
    `update ${table} set zolva_department = p.department
     from people p join departments d on d.code = p.department
     where p.code = zolva_maker and ${isUnknown} and (zolva_company in ('', d.company)
       or exists (select 1 from other_companies o where o.person = p.code and o.company = zolva_company))`,
  )
  for (const { name, value } of model.fields) {
    const column = departmentMacros[String(value)]
    if (column)
      db.run(
        `update ${table} set zolva_department = d.code from departments d
         where d.${column} = ${quoteName(name)} and d.company = zolva_company and ${isUnknown}`,
      )
  }
}

/** Selects a department, and those that have closed and left their records to it. */
const withFormerOnes = withClosedOnes('select ?')

/** How many records belong to a department, of all models. */
export const countRecords = (db: Db, department: string): number =>
  [...companyOf(db).models.values()].reduce(
    (sum, model) =>
      sum +
      (db.value<number>(
        `select count(*) as count from ${tableOf(model)} where zolva_department in (${withFormerOnes})`,
        department,
      ) ?? 0),
    0,
  )

/**
 * A department that passes to another company takes along what belongs to it, and so does one that closes and leaves this
 * to a department there. Tells how many records that were.
 */
export function passRecords(db: Db, department: string, company: string, former: string): number {
  let count = 0
  for (const model of companyOf(db).models.values())
    count += db.run(
      `update ${tableOf(model)} set zolva_company = ?
       where zolva_company = ? and zolva_department in (${withFormerOnes})`,
      ...[company, former, department],
    ).changes
  // Those that have closed bring their records back if they open again.
  db.run(
    `update departments set company = ? where company = ? and code in (${withFormerOnes})`,
    ...[company, former, department],
  )
  return count
}
