import { toRaw } from 'vue'

type Line = Record<string, unknown>

interface Prepared {
  /** Whether somebody has entered something since. */
  isEntered(row: Line): boolean
  /** What the row held when nobody had: sums ask for each row after each of many cells. */
  values: unknown[]
}

/** Rows that stand ready for typing. */
const prepared = new WeakMap<object, Prepared>()

/** They carry an empty change flag: by it most other rows are told apart at once. */
export function prepareLines(rows: readonly Line[], isEntered: Prepared['isEntered']): void {
  for (const row of rows) prepared.set(toRaw(row), { isEntered, values: Object.values(toRaw(row)) })
}

/**
 * Whether a row is a line of its record. What is prepared and not entered is none: the save leaves it out, and so does
 * whatever counts, sums or changes lines.
 */
export function isLine(row: unknown): boolean {
  if (typeof row !== 'object' || row === null || (row as Line).sys_zolvaflag !== '') return true
  const raw = toRaw(row) as Line
  const known = prepared.get(raw)
  if (!known) return true
  // Whoever hands in a reactive row wants to watch it.
  if (raw === row && holdsAll(raw, known.values)) return false
  if (known.isEntered(row as Line)) return true
  known.values = Object.values(raw)
  return false
}

/** Only for raw rows: engines are ten times as fast where they never meet a proxy. */
function holdsAll(row: Line, values: readonly unknown[]): boolean {
  let place = 0
  for (const field in row) if (row[field] !== values[place++]) return false
  return true
}

/** The same for sums that scripts ask for after each of many cells: whoever watches it is told of the row's flag alone. */
export const countsAsLine = (row: unknown): boolean =>
  (row as Line | null)?.sys_zolvaflag !== '' || isLine(toRaw(row))

/** The lines among the rows of a data set: the same list where nothing in it is only prepared. */
export function linesIn<Row>(rows: readonly Row[]): readonly Row[] {
  // Watches the list without making every row reactive.
  rows.some(() => true)
  const isPrepared = (row: unknown) => typeof row === 'object' && row !== null && prepared.has(toRaw(row))
  return toRaw(rows).some(isPrepared) ? rows.filter(isLine) : rows
}
