import { hasOtherLetters, isReadByLetters, readingOrder } from '../company/reading-order'
import { tableOf, type ModelField } from '../company/model'
import type { Source } from '../company/source'
import { columnOf, knownField } from '../company/where'
import type { Sql } from '../core/database'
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
const comparedLetters = 8
/** Letters take their time with each row, and further columns hardly ever decide. */
const mostByLetters = 3

/** The places of a text's letters, from the table that the runners of the query pool have. */
const lettersOf = (column: string): string[] =>
  Array.from(
    { length: comparedLetters },
    (_, at) =>
      `coalesce(substr((select places from temp.letters), unicode(substr(${column}, ${at + 1}, 1)) * 2 + 1, 2), '')`,
  )

const inDirection = (terms: string[], direction: string) =>
  terms.map((term) => `${term} ${direction}`).join(', ')

/** How people look for a text. For queries of the pool. */
export const byLetters = (column: string, direction: Direction): string =>
  inDirection([...lettersOf(column), `${column} collate nocase`], direction)

// Named as the row's own, because results of the same name can be shortened.
const ownColumn = ({ field }: SortStep) => `m.${columnOf(field)}`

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
  const lettered = await stepsByLetters(caller, table, steps)
  const order = steps.map((step) =>
    lettered.includes(step)
      ? byLetters(ownColumn(step), step.direction)
      : inDirection(readingOrder(step.field, ownColumn(step)), step.direction),
  )
  // Rows that are equal in what is sorted by keep their places from page to page.
  order.push(`m.${columnOf({ name: last.property })} ${steps.at(-1)?.direction ?? last.direction}`)
  const [first] = steps
  const near = table && first && lettered.includes(first) ? nearStart(table, from, first, end) : undefined
  return {
    text: `${from.text} ${near?.text ?? ''} order by ${order.join(', ')}`,
    values: [...from.values, ...(near?.values ?? [])],
  }
}

/** The texts that hold more than A to Z, for which no index has the right order. An own query isn't run twice to find out. */
async function stepsByLetters(
  { db, user }: Caller,
  table: string | undefined,
  steps: SortStep[],
): Promise<SortStep[]> {
  const texts = steps.filter(({ field }) => isReadByLetters(field)).slice(0, mostByLetters)
  if (!table || !texts.length) return texts
  const checks = texts.map(
    ({ field }, at) => `exists (select 1 from ${table} where ${hasOtherLetters(field)}) as "${at}"`,
  )
  const [found = {}] = await db.queries.read(user.code, { text: `select ${checks.join(', ')}`, values: [] })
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
