import type { Row } from '@/components/host/host'
import { textOf } from '@/lib/format/text'

/** The different values of a column, numbers in their order; blanks around a text make no other value. */
export function columnValues(rows: readonly Row[], field: string): unknown[] {
  const values = new Map<string, unknown>()
  for (const row of rows) {
    const text = textOf(row[field]).trim()
    if (!values.has(text)) values.set(text, row[field])
  }
  return [...values.values()].sort((a, b) => Number(a) - Number(b) || 0)
}
