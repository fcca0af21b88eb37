import { isOn, type GridColumn } from '../../../../common/design'
import { formatMoney, formatNumber } from '../../../lib/format/numbers'
import type { Row } from '../../host/host'
import { isOff, patternDigits } from './settings'

export function isSummed(column: GridColumn): boolean {
  return isOn(column.autosum) && !isOff(column.visible)
}

/** The sum of a column's numbers; none when it has no number at all. */
export function sumOf(rows: readonly Row[], field: string): number | undefined {
  let sum = 0
  let isNumeric = false
  for (const row of rows) {
    const value = row[field]
    const number = typeof value === 'number' ? value : Number(value ?? 0)
    if (Number.isNaN(number)) continue
    sum += number
    isNumeric = true
  }
  return isNumeric ? sum : undefined
}

export function sumText(column: GridColumn, sum: unknown): string {
  const digits = patternDigits(column.viewformatter)
  return formatMoney(formatNumber(sum, digits), digits, isOn(column.zeroshow)) ?? ''
}
