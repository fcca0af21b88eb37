/** Designs hold the choices of fields. These follow the company's files until a designer has changed them. */
import { isOn, recordsIn, rowControls, walkStored, type GridColumn } from '../../common/design'
import { listName } from '../../common/source-names'
import { companyFiles } from '../../common/wire/stamp'
import { companyOf, type Company } from '../company/company'
import { approvalStates, type ModelField } from '../company/model'
import type { Db } from '../core/database'
import { timeOf } from '../core/dates'
import type { Choice } from '../rights/design-uses'
import { designOf, formsOf, rereadForm, type Form } from '../rights/stored-forms'

/** A field whose choices stand in a file. */
interface ChoiceField {
  file: string
  title: string
  choices: Choice[]
}

/** By the names of their tables and their own. */
type ChoiceFields = Map<string, ChoiceField>

function choiceFields({ models, lists, refers }: Company): ChoiceFields {
  const found: ChoiceFields = new Map()
  const add = (table: string, file: string, fields: Iterable<ModelField>) => {
    for (const { name, title, choices } of fields)
      if (choices && choices !== approvalStates) found.set(`${table}.${name}`, { file, title, choices })
  }
  for (const { code, fields, bodies = [] } of models.values()) {
    const file = `models/${code}.json`
    add(`model ${code}`, file, fields)
    for (const body of bodies) add(`body ${body.name}`, file, body.fields)
  }
  for (const [kind, sources] of Object.entries({ list: lists, refer: refers }))
    for (const { name, model, fields } of sources.values())
      add(`${kind} ${name}`, model ? `models/${model.code}.json` : `${kind}s/${name}.json`, fields.values())
  return found
}

/** Where a design holds the choices of a field. */
interface ChoicePlace {
  /** The field, as `choiceFields` names it. */
  field: string
  isFilter: boolean
  choices: Choice[]
  replace(choices: readonly Choice[]): void
}

/** What an entry calls the code and the name of a choice. */
const entryNames = { enumarr: ['code', 'name'], options: ['value', 'label'] } as const

/** None where a control has no choices, or gets them from elsewhere. */
function place(
  field: string | undefined,
  holder: unknown,
  key: keyof typeof entryNames,
  isFilter = false,
): ChoicePlace[] {
  const [owner] = recordsIn<Record<string, unknown>>([holder])
  const entries = recordsIn<Record<string, unknown>>(owner?.[key])
  if (!field || !owner || !entries.length) return []
  const [code, name] = entryNames[key]
  return [
    {
      field,
      isFilter,
      choices: entries.map((entry) => ({ code: String(entry[code]), name: String(entry[name]) })),
      replace(choices) {
        owner[key] = choices.map((choice) => ({
          ...entries.find((entry) => String(entry[code]) === choice.code),
          [code]: choice.code,
          [name]: choice.name,
        }))
      },
    },
  ]
}

function choicePlaces(company: Company, form: Form, list: unknown): ChoicePlace[] {
  const controls = [...walkStored(list)]
  const inRows = rowControls(controls)
  const columns = new Set<object>()
  return controls.flatMap((control) => {
    const { type, datasource = '', field, isfilter, options } = control
    if (type === 'table')
      return recordsIn<GridColumn>(control.cols).flatMap((column) => {
        columns.add(column)
        const name = column.field && `${tableOfRows(company, form, datasource)}.${column.field}`
        return [...place(name, column, 'enumarr'), ...place(name, column.options?.options, 'options')]
      })
    if (!field || columns.has(control)) return []
    if (isOn(isfilter)) return place(filteredField(form, field), options, 'options', true)
    const rows = inRows.get(control)
    const table = rows ? tableOfRows(company, form, rows) : `model ${form.models[0] ?? ''}`
    return place(`${table}.${field}`, options, 'options')
  })
}

/** The record's own rows come first. */
function tableOfRows(
  { models }: Company,
  { models: [code = ''], definitions }: Form,
  source: string,
): string {
  const name = listName(source).toLowerCase()
  if (models.get(code)?.bodies?.some((body) => body.name === name)) return `body ${name}`
  const refer = definitions.find(({ ctype, cdscode }) => ctype === 'refer' && cdscode.toLowerCase() === name)
  return refer ? `refer ${refer.crefertype?.toLowerCase()}` : `list ${name}`
}

/** Filters end with the code of the data set that they filter. */
function filteredField({ definitions }: Form, filter: string): string | undefined {
  const list = definitions.find(
    ({ ctype, cdscode }) => ctype === 'datalist' && filter.endsWith(`_${cdscode}`),
  )
  return list && `list ${list.clistcode?.toLowerCase()}.${filter.slice(0, -list.cdscode.length - 1)}`
}

const isSame = (some: readonly Choice[] | undefined, others: readonly Choice[]) =>
  some?.length === others.length &&
  some.every(({ code, name }, at) => code === others[at]?.code && name === others[at].name)

/** Under which it is noted what the choices were at the last start. */
const notedAs = 'choices of fields'

/**
 * Where choices have changed since the last start, brings the designs in step that still hold the former ones: theirs are
 * the model's. Others have been changed by a designer and stay.
 */
export function renewChoices(db: Db, now: Date): void {
  const company = companyOf(db)
  const fields = choiceFields(company)
  const noted = db.one<{ content: string }>('select content from taken_files where path = ?', notedAs)
  const former = new Map(JSON.parse(noted?.content ?? '[]') as [string, Choice[]][])
  const isChanged = ([name, { choices }]: [string, ChoiceField]) =>
    former.has(name) && !isSame(former.get(name), choices)
  const changed = new Map([...fields].filter(isChanged))
  if (changed.size) for (const form of formsOf(db).values()) renewForm(db, form, { changed, former, now })
  const content = JSON.stringify([...fields].map(([name, { choices }]) => [name, choices]))
  db.run('insert or replace into taken_files (path, content) values (?, ?)', notedAs, content)
}

function renewForm(
  db: Db,
  form: Form,
  { changed, former, now }: { changed: ChoiceFields; former: ReadonlyMap<string, Choice[]>; now: Date },
): void {
  const design = designOf(db, form.id)
  const outdated = choicePlaces(companyOf(db), form, design?.list).filter(
    ({ field, choices }) => changed.has(field) && isSame(former.get(field), choices),
  )
  if (!outdated.length) return
  for (const { field, replace } of outdated) replace(changed.get(field)?.choices ?? [])
  db.run(
    "update forms set design = ?, stamp = stamp + 1, saved = ?, saver = iif(saver = '', '', ?) where id = ?",
    JSON.stringify(design),
    timeOf(now),
    companyFiles,
    form.id,
  )
  rereadForm(db, form.id)
}

/** Choices that the form lacks where a designer has changed them, each in a line. Filters may offer fewer. */
export function lostChoices(db: Db, form: Form, list: unknown): string[] {
  const company = companyOf(db)
  const fields = choiceFields(company)
  const lines = choicePlaces(company, form, list).flatMap(({ field, isFilter, choices }) => {
    const { file, title, choices: all } = fields.get(field) ?? { choices: [] }
    const missing = all.filter(({ code }) => !choices.some((choice) => choice.code === code))
    if (isFilter || !missing.length) return []
    const names = missing.map(({ name }) => `"${name}"`).join(', ')
    return [
      `The form "${form.title}" has choices of its own for "${title}" and lacks ${names}, which ${file} has: add what is missing in the form designer, or people read codes there`,
    ]
  })
  return [...new Set(lines)]
}
