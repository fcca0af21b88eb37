import { isBlank } from '@common/blank'
import type { GridColumn } from '@common/design'
import { shownAs, showsNumbers, type ValueKindName } from '@common/fields/value-kinds'
import { isSortedByDesign } from '@common/designed-sort'
import { getTime, stringToTime, type DateValue } from '@/lib/format/dates'
import type { Row } from '@/components/host/host'
import type { SortEntry } from '@/components/host/lists'
import { textOf } from '@/lib/format/text'
import { amountOf } from './amount'

interface SortStep {
  field: string
  kind: ValueKindName
  descending: boolean
  /** Texts by character codes instead of the Chinese order. */
  plain?: boolean
  /** Rows without a value stand behind the others, whatever the direction. */
  emptyLast?: boolean
}

type Compare = (a: number, b: number) => number

/** October stands behind September: "9月", "10月". */
const chinese = new Intl.Collator('zh-CN', { numeric: true })

function dateNumber(value: unknown): number {
  if (isBlank(value)) return 0
  return value instanceof Date ? value.getTime() : stringToTime(String(value).replace('T', ' '))
}

const numberOf: Partial<Record<ValueKindName, (value: unknown) => number>> = {
  number: (value) => amountOf(value) || 0,
  date: dateNumber,
  datetime: dateNumber,
}

/** What a column's cells are compared by, worked out once for each row. */
function comparison(rows: readonly Row[], step: SortStep): Compare {
  const { field, kind, plain } = step
  const number = numberOf[kind]
  if (number) {
    const keys = new Float64Array(rows.length)
    rows.forEach((row, place) => (keys[place] = number(row[field])))
    return (a, b) => (keys[a] ?? 0) - (keys[b] ?? 0)
  }
  if (kind === 'time') {
    const keys = rows.map((row) => timeText(row[field]))
    return (a, b) => byCode(keys[a] ?? '', keys[b] ?? '')
  }
  const keys = rows.map((row) => textOf(row[field]))
  const compare = plain ? byCode : chinese.compare
  return (a, b) => compare(keys[a] ?? '', keys[b] ?? '')
}

function timeText(value: unknown): string {
  const text = textOf(value)
  if (!text) return '00:00:00'
  return /^\d\d?:\d\d/.test(text) ? text.padStart(8, '0') : getTime(value as DateValue)
}

function byCode(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0
}

function directed(rows: readonly Row[], step: SortStep): Compare {
  const compare = comparison(rows, step)
  const signed: Compare = step.descending ? (a, b) => compare(b, a) : compare
  if (!step.emptyLast || step.kind === 'text') return signed
  const missing = Uint8Array.from(rows, (row) => Number(isBlank(row[step.field])))
  return (a, b) => (missing[a] ?? 0) - (missing[b] ?? 0) || (missing[a] ? 0 : signed(a, b))
}

/** The rows in their order; the first step in which two rows differ decides. The list itself stays as it is. */
function inOrder(rows: readonly Row[], steps: readonly SortStep[]): readonly Row[] {
  if (!steps.length || rows.length < 2) return rows
  const [first, ...others] = steps.map((step) => directed(rows, step))
  const compare: Compare = others.length
    ? (a, b) => first?.(a, b) || others.reduce((found, next) => found || next(a, b), 0)
    : (first ?? (() => 0))
  const places = new Uint32Array(rows.length).map((_, place) => place).sort(compare)
  return Array.from(places, (place) => rows[place] as Row)
}

/** By the headers that the user clicked. */
export function sortedRows(
  rows: readonly Row[],
  sorts: readonly SortEntry[],
  columns: Record<string, GridColumn>,
): readonly Row[] {
  return inOrder(
    rows,
    sorts.map(({ property, direction }) => ({
      field: property,
      kind: shownAs(columns[property] ?? {}),
      descending: direction !== 'asc',
    })),
  )
}

/** By the columns that the designer chose. */
export function designedOrder(
  rows: readonly Row[],
  columns: readonly GridColumn[],
  emptyLast: boolean,
): readonly Row[] {
  const steps = columns.filter(isSortedByDesign).map((column) => ({
    field: column.field ?? '',
    kind: shownAs(column),
    descending: column.sortinfo !== 'asc',
    plain: true,
    emptyLast,
  }))
  return inOrder(rows, steps)
}

/** Two rows for one column, as a table control compares them. */
export function compareRows(a: Row, b: Row, column: GridColumn): number {
  const field = column.field ?? textOf(column.property)
  if (showsNumbers(column)) return (amountOf(a[field]) || 0) - (amountOf(b[field]) || 0)
  return chinese.compare(textOf(a[field]), textOf(b[field]))
}
