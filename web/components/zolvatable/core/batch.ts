import { isBlank } from '@common/blank'
import type { GridColumn } from '@common/design'
import { showsNumbers } from '@common/fields/value-kinds'
import { fieldOf } from '@common/fields/field'
import { unitIn, type TimeUnit } from '@common/read-date'
import { knownCodes, valuesIn } from '@common/values-in'
import type { Row } from '@/components/host/host'
import { textOf } from '@/lib/format/text'
import { readPicked, readValue, type ValueForm } from '@/lib/read-value'
import { cellForm } from './cell-form'
import { isTicked } from './cell-text'
import { comparing, type Comparison } from './compare'
import { comparedKind, shownUnit } from './dates'

/** What rows must hold to be changed. */
export interface BatchCondition {
  field: string
  compare: Comparison
  value: unknown
  /** The field's column, and its kind. */
  filtercol?: GridColumn | undefined
  coltype?: string
}

/** In place of a number or date that was mistyped: taken for an empty one, it would clear a whole column. */
export const unreadable = Symbol('unreadable')

type Test = (row: Row) => boolean

/** What a condition asks of rows: its value is read as a cell of the column would. Undefined for one that it can't read. */
export function conditionTest(
  { compare, value }: BatchCondition,
  column: GridColumn,
  digits: number,
  dataSets?: Row,
): Test | undefined {
  const { field = '' } = column
  // The limits of a field are for what it keeps, not for what it is compared with.
  const bounds = { digits: undefined, min: undefined, max: undefined, length: undefined }
  const cell = cellForm(column, undefined, dataSets)
  // Cells may show the time of a day, too.
  const form: ValueForm = { ...cell, ...bounds, kind: cell.kind === 'date' ? 'datetime' : cell.kind }
  const { value: wanted, fault } = Array.isArray(value) ? readPicked(value, '', form) : readValue(value, form)
  if (fault) return undefined
  if (form.isSeveral && !isBlank(wanted) && (compare === '=' || compare === '!=')) {
    const codes = knownCodes((form.choices ?? []).map((choice) => choice.value))
    const names = valuesIn(textOf(wanted), codes)
    return (row) => {
      const own = valuesIn(textOf(row[field]), codes)
      // As in lists, one choice asks for the rows that have it among others.
      const isMet = names.every((name) => own.includes(name)) && [1, own.length].includes(names.length)
      return isMet === (compare === '=')
    }
  }
  const unit = shownUnit(unitOf(value, form), column)
  const isMet = comparing(comparedKind(kindOf(form), wanted, unit), compare, wanted, {
    digits: showsNumbers(column) ? digits : undefined,
    unit,
  })
  // An empty box is one that is not ticked.
  const { truelabel, falselabel } = fieldOf(column).settings
  const isTick = fieldOf(column).holds === 'tick' && !isBlank(wanted)
  return (row) => isMet(isTick ? (isTicked(column, row[field]) ? truelabel : falselabel) : row[field])
}

/** Editors for months give their first day. */
function unitOf(value: unknown, { kind, pattern }: ValueForm): TimeUnit {
  return kind === 'week' || kind === 'month' || kind === 'year' ? kind : unitIn(textOf(value), pattern)
}

function kindOf({ kind }: ValueForm): string {
  if (kind === 'text' || kind === 'choice') return 'text'
  return kind === 'number' || kind === 'time' ? kind : 'datetime'
}
