import { toRaw } from 'vue'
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

/** The number that puts a new row behind the one at the index. */
export function numberBehind(rows: readonly BodyRow[], field: string, index: number): number {
  const before = rows.at(index)
  if (!before) return 2 * numberStep
  const number = numberIn(before, field)
  return number + stepAfter(rows, field, number, 1)
}

/** The step in which so many rows go on from a number. Rows in the way move on, and lines among them count as changed. */
function stepAfter(rows: readonly BodyRow[], field: string, number: number, count: number): number {
  const later = rows.filter((row) => numberIn(row, field) > number)
  if (!later.length) return numberStep
  const next = later.reduce((lowest, row) => Math.min(lowest, numberIn(row, field)), Infinity)
  const lacking = number + count + 1 - next
  if (lacking <= 0) return 1
  for (const row of later) {
    const isEntered = isLine(row)
    row[field] = numberIn(row, field) + Math.ceil(lacking / numberStep) * numberStep
    if (isEntered) row.sys_zolvaflag = '1'
    else startWith(row, [field])
  }
  return 1
}

/** Copies with the numbers that they were given: the highest, wherever they stand. */
const copies = new WeakMap<object, unknown>()

export function noteCopies(rows: readonly BodyRow[], field: string): void {
  for (const row of rows) copies.set(toRaw(row), row[field])
}

/**
 * Lines come back from the server by their numbers. Before a save, copies get such that they stay where the user has put
 * them, and other lines keep theirs where there is room. A number that somebody has entered since stays.
 */
export function keepCopiesInPlace(rows: readonly BodyRow[], field: string): void {
  const isOpen = (row: BodyRow) => copies.has(toRaw(row)) && copies.get(toRaw(row)) === row[field]
  const lines = field ? rows.filter(isLine) : []
  const open = new Set(lines.filter(isOpen))
  const placed = lines.filter((row) => !open.has(row))
  for (const [place, row] of lines.entries()) {
    const before = lines[place - 1]
    if (!open.has(row) || (before && open.has(before))) continue
    const end = lines.findIndex((other, at) => at > place && !open.has(other))
    const group = lines.slice(place, end < 0 ? lines.length : end)
    const number = before ? numberIn(before, field) : 0
    // The server numbers lines without a number, in their order.
    const step = before && !number ? 0 : stepAfter(placed, field, number, group.length)
    for (const [at, copy] of group.entries()) {
      copy[field] = step ? number + step * (at + 1) : null
      placed.push(copy)
    }
  }
}
