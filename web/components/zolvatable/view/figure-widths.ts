import { computed, type ComputedRef } from 'vue'
import type { GridColumn } from '@common/design'
import { isReadable } from '@common/fields/column-kinds'
import type { Row } from '@/components/host/host'
import { textWidth } from '@/kit/text-width'
import { textOf } from '@/lib/format/text'
import { isChinese } from '@/lib/translation'
import { eventColumn } from '../core/event-column'
import { boldWidth, boldWords, cellPadding, figureRoom, wordRoom } from '../core/figure'
import type { Grid } from '../grid'
import { headWidth } from './head-filter'

/** The first rows tell how long the figures of a column are. One that is longer gets smaller. */
const mostMeasuredRows = 50

/** Longer names of choices go on in a second line; in units of the font size. */
const longestName = 10

/**
 * The widths at which figures, codes and headers stay whole, at the user's font size. Columns never lose what they have got:
 * they would jump from page to page.
 */
export function figureWidths(grid: Grid): ComputedRef<ReadonlyMap<GridColumn, number>> {
  const fontSize = Number.parseFloat(getComputedStyle(document.body).fontSize) || 14
  /** In other languages than Chinese words stay whole, and names of choices stay in their line. */
  function widthOf(text: string, isBold = false, isName = false): number {
    const figure = figureRoom(text) * (isBold ? boldWidth : 1)
    const words = isChinese() ? 0 : isName ? Math.min(textWidth(text), longestName) : wordRoom(text)
    const length = Math.max(figure, words * (isBold ? boldWords : 1))
    return length ? Math.ceil(length * fontSize) + cellPadding : 0
  }

  return computed<ReadonlyMap<GridColumn, number>>((before = new Map<GridColumn, number>()) => {
    const { drawnColumns, isGrouped, groupedRows, pageRows, showSummary } = grid
    const groups = isGrouped ? groupedRows.slice(0, mostMeasuredRows) : []
    const rows = pageRows.slice(0, mostMeasuredRows)
    const columns = drawnColumns.map(({ column }) => column)
    const sums = showSummary ? grid.getSummaries({ columns: columns.map((one) => eventColumn(one)) }) : []
    const widths = columns.map((column, place) => {
      const shown = (row: Row) => textOf(grid.cellText(row, column))
      const hasValues = isReadable(column)
      const isName = Array.isArray(column.enumarr) && column.enumarr.length > 0
      return Math.max(
        before.get(column) ?? 0,
        headWidth(grid, column, fontSize),
        ...(hasValues ? rows.map((row) => widthOf(shown(row), false, isName)) : []),
        ...(hasValues ? groups.map((row) => widthOf(shown(row), true, isName)) : []),
        // In smaller letters, but bold.
        ...(sums[place] ?? '').split('/').map((sum) => widthOf(sum)),
      )
    })
    const isSame = columns.every((column, place) => before.get(column) === widths[place])
    return isSame ? before : new Map(columns.map((column, place) => [column, widths[place] ?? 0]))
  })
}
