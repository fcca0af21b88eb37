import type { GridColumn } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { choiceRows, columnChoices, type Choice } from '@/components/host/column-names'
import type { Row } from '@/components/host/host'
import { dateTextOf } from '../core/dates'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'

export { columnChoices, type Choice }

export function shownDate(value: unknown, pattern: string): string {
  return dateTextOf(value, pattern) ?? textOf(value)
}

/** The same as users read them. */
export function namedChoices(column: GridColumn, dataSets: Row | undefined): Choice[] {
  return columnChoices(column, dataSets).map(({ label, value }) => ({ label: getLang(label), value }))
}

/** A field that the design shows or stores of such rows, and that they don't have. */
export function missingChoiceField(column: GridColumn, dataSets: Row | undefined): string | undefined {
  const { labelname = '', valuename = '' } = fieldOf(column).settings
  const [first] = choiceRows(column, dataSets)
  return first && [labelname, valuename].find((name) => !(name in first))
}
