import { isBlank } from '@common/blank'
import type { TimeUnit } from '@common/read-date'
import { foldSearch } from '@common/search-words'
import type { Row } from '@/components/host/host'
import { textOf } from '@/lib/format/text'
import { amountOf } from './amount'
import { comparing } from './compare'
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

/** Values that differ by blanks around them are offered as one. */
const trimmed = (value: unknown) => textOf(value).trim()

/** An empty cell is 0 among numbers. */
function within({ coltype = '', value1, value2, ...shown }: HeaderFilter): Test {
  const test = (compare: '>=' | '<=', bound: unknown) =>
    isBlank(bound) ? [] : comparing(comparedKind(coltype, bound, shown.unit), compare, bound, shown)
  const tests = [test('>=', value1), test('<=', value2)].flat()
  const isNumber = coltype === 'number'
  return (own) => tests.every((isMet) => isMet(isNumber ? amountOf(own) || 0 : own))
}

function testOf(filter: HeaderFilter, shown: (row: Row) => string): Test {
  const { coltype = '', value, arrsel } = filter
  if (coltype === 'number' || dateTexts[coltype]) return within(filter)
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
