import { isOn, type GridColumn } from '@common/design'
import { Sum } from '@common/sum'
import { formatMoney, formatNumber, readMeasure } from '@/lib/format/numbers'
import { isLine } from '@/lib/lines'
import type { Row } from '@/components/host/host'
import { patternDigits } from './settings'

/**
 * The sums of columns by their fields; none for one that has no number at all. Each row is visited once: fetching it
 * takes longer than adding.
 */
export function sumsOf(rows: readonly Row[], fields: readonly string[]): Map<string, number | undefined> {
  const sums = fields.map(() => new Sum())
  const hasNumber = new Uint8Array(fields.length)
  for (let index = 0; index < rows.length; index++) {
    const row = rows[index] as Row
    for (let place = 0; place < fields.length; place++) {
      const value = row[fields[place] as string]
      const number = typeof value === 'number' ? value : amountOf(value)
      if (Number.isNaN(number)) continue
      hasNumber[place] = 1
      if (number && isLine(row)) sums[place]?.add(number)
    }
  }
  return new Map(fields.map((field, place) => [field, hasNumber[place] ? sums[place]?.total : undefined]))
}

/** Web services and queries write amounts as texts, with commas. A share is none. */
function amountOf(value: unknown): number {
  const number = Number(value ?? 0)
  return Number.isNaN(number) && typeof value === 'string' && !value.includes('%')
    ? (readMeasure(value) ?? NaN)
    : number
}

export const sumOf = (rows: readonly Row[], field: string) => sumsOf(rows, [field]).get(field)

/** A column without a pattern sums with the fraction digits of its cells. */
export function sumText(column: GridColumn, sum: unknown, cellDigits = 0): string {
  const digits = column.viewformatter ? patternDigits(column.viewformatter) : cellDigits
  return formatMoney(formatNumber(sum, digits), digits, isOn(column.zeroshow)) ?? ''
}
