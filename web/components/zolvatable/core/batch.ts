import type { GridColumn } from '../../../../common/design'
import { getDate, getDateTime } from '../../../lib/format/dates'
import type { Row } from '../../host/host'
import { dateOf } from '../edit/cell-value'
import { textOf } from '../../../lib/format/text'
import { isEmpty } from './settings'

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

const answers: Record<Comparison, (order: number) => boolean> = {
  '=': (order) => order === 0,
  '!=': (order) => order !== 0,
  '>': (order) => order > 0,
  '>=': (order) => order >= 0,
  '<': (order) => order < 0,
  '<=': (order) => order <= 0,
}

/** One form for each kind of date, however it is written. */
const forms: Record<string, (value: unknown) => string> = {
  date: (value) => getDate(dateOf(value)),
  time: (value) => getDateTime(dateOf(value)),
  datetime: (value) => getDateTime(dateOf(value)),
}

/** Whether a row's value satisfies a condition. A missing value counts as the empty text. */
export function doCompare(type: string, compare: Comparison, own: unknown, wanted: unknown): boolean {
  const answer = answers[compare]
  if (type === 'number') {
    return !isEmpty(own) && !isEmpty(wanted) && answer(Number(own) - Number(wanted))
  }
  const form = forms[type] ?? textOf
  const [left, right] = [form(own), form(wanted)]
  return answer(left < right ? -1 : Number(left > right))
}

export function matchingRows(rows: readonly Row[], conditions: readonly BatchCondition[]): Row[] {
  const asked = conditions.filter(({ field }) => field)
  return rows.filter((row) =>
    asked.every(({ field, compare, value, coltype = 'text' }) =>
      doCompare(coltype, compare, row[field], value),
    ),
  )
}
