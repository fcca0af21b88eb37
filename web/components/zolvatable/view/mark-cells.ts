import type { Ref } from 'vue'
import type { GridColumn } from '@common/design'
import { followDrag } from '@/kit/follow-drag'
import { isSameColumn, type LeafColumn } from '../core/columns'
import type { Grid } from '../grid'
import type { TableBody } from './body'
import type { CursorFocus } from './keys'

type Cell = Parameters<Grid['enterCell']>[0]

/** Boxes in cells answer by themselves. */
const ownBoxes = 'input, select, textarea'

/**
 * Marking cells by mouse: a drag marks from where it began as soon as it leaves its cell, and a click with Shift from the
 * cursor on. Within a cell the browser marks text.
 */
export function cellMarking(
  grid: Grid,
  body: Ref<TableBody | undefined>,
  scroller: Ref<HTMLElement | null>,
  cursorFocus: CursorFocus,
  columns: Ref<readonly LeafColumn[]>,
) {
  function cellOf(element: Element): Cell | undefined {
    const place = body.value?.placeOf(element)
    if (!place || grid.detailOwner(place.row)) return undefined
    return { row: place.row, column: columns.value[place.column]?.column }
  }

  /** What is nearest to the mouse: the drag may have left the table, and the table may scroll below it. */
  function cellAt({ clientX, clientY }: MouseEvent): Cell | undefined {
    const { value: element } = scroller
    if (!element) return undefined
    const { left, top } = element.getBoundingClientRect()
    const [head, foot] = ['thead', 'tfoot'].map(
      (part) => element.querySelector<HTMLElement>(part)?.offsetHeight ?? 0,
    )
    const within = (place: number, least: number, most: number) =>
      Math.max(least + 2, Math.min(place, most - 2))
    const x = within(clientX, left, left + element.clientWidth)
    const y = within(clientY, top + (head ?? 0), top + element.clientHeight - (foot ?? 0))
    const cell = document
      .elementsFromPoint(x, y)
      .find((found) => found.matches('td') && element.contains(found))
    return cell && cellOf(cell)
  }

  const isSame = (one: Cell, other: Cell) =>
    one.row.sys_zolvaguid === other.row.sys_zolvaguid && isSameColumn(one.column, other.column)

  /** `lastColumn`: whole rows are marked, up to this column. */
  function drag(press: MouseEvent, start: Cell, isInEditor: boolean, lastColumn?: GridColumn): void {
    const following = new AbortController()
    let last = press
    grid.markCells(start)
    const follow = () => {
      const at = cellAt(last)
      const end = at && { ...at, column: lastColumn ?? at.column }
      if (!end) return
      const isLeft = !isSame(start, end)
      // Whoever marks a text in its editor goes beyond the edges.
      if (!grid.markedCells && (!isLeft || (isInEditor && start.row.sys_zolvaguid === end.row.sys_zolvaguid)))
        return
      if (!grid.markedCells) {
        grid.commitCell()
        grid.enterCell(start)
      }
      grid.markCells(start, isLeft ? end : undefined)
    }
    const end = () => {
      following.abort()
      if (!grid.markedCells) return
      getSelection()?.removeAllRanges()
      cursorFocus.take()
    }
    if (lastColumn) follow()
    scroller.value?.addEventListener('scroll', follow, { signal: following.signal })
    followDrag(press, {
      move(event) {
        last = event
        follow()
      },
      drop: end,
      giveUp() {
        grid.markCells(start)
        end()
      },
    })
  }

  /** As in a sheet, the number of a row that is being filled stands for all its cells. */
  const isRowNumber = (cell?: Cell) => grid.canedit && cell?.column?.coltype === 'index'

  return {
    onMousedown(event: MouseEvent): void {
      const { target, button, shiftKey, detail } = event
      if (button || !(target instanceof Element)) return
      const { activeElement: place } = document
      // Whoever scrolls by the bar, or clicks beside the cells, writes on where they were.
      if (target === scroller.value && target !== place && target.contains(place)) event.preventDefault()
      const { editedCell: edited } = grid
      const isInEditor = !!edited && !!target.closest('.editor')
      if (isInEditor) {
        if (!shiftKey && target.matches('input')) drag(event, edited, true)
        return
      }
      const cell = target.closest(ownBoxes) ? undefined : cellOf(target)
      const { cursorRow: row, currentColumn: column } = grid
      if (!cell) return
      // Browsers would drag a text that is marked, as it is after a click into a closed cell.
      if (!shiftKey && detail === 1) getSelection()?.removeAllRanges()
      const [left, right] = isRowNumber(cell) ? [grid.cellColumns[0], grid.cellColumns.at(-1)] : []
      if (!shiftKey || !row) return drag(event, { row: cell.row, column: left ?? cell.column }, false, right)
      if (isSame({ row, column }, cell)) return
      event.preventDefault()
      grid.commitCell()
      grid.markCells({ row, column: left ?? column }, { row: cell.row, column: right ?? cell.column })
      getSelection()?.removeAllRanges()
      cursorFocus.take()
    },
    /** A click that has marked cells is no click on one. */
    isMarking: ({ shiftKey, target }: MouseEvent) =>
      shiftKey && !!grid.markedCells && !(target as Element).closest(ownBoxes),
    isOnNumber: ({ target }: MouseEvent) => isRowNumber(cellOf(target as Element)),
  }
}
