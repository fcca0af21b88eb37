import { companyOf } from '../company/company'
import { tableOf, type ModelField } from '../company/model'
import { isReadByLetters, readingOrder } from '../company/reading-order'
import type { Source } from '../company/source'
import { openingTexts, storedOrder } from '../company/stored-order'
import { columnOf, knownField } from '../company/where'
import type { Sql } from '../core/database'
import { letterCode } from '../core/letter-places.mjs'
import type { SortEntry } from '../core/fields'
import type { Caller } from '../rights/forms'

type Direction = 'asc' | 'desc'

export interface SortStep {
  field: ModelField
  direction: Direction
}

const directionOf = ({ direction }: SortEntry): Direction =>
  String(direction).toLowerCase() === 'desc' ? 'desc' : 'asc'

export function sortSteps({ fields }: Source, sort: SortEntry[]): SortStep[] {
  const steps = new Map<string, SortStep>()
  for (const entry of sort) {
    const field = knownField(fields, entry.property)
    // A column that is named again changes nothing, and the database takes only so many.
    if (!steps.has(field.name)) steps.set(field.name, { field, direction: directionOf(entry) })
  }
  return [...steps.values()]
}

/** Texts that are alike as far as this are sorted by the codes of their letters. */
const comparedLetters = 16
/** Most texts are short, and each letter takes its time. */
const shortText = 8
/** Further columns hardly ever decide. */
const mostByLetters = 3

/** The places of a text's letters, from the table that the runners of the query pool have. */
function lettersOf(column: string): string[] {
  const letters = Array.from(
    { length: comparedLetters },
    (_, at) =>
      `coalesce(substr((select places from temp.letters), (${letterCode(column, at + 1)}) * 2 + 1, 2), '')`,
  )
  const rest = letters.splice(shortText).join(' || ')
  return [...letters, `iif(length(${column}) > ${shortText}, ${rest}, '')`]
}

const inDirection = (terms: string[], direction: string) =>
  terms.map((term) => `${term} ${direction}`).join(', ')

/** How people look for a text. For queries of the pool. */
export const byLetters = (column: string, direction: Direction): string =>
  inDirection([...lettersOf(column), `${column} collate nocase`], direction)

interface Rows {
  source: Source
  from: Sql
  steps: SortStep[]
}

/** What follows "from" for the rows up to `end` of a list, in the order in which people read them. */
export async function inReadingOrder(
  caller: Caller,
  { source, from, steps }: Rows,
  end: number,
): Promise<Sql> {
  const { model, sql, last } = source
  const table = model && sql === tableOf(model) ? sql : undefined
  const stored = table && model ? openingTexts(companyOf(caller.db), model) : []
  const texts = steps.filter(({ field }) => isReadByLetters(field) && !stored.includes(field.name))
  const compared = await withOtherLetters(caller, table, texts.slice(0, mostByLetters))
  const order = steps.map((step) => {
    const { field, direction } = step
    const column = ownColumn(step)
    if (compared.includes(step)) return byLetters(column, direction)
    return inDirection([...storedOrder(stored, field, 'm.'), ...readingOrder(field, column)], direction)
  })
  // Rows that are equal in what is sorted by keep their places from page to page.
  order.push(`m.${columnOf({ name: last.property })} ${steps.at(-1)?.direction ?? last.direction}`)
  const [first] = steps
  const near = table && first && compared.includes(first) ? nearStart(table, from, first, end) : undefined
  return {
    text: `${from.text} ${near?.text ?? ''} order by ${order.join(', ')}`,
    values: [...from.values, ...(near?.values ?? [])],
  }
}

// Named as the row's own, because results of the same name can be shortened.
const ownColumn = ({ field }: SortStep) => `m.${columnOf(field)}`

/**
 * The texts that the database can't sort: they hold more than A to Z, or numbers of one digit, which codes don't have. An
 * own query isn't run twice to find out.
 */
async function withOtherLetters(
  { db, user }: Caller,
  table: string | undefined,
  texts: SortStep[],
): Promise<SortStep[]> {
  if (!table || !texts.length) return texts
  const checks = texts.map(({ field }, at) => {
    const column = columnOf(field)
    const isOther = `octet_length(${column}) <> length(${column}) or ' ' || ${column} || ' ' glob '*[^0-9][0-9][^0-9]*'`
    return `exists (select 1 from ${table} where ${isOther}) as "${at}"`
  })
  const [found = {}] = await db.queries.read(user, { text: `select ${checks.join(', ')}`, values: [] })
  return texts.filter((_, at) => found[at])
}

const newestRows = 5000
const mostNear = 500

/**
 * Leaves out most rows by their first letter: whatever stands behind so many of the newest rows is on a later page. It
 * spares a million rows the comparison of all their letters.
 */
function nearStart(table: string, from: Sql, step: SortStep, end: number): Sql | undefined {
  if (end > mostNear) return undefined
  const letters = lettersOf(ownColumn(step))
  const places = letters.map((_, at) => String(at + 1))
  const border = `select ${letters.join(', ')} from ${from.text}
    and m._rowid_ > (select max(_rowid_) from ${table}) - ${newestRows}
    order by ${inDirection(places, step.direction)} limit 1 offset ?`
  const side = step.direction === 'desc' ? '>=' : '<='
  return {
    text: `and ((${letters.join(', ')}) ${side} (${border})) is not false`,
    values: [...from.values, end - 1],
  }
}
