import { isBlank } from '@common/blank'
import type { Row } from '../host'

/** One field that a reference fills, and the column of the reference row that it takes. */
export interface ReferPair {
  target: string
  column: string
}

/**
 * Reads the two parallel lists of a reference, which are texts with commas or true lists. Blank targets fall out.
 * `isExact`: blanks around a target's name are part of it.
 */
export function referPairs(referfield: unknown, retfield: unknown, isExact = false): ReferPair[] {
  const columns = listed(referfield)
  return listed(retfield)
    .map((target, place) => ({
      target: isExact ? target : target.trim(),
      column: columns[place]?.trim() ?? '',
    }))
    .filter(({ target }) => target.trim())
}

export function listed(value: unknown): string[] {
  const entries = Array.isArray(value) ? value : String(value ?? '').split(',')
  return entries.map((entry) => String(entry ?? ''))
}

/** The column that a field's own value is looked up in. A field that its reference does not fill has none. */
export function keyColumn(pairs: readonly ReferPair[], field: string): string | undefined {
  return pairs.filter(({ target }) => target === field).at(-1)?.column || undefined
}

/** What a field keeps of a value that a reference brings: its data model and its control may have a say. */
export type Keep = (field: string, value: unknown) => unknown

/**
 * Writes a reference row into a record, filter values or a body row. Display columns ("field$column") are filled where
 * the target has them. A column that the row lacks, as of another reference, fills nothing. Gives the names of all written fields, so that they can be validated.
 */
export function fillFrom(
  target: Row,
  pairs: readonly ReferPair[],
  row: Row,
  keep: Keep = (_field, value) => value,
): string[] {
  const written: string[] = []
  const write = (field: string, value: unknown) => {
    target[field] = value ?? null
    written.push(field)
  }
  for (const pair of pairs) {
    for (const [column, value] of Object.entries(row)) {
      const field = `${pair.target}$${column}`
      if (Object.hasOwn(target, field)) write(field, value)
    }
    if (pair.column in row) write(pair.target, keep(pair.target, row[pair.column]))
  }
  return written
}

/**
 * Empties what a reference fills, display columns included, and leaves the field `kept` as it is. Gives the names of all
 * emptied fields.
 */
export function clearFilled(target: Row, pairs: readonly ReferPair[], kept?: string): string[] {
  const cleared = Object.keys(target).filter(
    (key) => key !== kept && pairs.some((pair) => key === pair.target || key.startsWith(pair.target + '$')),
  )
  // Scripts add numbers up, and would join them to a text.
  for (const key of cleared)
    if (!isBlank(target[key])) target[key] = typeof target[key] === 'number' ? null : ''
  return cleared
}
