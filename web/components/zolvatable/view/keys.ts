import { nextTick, toRaw, type Ref } from 'vue'
import { isOn } from '@common/design'
import { copiedBlock } from '../core/clipboard-block'
import { isSameColumn, showsValues, type LeafColumn } from '../core/columns'
import { eventColumn } from '../core/event-column'
import type { Grid } from '../grid'
import type { TableBody } from './body'

const steps: Record<string, [rows: number, columns: number]> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
}

/** Walking through a table's cells without a mouse: arrows move, Enter or F2 opens, the space bar selects the row. */
export function cellKeys(
  grid: Grid,
  body: Ref<TableBody | undefined>,
  scroller: Ref<HTMLElement | null>,
  columns: Ref<readonly LeafColumn[]>,
) {
  const placeOf = (list: readonly LeafColumn[]) =>
    list.findIndex(({ column }) => isSameColumn(column, grid.currentColumn))

  function move(rows: number, places: number): void {
    const shown = columns.value.filter(showsValues)
    const at = grid.currow ? grid.cellRows.indexOf(toRaw(grid.currow)) : -1
    const index = Math.max(0, Math.min(at + rows, grid.cellRows.length - 1))
    const place = Math.max(0, placeOf(shown)) + (at < 0 ? 0 : places)
    const row = grid.cellRows[index]
    const next = shown[Math.max(0, Math.min(place, shown.length - 1))]
    if (!row || !next) return
    grid.currow = row
    grid.currentColumn = next.column
    grid.currentrowindex = index
    grid.setCurrentRow(grid.currow)
    body.value?.reveal(row)
  }

  function open(event: KeyboardEvent | ClipboardEvent): void {
    const { currow } = grid
    const place = placeOf(columns.value)
    const current = columns.value[place]
    if (!currow || !current) return
    const column = eventColumn(current.column)
    // A list has nothing to type into: Enter does to its row what clicks do.
    if ('key' in event && event.key === 'Enter' && !grid.canedit) openRow(currow, column, event)
    else if ('key' in event && current.column.coltype === 'link') void grid.linkClick(currow, current.column)
    else grid.cellClick(currow, column, body.value?.cellOf(currow, place), event)
    // Cells without a field of their own leave it open where the keyboard is.
    grid.currentColumn ??= current.column
  }

  function openRow(...row: Parameters<Grid['rowclick']>): void {
    if (grid.rowdblclick1) grid.rowdblclick(...row)
    else grid.rowclick(...row)
  }

  /** In a reference list: what is ticked is taken, or the row under the cursor where nothing is. */
  function take(): void {
    const isTicked = grid.selectableRows.some(grid.isSelected)
    if (grid.currow || grid.selection.length)
      void grid.parent?.referConfirm?.(isTicked ? undefined : grid.currow)
  }

  return {
    move,
    onKey(event: KeyboardEvent): void {
      if (event.target !== event.currentTarget) return
      const step = steps[event.key]
      if (step) move(...step)
      else if (event.key === 'Enter' && isOn(grid.config.isrefer)) take()
      else if (event.key === 'Enter' || event.key === 'F2') open(event)
      else if (event.key === ' ' && grid.isSelectable && grid.currow) grid.tickRow(grid.currow)
      else return
      event.preventDefault()
    },
    /** Into the cell under the cursor, which opens as for typing. An open editor takes the text itself. */
    onPaste(event: ClipboardEvent): void {
      const text = event.clipboardData?.getData('text/plain')
      if (!text || !grid.canedit || document.activeElement !== event.currentTarget) return
      // A locked cell would leave the editor open where it was.
      grid.commitCell()
      open(event)
      if (!grid.editedCell) return
      event.preventDefault()
      const { row, field, column } = grid.editedCell
      void grid.pasteBlock(row, field, copiedBlock(event.clipboardData, false) ?? [[text]], column)
    },
    /** Back from an editor to its cell. */
    async focusCell(): Promise<void> {
      await nextTick()
      scroller.value?.focus({ preventScroll: true })
    },
  }
}
