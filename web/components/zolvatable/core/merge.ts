import type { Row } from '@/components/host/host'
import { textOf } from '@/lib/format/text'

export interface Span {
  rowspan: number
  colspan: number
}

/** Whether two neighbours show one value as one cell: only inside of what the merging is bounded by. */
export function isMerged(
  above: Row | undefined,
  below: Row | undefined,
  field: string,
  boundary: string,
): boolean {
  const value = below?.[field]
  return !!above && !!below && !!value && above[field] === value && above[boundary] === below[boundary]
}

/** The part of a column that a row's cell takes: none at all when the cell above reaches down to it. */
export function cellSpan(
  rows: readonly Row[],
  index: number,
  field: string,
  boundary: unknown,
): Span | undefined {
  const bound = textOf(boundary)
  if (!bound || !rows[index]?.[field]) return undefined
  if (isMerged(rows[index - 1], rows[index], field, bound)) return { rowspan: 0, colspan: 0 }
  let end = index + 1
  while (isMerged(rows[end - 1], rows[end], field, bound)) end++
  return end - index > 1 ? { rowspan: end - index, colspan: 1 } : undefined
}
