import { computed, nextTick, ref, toRaw, type Ref } from 'vue'
import { isOn } from '@common/design'
import type { Row } from '@/components/host/host'
import { copiedCells } from '../core/clipboard-block'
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

const ends: Record<string, number> = { Home: -Infinity, End: Infinity }

/** Walking through a table's cells without a mouse: arrows move, Enter or F2 opens, the space bar selects the row. */
export function cellKeys(
  grid: Grid,
  body: Ref<TableBody | undefined>,
  scroller: Ref<HTMLElement | null>,
  columns: Ref<readonly LeafColumn[]>,
) {
  const placeOf = (list: readonly LeafColumn[]) =>
    list.findIndex(({ column }) => isSameColumn(column, grid.currentColumn))

  /** The identity of the group under the cursor. A group is no record, so scripts know of no current row then. */
  const groupId = ref<unknown>()
  const group = computed(() =>
    grid.currow || !grid.isGrouped
      ? undefined
      : grid.groupedRows.find(({ sys_zolvaguid }) => sys_zolvaguid === groupId.value),
  )
  const rowHere = () => grid.currow ?? group.value

  const lines = () =>
    grid.isGrouped ? grid.visibleRows.filter((row) => !grid.detailOwner(row)) : grid.cellRows

  function enterGroup(row: Row): void {
    groupId.value = row.sys_zolvaguid
    grid.currow = undefined
  }

  function enterRow(row: Row): void {
    grid.currow = row
    grid.currentrowindex = grid.cellRows.indexOf(row)
    grid.setCurrentRow(grid.currow)
  }

  function move(rows: number, places: number): void {
    const shown = columns.value.filter(showsValues)
    const walked = lines()
    const here = rowHere()
    const at = here ? walked.indexOf(toRaw(here)) : -1
    const place = Math.max(0, placeOf(shown)) + (at < 0 ? 0 : places)
    const row = walked[Math.max(0, Math.min(at + rows, walked.length - 1))]
    const next = shown[Math.max(0, Math.min(place, shown.length - 1))]
    if (!row || !next) return
    grid.currentColumn = next.column
    if (grid.membersOf(row)) enterGroup(row)
    else enterRow(row)
    body.value?.reveal(row)
  }

  /** As many rows as there is room for. */
  function movePage(direction: 1 | -1): void {
    const here = rowHere()
    const next = body.value?.pageFrom(here, direction)
    if (!next) return
    const walked = lines()
    const at = here ? walked.indexOf(toRaw(here)) : -1
    const to = walked.indexOf(toRaw(grid.detailOwner(next) ?? next))
    move(to === at ? direction : to - at, 0)
  }

  /** What a key does to a group: arrows to the sides and Enter open and close it. */
  function turnGroup(key: string): boolean {
    const { value: row } = group
    if (!row || !['ArrowLeft', 'ArrowRight', 'Enter'].includes(key)) return false
    grid.toggleRowExpansion(row, key === 'Enter' ? undefined : key === 'ArrowRight')
    return true
  }

  /** From the first cell of a record there is one more way to the left: to its group. */
  function leaveToGroup(): boolean {
    const row = grid.isGrouped && placeOf(columns.value.filter(showsValues)) <= 0 && grid.currow
    const walked = lines()
    const before = row ? walked.slice(0, walked.indexOf(toRaw(row))) : []
    const heading = before.filter((one) => grid.membersOf(one)).at(-1)
    if (!heading) return false
    enterGroup(heading)
    body.value?.reveal(heading)
    return true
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

  function tick(): void {
    const row = rowHere()
    if (row && grid.isSelectable) grid.tickRow(row)
  }

  return {
    move,
    group,
    enterGroup,
    onKey(event: KeyboardEvent): void {
      if (event.target !== event.currentTarget) return
      const { key, ctrlKey } = event
      const step = steps[key]
      const end = ends[key]
      if (turnGroup(key) || (key === 'ArrowLeft' && leaveToGroup())) return event.preventDefault()
      if (step) move(...step)
      else if (end) move(ctrlKey ? end : 0, end)
      else if (key === 'PageDown' || key === 'PageUp') movePage(key === 'PageDown' ? 1 : -1)
      else if (key === 'Enter' && isOn(grid.config.isrefer)) take()
      else if (key === 'Enter' || key === 'F2') open(event)
      else if (key === ' ') tick()
      else return
      event.preventDefault()
    },
    /** Into the cell under the cursor, which opens as for typing. An open editor takes the text itself. */
    onPaste(event: ClipboardEvent): void {
      const isEmpty = !event.clipboardData?.getData('text/plain')
      if (isEmpty || !grid.canedit || document.activeElement !== event.currentTarget) return
      // A locked cell would leave the editor open where it was.
      grid.commitCell()
      open(event)
      if (!grid.editedCell) return
      event.preventDefault()
      const { row, field, column } = grid.editedCell
      void grid.pasteBlock(row, field, copiedCells(event.clipboardData), column)
    },
    /** Back from an editor to its cell. */
    async focusCell(): Promise<void> {
      await nextTick()
      scroller.value?.focus({ preventScroll: true })
    },
  }
}
