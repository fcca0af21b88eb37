/** What people have entered and no page shows any more, because the company's files have lost its place. */
import { companyOf } from '../company/company'
import { recordColumns, tableOf, type DataModel } from '../company/model'
import { recordFields } from '../company/tables'
import type { Db } from '../core/database'
import { quoteName } from '../core/quote-name'

/** Each in a line, with the way back. */
export const lostData = (db: Db): string[] =>
  [...companyOf(db).models.values()].flatMap((model) => hiddenValues(db, model))

/** Tables keep the columns of fields that models have lost. */
function hiddenValues(db: Db, model: DataModel): string[] {
  const table = tableOf(model)
  const known = new Set<string>([...recordFields(model).keys(), ...recordColumns, 'vofileid', 'cversion'])
  return db
    .all<{ name: string }>('select name from pragma_table_xinfo(?)', table)
    .filter(({ name }) => !known.has(name))
    .filter(({ name }) =>
      db.one(`select 1 from ${table} where coalesce(${quoteName(name)}, '') not in ('', 0) limit 1`),
    )
    .map(({ name }) => {
      const entry = { cstate: 'flow', cvery: 'audit' }[name]
      if (entry)
        return `models/${model.code}.json has no "${entry}" any more: records that had gone through it can be changed, and count as before when it comes back`
      return `models/${model.code}.json has no field "${name}" any more, in which people have entered something: it comes back with the field. To call a field otherwise, change its "title" alone`
    })
}
