import { isBlank } from '@common/blank'
import type { GridColumn } from '@common/design'
import { showsNumbers } from '@common/fields/value-kinds'
import { fieldOf } from '@common/fields/field'
import { dateIn, unitIn, type TimeUnit } from '@common/read-date'
import { writtenAlike } from '@common/rounding'
import { knownCodes, valuesIn } from '@common/values-in'
import type { Row } from '@/components/host/host'
import { textOf } from '@/lib/format/text'
import { readPicked, readValue, type ValueForm } from '@/lib/read-value'
import { amountOf } from './amount'
import { cellForm } from './cell-form'
import { isTicked } from './cell-text'
import { comparedKind, dateTexts, endsOf, isClockUnit, shownUnit } from './dates'

export type Comparison = '=' | '!=' | '>' | '>=' | '<' | '<='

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

const answers: Record<Comparison, (order: number) => boolean> = {
  '=': (order) => order === 0,
  '!=': (order) => order !== 0,
  '>': (order) => order > 0,
  '>=': (order) => order >= 0,
  '<': (order) => order < 0,
  '<=': (order) => order <= 0,
}

/**
 * Whether a row's value satisfies a condition. A missing value counts as the empty text; a missing date or time is neither
 * before nor after another, as in lists.
 */
export function doCompare(type: string, compare: Comparison, own: unknown, wanted: unknown): boolean {
  const answer = answers[compare]
  if (type === 'number') {
    return !isBlank(own) && !isBlank(wanted) && answer(amountOf(own) - amountOf(wanted))
  }
  if (dateTexts[type] && compare.startsWith('<') && isBlank(own)) return false
  const form = dateTexts[type] ?? textOf
  const [left, right] = [form(own), form(wanted)]
  return answer(left < right ? -1 : Number(left > right))
}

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
  const type = comparedKind(comparedAs(form, unit), wanted)
  // An empty box is one that is not ticked.
  const { truelabel, falselabel } = fieldOf(column).settings
  const isTick = fieldOf(column).holds === 'tick' && !isBlank(wanted)
  const ownOf: (row: Row) => unknown = isTick
    ? (row) => (isTicked(column, row[field]) ? truelabel : falselabel)
    : (row) => row[field]
  const isAlike =
    type === 'number'
      ? numberTest(wanted, showsNumbers(column) ? digits : undefined)
      : timeTest(type, wanted, unit)
  return (row) => {
    const own = ownOf(row)
    return doCompare(type, compare, isAlike(own) ? wanted : own, wanted)
  }
}

type Alike = (own: unknown) => boolean

/** Numbers that cells show like the one that is asked for. */
function numberTest(wanted: unknown, digits?: number): Alike {
  const [least, greatest] = writtenAlike(Number(wanted), digits)
  return (own) => !isBlank(own) && amountOf(own) >= least && amountOf(own) <= greatest
}

/** Dates of the month, the day or the minute that is asked for. */
function timeTest(type: string, wanted: unknown, unit: TimeUnit): Alike {
  const read = dateTexts[type]
  const date = dateIn(wanted)
  if (!read || date === undefined) return () => false
  const [first = '', last = ''] = endsOf(date, unit).map(read)
  return (own) => read(own) >= first && read(own) <= last
}

/** Editors for months give their first day. */
function unitOf(value: unknown, { kind, pattern }: ValueForm): TimeUnit {
  return kind === 'week' || kind === 'month' || kind === 'year' ? kind : unitIn(textOf(value), pattern)
}

function comparedAs({ kind }: ValueForm, unit: TimeUnit): string {
  if (kind === 'text' || kind === 'choice') return 'text'
  if (kind === 'number') return kind
  if (!isClockUnit(unit)) return 'date'
  return kind === 'time' ? kind : 'datetime'
}
