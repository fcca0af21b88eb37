import { isLine } from '@/lib/lines'
import type { BodyRow } from '../host'
import { startWith } from './changes'
import { memoryOf } from './row-memory'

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
  return number + stepAfter(rows, rows.slice(index + 1), field, number, 1)
}

/**
 * The step in which so many rows go on from a number. Rows in the way move on, and lines among them count as changed. The
 * first lines of a phone have one number, and stand in their order.
 */
function stepAfter(
  rows: readonly BodyRow[],
  below: readonly BodyRow[],
  field: string,
  number: number,
  count: number,
): number {
  const follows = (row: BodyRow) => number > 0 && numberIn(row, field) === number && below.includes(row)
  const later = rows.filter((row) => numberIn(row, field) > number || follows(row))
  if (!later.length) return numberStep
  const next = later.reduce((lowest, row) => Math.min(lowest, numberIn(row, field)), Infinity)
  const lacking = number + count + 1 - next
  if (lacking <= 0) return 1
  for (const row of later) {
    const isEntered = isLine(row)
    const isOpen = isOpenCopy(row, field)
    row[field] = numberIn(row, field) + Math.ceil(lacking / numberStep) * numberStep
    if (isOpen) noteCopies([row], field)
    if (isEntered) row.sys_zolvaflag = '1'
    else startWith(row, [field])
  }
  return 1
}

/** Copies begin with the highest numbers, wherever they stand. */
export function noteCopies(rows: readonly BodyRow[], field: string): void {
  for (const row of rows) memoryOf(row).copynumber = row[field]
}

/** A copy whose number nobody has entered since. */
const isOpenCopy = (row: BodyRow, field: string) =>
  'copynumber' in memoryOf(row) && memoryOf(row).copynumber === row[field]

/**
 * Lines come back from the server by their numbers. Before a save, copies get such that they stay where the user has put
 * them, and other lines keep theirs where there is room. A number that somebody has entered since stays.
 */
export function keepCopiesInPlace(rows: readonly BodyRow[], field: string, isPhone = false): void {
  const shown = field ? rows : []
  const open = new Set(shown.filter((row) => isLine(row) && isOpenCopy(row, field)))
  const lines = isPhone ? asNumbered(shown, open, field) : shown
  const placed = lines.filter((row) => !open.has(row))
  for (const [place, row] of lines.entries()) {
    const before = lines[place - 1]
    if (!open.has(row) || (before && open.has(before))) continue
    const end = lines.findIndex((other, at) => at > place && !open.has(other))
    const group = lines.slice(place, end < 0 ? lines.length : end)
    const number = before ? numberIn(before, field) : 0
    // The server numbers lines without a number, in their order.
    const step = before && !number ? 0 : stepAfter(placed, lines.slice(place), field, number, group.length)
    for (const [at, copy] of group.entries()) {
      copy[field] = step ? number + step * (at + 1) : null
      placed.push(copy)
    }
  }
}

/** On phones new lines stand at the end, and their numbers say where they belong. Copies belong behind the line before. */
function asNumbered(lines: readonly BodyRow[], open: ReadonlySet<BodyRow>, field: string): BodyRow[] {
  const groups: BodyRow[][] = []
  for (const row of lines) {
    const group = groups.at(-1)
    if (group && open.has(row)) group.push(row)
    else groups.push([row])
  }
  const numberOf = ([first = {}]: BodyRow[]) => numberIn(first, field)
  return groups.sort((one, other) => numberOf(one) - numberOf(other)).flat()
}
