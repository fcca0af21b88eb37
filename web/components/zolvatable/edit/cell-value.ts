import { isBlank } from '@common/blank'
import { isOn, type GridColumn } from '@common/design'
import { readDate, readTime, type DateKind } from '@common/read-date'
import { readNumber } from '@common/read-number'
import { formatDate, getDate, getDateTime } from '@/lib/format/dates'
import { formatNumber } from '@/lib/format/numbers'
import type { Row } from '@/components/host/host'
import { editorOptions } from '../core/cell-text'
import { textOf } from '@/lib/format/text'

/** The number that a user typed, thousands separators included; `null` for what is no number. */
export function typedNumber(text: string, column: GridColumn, precision: number | undefined): number | null {
  const number = formatNumber(readNumber(text), precision)
  if (number === undefined) return null
  const { min, max } = editorOptions(column)
  const low = isBlank(min) ? -Infinity : Number(min)
  const high = isBlank(max) ? Infinity : Number(max)
  return Math.max(low, Math.min(number, high))
}

/** How a date or a time is typed and shown in its editor, by the column's kind. */
export interface DateForm {
  kind: DateKind | 'time'
  pattern: string
}

export const defaultDateForms: Record<string, DateForm> = {
  date: { kind: 'date', pattern: 'YYYY/MM/DD' },
  datetime: { kind: 'datetime', pattern: 'YYYY/MM/DD HH:mm:ss' },
  time: { kind: 'time', pattern: 'HH:mm:ss' },
}

const periods: Partial<Record<DateKind, string>> = { month: 'YYYY/MM', year: 'YYYY' }

/** The form of a column's editor, which its design may vary. */
export function dateFormOf(column: GridColumn): DateForm | undefined {
  const { viewtype, timeformat } = editorOptions(column)
  const form = defaultDateForms[column.edittype ?? '']
  if (form?.kind === 'date') {
    const kind = (viewtype || 'date') as DateKind
    return { kind, pattern: periods[kind] ?? form.pattern }
  }
  return form?.kind === 'time' ? { ...form, pattern: timeformat || form.pattern } : form
}

export function shownDate(value: unknown, pattern: string): string {
  return formatDate(readDate(textOf(value)), pattern) ?? textOf(value)
}

export function storedDate(date: Date, { kind }: DateForm): string {
  return kind === 'datetime' || kind === 'time' ? getDateTime(date) : getDate(date)
}

/** What a text stores, typed or pasted; nothing when it can't be read. */
export function typedDate(text: string, form: DateForm): string | undefined {
  if (!text.trim()) return ''
  const time = form.kind === 'time' ? readTime(text) : undefined
  const date = readDate(time ?? text, form.pattern)
  return date && storedDate(date, form)
}

export interface Choice {
  value: unknown
  label: string
}

/** The rows of the host's data set that a select column takes its choices from. */
function choiceRows(column: GridColumn, dataSets: Row | undefined): Row[] {
  const { bremote, datasource = '' } = editorOptions(column)
  const rows = isOn(bremote) ? dataSets?.[datasource] : undefined
  return Array.isArray(rows) ? (rows as Row[]) : []
}

/** The choices of a select column, of its design or of one of the host's data sets. */
export function choicesOf(column: GridColumn, dataSets: Row | undefined): Choice[] {
  const { bremote, labelname = '', valuename = '', options = [] } = editorOptions(column)
  if (!isOn(bremote)) return options.map(({ label, value }) => ({ label: textOf(label), value }))
  return choiceRows(column, dataSets).map((row) => ({
    label: textOf(row[labelname]),
    value: row[valuename],
  }))
}

/** A field that the design shows or stores of such rows, and that they don't have. */
export function missingChoiceField(column: GridColumn, dataSets: Row | undefined): string | undefined {
  const { labelname = '', valuename = '' } = editorOptions(column)
  const [first] = choiceRows(column, dataSets)
  return first && [labelname, valuename].find((name) => !(name in first))
}
