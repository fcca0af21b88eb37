import { computed, type ComputedRef } from 'vue'
import type { GridColumn } from '@common/design'
import type { Row } from '@/components/host/host'
import { textOf } from '@/lib/format/text'
import { getLang, isChinese } from '@/lib/translation'
import { eventColumn } from '../core/event-column'
import { boldWidth, cellPadding, figureRoom, wordRoom } from '../core/figure'
import type { Grid } from '../grid'
import { headWidth } from './head-filter'

/** The first rows tell how long the figures of a column are. One that is longer gets smaller. */
const mostRows = 50

/**
 * The widths at which figures, codes and headers stay whole, at the user's font size. Columns never lose what they have got:
 * they would jump from page to page.
 */
export function figureWidths(grid: Grid): ComputedRef<ReadonlyMap<GridColumn, number>> {
  const fontSize = Number.parseFloat(getComputedStyle(document.body).fontSize) || 14
  function widthOf(text: string, weight = 1): number {
    // Chinese breaks anywhere.
    const length = isChinese() ? figureRoom(text) : Math.max(figureRoom(text), wordRoom(text))
    return length ? Math.ceil(length * weight * fontSize) + cellPadding : 0
  }

  return computed<ReadonlyMap<GridColumn, number>>((before = new Map<GridColumn, number>()) => {
    const { visibleColumns, isGrouped, groupedRows, pageRows, showSummary } = grid
    const groups = isGrouped ? groupedRows.slice(0, mostRows) : []
    const rows = pageRows.slice(0, mostRows)
    const columns = visibleColumns.map(({ column }) => column)
    const sums = showSummary ? grid.getSummaries({ columns: columns.map((one) => eventColumn(one)) }) : []
    const widths = columns.map((column, place) => {
      const { coltype, field = '' } = column
      const shown = (row: Row) => getLang(textOf(grid.shownValue(row, column, row[field], 0)))
      const hasValues = !coltype || coltype === 'link'
      return Math.max(
        before.get(column) ?? 0,
        headWidth(grid, column, fontSize),
        ...(hasValues ? rows.map((row) => widthOf(shown(row))) : []),
        ...(hasValues ? groups.map((row) => widthOf(shown(row), boldWidth)) : []),
        // In smaller letters, but bold.
        ...(sums[place] ?? '').split('/').map((sum) => widthOf(sum)),
      )
    })
    const isSame = columns.every((column, place) => before.get(column) === widths[place])
    return isSame ? before : new Map(columns.map((column, place) => [column, widths[place] ?? 0]))
  })
}
