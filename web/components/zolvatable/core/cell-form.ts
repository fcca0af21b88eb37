import { isBlank } from '@common/blank'
import { isOn, type GridColumn } from '@common/design'
import { fieldOf, type InputSettings } from '@common/fields/field'
import type { CellValue } from '@common/fields/input-kinds'
import { shownAs, type ValueKindName } from '@common/fields/value-kinds'
import { patternDigits } from '@/lib/format/numbers'
import type { ValueForm } from '@/lib/read-value'
import type { Row } from '@/components/host/host'
import { captionsOf } from './captions'

type Kind = ValueForm['kind']

/** What a column is edited as counts before what it is shown as, but a box for texts takes whatever that is. */
const valueKinds: Partial<Record<string, Kind>> = {
  choice: 'choice',
  tick: 'choice',
  reference: 'text',
  file: 'text',
  colour: 'text',
  number: 'number',
  date: 'date',
  datetime: 'datetime',
  time: 'time',
} satisfies Record<Exclude<CellValue, 'text'>, Kind>

const shownKinds: Record<ValueKindName, Kind> = {
  text: 'text',
  number: 'number',
  date: 'date',
  datetime: 'datetime',
  // These columns hold the day too.
  time: 'datetime',
}

const valueKindOf = (column: GridColumn) =>
  valueKinds[fieldOf(column).holds ?? ''] ?? shownKinds[shownAs(column)]

export const isNumberColumn = (column?: GridColumn) => !!column && valueKindOf(column) === 'number'

/**
 * Which merged cells belong to their lines together: amounts, since each line would add them to the sum. What a reference
 * fills, such as a price, tells something of each line.
 */
export function sharedColumns(columns: readonly GridColumn[]): Set<GridColumn> {
  const filled = new Set(columns.flatMap((column) => fieldOf(column).filledFields))
  return new Set(columns.filter((column) => isNumberColumn(column) && !filled.has(column.field ?? '')))
}

/** What the cells of a column take. `precision` is what its design or its data model says of its decimals. */
export function cellForm(column: GridColumn, precision?: number, dataSets?: Row): ValueForm {
  const { viewformatter, textlength } = column
  const { dateForm, isSeveral, settings, limits } = fieldOf(column)
  const kind = valueKindOf(column)
  if (kind === 'number') {
    const digits = precision ?? (isBlank(viewformatter) ? undefined : patternDigits(viewformatter))
    const { min, max }: InputSettings = { ...settings, ...limits }
    return { kind, digits, min, max }
  }
  if (kind !== 'text' && kind !== 'choice') return dateForm ?? { kind }
  const choices = captionsOf(column, dataSets)
  const length = Number(textlength) || undefined
  // Names of codes are for the eye; other texts may stand there too.
  return {
    kind: choices.length ? 'choice' : kind,
    length,
    textForm: limits?.kind === 'text' ? limits.textForm : undefined,
    choices,
    takesOthers: kind === 'text' || isOn(settings.bcreate),
    isSeveral,
  }
}
