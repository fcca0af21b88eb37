import { isLine } from '@/lib/lines'
import type { BodyRow } from '../host'
import { startWith } from './changes'

/** Room for rows that are put between others later. */
export const numberStep = 5

const numberIn = (row: BodyRow, field: string) => Number(row[field]) || 0

/** What the numbers of new rows go on from. */
export function highestNumber(rows: readonly BodyRow[], field: string): number {
  return rows.reduce((highest, row) => Math.max(highest, numberIn(row, field)), numberStep)
}

/** The number that puts a new row behind the one at the index. Rows in the way move on, and lines among them count as changed. */
export function numberBehind(rows: readonly BodyRow[], field: string, index: number): number {
  const before = rows.at(index)
  if (!before) return 2 * numberStep
  const number = numberIn(before, field)
  if (!rows.some((row) => numberIn(row, field) > number)) return number + numberStep
  if (rows.some((row) => numberIn(row, field) === number + 1)) {
    for (const row of rows) {
      if (numberIn(row, field) <= number) continue
      const isEntered = isLine(row)
      row[field] = numberIn(row, field) + numberStep
      if (isEntered) row.sys_zolvaflag = '1'
      else startWith(row, [field])
    }
  }
  return number + 1
}
