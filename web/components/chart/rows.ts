import { rowsIn } from '@/components/host/data-set-at'
import { textOf } from '@/lib/format/text'

export type Row = Readonly<Record<string, unknown>>

/** The rows of a data set. */
export function rowList(rows: unknown): Row[] {
  return rowsIn(rows).filter((row) => typeof row === 'object' && row !== null)
}

/** The values of a field as texts, in order of first appearance. */
export function distinct(rows: readonly Row[], field: unknown): string[] {
  const name = textOf(field)
  return [...new Set(rows.map((row) => textOf(row[name])))]
}

/** The rows by the value of a field, in order of first appearance. */
export function grouped(rows: readonly Row[], field: unknown): Map<string, Row[]> {
  const name = textOf(field)
  const groups = new Map<string, Row[]>()
  for (const row of rows) {
    const value = textOf(row[name])
    const group = groups.get(value)
    if (group) group.push(row)
    else groups.set(value, [row])
  }
  return groups
}

/** For each value the first row that has it in a field. */
export function firstRows(
  rows: readonly Row[],
  field: unknown,
  values: readonly string[],
): (Row | undefined)[] {
  const name = textOf(field)
  const first = new Map<string, Row>()
  for (const row of rows) {
    const value = textOf(row[name])
    if (!first.has(value)) first.set(value, row)
  }
  return values.map((value) => first.get(value))
}
