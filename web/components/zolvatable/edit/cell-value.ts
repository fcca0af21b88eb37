import { isOn, type GridColumn } from '@common/design'
import type { DateKind } from '@common/read-date'
import type { Row } from '@/components/host/host'
import { editorOptions } from '../core/cell-text'
import { dateTextOf } from '../core/dates'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'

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
  return dateTextOf(value, pattern) ?? textOf(value)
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

/** The same as users read them. */
export function namedChoices(column: GridColumn, dataSets: Row | undefined): Choice[] {
  return choicesOf(column, dataSets).map(({ label, value }) => ({ label: getLang(label), value }))
}

/** A field that the design shows or stores of such rows, and that they don't have. */
export function missingChoiceField(column: GridColumn, dataSets: Row | undefined): string | undefined {
  const { labelname = '', valuename = '' } = editorOptions(column)
  const [first] = choiceRows(column, dataSets)
  return first && [labelname, valuename].find((name) => !(name in first))
}
