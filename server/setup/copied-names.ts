/** Starts and designers once wrote into the columns of lists what forms called their codes, and forms went on. */
import { isOn, recordsIn, walkStored, type GridColumn } from '../../common/design'
import type { FieldChoice } from '../../common/wire/form'
import { companyOf } from '../company/company'
import { flagChoices } from '../company/model'
import type { Source } from '../company/source'
import type { Db } from '../core/database'
import { codesOf } from '../form-words/codes'
import { designOf, formsOf, type Form } from '../rights/stored-forms'
import { tableOfRows } from './field-places'
import { storeRenewed } from './field-words'

/** Empties these columns: pages ask the forms each time. What no form says was written by a designer, and stays. */
export function dropCopiedNames(db: Db, now: Date): void {
  const company = companyOf(db)
  for (const form of formsOf(db).values()) {
    const design = designOf(db, form.id)
    for (const { type, datasource = '', cols } of walkStored(design?.list)) {
      if (type !== 'table') continue
      const [kind, name = ''] = tableOfRows(company, form, datasource).split(' ')
      const source = kind === 'body' ? undefined : company[kind === 'list' ? 'lists' : 'refers'].get(name)
      for (const column of source ? recordsIn<GridColumn>(cols) : [])
        if (source && !isOn(column.editable) && isCopied(db, form, source, column))
          column.enumarr = source.fields.get(column.field ?? '')?.type === 'flag' ? flagChoices : []
    }
    storeRenewed(db, form, design, now)
  }
}

function isCopied(db: Db, { limits }: Form, source: Source, { field = '', enumarr }: GridColumn): boolean {
  const own = recordsIn<FieldChoice>(enumarr)
  const known = source.fields.get(field)
  if (!own.length || !source.model || !known || known.choices) return false
  const { named, meant } = codesOf(db, source.model)(known)
  const isIn = (choices: readonly FieldChoice[]) => (one: FieldChoice) =>
    choices.some((choice) => choice.code === String(one.code) && choice.name === one.name)
  // A list of some records may be that of a single form, whose names are right there though others differ.
  const isOfSome = source.condition !== undefined || limits.lists.has(source.name)
  return own.every(isIn(isOfSome ? named : meant))
}
