import { companyOf } from '../company/company'
import { recordColumns, tableOf, type DataModel } from '../company/model'
import { recordFields } from '../company/tables'
import type { Db } from '../core/database'
import { quoteName } from '../core/quote-name'
import { outdatedFlows } from '../flows/outdated'
import { formsOf, type Form } from '../rights/stored-forms'
import { missingPages } from './first-pages'

/** What a start goes on with, although somebody will miss it: each in a line. */
export function slipsIn(db: Db): string[] {
  const { folder, models } = companyOf(db)
  const forms = [...formsOf(db).values()].filter(({ isSuspended }) => !isSuspended)
  return [
    ...folder.unread().map((file) => `Nothing reads ${file}: is its name right?`),
    ...missingPages(db).map(
      (id) => `A menu names the form "${id}", but there is no form, list or data model of that name`,
    ),
    ...[...models.values()].flatMap((model) => hiddenValues(db, model)),
    ...forms.flatMap((form) => {
      const used = form.models.flatMap((code) => models.get(code) ?? [])
      return used.flatMap((model) => [...lostFields(db, form, model), ...lostLines(form, model)])
    }),
    ...outdatedFlows(db),
  ]
}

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

function lostFields(db: Db, form: Form, model: DataModel): string[] {
  const known = new Set([...recordFields(model).keys(), ...recordColumns])
  return form.uses.inputs
    .filter(({ field, isOpen }) => isOpen && !known.has(field))
    .filter(({ field }) =>
      db.one('select 1 from pragma_table_xinfo(?) where name = ?', tableOf(model), field),
    )
    .map(
      ({ field }) =>
        `The form "${form.title}" asks for "${field}", which models/${model.code}.json has no more: take it out in the form designer`,
    )
}

function lostLines({ title, uses }: Form, { code, bodies = [] }: DataModel): string[] {
  return bodies
    .filter(({ name, required }) => required && !uses.columns.some(({ datasource }) => datasource === name))
    .map(
      (body) =>
        `The form "${title}" lacks the lines "${body.title}", without which models/${code}.json lets nobody save`,
    )
}
