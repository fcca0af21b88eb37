import { reactive, toRaw, watch } from 'vue'
import { isOn, type GridColumn } from '@common/design'
import { columnKind } from '@common/fields/column-kinds'
import { fieldOf } from '@common/fields/field'
import { say } from '@common/sentence'
import { selectRange } from '@/lib/format/clipboard'
import { isLine } from '@/lib/lines'
import { uuid } from '@/lib/format/keys'
import { alertBox } from '@/lib/messages'
import type { Row } from '@/components/host/host'
import { newMoment } from '@/components/host/record/written'
import { isSameColumn } from '../core/columns'
import { editableColumns, firstColumn, isEditable, nextColumn } from '../core/edit-walk'
import { columnOf, eventColumn } from '../core/event-column'
import { fromLeft } from '../core/header'
import { refuses } from '../core/settings'
import { isFileColumn } from '../files/cell-file'
import { allCellRows } from './all-cell-rows'
import type { EventColumn, Grid, GridFeature } from '../grid'
import { isRecordLocked } from './permissions'
import { failedLock } from './scripts'

export interface EditedCell {
  row: Row
  field: string
  /** Others may show the same field. */
  column: GridColumn
  /**
   * What somebody has written on the cell takes the place of its value. It is empty where a key has led there, and while
   * the first letter is on its way.
   */
  begunWith?: string
  /** An arrow has led here through the column, and the next one leads on. */
  isInColumn?: boolean
  /** When somebody has opened a cell by hand: keys have led on from there. What was entered since can be taken back here. */
  since?: number | undefined
}

/** Where an editor stands: in a table's cell, or in the form of a whole row, as on phones. */
export type EditorPlace = 'cell' | 'row'

/** What an open editor can do for its grid. */
export interface OpenEditor {
  /** Takes over what the user has typed. */
  commit(): void
  /** Something else has written the cell: what was typed gives way. */
  renew(): void
  /** What the user has not finished yet. */
  typedText(): string | undefined
  /** The cell's value without what the user is still typing. */
  startValue(): unknown
  hasFocus(): boolean
}

export interface Editing {
  /** The cell that has the editor; there is one at most. */
  editedCell?: EditedCell | undefined
  openEditor?: OpenEditor | undefined
  /** The cell that the keyboard is at, with or without an editor: its row, and its column as far as it is known. */
  currow?: Row | undefined
  currentColumn?: GridColumn | undefined
  /** For scripts: the place of that row, and the element of the cell that was clicked last. */
  currentrowindex: number
  currentcell?: unknown
  cellClick(row: Row, column: EventColumn, cell: Element | undefined, event: unknown): void
  /** Scripts name the cell by its field alone. */
  setCellEditable(row: Row, field: string, column?: GridColumn): void
  /** To the first cell of a row that is open. */
  enterRow(row: Row): void
  /** Brings a cell into sight, ready for typing. */
  leadTo(row: Row, field: string): void
  /** Whether keys may write into a cell: the form, its column and the script that clicks ask let them. */
  takesKeys(row: Row, column: GridColumn): boolean
  /** Keys have led as far as they can: what is typed next was meant for a line that isn't there. */
  isPastEnd: boolean
  /** Ends the edit state; what was typed is kept. */
  commitCell(): void
  /** To the next cell that is open, also of a new line; false where there is none. */
  keyEnter(): boolean
  tblKeyUp(): boolean
  /** To the next editable cell of the row, if there is one on that side. */
  stepAside(direction: 1 | -1): boolean
  /** To the editable cell before or behind this one, also of a new line; false where the browser has to lead on. */
  stepCell(direction: 1 | -1): boolean
  /** To the nearest editable cell of the column above or below this one, also of a new line; false where there is none. */
  stepRow(direction: 1 | -1): boolean
}

/** Whether a row of the grid has a field; the user reads of one that the design has and the rows have not. */
export function hasField({ rowSource }: Grid, row: Row, field: string): boolean {
  if (field in row || rowSource?.items[field]) return true
  void alertBox(say`表体字段[${field}]不存在`)
  return false
}

/** The editor of a cell, while it is open. */
export function editorOf({ editedCell, openEditor }: Grid, row: Row, field: string): OpenEditor | undefined {
  return editedCell?.field === field && toRaw(editedCell.row) === toRaw(row) ? openEditor : undefined
}

export const editing: GridFeature<Editing> = (grid) => {
  // What was entered before may hide the very column that the keyboard has gone on to.
  watch(
    () => grid.editedCell && !grid.isInRowForm(grid.editedCell.column) && grid.editedCell,
    (hidden) => {
      if (!hidden) return
      if (grid.openEditor?.hasFocus()) grid.keyEnter()
      if (grid.editedCell === hidden) grid.commitCell()
    },
  )

  const isRowForm = () => grid.isPhoneList || grid.isRowFullscreen

  /** The columns in the order in which the keyboard goes through them. */
  const walkedColumns = () => (isRowForm() ? grid.config.cols : fromLeft(grid.columnTree))

  /** Whether the keyboard stops at a cell. A row's form draws as texts the fields that a script keeps closed. */
  function isStop(row: Row, column: GridColumn): boolean {
    const { field = '' } = column
    if (!grid.isInRowForm(column)) return false
    return isRowForm() ? !grid.rowIputReadOly(field, row, column) : grid.canWriteCell(row, field)
  }

  /** A click there would be refused. The script may do more than answer, so only the next cell is asked about. */
  const isClosed = (row: Row, column: GridColumn) =>
    !isRowForm() && refuses(grid.cellclick1?.(row, eventColumn(column), {}, {}, grid))

  /** In a row's form check boxes and files are controls of their own, which never get the editor. */
  const takesEditor = (column: GridColumn) =>
    !(isRowForm() && (fieldOf(column).holds === 'tick' || isFileColumn(column)))

  /** A row that is shown over the whole screen has no neighbours. */
  const walkedRows = (row: Row) => (grid.isRowFullscreen ? [toRaw(row)] : allCellRows(grid))

  const placeOf = (row: Row) => grid.cellRows.indexOf(toRaw(row))

  /** Whoever enters lines goes on below the last one, as in a sheet. */
  function growsBelow(row: Row, goOn: () => unknown): boolean {
    const { boundRows, config, openEditor } = grid
    const isBegun = openEditor?.typedText() !== undefined || (grid.isRecordBody && isLine(row))
    const isLast = toRaw(boundRows.at(-1)) === toRaw(row)
    // A script that is asked first takes its time, and the next keys would go elsewhere.
    const isQuick = isOn(config.addrow) && !grid.beforeaddrow1 && grid.props.pagetype === 'inner'
    if (!isBegun || !isLast || !isQuick) return false
    const stop = watch(() => allCellRows(grid).length, goOn, { flush: 'sync', once: true })
    void grid.addRow().finally(stop)
    return true
  }

  /** The cell that was open last: keys lead on from it when it has been closed for that. */
  let lastCell: EditedCell | undefined

  /** As in a sheet, what is typed next takes the place of what stands there. */
  function leadOn(row: Row, column: GridColumn): void {
    const since = lastCell?.since
    if (placeOf(row) < 0) grid.toPageOf(row)
    grid.setCellEditable(row, column.field ?? '', column)
    if (grid.editedCell && !isRowForm()) Object.assign(grid.editedCell, { begunWith: '', since })
  }

  /** The cell of a row at which the keyboard stops next, from this column on or from the row's end. */
  function nextStop(row: Row, direction: 1 | -1, from?: GridColumn): GridColumn | undefined {
    const all = editableColumns(walkedColumns()).filter((column) => isStop(row, column))
    const stops = direction > 0 ? all : all.reverse()
    const place = from ? stops.findIndex((column) => isSameColumn(column, from)) : -1
    return stops.slice(place + 1).find((column) => !isClosed(row, column))
  }

  function moveTo(row: Row, column: GridColumn | undefined): void {
    grid.isPastEnd = false
    grid.currow = row
    grid.currentColumn = column
    grid.currentrowindex = placeOf(row)
  }

  /** Why a click doesn't open a cell: the state of the form, or the column's own settings. */
  function isRefused(row: Row, field: string, column: GridColumn | undefined): boolean {
    const { parent, isRecordBody } = grid
    if (!field) return isRecordBody && isRecordLocked(grid)
    if (!grid.canWriteCell(row, field)) return true
    return !isRecordBody && !parent?.isapproving && !isOn(column?.editable)
  }

  return {
    editedCell: undefined,
    openEditor: undefined,
    currow: undefined,
    currentColumn: undefined,
    currentrowindex: -1,
    currentcell: undefined,
    isPastEnd: false,

    cellClick(row, column, cell, event) {
      const field = column.property ?? ''
      const shown = columnOf(grid, column)
      const clicked = field || (shown && columnKind(shown).isComputed) ? shown : undefined
      row.sys_zolvaguid ||= uuid()
      moveTo(row, clicked)
      grid.currentcell = cell
      const markText = () => {
        const isPartMarked = getSelection()?.isCollapsed === false
        if (clicked && cell && !isPartMarked && !isOn(grid.config.autoselect)) selectRange(cell)
      }
      if (isRefused(row, field, clicked)) return markText()
      const answer = grid.cellclick1?.(row, column, cell, event, grid)
      if (answer === failedLock || refuses(answer)) return grid.commitCell()
      if (refuses(grid.props.cellclickevent?.(row, column, cell, event))) return
      if (!field) return markText()
      if (!grid.isPhoneList) grid.setCellEditable(row, field, clicked)
    },

    setCellEditable(wanted, field, column = grid.columnsByField[field]) {
      const row = grid.rowNow(wanted)
      moveTo(row, column)
      const { editedCell } = grid
      if (editedCell && toRaw(editedCell.row) === toRaw(row) && isSameColumn(editedCell.column, column))
        return
      grid.openEditor?.commit()
      // Rows are written through their reactive form, so that the table follows.
      const isOpen = column && isEditable(column) && grid.isInRowForm(column) && grid.canWriteCell(row, field)
      grid.editedCell = isOpen ? { row: reactive(row), field, column, since: newMoment() } : undefined
      lastCell = grid.editedCell ?? lastCell
    },

    enterRow(row) {
      const first = nextStop(row, 1)
      if (first && takesEditor(first)) leadOn(row, first)
    },

    leadTo(row, field) {
      grid.reveal([row])
      if (placeOf(row) < 0) return
      if (!grid.isPhoneList) grid.setCellEditable(row, field)
    },

    takesKeys(row, column) {
      const isOpen = !grid.membersOf(row) && isEditable(column) && !isRefused(row, column.field ?? '', column)
      return isOpen && isStop(row, column) && !isClosed(row, column)
    },

    commitCell() {
      grid.openEditor?.commit()
      grid.editedCell = undefined
    },

    keyEnter() {
      const { currow, currentColumn } = grid
      if (!currow) return false
      const entries = walkedColumns()
      const isOpenIn = (row: Row) => (column: GridColumn) =>
        isStop(row, column) && takesEditor(column) && !isClosed(row, column)
      const next = nextColumn(entries, currentColumn, isOpenIn(currow))
      if (next) {
        leadOn(currow, next)
        return true
      }
      const rows = walkedRows(currow)
      const below = rows[rows.indexOf(toRaw(currow)) + 1]
      if (!below) return !isRowForm() && growsBelow(currow, () => grid.keyEnter())
      const first = firstColumn(grid.columnTree, isOpenIn(below), entries)
      if (first) leadOn(below, first)
      return !!first
    },
    tblKeyUp: () => grid.keyEnter(),

    stepAside(direction) {
      const { currow, currentColumn } = grid
      const beside = currow && nextStop(currow, direction, currentColumn)
      if (!beside || !takesEditor(beside)) return false
      leadOn(currow, beside)
      return true
    },

    stepCell(direction) {
      const { currow, currentColumn } = grid
      if (!currow) return false
      const beside = nextStop(currow, direction, currentColumn)
      const rows = walkedRows(currow)
      const row = beside ? currow : rows[rows.indexOf(toRaw(currow)) + direction]
      const column = beside ?? (row && nextStop(row, direction))
      if (!row && direction > 0 && !isRowForm()) return growsBelow(currow, () => grid.stepCell(1))
      if (!row || !column || !takesEditor(column)) return false
      leadOn(row, column)
      return true
    },

    stepRow(direction) {
      const { currow, currentColumn: column } = grid
      if (!currow || !column) return false
      const all = walkedRows(currow)
      const place = all.indexOf(toRaw(currow))
      const rows = direction > 0 ? all.slice(place + 1) : all.slice(0, place).reverse()
      const row = rows.find((row) => isStop(row, column) && !isClosed(row, column))
      if (!row) return direction > 0 && growsBelow(currow, () => grid.stepRow(1))
      leadOn(row, column)
      if (grid.editedCell) grid.editedCell.isInColumn = true
      return true
    },
  }
}
