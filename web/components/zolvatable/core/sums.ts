import { isOn, type GridColumn } from '@common/design'
import { Sum } from '@common/sum'
import { formatMoney, formatNumber } from '@/lib/format/numbers'
import { isLine } from '@/lib/lines'
import type { Row } from '@/components/host/host'
import { amountOf } from './amount'

/** So many rows are still at hand for the next column: fetching them takes longer than adding. */
const rowsAtHand = 1000

/** The sums of columns by their fields; none for one that has no number at all. */
export function sumsOf(rows: readonly Row[], fields: readonly string[]): Map<string, number | undefined> {
  const columns = fields.map((field) => ({ field, sum: new Sum(), hasNumber: false }))
  for (let start = 0; start < rows.length; start += rowsAtHand) {
    const some = rows.slice(start, start + rowsAtHand)
    for (const column of columns) column.hasNumber = addValues(some, column) || column.hasNumber
  }
  return new Map(columns.map(({ field, sum, hasNumber }) => [field, hasNumber ? sum.total : undefined]))
}

/** Whether there was a number among them. */
function addValues(rows: readonly Row[], { field, sum }: { field: string; sum: Sum }): boolean {
  let hasNumber = false
  for (const row of rows) {
    const { [field]: value } = row
    const number = typeof value === 'number' ? value : amountOf(value)
    if (Number.isNaN(number)) continue
    hasNumber = true
    if (number && isLine(row)) sum.add(number)
  }
  return hasNumber
}

export const sumOf = (rows: readonly Row[], field: string) => sumsOf(rows, [field]).get(field)

/** With the decimals of the cells above it. */
export const sumText = ({ zeroshow }: GridColumn, sum: unknown, digits: number): string =>
  formatMoney(formatNumber(sum, digits), digits, isOn(zeroshow)) ?? ''
