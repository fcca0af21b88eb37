import { isOn, type GridColumn } from '@common/design'
import { columnKind, dataField, holdsData } from '@common/fields/column-kinds'
import { twoLineWidth } from '@common/two-lines'
import { textWidth } from '@/kit/text-width'
import { textOf } from '@/lib/format/text'
import { getLang, isChinese } from '@/lib/translation'
import { boldWidth, boldWords, cellPadding, wordRoom } from '../core/figure'
import { hasBounds } from '../core/filter'
import type { Grid } from '../grid'

/** The column whose values a header sorts and filters: for a link that is the hidden one of its field, if there is one. */
function valuesUnder(grid: Grid, column: GridColumn): GridColumn {
  const values = columnKind(column).isLink ? grid.columnsByField[column.field ?? ''] : undefined
  return values && !grid.isInRowForm(values) ? values : column
}

export function isSortable(grid: Grid, column: GridColumn): boolean {
  const values = valuesUnder(grid, column)
  return holdsData(values) && grid.colSortable(values)
}

export function isFilterable(grid: Grid, column: GridColumn): boolean {
  const values = valuesUnder(grid, column)
  return !grid.isPivoted && !!dataField(values) && !isOn(values.disablefilter)
}

/** Whether the sign for the filter always stands in a header. Otherwise it comes with the mouse, which fingers haven't. */
export const keepsFilterSign = (grid: Grid, column: GridColumn) =>
  isFilterable(grid, column) &&
  (isOn(column.filterable) ||
    hasBounds(grid.headerFilters[column.field ?? '']) ||
    matchMedia('(hover: none)').matches)

const signWidth = 20
/** Of one that comes with the mouse. */
const hiddenSignWidth = 12
const sortWidth = 14
/** Longer names go on in a second line. */
const longestLine = 6

/** Names that are longer still take more lines. */
const longestHalf = 10

/** What a header needs so that its name takes two lines at most and no word breaks, and its sign covers neither the name nor the arrows for sorting. */
export function headWidth(grid: Grid, column: GridColumn, fontSize: number): number {
  const label = getLang(textOf(column.label))
  const hasSign = keepsFilterSign(grid, column)
  const word = isChinese()
    ? 0
    : Math.max(wordRoom(label), Math.min(twoLineWidth(label, textWidth), longestHalf))
  if (!hasSign && !word) return 0
  const star = isOn(column.editable) ? 0.5 : 0
  const line = hasSign ? Math.min(textWidth(label) + Number(isOn(column.editable)), longestLine) : 0
  const name = Math.ceil(Math.max(line * boldWidth, (word + star) * boldWords) * fontSize)
  const sorts = isSortable(grid, column)
  const sign = hasSign ? signWidth : sorts && isFilterable(grid, column) ? hiddenSignWidth : 0
  return name + (sorts ? sortWidth : 0) + sign + cellPadding
}
