import { computed, nextTick, toRaw, watch, type Ref } from 'vue'
import { isOn } from '@common/design'
import { columnKind } from '@common/fields/column-kinds'
import { fieldOf } from '@common/fields/field'
import { isComposed } from '@common/word-keys'
import { isWriting } from '@/kit/fields/hands'
import { shortcutKey } from '@/kit/shortcut-key'
import { toast } from '@/lib/messages'
import { textOf } from '@/lib/format/text'
import { isLine } from '@/lib/lines'
import { untilWritten } from '@/components/host/record/ready-lines'
import { newMoment } from '@/components/host/record/written'
import { isSameColumn, showsValues, type LeafColumn } from '../core/columns'
import { isEditable } from '../core/edit-walk'
import { eventColumn } from '../core/event-column'
import type { EditedCell } from '../features/editing'
import type { Grid } from '../grid'
import type { TableBody } from './body'

type Cell = Parameters<Grid['enterCell']>[0]

const steps: Record<string, [rows: number, columns: number]> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
}

/** The keyboard's own place in the table, from where it works on the cell under the cursor. */
export interface CursorFocus {
  isAt(place: EventTarget | null): boolean
  take(): void
}

const isLetter = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) =>
  key.length === 1 && !ctrlKey && !metaKey && !altKey

const ends: Record<string, number> = { Home: -Infinity, End: Infinity }

/** Walking through a table's cells without a mouse: arrows move, Enter or F2 opens, the space bar selects the row. */
export function cellKeys(
  grid: Grid,
  body: Ref<TableBody | undefined>,
  cursorFocus: CursorFocus,
  columns: Ref<readonly LeafColumn[]>,
) {
  const placeOf = (list: readonly LeafColumn[], wanted = grid.currentColumn) =>
    list.findIndex(({ column }) => isSameColumn(column, wanted))

  /** The cell so many rows and columns from another one, or the last one on the way. */
  function cellFrom(from: Partial<Cell>, rows: number, places: number): Cell | undefined {
    const shown = columns.value.filter(showsValues)
    const { walkedRows: walked } = grid
    const at = from.row ? walked.indexOf(toRaw(from.row)) : -1
    // A new record begins at its first cell, wherever the one before was left.
    const place =
      at < 0 && grid.canedit ? 0 : Math.max(0, placeOf(shown, from.column)) + (at < 0 ? 0 : places)
    const row = walked[Math.max(0, Math.min(at + rows, walked.length - 1))]
    const next = shown[Math.max(0, Math.min(place, shown.length - 1))]
    return row && next && { row, column: next.column }
  }

  const cursor = () => ({ row: grid.cursorRow, column: grid.currentColumn })

  function move(rows: number, places: number): void {
    const next = cellFrom(cursor(), rows, places)
    if (!next) return
    grid.enterCell(next)
    cursorFocus.take()
    body.value?.reveal(next.row)
  }

  /** Marks the cells from the cursor on, as far as the key leads. */
  function mark(rows: number, places: number): void {
    const { row, column } = cursor()
    const end = row && cellFrom(grid.markedEnd ?? { row, column }, rows, places)
    if (!end) return
    grid.markCells({ row, column }, end)
    cursorFocus.take()
    body.value?.reveal(end.row)
  }

  /**
   * From the last row of the page on, also to a new line, and from the first one back. Where nothing follows, what is typed
   * next was meant for a line that isn't there.
   */
  function leavePage(direction: number): boolean {
    const { walkedRows: walked, cursorRow: row } = grid
    const isAtEdge = !!row && toRaw(row) === toRaw(walked.at(direction > 0 ? -1 : 0))
    if (!direction || !isAtEdge || !isWritten.value) return false
    const isLed = grid.stepRow(direction > 0 ? 1 : -1)
    if (!isLed && direction > 0 && isLine(row)) grid.isPastEnd = true
    return isLed
  }

  /** As many rows as there is room for. */
  function movePage(direction: 1 | -1): void {
    const { walkedRows: walked, cursorRow: here } = grid
    const next = body.value?.pageFrom(here, direction)
    if (!next) return
    const at = here ? walked.indexOf(toRaw(here)) : -1
    const to = walked.indexOf(toRaw(grid.detailOwner(next) ?? next))
    move(to === at ? direction : to - at, 0)
  }

  /** What a key does to a group: arrows to the sides and Enter open and close it. */
  function turnGroup(key: string): boolean {
    const { cursorRow: row } = grid
    if (!row || !grid.membersOf(row) || !['ArrowLeft', 'ArrowRight', 'Enter'].includes(key)) return false
    grid.toggleRowExpansion(row, key === 'Enter' ? undefined : key === 'ArrowRight')
    return true
  }

  /** From the first cell of a record there is one more way to the left: to its group. */
  function leaveToGroup(): boolean {
    const row = grid.isGrouped && placeOf(columns.value.filter(showsValues)) <= 0 && grid.currow
    const { walkedRows: walked } = grid
    const before = row ? walked.slice(0, walked.indexOf(toRaw(row))) : []
    const heading = before.filter((one) => grid.membersOf(one)).at(-1)
    if (!heading) return false
    grid.enterCell({ row: heading, column: grid.currentColumn })
    body.value?.reveal(heading)
    return true
  }

  function open(event: Event & { key?: string }): void {
    const { currow } = grid
    const place = placeOf(columns.value)
    const current = columns.value[place]
    if (!currow || !current) return
    const column = eventColumn(current.column)
    // A list has nothing to type into: Enter does to its row what clicks do.
    if (event.key === 'Enter' && !grid.canedit) openRow(currow, column, event)
    else if (columnKind(current.column).isLink) void grid.linkClick(currow, current.column)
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

  /** The box in the cell, or else that of the row. */
  function tick(): void {
    const { cursorRow: row } = grid
    if (!row) return
    const cell = body.value?.cellOf(row, placeOf(columns.value))
    const box = cell?.querySelector<HTMLInputElement>('input[type=checkbox]:enabled')
    if (box) box.click()
    else if (grid.isSelectable) grid.tickRow(row)
  }

  /** Whether letters may begin an entry in the cell under the cursor. Its row may have gone from the page. */
  const isWritten = computed(() => {
    const { currow: row, currentColumn: column } = grid
    const isTyped = column && isEditable(column) && !fieldOf(column).input?.cell?.isClicked
    if (!row || !isTyped || !grid.walkedRows.includes(toRaw(row))) return false
    return grid.canWriteCell(row, column.field ?? '')
  })

  /** What was typed for a line that isn't there: all that follows it is meant for that line, too. */
  let isRefused = false
  watch(
    () => grid.isPastEnd,
    () => (isRefused = false),
    { flush: 'sync' },
  )

  /** What is written on a cell takes the place of its value. Without a word, the browser writes the key that is down. */
  function write(event: Event, word = ''): void {
    if (grid.isPastEnd) {
      isRefused = true
      event.preventDefault()
      return toast.warning('后面没有可填的行，没有录入')
    }
    if (!isWritten.value) {
      const { canedit, currow, currentColumn: column } = grid
      if (canedit && currow && column && !isEditable(column)) toast.warning('这一列不能填写，没有录入')
      return
    }
    // A cell that a script keeps closed would leave the editor open where it was.
    grid.commitCell()
    open(event)
    if (grid.editedCell) grid.editedCell.begunWith = word
    else event.preventDefault()
  }

  /** Whoever has come to a table by Tab, and to no cell yet, writes into its first one. */
  function writeFirst(event: KeyboardEvent): void {
    if (grid.currow || !grid.canedit) return write(event)
    move(0, 0)
    write(event, event.key)
    event.preventDefault()
  }

  /**
   * Takes back the last entry, in an open cell one of its own or of those before it on the way. While somebody is writing
   * the browser takes back letters.
   */
  function undo({ target }: KeyboardEvent): boolean {
    const isAtCursor = cursorFocus.isAt(target)
    const isAtCell = isAtCursor || (target as Element).closest('.scroller > :is(table, .editor)')
    const { editedCell, openEditor } = grid
    // The browser may have taken back all letters already.
    const isTyped = openEditor?.typedText() !== textOf(openEditor?.startValue())
    if (!isAtCell || (isWriting() && isTyped)) return false
    void takeBack(isAtCursor ? undefined : editedCell)
    return true
  }

  async function takeBack(cell: EditedCell | undefined): Promise<void> {
    const asked = newMoment()
    const place = () => [grid.editedCell, grid.currow, grid.currentColumn].map(toRaw)
    const before = place()
    // What is still being pasted would go on behind it.
    while (grid.parent?.massWrites) await untilWritten(grid.parent)
    if (place().some((one, at) => one !== before[at])) return grid.undoEntry(cell, asked)
    void grid.undoEntry(cell)
    // The next key belongs to the cell, whose editor has gone.
    if (!grid.editedCell) await focusCell()
  }

  /** Browsers would keep the page in their favourites, and take the next keys for its name. */
  function fillDown(event: KeyboardEvent): void {
    event.preventDefault()
    if (!grid.canedit) return
    void grid.fillMarked()
    void focusCell()
  }

  function empty(): void {
    const block = grid.cellsMeant()
    if (block && grid.canedit) void grid.emptyCells(block)
  }

  async function focusCell(): Promise<void> {
    await nextTick()
    cursorFocus.take()
  }

  /** Whether a key leads to another cell. */
  function walk({ key, ctrlKey, shiftKey, repeat }: KeyboardEvent): boolean {
    const step = steps[key]
    const end = ends[key]
    const go = shiftKey ? mark : move
    if (step && !shiftKey && !repeat && leavePage(step[0])) return true
    if (step) go(...step)
    else if (end) go(ctrlKey ? end : 0, end)
    else if (key === 'PageDown' || key === 'PageUp') movePage(key === 'PageDown' ? 1 : -1)
    else return false
    return true
  }

  return {
    move,
    /** Back from an editor to its cell, or on from there. */
    leave(event?: KeyboardEvent): void {
      if (event && walk(event)) event.preventDefault()
      else void focusCell()
    },
    isWritten,
    write,
    onKey(event: KeyboardEvent): void {
      const { key, ctrlKey, metaKey, altKey, shiftKey } = event
      const command = (ctrlKey || metaKey) && !altKey && !shiftKey ? shortcutKey(event) : ''
      if (command === 'z' && undo(event)) return event.preventDefault()
      if (command === 'd') return fillDown(event)
      if (!cursorFocus.isAt(event.target) || isComposed(event)) return
      void grid.quickKey(event)
      if (turnGroup(key) || (key === 'ArrowLeft' && leaveToGroup())) return event.preventDefault()
      if (walk(event)) return event.preventDefault()
      if (key === 'Enter' && isOn(grid.config.isrefer)) take()
      else if (key === 'F2' || (key === 'Enter' && !isRefused)) open(event)
      else if (key === ' ') tick()
      else if (key === 'Delete' || key === 'Backspace') empty()
      else return isLetter(event) ? writeFirst(event) : undefined
      event.preventDefault()
    },
  }
}
