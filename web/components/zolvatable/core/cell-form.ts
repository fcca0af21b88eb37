import { isBlank } from '@common/blank'
import { isOn, type GridColumn } from '@common/design'
import { textOf } from '@/lib/format/text'
import type { ValueForm } from '@/lib/read-value'
import type { Row } from '@/components/host/host'
import { dateFormOf } from '../edit/cell-value'
import { captionsOf } from './captions'
import { editorOptions } from './cell-text'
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

const kindOf = ({ edittype = '', viewtype }: GridColumn) =>
  kinds[edittype] ?? kinds[textOf(viewtype)] ?? 'text'

export const isNumberColumn = (column?: GridColumn) => !!column && kindOf(column) === 'number'

/** What the cells of a column take. `precision` is what its design or its data model says of its decimals. */
export function cellForm(column: GridColumn, precision?: number, dataSets?: Row): ValueForm {
  const { viewformatter, textlength } = column
  const { min, max, bcreate, multiple } = editorOptions(column)
  const kind = kindOf(column)
  if (kind === 'number') {
    const digits = precision ?? (isBlank(viewformatter) ? undefined : patternDigits(viewformatter))
    return { kind, digits, min, max }
  }
  if (kind !== 'text' && kind !== 'choice') return dateFormOf(column) ?? { kind }
  const choices = captionsOf(column, dataSets)
  const length = Number(textlength) || undefined
  // Names of codes are for the eye; other texts may stand there too.
  return {
    kind: choices.length ? 'choice' : kind,
    length,
    choices,
    takesOthers: kind === 'text' || isOn(bcreate),
    isSeveral: isOn(multiple),
  }
}
