import { reactive, toRaw } from 'vue'
import type { GridColumn } from '@common/design'
import { toast } from '@/lib/messages'
import type { Row } from '@/components/host/host'
import { isEditable } from '../core/edit-walk'
import { placeColumns } from '../core/header'
import { storedForm } from '../core/pasted-value'
import { refuses } from '../core/settings'
import { warnOfEmptied, type EmptiedCells } from '../emptied-cells'
import { isFileColumn } from '../files/cell-file'
import type { Grid, GridFeature } from '../grid'
import { putCell } from './editing'
import { referenceCheck } from './paste-rows'
import { allCellRows } from './all-cell-rows'

export interface PastedCells {
  /** Spreads a copied block over the rows and columns that begin with this cell. */
  pasteBlock(row: Row, field: string, lines: readonly string[][]): Promise<void>
}

/** A text is no file. */
const takesText = (column: GridColumn) => isEditable(column) && !isFileColumn(column)

export const pasteCells: GridFeature<PastedCells> = (grid) => {
  /** New rows at the end; where a script decides about every row they come one by one. */
  async function newRows(missing: number): Promise<Row[]> {
    let added: Row[] = []
    if (grid.canChangeRows()) {
      const count = grid.beforeaddrow1 ? 1 : missing
      await grid.parent?.addRow?.(grid.config.name, count, undefined, (rows) => (added = [...rows]))
    }
    if (!added.length) toast.warning('不能增行，多出的内容没有粘贴')
    return added
  }

  async function write(
    lines: readonly string[][],
    columns: GridColumn[],
    targets: Row[],
    emptied: EmptiedCells,
  ) {
    const checkReference = referenceCheck(grid, emptied)
    for (const [place, line] of lines.entries()) {
      if (refuses(await grid.beforeaddrow1?.(grid))) return
      if (place >= targets.length) targets.push(...(await newRows(lines.length - place)))
      const target = targets[place]
      if (!target) return
      for (const [at, column] of columns.entries()) {
        const { field = '' } = column
        const text = line[at] ?? ''
        if (!text.trim() || !takesText(column) || !grid.canWriteCell(target, field)) continue
        const value = storedForm(text, column, grid.getPrecision(column))
        if (value === '') emptied.unread.push(text)
        const row = putCell(grid, target, field, value)
        grid.rowWritten(row)
        if (column.edittype === 'refer') await checkReference(row, column)
        await grid.valuechanged(row, field, value)
      }
      void grid.afteraddrow1?.([reactive(target)], grid)
    }
  }

  return {
    async pasteBlock(row, field, lines) {
      const shown = placeColumns(grid.visibleColumns, 0).map(({ column }) => column)
      const first = shown.findIndex((column) => column.field === field && !column.coltype)
      const columns = shown.slice(Math.max(0, first)).slice(0, lines[0]?.length)
      const targets = rowsFrom(grid, row, lines.length)
      if (!targets.length) return
      const emptied: EmptiedCells = { unread: [], unknown: [] }
      await grid.writeMany(() => write(lines, columns, targets, emptied))
      warnOfEmptied(emptied)
    },
  }
}

/** A row and those below it. They stay the same however the list is sorted meanwhile. */
function rowsFrom(grid: Grid, row: Row, count: number): Row[] {
  const rows = allCellRows(grid)
  const place = rows.indexOf(toRaw(row))
  return place < 0 ? [] : rows.slice(place, place + count)
}
