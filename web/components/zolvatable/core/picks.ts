import type { Row } from '@/components/host/host'

/**
 * Rows that were picked before their list was loaded anew, each as the list has it now. Those of references may have no
 * key: a row is the same one when it is the same in these fields. What the list lacks stays as it was.
 */
export function foundAgain(
  picks: readonly Row[],
  rows: readonly Row[],
  fields: readonly string[],
): readonly Row[] {
  const here = new Set(rows)
  if (picks.every((pick) => here.has(pick))) return picks
  const known = new Set(picks)
  const textOfRow = (row: Row) => JSON.stringify(fields.map((field) => row[field] ?? null))
  const byText = new Map(rows.flatMap((row) => (known.has(row) ? [] : [[textOfRow(row), row]])))
  return picks.map((pick) => {
    if (here.has(pick)) return pick
    const text = textOfRow(pick)
    const found = byText.get(text)
    // Whoever picked two that look alike has picked two.
    byText.delete(text)
    return found ?? pick
  })
}
