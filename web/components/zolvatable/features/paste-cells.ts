import { reactive, toRaw } from 'vue'
import type { GridColumn } from '@common/design'
import { toast } from '@/lib/messages'
import type { Row } from '@/components/host/host'
import { isSameColumn } from '../core/columns'
import { inWritingOrder, isEditable } from '../core/edit-walk'
import { placeColumns } from '../core/header'
import { refuses } from '../core/settings'
import { isFileColumn } from '../files/cell-file'
import type { Grid, GridFeature } from '../grid'
import { allCellRows } from './all-cell-rows'
import type { WriteCell } from './writing'

export interface PastedCells {
  /** Spreads a copied block over the rows and columns that begin with this cell. */
  pasteBlock(row: Row, field: string, lines: readonly string[][], column?: GridColumn): Promise<void>
}

/** A text is no file. */
const takesText = ({ column }: { column: GridColumn }) => isEditable(column) && !isFileColumn(column)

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

  async function spread(
    lines: readonly string[][],
    columns: readonly { column: GridColumn; at: number }[],
    targets: Row[],
    write: WriteCell,
  ): Promise<void> {
    for (const [place, line] of lines.entries()) {
      if (refuses(await grid.beforeaddrow1?.(grid))) return
      if (place >= targets.length) targets.push(...(await newRows(lines.length - place)))
      const target = targets[place]
      if (!target) return
      for (const { column, at } of columns) {
        const text = line[at] ?? ''
        if (text.trim()) await write(target, column, text)
      }
      void grid.afteraddrow1?.([reactive(target)], grid)
    }
  }

  return {
    async pasteBlock(row, field, lines, column = grid.columnsByField[field]) {
      const shown = placeColumns(grid.visibleColumns, 0).map((placed) => placed.column)
      const first = shown.findIndex((one) => isSameColumn(one, column))
      const covered = shown.slice(Math.max(0, first)).slice(0, lines[0]?.length)
      const columns = inWritingOrder(covered.map((column, at) => ({ column, at }))).filter(takesText)
      const targets = rowsFrom(grid, row, lines.length)
      if (targets.length) await grid.writeMany('pasted', (write) => spread(lines, columns, targets, write))
    },
  }
}

/** A row and those below it. They stay the same however the list is sorted meanwhile. */
function rowsFrom(grid: Grid, row: Row, count: number): Row[] {
  const rows = allCellRows(grid)
  const place = rows.indexOf(toRaw(row))
  return place < 0 ? [] : rows.slice(place, place + count)
}
