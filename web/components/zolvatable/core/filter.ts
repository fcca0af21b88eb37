import { isBlank } from '@common/blank'
import type { TimeUnit } from '@common/read-date'
import { writtenAlike } from '@common/rounding'
import { foldSearch } from '@common/search-words'
import type { Row } from '@/components/host/host'
import { textOf } from '@/lib/format/text'
import { amountOf } from './amount'
import { comparedKind, dateTexts } from './dates'

/** What a column header is filtered by. */
export interface HeaderFilter {
  /** The column's field. */
  type: string
  coltype?: string
  /** The decimals that a number's cells show. */
  digits?: number
  /** The shortest time that the cells of dates and times show. */
  unit?: TimeUnit
  value?: unknown
  /** The lowest and the highest value. */
  value1?: unknown
  value2?: unknown
  arrsel?: unknown[]
}

/** Whether a filter keeps anything out; 0 is a bound. */
export function hasBounds(filter: HeaderFilter | null | undefined): boolean {
  if (!filter) return false
  const { value, value1, value2, arrsel } = filter
  return !!arrsel?.length || [value, value1, value2].some((set) => !isBlank(set))
}

type Test = (value: unknown, row: Row) => boolean

type Read = (value: unknown) => string

/** What the rows are compared with is read as each bound is meant. A missing time is neither before nor after one. */
function within({ value1, value2 }: HeaderFilter, readFor: (bound: unknown) => Read): Test {
  const [low, high] = [value1, value2].map((bound) => {
    if (isBlank(bound)) return undefined
    const read = readFor(bound)
    return { read, value: read(bound) }
  })
  return (value) =>
    (!low || low.read(value) >= low.value) && (!high || (!isBlank(value) && high.read(value) <= high.value))
}

/** Values that differ by blanks around them are offered as one. */
const trimmed = (value: unknown) => textOf(value).trim()

const toNumber = (value: unknown) => amountOf(value) || 0

/** A bound stands for all numbers that cells show like it. */
function numbersWithin({ value1, value2, digits }: HeaderFilter): Test {
  const low = isBlank(value1) ? -Infinity : writtenAlike(toNumber(value1), digits)[0]
  const high = isBlank(value2) ? Infinity : writtenAlike(toNumber(value2), digits)[1]
  return (value) => toNumber(value) >= low && toNumber(value) <= high
}

/** How many signs of "YYYY/MM/DD HH:mm:ss" cells leave out. */
const unseenSigns: Partial<Record<TimeUnit, number>> = { minute: 3, hour: 6, day: 9 }

/** A bound stands for all times that cells show like it. */
function timesWithin(filter: HeaderFilter, coltype: string): Test {
  const unseen = unseenSigns[filter.unit ?? 'second'] ?? 0
  return within(filter, (bound) => {
    const kind = comparedKind(coltype, bound)
    const read = dateTexts[kind] ?? textOf
    return kind === 'date' ? read : (value) => read(value).slice(0, -unseen || undefined)
  })
}

function testOf(filter: HeaderFilter, shown: (row: Row) => string): Test {
  const { coltype = '', value, arrsel } = filter
  if (dateTexts[coltype]) return timesWithin(filter, coltype)
  if (coltype === 'number') return numbersWithin(filter)
  const text = foldSearch(trimmed(value))
  const chosen = arrsel?.length ? new Set(arrsel.map(trimmed)) : undefined
  return (own, row) =>
    (!chosen || chosen.has(trimmed(own))) && (!text || foldSearch(shown(row)).includes(text))
}

/** The rows that pass the filters of all columns, and those that are spared. Texts are looked for in what cells show. */
export function filteredRows(
  rows: readonly Row[],
  filters: Record<string, HeaderFilter | null | undefined>,
  shownText: (row: Row, field: string) => string,
  spared: WeakSet<Row> = new WeakSet(),
): readonly Row[] {
  const tests = Object.entries(filters).flatMap(([field, filter]) =>
    filter ? [{ field, passes: testOf(filter, (row) => shownText(row, field)) }] : [],
  )
  if (!tests.length) return rows
  return rows.filter((row) => tests.every(({ field, passes }) => passes(row[field], row)) || spared.has(row))
}
