import { isOn, type GridColumn } from '../../../../common/design'
import { formatMoney, formatNumber } from '../../../lib/format/numbers'
import type { Row } from '../../host/host'
import { isOff, patternDigits } from './settings'

export function isSummed(column: GridColumn): boolean {
  return isOn(column.autosum) && column.viewtype === 'number' && !isOff(column.visible)
}

/** The sum of a column's numbers; none when it has no number at all. */
export function sumOf(rows: readonly Row[], field: string): number | undefined {
  let sum: number | undefined
  for (const row of rows) {
    const number = Number(row[field] ?? 0)
    if (!Number.isNaN(number)) sum = (sum ?? 0) + number
  }
  return sum
}

export function sumText(column: GridColumn, sum: unknown): string {
  const digits = patternDigits(column.viewformatter)
  return formatMoney(formatNumber(sum, digits), digits, isOn(column.zeroshow)) ?? ''
}
