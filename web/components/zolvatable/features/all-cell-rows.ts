import type { Row } from '@/components/host/host'
import type { Grid } from '../grid'

/** The rows with cells as the user finds them from top to bottom, through all pages that the grid holds. */
export function allCellRows({ cellRows, isGrouped, orderedRows, pageRows, props }: Grid): readonly Row[] {
  const placeOf = (row?: Row) => (row ? orderedRows.indexOf(row) : -1)
  const first = placeOf(pageRows[0])
  const last = placeOf(pageRows.at(-1))
  // Groups are made page by page.
  if (props.pagetype !== 'inner' || isGrouped || first < 0 || last < 0) return cellRows
  return [...orderedRows.slice(0, first), ...cellRows, ...orderedRows.slice(last + 1)]
}
