import type { Condition } from '../../common/condition/parse'
import { frameworkHandler } from '../../common/addresses'
import { plainCode } from '../../common/half-width'
import { readNumber } from '../../common/read-number'
import { storedNumber } from '../../common/rounding'
import { say } from '../../common/sentence'
import type { FilterMeaning, FilterValues } from '../../common/wire/filter-values'
import { beginningOf } from '../company/beginnings'
import { companyOf } from '../company/company'
import { lostFieldsOf } from '../company/lost-fields'
import { isNumber, type ModelField } from '../company/model'
import { bindParameters, parameterNames } from '../company/parameters'
import { holdingOf, joined, searchOf } from '../company/search'
import type { Source } from '../company/source'
import { columnOf, findField, holdsText, knownField, sharingOf, whereOf } from '../company/where'
import type { Db, Row, Sql, SqlValue } from '../core/database'
import type { SortEntry } from '../core/fields'
import { refuse, refuseUnknown, type User } from '../core/operation'
import { eachInPieces } from '../core/pace'
import { quoteName } from '../core/quote-name'
import { valueToClient } from '../records/values'
import { mayUseSource } from '../rights/access'
import type { Caller } from '../rights/forms'
import { fillLongTexts, longColumns, longTextsIn, pageColumn, type LongTexts } from './long-texts'
import { inReadingOrder, sortSteps, type SortStep } from './page-order'

export interface ListQuestion {
  /** The source with those fields alone that the caller may ask about; without it, all of them. */
  readable?: Source
  conditions?: (Condition | undefined)[]
  /** One of these texts must stand in the field, in large, small or wide letters: people type codes as it comes. */
  named?: { field: ModelField; texts: readonly string[] } | undefined
  /** A text that some field must show. */
  search?: string
  /** The fields that are looked through. */
  searched?: readonly ModelField[]
  sort?: SortEntry[]
  /** For the parameters of the list's query, or for fields of the list. */
  filters?: FilterValues
  /** Which rows may be seen at all; without it, every one. */
  visible?: Sql
}

/** Which rows of a list are meant, and in which order: can be read by page, as a whole, or again later. */
export interface Selection {
  source: Source
  /** What follows "from". */
  from: Sql
  steps: SortStep[]
}

interface Page {
  fields: ModelField[]
  limit: number
  start?: number
}

/** A page as clients take it. */
interface ClientPage extends Page {
  /** For whole long texts, in bytes. */
  room?: number
  /** Where the source is found by whoever asks for the pictures that have no room. */
  kind?: SourceKind
}

const mostPageRows = 1_000_000

/** In bytes: a page is on its way and on the screen at once. */
const roomOfPage = 1_000_000

const sourceTitles = { lists: '列表', refers: '参照类型' }
export type SourceKind = keyof typeof sourceTitles

export function findSource(kind: SourceKind, name: string, caller: Caller): Source {
  const source = companyOf(caller.db)[kind].get(name.toLowerCase()) ?? refuseUnknown(sourceTitles[kind], name)
  return mayUseSource(source, caller) ? source : refuse('没有使用这项功能的权限')
}

export function selectionOf(
  source: Source,
  user: User,
  {
    readable = source,
    conditions = [],
    named,
    search = '',
    searched = searchedFields(source),
    sort = [],
    filters = {},
    visible,
  }: ListQuestion,
): Selection {
  const given = Object.entries(filters).map(([name, { value }]) => [name, value])
  const rows = bindParameters(source, user, Object.fromEntries(given) as Record<string, string>)
  const tests = [
    whereOf([source.condition], source.fields),
    whereOf(conditions, readable.fields),
    ...(named ? [inAnyLetters(named)] : []),
    ...filtersOf(readable, filters),
    searchOf(search, searched),
    ...(visible ? [visible] : []),
  ]
  return {
    source,
    from: {
      text: `${rows.text} m where ${tests.map(({ text }) => text).join(' and ')}`,
      values: [rows, ...tests].flatMap(({ values }) => values),
    },
    steps: sort.length ? sortSteps(readable, sort) : sortSteps(source, source.sort),
  }
}

const inAnyLetters = ({ field, texts }: NonNullable<ListQuestion['named']>): Sql => ({
  text: `${columnOf(field)} collate nocase in (select value from json_each(?))`,
  values: [JSON.stringify(texts.flatMap((text) => [text, plainCode(text)]))],
})

/**
 * People know a customer by a phone number, too, for which a list has no room. Amounts and dates are found where they are
 * `shown`: too many rows have some of the same digits.
 */
export function searchedFields(source: Source, shown = ''): ModelField[] {
  const seen = shown ? namedFields(source, shown) : []
  return namedFields(source, '*').filter(
    (field) =>
      field.name !== 'keyid' && (holdsText(field) || field.name === source.key || seen.includes(field)),
  )
}

/** The filters of callers who send each as a plain field. */
export const plainFilters = (given: Record<string, string>): FilterValues =>
  Object.fromEntries(Object.entries(given).map(([name, value]) => [name, { value }]))

/** The field that a filter goes by, unless the list's query does something of its own with the value. */
export const filteredField = ({ fields, params }: Source, name: string): ModelField | undefined =>
  Object.hasOwn(params, name) ? undefined : findField(fields, name)

function filtersOf(source: Source, filters: FilterValues): Sql[] {
  return Object.entries(filters).flatMap(([name, { value, meaning }]) => {
    const field = filteredField(source, name)
    return field && value.trim() ? filterOf(field, value, meaning ?? guessed(field, value)) : []
  })
}

/** A page may still have a filter for a field that its model has lost: every row would pass for one that was found. */
export function refuseLostFilters(
  db: Db,
  { sql, model, origins, fields, params }: Source,
  filters: FilterValues,
): void {
  const known = [...Object.keys(params), ...parameterNames(sql)]
  const unknown = Object.keys(filters).filter((name) => !known.includes(name) && !findField(fields, name))
  if (!unknown.length) return
  const lost = origins.flatMap((origin) => {
    const { head, bodies } = lostFieldsOf(db, origin)
    return model ? head : [...head, ...Object.values(bodies).flat()]
  })
  // Scripts and limits have filters of their own, under any other name.
  const name = unknown.find((one) => lost.includes(one))
  if (name !== undefined) refuse(say`字段“${name}”已不在数据模型中，不能按它查询。请联系表单的设计人员`)
}

/** Where nobody says what a value stands for, several choices are joined by ",". */
const guessed = ({ choices, isCoded = !!choices, type }: ModelField, value: string): FilterMeaning =>
  isCoded && type !== 'list' ? { kind: 'any', values: value.split(',') } : { kind: 'text' }

const everything: Sql = { text: '1', values: [] }

function filterOf(field: ModelField, value: string, meaning: FilterMeaning): Sql {
  const test = (condition: Condition) => whereOf([condition], new Map([[field.name, field]]))
  const { name, type } = field
  switch (meaning.kind) {
    case 'any': {
      // Nobody sees a blank that was copied with a code; some codes have one.
      const values = [...new Set(meaning.values.flatMap((one) => [one, one.trim()]))]
      if (!values.length) return everything
      if (type === 'list') return sharingOf(field, values)
      const alone = test({ kind: 'in', field: name, values })
      return type === 'text' ? orAmongSeveral(field, values, alone) : alone
    }
    case 'days':
      return test({ kind: 'between', field: name, from: meaning.from, to: meaning.to })
    default:
      if (holdsText(field)) return textFilter(field, value.trim())
      if (isName(field, value)) return searchOf(value, [field])
      // Inputs for moments give a day as its first one.
      return test({ kind: 'compare', field: name, comparison: '=', value: value.replace(/ 00:00:00$/, '') })
  }
}

/** Whatever its type, a text may hold several choices, or paths of a tree. Other texts have commas of their own. */
function orAmongSeveral(field: ModelField, values: readonly string[], alone: Sql): Sql {
  const isPath = (value: string) => value.startsWith('[')
  const isKnown = (value: string) => field.choices?.some(({ code }) => code === value)
  const chosen = values.filter((value) => field.isSeveral || isPath(value) || isKnown(value))
  if (!chosen.length) return alone
  const column = columnOf(field)
  const held = `iif(${column} like '[[%', substr(${column}, 2, length(${column}) - 2), ${column})`
  // Tells quickly of most rows that they hold a single one.
  const hasSeveral = { text: `${column} glob '*[,[]*'`, values: [] }
  return joined([alone, joined([hasSeveral, sharingOf(field, chosen, held)], 'and')], 'or')
}

/** Whether it can only be what people read in place of a number. */
const isName = ({ type, choices }: ModelField, value: string): boolean =>
  (type === 'flag' || !!choices) && readNumber(value) === undefined && !/^(true|false)$/i.test(value.trim())

/** Scripts give codes, and people type what they read. */
function textFilter(field: ModelField, text: string): Sql {
  const { choices, isCoded = !!choices } = field
  if (!choices) return holdingOf(field, text)
  const codes = new Set(choices.map(({ code }) => code))
  const isGiven = isCoded && text.split(',').every((part) => codes.has(part))
  return isGiven ? sharingOf(field, [text]) : searchOf(text, [field])
}

/** Rows as they are stored; of longer texts than `longest` only the beginning. */
export function storedRows(
  caller: Caller,
  selection: Selection,
  { longest, ...page }: Page & { longest?: number },
): Promise<Row[]> {
  const columns = page.fields.map((field) => (longest ? beginningOf(field, longest) : columnOf(field)))
  return readColumns(caller, selection, columns, page)
}

async function readColumns(
  caller: Caller,
  selection: Selection,
  columns: string[],
  { limit, start = 0 }: Omit<Page, 'fields'>,
): Promise<Row[]> {
  const rows = await inReadingOrder(caller, selection, start + limit)
  return caller.db.queries.read(caller.user, {
    text: `select ${columns.join(', ')} from ${rows.text} limit ? offset ?`,
    values: [...rows.values, limit, start],
  })
}

/** Rows as clients take them. */
export async function readPage(
  caller: Caller,
  selection: Selection,
  { room = roomOfPage, kind, ...page }: ClientPage,
): Promise<Row[]> {
  const { name: source, identity } = selection.source
  const fields = [...new Set([...page.fields, knownField(selection.source.fields, identity)])]
  const limit = Math.min(page.limit, mostPageRows)
  const rows = await readColumns(caller, selection, fields.map(pageColumn), { ...page, limit })
  const texts = longTextsIn(rows, fields, room)
  if (texts.whole.length || texts.begun.length) {
    const addressOf = (key: SqlValue = '', field: string) =>
      kind
        ? `/${frameworkHandler}?type=sysrun_listpicture&${String(new URLSearchParams({ [kind]: source, key: String(key), field }))}`
        : ''
    fillLongTexts(texts, identity, await readLongTexts(caller, selection, texts), addressOf)
  }
  await eachInPieces(rows, rowToClient(fields))
  return rows
}

/** Those of a selection that have one of the keys by which its source knows a row. */
export function amongKeys(selection: Selection, keys: Iterable<unknown>): Selection {
  const { source, from } = selection
  const text = `${from.text} and ${quoteName(source.identity)} in (select value from json_each(?))`
  return { ...selection, from: { text, values: [...from.values, JSON.stringify([...new Set(keys)])] } }
}

function readLongTexts({ db, user }: Caller, selection: Selection, texts: LongTexts): Promise<Row[]> {
  const { identity } = selection.source
  const columns = longColumns(texts, identity)
  const rows = [...texts.whole, ...texts.begun]
  const { from } = amongKeys(
    selection,
    rows.map(({ row }) => row[identity]),
  )
  return db.queries.read(user, {
    text: `select ${quoteName(identity)}, ${columns.text} from ${from.text}`,
    values: [...columns.values, ...from.values],
  })
}

/** Changes a row in place: clients write dates otherwise than they are stored. */
export function rowToClient(fields: ModelField[]): (row: Row) => Row {
  const changed = fields.filter(({ type }) => type === 'date' || type === 'datetime' || type === 'list')
  return (row) => {
    for (const { name, type } of changed) row[name] = valueToClient(type, row[name] ?? '')
    return row
  }
}

export async function countRows(caller: Caller, selection: Selection): Promise<number> {
  return (await sumRows(caller, selection, [])).count
}

/** The number of rows and the sums of some fields over all of them. */
export async function sumRows(
  { db, user }: Caller,
  { from }: Selection,
  fields: ModelField[],
): Promise<{ count: number; sums: Row }> {
  const numbers = fields.filter(isNumber)
  const sums = numbers.map((field) => `sum(${columnOf(field)}) as ${columnOf(field)}`)
  // No field is called like that.
  const [{ 'count(*)': count = 0, ...rest } = {}] = await db.queries.read(user, {
    text: `select ${['count(*) as "count(*)"', ...sums].join(', ')} from ${from.text}`,
    values: from.values,
  })
  // The database would take a half that lies slightly below for less.
  for (const { name, precision = 6 } of numbers)
    if (typeof rest[name] === 'number') rest[name] = storedNumber(rest[name], precision)
  return { count: Number(count), sums: rest }
}

/**
 * The fields of a list that are named, joined by ","; all of them for "*" or nothing. Grids may show columns of
 * their own too, which the list does not have.
 */
export function namedFields({ fields }: Source, names: string): ModelField[] {
  if (!names.trim() || names.trim() === '*') return [...fields.values()]
  const found = names.split(',').map((name) => findField(fields, name.trim()))
  return [...new Set(found.filter((field) => field !== undefined))]
}
