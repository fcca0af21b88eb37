import { computed, nextTick, reactive, toRaw, watch } from 'vue'
import { isOn, type GridColumn } from '@common/design'
import { withBusy } from '@/lib/busy'
import { selectRange } from '@/lib/format/clipboard'
import { fixedText } from '@/lib/format/numbers'
import { uuid } from '@/lib/format/keys'
import { alertBox } from '@/lib/messages'
import { afterEntry } from '@/components/host/entry-scripts'
import type { Row } from '@/components/host/host'
import type { EntryStart } from '@/components/host/refer'
import { editableFields, firstField, isEditable, nextField } from '../core/edit-walk'
import { compileFormula } from '../core/target-formula'
import { refuses } from '../core/settings'
import { isFileColumn } from '../files/cell-file'
import type { EventColumn, Grid, GridFeature } from '../grid'
import { isRecordLocked } from './permissions'

export interface EditedCell {
  row: Row
  field: string
}

/** Where an editor stands: in a table's cell, or in the form of a whole row, as on phones. */
export type EditorPlace = 'cell' | 'row'

/** What an open editor can do for its grid. */
export interface OpenEditor {
  /** Takes over what the user has typed. */
  commit(): void
  /** Something else has written the cell: what was typed gives way. */
  renew(): void
  /** The cell's value without what the user is still typing. */
  startValue(): unknown
  hasFocus(): boolean
}

export interface Editing {
  /** The cell that has the editor; there is one at most. */
  editedCell?: EditedCell | undefined
  celleditor?: OpenEditor | undefined
  /** The same by row identity and field. */
  readonly celleditinfo: Record<string, boolean>
  currow?: Row | undefined
  curcolumnname: string
  currentrowindex: number
  currentcell?: unknown
  cellClick(row: Row, column: EventColumn, cell: Element | undefined, event: unknown): void
  setCellEditable(row: Row, field: string): void
  /** Brings a cell of this page into sight, ready for typing. */
  leadTo(row: Row, field: string): void
  /** Ends the edit state; what was typed is kept. */
  commitCell(): void
  keyEnter(): void
  tblKeyUp(): void
  /** To the editable cell before or behind this one; false where the browser has to lead on, as at the page's ends. */
  stepCell(direction: 1 | -1): boolean
  /** A cell has taken over a new value from its editor. */
  cellChanged(
    row: Row,
    column: GridColumn,
    value: unknown,
    place?: EditorPlace,
    since?: EntryStart,
  ): Promise<void>
  valuechanged(row: Row, field: string, value: unknown): Promise<void>
  /** Something was written into a row: it is sent with the next save, and sums and order follow. */
  rowWritten(row: Row): void
  /**
   * Writes many cells: rows keep their places, and sums their values, until the work has ended. The answer tells
   * whether nothing failed. A mask covers work that takes a while; one with a text of its own comes at once.
   */
  writeMany(work: () => Promise<void>, text?: string): Promise<boolean>
}

/** Whether a row of the grid has a field; the user reads of one that the design has and the rows have not. */
export function hasField({ parent, config }: Grid, row: Row, field: string): boolean {
  if (field in row || parent?.bodyitems[config.datasource]?.items?.[field]) return true
  void alertBox(`表体字段[${field}]不存在`)
  return false
}

/** The editor of a cell, while it is open. */
export function editorOf({ editedCell, celleditor }: Grid, row: Row, field: string): OpenEditor | undefined {
  return editedCell?.field === field && toRaw(editedCell.row) === toRaw(row) ? celleditor : undefined
}

/** Writes a cell from outside its editor, which follows if it is open. Gives the row as the table watches it. */
export function putCell(grid: Grid, row: Row, field: string, value: unknown): Row {
  const watched = reactive(row)
  watched[field] = value
  editorOf(grid, row, field)?.renew()
  return watched
}

/** How long the page may stand still, in milliseconds. */
const patience = 200

export const editing: GridFeature<Editing> = (grid) => {
  /** Edited rows wait until no cell is open before they are filtered and sorted again. */
  let isUnsettled = false
  let writers = 0
  let drawn = 0
  const formulas = new Map<string, ReturnType<typeof compileFormula>>()

  watch(
    () => grid.editedCell,
    (cell) => {
      if (!cell) settle()
    },
  )

  // What was entered before may hide the very column that the keyboard has gone on to.
  watch(
    () => grid.editedCell && !isDrawn(grid.editedCell.field) && grid.editedCell,
    (hidden) => {
      if (!hidden) return
      if (grid.celleditor?.hasFocus()) grid.keyEnter()
      if (grid.editedCell === hidden) grid.commitCell()
    },
  )

  function isDrawn(field: string): boolean {
    const column = grid.colobj[field]
    return !!column && grid.colVisible(column)
  }

  const isRowForm = () => grid.ismobile || grid.dialogVisible

  /** Whether the keyboard stops at a cell. A row's form draws as texts the fields that a script keeps closed. */
  function isStop(row: Row, field: string): boolean {
    return isDrawn(field) && (isRowForm() ? !grid.rowIputReadOly(field, row) : grid.canWriteCell(row, field))
  }

  /** In a row's form check boxes and files are controls of their own, which never get the editor. */
  function takesEditor(field: string): boolean {
    const column = grid.colobj[field]
    return !!column && !(isRowForm() && (column.edittype === 'checkbox' || isFileColumn(column)))
  }

  /** A row that is shown over the whole screen has no neighbours. */
  const walkedRows = (row: Row) => (grid.dialogVisible ? [toRaw(row)] : grid.cellRows)

  function settle(): void {
    if (!isUnsettled || writers) return
    isUnsettled = false
    const isMoved = grid.sortlist.length > 0 || grid.deffilterflag || grid.deffilterflag1 || grid.showGroup
    if (isMoved) grid.settled++
  }

  const placeOf = (row: Row) => grid.cellRows.indexOf(toRaw(row))

  function stand(row: Row, field: string): void {
    grid.currow = row
    grid.curcolumnname = field
    grid.currentrowindex = placeOf(row)
  }

  /** Why a click doesn't open a cell: the state of the form, or the column's own settings. */
  function isRefused(row: Row, field: string): boolean {
    const { parent, isdbmodel } = grid
    if (!field) return isdbmodel && isRecordLocked(grid)
    if (!grid.canWriteCell(row, field)) return true
    return !isdbmodel && !parent?.isapproving && !isOn(grid.colobj[field]?.editable)
  }

  function runTargetFormula(row: Row, { formula, targetfield }: GridColumn): void {
    const target = typeof targetfield === 'string' ? targetfield : ''
    if (!target || typeof formula !== 'string' || !hasField(grid, row, target)) return
    if (!formulas.has(formula)) formulas.set(formula, compileFormula(grid.config.name, formula))
    const compiled = formulas.get(formula)
    if (!compiled?.fields.every((field) => hasField(grid, row, field))) return
    const result = compiled.result(row)
    if (result !== undefined) row[target] = fixedText(result, grid.formulaDigits(grid.colobj[target] ?? {}))
  }

  return {
    editedCell: undefined,
    celleditor: undefined,
    celleditinfo: computed(() => {
      const cell = grid.editedCell
      return cell ? { [`${String(cell.row.sys_zolvaguid)}${cell.field}`]: true } : {}
    }),
    currow: undefined,
    curcolumnname: '',
    currentrowindex: -1,
    currentcell: undefined,

    cellClick(row, column, cell, event) {
      const field = column.property ?? ''
      row.sys_zolvaguid ||= uuid()
      stand(row, field)
      grid.currentcell = cell
      const refuse = () => {
        if (field && cell && !isOn(grid.config.autoselect)) selectRange(cell)
      }
      if (isRefused(row, field)) return refuse()
      if (refuses(grid.cellclick1?.(row, column, cell, event, grid))) return grid.commitCell()
      if (refuses(grid.props.cellclickevent?.(row, column, cell, event))) return
      if (!grid.ismobile && field) grid.setCellEditable(row, field)
    },

    setCellEditable(row, field) {
      stand(row, field)
      const { editedCell } = grid
      if (toRaw(editedCell?.row) === toRaw(row) && editedCell?.field === field) return
      grid.celleditor?.commit()
      const column = grid.colobj[field]
      // Rows are written through their reactive form, so that the table follows.
      const isOpen = column && isEditable(column) && isDrawn(field) && grid.canWriteCell(row, field)
      grid.editedCell = isOpen ? { row: reactive(row), field } : undefined
    },

    leadTo(row, field) {
      if (placeOf(row) < 0) return
      grid.reveal(row)
      if (!grid.ismobile) grid.setCellEditable(row, field)
    },

    commitCell() {
      grid.celleditor?.commit()
      grid.editedCell = undefined
    },

    keyEnter() {
      const { currow, curcolumnname } = grid
      if (!currow) return
      const entries = grid.gridConfig.cols
      const isOpenIn = (row: Row) => (field: string) => isStop(row, field) && takesEditor(field)
      const next = nextField(entries, curcolumnname, isOpenIn(currow))
      if (next) return grid.setCellEditable(currow, next)
      const rows = walkedRows(currow)
      const below = rows[rows.indexOf(toRaw(currow)) + 1]
      const first = below && firstField(entries, isOpenIn(below))
      if (below && first) grid.setCellEditable(below, first)
    },
    tblKeyUp: () => grid.keyEnter(),

    stepCell(direction) {
      const { currow, curcolumnname } = grid
      if (!currow) return false
      const stopsIn = (row: Row) => editableFields(grid.gridConfig.cols).filter((field) => isStop(row, field))
      const stops = stopsIn(currow)
      const beside = stops[stops.indexOf(curcolumnname) + direction]
      const rows = walkedRows(currow)
      const row = beside ? currow : rows[rows.indexOf(toRaw(currow)) + direction]
      const field = beside ?? (row && stopsIn(row).at(direction > 0 ? 0 : -1))
      if (!row || !field || !takesEditor(field)) return false
      grid.setCellEditable(row, field)
      return true
    },

    async cellChanged(row, column, value, place, since) {
      runTargetFormula(row, column)
      await afterEntry(grid.parent ?? grid, () =>
        column.edittype === 'refer'
          ? grid.referChanged(row, column, value, place, since)
          : grid.valuechanged(row, column.field ?? '', value),
      )
    },

    rowWritten(row) {
      row.sys_zolvaflag = '1'
      isUnsettled = true
      if (writers) return
      grid.sumsChanged++
      if (!grid.editedCell) settle()
    },

    async writeMany(work, text) {
      const { parent } = grid
      const focused = document.activeElement
      writers++
      if (parent) parent.massWrites++
      drawn = performance.now()
      const isDone = await withBusy(text ?? '数据处理中', () => work().then(() => true), text ? 0 : patience)
      writers--
      if (parent) parent.massWrites--
      grid.sumsChanged++
      if (!grid.editedCell) settle()
      // A mask takes the focus away.
      if (document.activeElement === document.body && focused instanceof HTMLElement) focused.focus()
      return !!isDone
    },

    async valuechanged(row, field, value) {
      grid.rowWritten(row)
      grid.formulaExecute(field, row)
      await nextTick()
      if (writers && performance.now() - drawn > patience) {
        // The page gets the chance to draw.
        await new Promise((resolve) => setTimeout(resolve))
        drawn = performance.now()
      }
      await afterEntry(grid.parent ?? grid, () => grid.cellvaluechanged?.(row, field, value))
      await grid.props.cellvaluechanged1?.(row, field, value)
    },
  }
}
