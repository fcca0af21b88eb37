import { toRaw } from 'vue'

type Line = Record<string, unknown>
type IsEntered = (row: Line) => boolean

/** Rows that stand ready for typing, each with what tells whether somebody has entered something since. */
const prepared = new WeakMap<object, IsEntered>()

export function prepareLines(rows: readonly Line[], isEntered: IsEntered): void {
  for (const row of rows) prepared.set(toRaw(row), isEntered)
}

/**
 * Whether a row is a line of its record. What is prepared and not entered is none: the save leaves it out, and so does
 * whatever counts, sums or changes lines.
 */
export const isLine = (row: unknown): boolean =>
  typeof row !== 'object' || row === null || (prepared.get(toRaw(row))?.(row as Line) ?? true)

/** The lines among the rows of a data set: the same list where nothing in it is only prepared. */
export function linesIn<Row>(rows: readonly Row[]): readonly Row[] {
  // Watches the list without making every row reactive.
  rows.some(() => true)
  const isPrepared = (row: unknown) => typeof row === 'object' && row !== null && prepared.has(toRaw(row))
  return toRaw(rows).some(isPrepared) ? rows.filter(isLine) : rows
}
