import { isBlank } from '@common/blank'
import type { GridColumn } from '@common/design'
import type { Row } from '@/components/host/host'
import { textOf } from '@/lib/format/text'
import { dateTexts } from './filter'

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

/** Whether a row's value satisfies a condition. A missing value counts as the empty text. */
export function doCompare(type: string, compare: Comparison, own: unknown, wanted: unknown): boolean {
  const answer = answers[compare]
  if (type === 'number') {
    return !isBlank(own) && !isBlank(wanted) && answer(Number(own) - Number(wanted))
  }
  const form = dateTexts[type] ?? textOf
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
