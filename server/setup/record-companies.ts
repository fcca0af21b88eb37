/** Records keep in which company they were entered: who moves to another one leaves them there. */
import { companyOf } from '../company/company'
import { tableOf, type DataModel } from '../company/model'
import type { Db } from '../core/database'

/** Where none is noted yet, it is that in which their maker works now. */
export function noteCompanies(db: Db, model: DataModel): void {
  db.run(
    `update ${tableOf(model)} set zolva_company = d.company
     from people p join departments d on d.code = p.department where p.code = zolva_maker and zolva_company = ''`,
  )
}

/** A department that passes to another company takes along what its people have entered. */
export function passRecords(db: Db, department: string, company: string): void {
  const former = db.one<{ company: string }>(
    'select company from departments where code = ? and company <> ?',
    ...[department, company],
  )
  if (!former) return
  for (const model of companyOf(db).models.values())
    db.run(
      `update ${tableOf(model)} set zolva_company = ? where zolva_company = ?
         and +zolva_maker in (select code from people where department = ?)`,
      ...[company, former.company, department],
    )
}
