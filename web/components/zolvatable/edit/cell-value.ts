import type { GridColumn } from '@common/design'
import type { DateKind } from '@common/read-date'
import { writtenDates } from '@common/written'
import { choiceRows, columnChoices, type Choice } from '@/components/host/column-names'
import type { Row } from '@/components/host/host'
import { editorOptions } from '../core/cell-text'
import { dateTextOf } from '../core/dates'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'

export { columnChoices, type Choice }

/** How a date or a time is typed and shown in its editor, by the column's kind. */
export interface DateForm {
  kind: DateKind | 'time'
  pattern: string
}

export const defaultDateForms: Record<string, DateForm> = {
  date: { kind: 'date', pattern: writtenDates.date },
  datetime: { kind: 'datetime', pattern: writtenDates.datetime },
  time: { kind: 'time', pattern: 'HH:mm:ss' },
}

/** The form of a column's editor, which its design may vary. */
export function dateFormOf(column: GridColumn): DateForm | undefined {
  const { viewtype, timeformat } = editorOptions(column)
  const form = defaultDateForms[column.edittype ?? '']
  if (form?.kind === 'date') {
    const kind = (viewtype || 'date') as DateKind
    return { kind, pattern: writtenDates[kind] ?? form.pattern }
  }
  return form?.kind === 'time' ? { ...form, pattern: timeformat || form.pattern } : form
}

export function shownDate(value: unknown, pattern: string): string {
  return dateTextOf(value, pattern) ?? textOf(value)
}

/** The same as users read them. */
export function namedChoices(column: GridColumn, dataSets: Row | undefined): Choice[] {
  return columnChoices(column, dataSets).map(({ label, value }) => ({ label: getLang(label), value }))
}

/** A field that the design shows or stores of such rows, and that they don't have. */
export function missingChoiceField(column: GridColumn, dataSets: Row | undefined): string | undefined {
  const { labelname = '', valuename = '' } = editorOptions(column)
  const [first] = choiceRows(column, dataSets)
  return first && [labelname, valuename].find((name) => !(name in first))
}
