import { isOn } from '@common/design'
import { columnKind, dataField } from '@common/fields/column-kinds'
import type { Row } from '@/components/host/host'
import { isMerged } from '../core/merge'
import type { LeafColumn } from '../core/columns'
import { textOf } from '@/lib/format/text'
import type { Grid } from '../grid'

export interface DrawnLine {
  cells: readonly { element: HTMLTableCellElement }[]
  raw: Row | undefined
}

function span(cell: HTMLTableCellElement | undefined, rows: number, columns = 1): void {
  if (!cell) return
  cell.hidden = !rows
  if (cell.rowSpan !== (rows || 1)) cell.rowSpan = rows || 1
  if (cell.colSpan !== columns) cell.colSpan = columns
}

/**
 * Lets cells reach over others: equal values below each other, and the area of an expanded row over its whole line. Only
 * the drawn lines count, so a tall cell begins anew where the table is cut. Nothing where no column does either.
 */
export function spanCells(
  grid: Grid,
  columns: readonly LeafColumn[],
): ((lines: readonly DrawnLine[]) => void) | undefined {
  const boundary = textOf(grid.config.mergeby)
  const merging = columns.flatMap(({ column }, place) => {
    const field = dataField(column)
    return boundary && field && isOn(column.automerge) ? [{ field, place }] : []
  })
  const expander = columns.findIndex(({ column }) => columnKind(column).isExpander)
  if (!merging.length && expander < 0) return undefined

  function spanLine({ cells, raw }: DrawnLine): void {
    const isWhole = !!raw && !!grid.detailOwner(raw)
    cells.forEach(({ element }, place) => {
      if (isWhole) span(element, Number(place === expander), columns.length)
      else span(element, 1)
    })
  }

  return (lines) => {
    if (expander >= 0) lines.forEach(spanLine)
    for (const { field, place } of merging) {
      for (let start = 0, end = 0; start < lines.length; start = end) {
        end = start + 1
        while (isMerged(lines[end - 1]?.raw, lines[end]?.raw, field, boundary)) end++
        lines.slice(start, end).forEach(({ cells }, line) => {
          if (expander < 0 || end - start > 1) span(cells[place]?.element, line ? 0 : end - start)
        })
      }
    }
  }
}
