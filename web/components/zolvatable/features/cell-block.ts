import { computed, reactive, shallowRef, toRaw } from 'vue'
import type { GridColumn } from '@common/design'
import { isLine } from '@/lib/lines'
import type { Row } from '@/components/host/host'
import { isSameColumn, showsValues } from '../core/columns'
import { placeColumns } from '../core/header'
import type { GridFeature } from '../grid'
import { allCellRows } from './all-cell-rows'

interface Cell {
  row: Row
  /** Unknown where the user has pointed at a row beside its values. */
  column: GridColumn | undefined
}

/** Rows and columns whose cells are meant together. */
export interface CellBlock {
  rows: readonly Row[]
  columns: readonly GridColumn[]
}

/** The cursor of a table and the cells that are marked from it on, as rows and columns: both outlive what is drawn. */
export interface CellBlocks {
  /** The columns of cells, from left to right: boxes and numbers of rows are none, wherever they stand. */
  readonly cellColumns: readonly GridColumn[]
  /** What the cursor walks through: records, and groups where there are some. */
  readonly walkedRows: readonly Row[]
  /** A group is no record, so scripts know of no current row while the cursor is on one. */
  readonly cursorRow: Row | undefined
  enterCell(cell: Cell): void
  /** Marks all cells between two. Without the second one nothing is marked but the cursor. */
  markCells(start: Cell, end?: Cell): void
  markAllCells(): void
  /** Where marking goes on by keys. */
  readonly markedEnd: Cell | undefined
  /** More than the cell under the cursor, until the cursor goes on. */
  readonly markedCells: CellBlock | undefined
  /** What copying, pasting, filling and emptying are about. */
  cellsMeant(): CellBlock | undefined
  /** All values of the ticked rows. */
  tickedCells(): CellBlock | undefined
}

export const cellBlocks: GridFeature<CellBlocks> = (grid) => {
  const groupId = shallowRef<unknown>()
  const marked = shallowRef<{ start: Cell; end: Cell; cursor: Cell }>()

  const isCursor = ({ row, column }: Cell) =>
    toRaw(row) === toRaw(grid.cursorRow) && isSameColumn(column, grid.currentColumn)

  const markedNow = () =>
    marked.value && !grid.editedCell && isCursor(marked.value.cursor) ? marked.value : undefined

  const columns = computed(() =>
    placeColumns(grid.drawnColumns, 0)
      .filter(showsValues)
      .map(({ column }) => column),
  )
  const placeOf = (wanted: GridColumn | undefined) =>
    Math.max(
      0,
      columns.value.findIndex((column) => isSameColumn(column, wanted)),
    )

  function between<Item>(items: readonly Item[], one: number, other: number): readonly Item[] {
    return one < 0 || other < 0 ? [] : items.slice(Math.min(one, other), Math.max(one, other) + 1)
  }

  const allRows = () => (grid.isGrouped ? grid.walkedRows : allCellRows(grid))

  function blockOf(start: Cell, end: Cell): CellBlock | undefined {
    const all = allRows()
    const [first, last] = [start, end].map(({ row }) => all.indexOf(toRaw(grid.rowNow(row))))
    const rows = between(all, first ?? -1, last ?? -1)
    const covered = between(columns.value, placeOf(start.column), placeOf(end.column))
    return rows.length ? { rows, columns: covered } : undefined
  }

  return {
    cellColumns: columns,
    walkedRows: computed(() =>
      grid.isGrouped ? grid.visibleRows.filter((row) => !grid.detailOwner(row)) : grid.cellRows,
    ),
    cursorRow: computed(() => {
      if (grid.currow || !grid.isGrouped) return grid.currow
      return grid.groupedRows.find(({ sys_zolvaguid }) => sys_zolvaguid === groupId.value)
    }),
    enterCell({ row, column }) {
      if (!isCursor({ row, column })) grid.isPastEnd = false
      grid.currentColumn = column
      if (grid.membersOf(row)) {
        groupId.value = row.sys_zolvaguid
        grid.currow = undefined
        return
      }
      grid.currow = reactive(row)
      grid.currentrowindex = grid.cellRows.indexOf(toRaw(row))
      grid.setCurrentRow(grid.currow)
    },
    markCells(start, end) {
      const { cursorRow: row, currentColumn: column } = grid
      marked.value = row && end && { start, end, cursor: { row, column } }
    },
    markAllCells() {
      const rows = allRows().filter(isLine)
      const [first, last] = [rows[0], rows.at(-1)]
      const [left, right] = [columns.value[0], columns.value.at(-1)]
      if (!first || !last) return
      if (!grid.cursorRow) grid.enterCell({ row: first, column: left })
      grid.markCells({ row: first, column: left }, { row: last, column: right })
    },
    markedEnd: computed(() => markedNow()?.end),
    markedCells: computed(() => {
      const { start, end } = markedNow() ?? {}
      return start && end && blockOf(start, end)
    }),
    cellsMeant() {
      const { markedCells, cursorRow: row, currentColumn: column } = grid
      return markedCells ?? (row && column && blockOf({ row, column }, { row, column }))
    },
    tickedCells() {
      const rows = allCellRows(grid).filter(grid.isSelected)
      return rows.length ? { rows, columns: columns.value } : undefined
    },
  }
}
