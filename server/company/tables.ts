import type { SqlValue } from '../core/database'
import { quoteName } from '../core/quote-name'
import {
  approvalStates,
  bodyTableOf,
  identifier,
  isNumber,
  recordColumns,
  recordKey,
  rowColumns,
  sectionsOf,
  tableOf,
} from './model'
import type { DataModel, ModelBody, ModelField } from './model'
import { isReadByLetters, readingOrder } from './reading-order'
import type { Sources } from './source'
import { openingTexts, orderColumn, storedOrder } from './stored-order'
import { columnOf } from './where'

const columnTypes: Record<ModelField['type'], string> = {
  text: "text not null default ''",
  number: 'real',
  integer: 'integer',
  flag: 'integer not null default 0',
  date: "text not null default ''", // yyyy-mm-dd
  datetime: "text not null default ''", // yyyy-mm-dd hh:mm:ss
  list: "text not null default ''", // joined by ","
}

/** The approval and audit fields of a model: the server alone changes them. */
export function stateFieldsOf({ flow, audit }: DataModel): ('cversion' | 'cstate' | 'cvery')[] {
  return [...(flow ? (['cversion', 'cstate'] as const) : []), ...(audit ? (['cvery'] as const) : [])]
}

const stateTitles = { cversion: '流程版本', cstate: '审批状态', cvery: '审核人' }

export const statesOf = (model: DataModel): ModelField[] =>
  stateFieldsOf(model).map((name) => ({
    name,
    title: stateTitles[name],
    type: 'text',
    ...(name === 'cstate' && { choices: approvalStates }),
  }))

/** Those of them that people read. */
export const shownStates = (model: DataModel): ModelField[] =>
  statesOf(model).filter(({ name }) => name !== 'cversion')

/** What a record holds beside its fields and bodies. */
export const ownNames = [...recordColumns, 'cversion', 'cstate', 'cvery', 'vofileid']

/** Finds what would break tables, forms or references made from a model, and gives the model back. */
export function checkModel(model: DataModel): DataModel {
  const { bodies = [], fields, key, summary = [] } = model
  checkName(model.code)
  checkFields(fields, ownNames)
  const known = fields.map(({ name }) => name)
  for (const body of bodies) {
    // A record comes with its fields in "head", beside its bodies.
    checkName(body.name, [...ownNames, 'head'])
    if (known.includes(body.name))
      throw new Error(`a field and a body have the same name "${body.name}", and a record keeps one of them`)
    within(`body "${body.name}"`, () => {
      checkFields(body.fields, rowColumns)
    })
  }
  const keyField = fields.find(({ name }) => name === key)
  if (!keyField) throw new Error(`"key" names no field: "${key}"`)
  if (model.numbering && keyField.type !== 'text')
    throw new Error(`"numbering" needs a text, and the field "${key}" is none`)
  const stranger = summary.find((name) => !known.includes(name))
  if (stranger !== undefined) throw new Error(`"summary" names no field: "${stranger}"`)
  return model
}

function within(place: string, work: () => void): void {
  try {
    work()
  } catch (error) {
    throw new Error(`${place}: ${(error as Error).message}`, { cause: error })
  }
}

/** Clients keep marks of their own in records, in which scripts also find a "constructor", and SQL has two constants. */
const isTaken = (name: string) => name.includes('zolva') || name in {} || name === 'true' || name === 'false'

function checkName(name: string, reserved: readonly string[] = []): void {
  if (reserved.includes(name) || isTaken(name))
    throw new Error(`the name "${name}" is taken by the server itself`)
  if (!identifier.test(name))
    throw new Error(`"${name}" is no valid name: a small letter, then small letters, digits and "_"`)
}

function checkFields(fields: ModelField[], reserved: readonly string[]): void {
  const names = fields.map((field) => field.name)
  for (const [place, field] of fields.entries()) {
    const { name, refer } = field
    checkName(name, reserved)
    if (names.indexOf(name) < place) throw new Error(`there are two fields "${name}"`)
    checkChoices(field)
    checkFirstValue(field)
    if (!refer) continue
    const targets = refer.to.split(',')
    const stranger = targets.find((to) => !names.includes(to))
    if (stranger !== undefined)
      throw new Error(`field "${name}": its "refer" fills "${stranger}", which is no field`)
    if (targets.length !== refer.from.split(',').length)
      throw new Error(`field "${name}": its "refer" names more fields on one side than on the other`)
  }
}

/** As a number's column gives it back: "1.0" would never be found again. */
const isPlainNumber = (code: string) => Number.isFinite(Number(code)) && String(Number(code)) === code

/** What codes of choices must be, where a type doesn't take any text. */
const codeRules: Partial<
  Record<ModelField['type'], readonly [rule: string, holds: (code: string) => boolean]>
> = {
  number: ['a number', isPlainNumber],
  integer: ['a whole number', (code) => isPlainNumber(code) && Number.isInteger(Number(code))],
  flag: ['1 or 0', (code) => code === '1' || code === '0'],
  list: ['a text without ","', (code) => !code.includes(',')],
}

/** Macros begin with "@@", and nobody knows here what they stand for. */
const isOpen = (value: ModelField['value']): boolean =>
  value === undefined || String(value).includes('@@') || value === ''

function checkChoices({ name, type, choices, value }: ModelField): void {
  if (!choices) return
  if (type === 'date' || type === 'datetime') throw new Error(`field "${name}": a ${type} has no "choices"`)
  const [rule = '', holds = () => true] = codeRules[type] ?? []
  const stranger = choices.find(({ code }) => !holds(code))
  if (stranger)
    throw new Error(`field "${name}": the code "${stranger.code}" of its "choices" must be ${rule}`)
  if (isOpen(value)) return
  const chosen = type === 'list' ? String(value).split(',') : [String(value)]
  const unknown = chosen.find((one) => !choices.some(({ code }) => code === one))
  if (unknown !== undefined)
    throw new Error(`field "${name}": its "value" is none of its "choices": "${unknown}"`)
}

const isDay = (value: string) => !Number.isNaN(Date.parse(value))
const aDay = 'a day such as "2027-01-31"'

/** What a first value must be, where a type doesn't take any text. */
const valueRules: Partial<
  Record<ModelField['type'], readonly [rule: string, holds: (value: string) => boolean]>
> = {
  number: ['a number', (value) => Number.isFinite(Number(value))],
  integer: ['a whole number', (value) => Number.isInteger(Number(value))],
  flag: ['1 or 0', (value) => /^([01]|true|false)$/i.test(value)],
  date: [aDay, isDay],
  datetime: [aDay, isDay],
}

/** A new record that begins with something else couldn't be saved. */
function checkFirstValue({ name, type, value, length = Infinity }: ModelField): void {
  if (isOpen(value)) return
  const text = String(value)
  const [rule, holds] = valueRules[type] ?? [
    `a text of at most ${length} characters`,
    () => text.length <= length,
  ]
  if (!holds(text)) throw new Error(`field "${name}": its "value" must be ${rule}, not "${text}"`)
}

/** What fields are filled from has to be there. */
export function checkReferences(model: DataModel, refers: Sources): void {
  for (const { name, refer } of sectionsOf(model).flatMap(({ fields }) => fields)) {
    if (!refer) continue
    const source = refers.get(refer.type)
    if (!source) throw new Error(`field "${name}": there is no reference "${refer.type}" in refers/`)
    const stranger = refer.from.split(',').find((column) => !source.fields.has(column))
    if (stranger !== undefined)
      throw new Error(
        `field "${name}": the reference "${refer.type}" has no field "${stranger}", only ${[...source.fields.keys()].join(', ')}`,
      )
  }
}

/** Grids know a body by its name alone. */
export function checkBodies({ code, bodies = [] }: DataModel, models: ReadonlyMap<string, DataModel>): void {
  for (const { name } of bodies) {
    const owners = [...models.values()].filter((model) => model.bodies?.some((body) => body.name === name))
    if (owners.length > 1 || bodies.filter((body) => body.name === name).length > 1)
      throw new Error(
        `there are two bodies "${name}" (${owners.map((owner) => owner.code).join(', ') || code})`,
      )
  }
}

/** The head fields by name, with what each record has beside them: what conditions may name. */
export const recordFields = (model: DataModel): ReadonlyMap<string, ModelField> =>
  new Map([recordKey, ...statesOf(model), ...model.fields].map((field) => [field.name, field]))

export function tableSql(model: DataModel): string {
  const table = tableOf(model)
  const columns = [
    'keyid text primary key',
    "zolva_timstamp text not null default '0'",
    "zolva_maker text not null default ''",
    ...stateFieldsOf(model).map((name) => `${name} ${columnTypes.text}`),
    ...model.fields.map((field) => columnSql(field) + (field.name === model.key ? ' unique' : '')),
    // Last, as in tables that got them later: a query may unite two of them with all their columns.
    `${orderColumn} text not null default ''`,
    // In which its maker worked then; empty where nobody knows.
    "zolva_company text not null default ''",
    "zolva_department text not null default ''",
  ]
  return [
    createSql(table, columns),
    // For searches by a whole number.
    ...(model.numbering
      ? [
          `create index ${table}_number on ${table} (length(${quoteName(model.key)}), ${quoteName(model.key)} collate nocase);`,
        ]
      : []),
    ...(model.bodies ?? []).map((body) => bodySql(body, table)),
  ].join('\n')
}

function bodySql(body: ModelBody, headTable: string): string {
  const table = bodyTableOf(body)
  const columns = [
    'linekey integer primary key autoincrement',
    `headid text not null references ${headTable} on delete cascade`,
    'line_sortno integer not null default 0',
    ...body.fields.map(columnSql),
  ]
  return `${createSql(table, columns)}\ncreate index ${table}_head on ${table} (headid);`
}

/**
 * A list or reference opens with its first page in its own order, of all records or of those that its reader has made:
 * without these indexes every record would be read for it. Each ends with the order of entry by itself.
 */
export function sortingIndexes(sorted: { lists: Sources; refers: Sources }): string[] {
  const { lists, refers } = sorted
  const indexes = [...lists.values(), ...refers.values()].flatMap(({ model, fields, sort }) => {
    const steps = sort.flatMap(({ property, direction }) => {
      const field = model?.fields.some(({ name }) => name === property) && fields.get(property)
      return field ? [{ field, direction }] : []
    })
    if (!model || steps.length < sort.length) return []
    const table = tableOf(model)
    const [first] = steps
    if (!first) return [`create index if not exists ${table}_of_maker on ${table} (zolva_maker);`]
    // The key has an index as it is stored.
    if (first.field.name === model.key && !isReadByLetters(first.field)) return []
    const last = sort.at(-1)?.direction
    // An index is read from either end.
    const texts = openingTexts(sorted, model)
    const columns = steps.flatMap(({ field, direction }) =>
      [...storedOrder(texts, field), ...readingOrder(field, columnOf(field))].map(
        (term) => `${term} ${direction === last ? 'asc' : 'desc'}`,
      ),
    )
    const name = `${table}_by_${steps.map(({ field }) => field.name).join('_')}`
    return [
      `create index if not exists ${name} on ${table} (${columns.join(', ')});`,
      `create index if not exists ${name}_of_maker on ${table} (zolva_maker, ${columns.join(', ')});`,
    ]
  })
  return [...new Set(indexes)]
}

export const indexNames = (sql: string[]): ReadonlySet<string> =>
  new Set(
    Array.from(sql.join('\n').matchAll(/create index (?:if not exists )?(\w+)/g), ([, name = '']) => name),
  )

/** The database knows tables and indexes by name alone: "loan_number" could be either. */
export function checkTables(model: DataModel, indexes: ReadonlySet<string>): void {
  const twin = sectionsOf(model).find(({ table }) => indexes.has(table))
  if (twin)
    throw new Error(`the name "${twin.body || model.code}" is taken by an index of another model or body`)
}

const columnSql = ({ name, type }: ModelField) => `${quoteName(name)} ${columnTypes[type]}`

const createSql = (table: string, columns: string[]) =>
  `create table ${table} (\n  ${columns.join(',\n  ')}\n);`

/** What stands where nothing was entered: numbers may be missing, texts are empty. */
export function emptyValue(type: ModelField['type']): SqlValue {
  if (isNumber({ type })) return null
  return type === 'flag' ? 0 : ''
}
