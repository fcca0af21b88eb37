import { foldCase } from '../../common/fold-case'
import { onceFor } from '../../common/read-once'
import { companyOf } from '../company/company'
import type { Source } from '../company/source'
import type { Fields } from '../company/where'
import type { Db } from '../core/database'
import { guest } from '../core/operation'
import { mayUse } from '../core/rights'
import { withFunctions, wordsOf } from '../design-reading/named-words'
import { designOf, formsOf, type Form } from './stored-forms'

/**
 * The fields of a list that a stranger may read and ask about: those that the design of an open page names. Any control or
 * script there may show them, of whichever of its lists, and a part shows the lists of the page around it.
 */
export function guestFields(db: Db, { name, fields }: Source): Fields {
  const open = [...formsOf(db).values()].filter(
    ({ rights, isSuspended }) => !isSuspended && mayUse(guest, rights),
  )
  const words = new Set(open.flatMap((form) => [...namedBy(form, db)]))
  const codes = open.flatMap(({ definitions }) =>
    definitions
      .filter(({ clistcode }) => clistcode?.toLowerCase() === name)
      .map(({ cdscode }) => foldCase(cdscode)),
  )
  // Filters are called by field and data set: see `common/filter-key.ts`.
  const isNamed = (field: string) =>
    words.has(field) || [name, ...codes].some((code) => words.has(`${field}_${code}`))
  return new Map([...fields].filter(([field]) => isNamed(foldCase(field))))
}

/** The words in a form's design, in the scripts of its data sets and what they call, and the names of its filters. */
const namedBy = onceFor((form: Form, db: Db): ReadonlySet<string> => {
  const scripts = form.definitions.map(({ cscript }) => cscript)
  const filters = form.dataSets.flatMap(({ DataType, Items }) =>
    DataType === 'filter' ? Object.keys(Object(Items) as object) : [],
  )
  return withFunctions(companyOf(db).functions, wordsIn([designOf(db, form.id), scripts, filters]))
})

function wordsIn(value: unknown): string[] {
  if (typeof value === 'string') return wordsOf(value)
  if (typeof value !== 'object' || value === null) return []
  // Types are called "date" or "text", and so are fields.
  return Object.entries(value).flatMap(([key, part]) => (key === 'type' ? [] : wordsIn(part)))
}
