import { onBeforeUnmount, onMounted, type Ref } from 'vue'
import { isBlank } from '@common/blank'
import type { GridColumn } from '@common/design'
import { columnKind } from '@common/fields/column-kinds'
import { fieldOf } from '@common/fields/field'
import { storedNumber } from '@common/rounding'
import { wordsOf } from '@/kit/markup-text'
import { shortcutKey } from '@/kit/shortcut-key'
import { textOf } from '@/lib/format/text'
import { toast } from '@/lib/messages'
import { dateInField } from '@/lib/read-value'
import type { Row } from '@/components/host/host'
import { tellFaults } from '../cell-faults'
import { tickText } from '../core/captions'
import { isNumberColumn } from '../core/cell-form'
import {
  copiedCells,
  isCopiedCell,
  putBlock,
  type CopiedCells,
  type CopiedNumber,
} from '../core/clipboard-block'
import { countText } from '../core/count-text'
import { isEditable } from '../core/edit-walk'
import type { CellBlock } from '../features/cell-block'
import { editorOf } from '../features/editing'
import { isFileColumn } from '../files/cell-file'
import type { Grid } from '../grid'
import type { CursorFocus } from './keys'

/** Sheets reckon with a number, also where no pattern shows it, but cut one as long as this. */
const longNumber = 1e15

const plainCell = (shown: unknown): string | CopiedNumber =>
  typeof shown === 'number' && Math.abs(shown) < longNumber
    ? { value: shown, shown: textOf(shown) }
    : textOf(shown)

/** What a copied cell says: all of its value, in words that cells of its kind take. */
function copiedCell(grid: Grid, row: Row, column: GridColumn): string | CopiedNumber {
  const { field = '' } = column
  if (columnKind(column).isComputed) return plainCell(grid.cellText(row, column))
  const value = editorOf(grid, row, field)?.typedText() ?? row[field]
  if (isBlank(value) || isFileColumn(column)) return ''
  if (isNumberColumn(column) && Number.isFinite(Number(value)))
    return { value: storedNumber(Number(value)), shown: textOf(grid.readableValue(row, column, value)) }
  if (fieldOf(column).holds === 'tick') return tickText(column, value)
  const { dateForm: form } = fieldOf(column)
  if (form) return dateInField(value, form.pattern)
  const shown = grid.readableValue(row, column, value)
  return typeof shown === 'number' || shown === value ? plainCell(shown) : wordsOf(textOf(shown))
}

/** Whether the browser has marked a text where the keyboard is, in an editor or in a cell. */
function isTextMarked(box: Element | null, cell: Element | undefined): boolean {
  if (box instanceof HTMLInputElement || box instanceof HTMLTextAreaElement)
    return box.selectionStart !== box.selectionEnd
  const marked = getSelection()
  return !!cell && marked?.isCollapsed === false && cell.contains(marked.anchorNode)
}

function repeated(block: CopiedCells, height: number, width: number): CopiedCells {
  const ownWidth = Math.max(...block.map((line) => line.length))
  const isFitting = height % block.length === 0 && (width === 1 || width % ownWidth === 0)
  if (!isFitting) return block
  const places = Array.from({ length: Math.max(width, ownWidth) }, (_, place) => place % ownWidth)
  const fill = (line: CopiedCells[number] = []) =>
    places.map((place) => (line[place] === undefined ? '' : line[place]))
  return Array.from({ length: height }, (_, at) => fill(block[at % block.length]))
}

/**
 * Copying and pasting of cells. Browsers tell of both where a text was marked last, which may be anywhere by now, so the
 * whole page is listened to.
 */
export function cellClipboard(
  grid: Grid,
  scroller: Ref<HTMLElement | null>,
  cursorFocus: CursorFocus,
  cursorCell: () => Element | undefined,
): void {
  const leaving = new AbortController()

  /** Somebody has sorted, filtered, ticked or turned the page, or the page is about this list alone. */
  function isMeant(place: Element): boolean {
    if (cursorFocus.isAt(place)) return true
    const isText = place.matches('input:not([type=checkbox]), textarea, [contenteditable=true]')
    const table = scroller.value?.closest('.grid')
    if (isText || !table) return false
    const isAlone = () => place.contains(table) && place.querySelectorAll('.grid .scroller').length === 1
    return table.contains(place) || (!grid.isRecordBody && isAlone())
  }

  function markAll(event: KeyboardEvent): void {
    const { ctrlKey, metaKey, altKey, shiftKey, defaultPrevented } = event
    const isCommand = (ctrlKey || metaKey) && !altKey && !shiftKey && shortcutKey(event) === 'a'
    const { activeElement: place } = document
    if (!isCommand || defaultPrevented || !place || !isMeant(place)) return
    event.preventDefault()
    grid.markAllCells()
    cursorFocus.take()
  }

  /** Whoever has ticked rows is still at one of their boxes. */
  const isAtTicks = (place: Element | null) =>
    !!scroller.value?.contains(place) && !!place?.matches(':is(th, td:not(.value)) > input[type=checkbox]')

  /** The cells that the keyboard is at, unless a part of a text is marked there. */
  function cellsHere(): CellBlock | undefined {
    const { activeElement } = document
    const isAtCursor = cursorFocus.isAt(activeElement)
    const isHere =
      isAtCursor || activeElement?.closest('.scroller > .editor')?.parentElement === scroller.value
    const isText = () => isTextMarked(isAtCursor ? null : activeElement, cursorCell())
    return isHere && (grid.markedCells || !isText()) ? grid.cellsMeant() : undefined
  }

  function copy(event: ClipboardEvent, block = cellsHere()): void {
    const meant = block ?? (isAtTicks(document.activeElement) ? grid.tickedCells() : undefined)
    if (!meant || !event.clipboardData) return
    event.preventDefault()
    const { rows, columns } = meant
    putBlock(
      event.clipboardData,
      rows.map((row) => columns.map((column) => copiedCell(grid, row, column))),
    )
    const { length } = grid.boundRows
    if (grid.isPartOfList && length > 1 && rows.length === length)
      toast.warning(
        countText('仅复制本页的 {0} 条，共 {1} 条', length, grid.config.listcount || grid.totalCount),
      )
  }

  /** Ticked rows are only copied: what takes those away is a button. */
  function cut(event: ClipboardEvent): void {
    const block = cellsHere()
    copy(event, block)
    if (block && grid.canedit) void grid.emptyCells(block)
  }

  /** A block that fits several times into the marked cells fills them all, as one line does with those below it. */
  function paste(event: ClipboardEvent): void {
    const isEmpty = !event.clipboardData?.getData('text/plain') && !isCopiedCell(event.clipboardData)
    if (isEmpty || !grid.canedit || !cursorFocus.isAt(document.activeElement)) return
    grid.commitCell()
    const { rows: marked = [], columns = [] } = grid.cellsMeant() ?? {}
    const rows = marked.filter((one) => !grid.membersOf(one))
    const [row] = rows
    const [column] = columns
    const copied = copiedCells(event.clipboardData)
    const isOne = copied.length === 1 && copied[0]?.length === 1
    // The others of a block may be open where the first one is not.
    const asked = isOne ? columns : grid.drawnColumns.map((shown) => shown.column)
    if (!row || !column) return
    if (!asked.some((one) => grid.takesKeys(row, one))) {
      const [[text] = []] = copied
      return isEditable(column) ? undefined : tellFaults({ closed: [textOf(text)] })
    }
    event.preventDefault()
    const lines = repeated(copied, rows.length, columns.length)
    void grid.pasteBlock(row, column.field ?? '', lines, column)
  }

  onMounted(() => {
    document.addEventListener('keydown', markAll, { signal: leaving.signal })
    document.addEventListener('copy', copy, { signal: leaving.signal })
    document.addEventListener('cut', cut, { signal: leaving.signal })
    document.addEventListener('paste', paste, { signal: leaving.signal })
  })
  onBeforeUnmount(() => leaving.abort())
}
