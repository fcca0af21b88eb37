import type { Row } from '@/components/host/host'
import { textOf } from '@/lib/format/text'

/** The first row with each value of a column, numbers in their order; blanks around a text make no other value. */
export function rowsByValue(rows: readonly Row[], field: string): Row[] {
  const found = new Map<string, Row>()
  for (const row of rows) {
    const text = textOf(row[field]).trim()
    if (!found.has(text)) found.set(text, row)
  }
  return [...found.values()].sort((a, b) => Number(a[field]) - Number(b[field]) || 0)
}
