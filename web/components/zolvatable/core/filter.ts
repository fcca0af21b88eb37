import { isBlank } from '@common/blank'
import { foldCase } from '@common/fold-case'
import { getDate, getDateTime, getTime } from '@/lib/format/dates'
import type { Row } from '@/components/host/host'
import { textOf } from '@/lib/format/text'
import { dateIn } from './dates'

/** What a column header is filtered by. */
export interface HeaderFilter {
  /** The column's field. */
  type: string
  coltype?: string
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

type Test = (value: unknown) => boolean

/** One form for each kind of date, however it is written. */
export const dateTexts: Record<string, (value: unknown) => string> = {
  date: (value) => getDate(dateIn(value)),
  datetime: (value) => getDateTime(dateIn(value)),
  time: (value) => getTime(dateIn(value)),
}

function within<Value extends string | number>(
  { value1, value2 }: HeaderFilter,
  read: (value: unknown) => Value,
): Test {
  const low = isBlank(value1) ? undefined : read(value1)
  const high = isBlank(value2) ? undefined : read(value2)
  return (value) => {
    const own = read(value)
    return (low === undefined || own >= low) && (high === undefined || own <= high)
  }
}

/** Values that differ by blanks around them are offered as one. */
const trimmed = (value: unknown) => textOf(value).trim()

function testOf(filter: HeaderFilter): Test {
  const { coltype = '', value, arrsel } = filter
  const dateText = dateTexts[coltype]
  if (dateText) return within(filter, dateText)
  if (coltype === 'number') return within(filter, (number) => Number(number) || 0)
  const text = foldCase(textOf(value))
  const chosen = arrsel?.length ? new Set(arrsel.map(trimmed)) : undefined
  return (own) => foldCase(textOf(own)).includes(text) && (!chosen || chosen.has(trimmed(own)))
}

/** The rows that pass the filters of all columns, and those that are spared. */
export function filteredRows(
  rows: readonly Row[],
  filters: Record<string, HeaderFilter | null | undefined>,
  spared: WeakSet<Row> = new WeakSet(),
): readonly Row[] {
  const tests = Object.entries(filters).flatMap(([field, filter]) =>
    filter ? [{ field, passes: testOf(filter) }] : [],
  )
  if (!tests.length) return rows
  return rows.filter((row) => tests.every(({ field, passes }) => passes(row[field])) || spared.has(row))
}
