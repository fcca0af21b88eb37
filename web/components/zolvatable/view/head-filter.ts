import { isOn, type GridColumn } from '@common/design'
import { textWidth } from '@/kit/text-width'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'
import { boldWidth, cellPadding } from '../core/figure'
import { hasBounds } from '../core/filter'
import type { Grid } from '../grid'

export const isFilterable = (grid: Grid, { coltype, field, disablefilter }: GridColumn) =>
  !grid.isPivoted && !coltype && !!field && !isOn(disablefilter)

/** Whether the sign for the filter always stands in a header. Otherwise it comes with the mouse, which fingers haven't. */
export const keepsFilterSign = (grid: Grid, column: GridColumn) =>
  isFilterable(grid, column) &&
  (isOn(column.filterable) ||
    hasBounds(grid.headerFilters[column.field ?? '']) ||
    matchMedia('(hover: none)').matches)

const signWidth = 20
const sortWidth = 14
/** Longer names go on in a second line. */
const longestLine = 6

/** What a header needs so that its sign covers neither the name nor the arrows for sorting; nothing without a sign. */
export function headWidth(grid: Grid, column: GridColumn, fontSize: number): number {
  if (!keepsFilterSign(grid, column)) return 0
  const length = Math.min(
    textWidth(getLang(textOf(column.label))) + Number(isOn(column.editable)),
    longestLine,
  )
  const name = Math.ceil(length * boldWidth * fontSize)
  return name + (grid.colSortable(column) ? sortWidth : 0) + signWidth + cellPadding
}
