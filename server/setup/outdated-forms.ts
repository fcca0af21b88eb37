/** Forms that designers have saved follow their models no more. What they ask for in vain, or lack, a start tells. */
import { companyOf } from '../company/company'
import { recordColumns, tableOf, type DataModel } from '../company/model'
import { recordFields } from '../company/tables'
import type { Db } from '../core/database'
import { formsOf, type Form } from '../rights/stored-forms'

/** Each in a line. */
export function outdatedForms(db: Db): string[] {
  const { models } = companyOf(db)
  const forms = [...formsOf(db).values()].filter(({ isSuspended }) => !isSuspended)
  return forms.flatMap((form) => {
    const used = form.models.flatMap((code) => models.get(code) ?? [])
    return used.flatMap((model) => [...lostFields(db, form, model), ...lostLines(form, model)])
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
