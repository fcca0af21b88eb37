import { toRaw } from 'vue'
import type { Row } from '@/components/host/host'

export const rawRows = (list: readonly Row[]): Row[] => list.map((row) => toRaw(row))

/** The raw rows of a list; whoever works with them is told when rows come, go or change places. */
export function followed(list: readonly Row[]): Row[] {
  // Looks at one row alone, and so watches the list without making every row reactive.
  list.some(() => true)
  return rawRows(toRaw(list))
}
