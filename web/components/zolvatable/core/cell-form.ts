import { isBlank } from '@common/blank'
import { isOn, type GridColumn } from '@common/design'
import { textOf } from '@/lib/format/text'
import type { ValueForm } from '@/lib/read-value'
import type { Row } from '@/components/host/host'
import { choicesOf, dateFormOf } from '../edit/cell-value'
import { editorOptions, isLabel } from './cell-text'
import { patternDigits } from './settings'

type Kind = ValueForm['kind']

/** What a column is edited as counts before what it is shown as. */
const kinds: Partial<Record<string, Kind>> = {
  select: 'choice',
  radio: 'choice',
  checkbox: 'choice',
  refer: 'text',
  image: 'text',
  number: 'number',
  date: 'date',
  datetime: 'datetime',
  // Columns that only show times hold the day too.
  time: 'datetime',
}

/** What the cells of a column take. `precision` is what its design or its data model says of its decimals. */
export function cellForm(column: GridColumn, precision?: number, dataSets?: Row): ValueForm {
  const { edittype = '', viewtype = '', viewformatter, textlength } = column
  const { min, max, bcreate } = editorOptions(column)
  const kind = kinds[edittype] ?? kinds[textOf(viewtype)] ?? 'text'
  if (kind === 'number') {
    const digits = precision ?? (isBlank(viewformatter) ? undefined : patternDigits(viewformatter))
    return { kind, digits, min, max }
  }
  if (kind === 'text') return { kind, length: Number(textlength) || undefined }
  if (kind !== 'choice') return dateFormOf(column) ?? { kind }
  if (edittype === 'checkbox') return { kind, choices: ticks(column) }
  return { kind, choices: choicesOf(column, dataSets), takesOthers: isOn(bcreate) }
}

/** The values of a check box, with the texts that it is shown by. Spreadsheets say TRUE for a tick. */
function ticks(column: GridColumn): ValueForm['choices'] {
  const { truelabel, trueview, falselabel, falseview } = editorOptions(column)
  const namesOf = (value: unknown, view: unknown, word: string, digit: string) =>
    [view, word, word.toLowerCase(), isLabel(digit, value) ? digit : value].map((label) => ({ value, label }))
  return isBlank(truelabel) && isBlank(falselabel)
    ? []
    : [...namesOf(truelabel, trueview, 'TRUE', '1'), ...namesOf(falselabel, falseview, 'FALSE', '0')]
}
