/*
 * Copies the value of one cell into the cells below it, by keys or for marked cells. The start key
 * stores a cell in quickInfo, and the end key makes fillTo write from there down to the current
 * row; fillMarked needs no stored start. Both write through one call of grid.writeMany.
 */
import { toRaw } from 'vue'
import type { GridColumn } from '@common/design'
import { shortcutKeyInText } from '@/kit/shortcut-key'
import { textOf } from '@/lib/format/text'
import { toast } from '@/lib/messages'
import type { Row } from '@/components/host/host'
import { isEditable } from '../core/edit-walk'
import { isFileColumn } from '../files/cell-file'
import type { GridFeature } from '../grid'
import { allCellRows } from './all-cell-rows'
import { inWritingOrder } from './writing-order'

/** The cell whose value fills the rows below it. */
interface FillStart {
  rowindex: number
  field: string
  rowid: unknown
}

export interface FillDown {
  quickInfo: { start?: FillStart }
  /** Alt and the start key mark the cell under the cursor; Alt and the end key fill from there down to this one. */
  quickKey(event: KeyboardEvent): Promise<void>
  /** The first of the marked rows fills the others; a single one takes what stands above it. */
  fillMarked(): Promise<void>
}

export const fillDown: GridFeature<FillDown> = (grid) => {
  async function fillTo(end: Row, column: GridColumn): Promise<void> {
    const { cellRows: rows, quickInfo } = grid
    const { rowid, field } = quickInfo.start ?? {}
    // The start is found again by its row's id, not by the stored index, because rows may have
    // moved since the key was pressed.
    const from = rows.findIndex(({ sys_zolvaguid }) => sys_zolvaguid === rowid)
    const to = rows.indexOf(toRaw(end))
    if (field !== column.field || from < 0 || to <= from)
      return toast.warning('没有填充：起点应在本页同一列的上方')
    const value = rows[from]?.[field ?? '']
    await grid.writeMany('filledDown', async (write) => {
      // With the start at index 2 and the end at 5, the rows 3, 4 and 5 are written, one after the
      // other.
      for (const target of rows.slice(from + 1, to + 1)) await write(target, column, value)
    })
  }

  return {
    quickInfo: {},
    async quickKey(event) {
      const { config, quickInfo, editedCell } = grid
      // With both keys some keyboards write letters of their own.
      if (!event.altKey || event.ctrlKey) return
      // An open editor decides before marked cells do.
      const { rows, columns } = editedCell
        ? { rows: [editedCell.row], columns: [editedCell.column] }
        : (grid.cellsMeant() ?? { rows: [], columns: [] })
      const [row] = rows
      const end = rows.at(-1)
      const [column] = columns
      // With several cells marked, the first row can become the start, the last one the end, and
      // the first column counts for both.
      if (!row || !end || !column || !isEditable(column)) return
      const isPressed = (letter: string) => shortcutKeyInText(event) === letter.toLowerCase()
      if (isPressed(textOf(config.startkey) || 's')) {
        event.preventDefault()
        const { field = '' } = column
        quickInfo.start = { rowindex: grid.cellRows.indexOf(toRaw(row)), field, rowid: row.sys_zolvaguid }
      } else if (isPressed(textOf(config.endkey) || 'e')) {
        event.preventDefault()
        await fillTo(end, column)
      }
    },
    async fillMarked() {
      grid.commitCell()
      const { rows: marked, columns } = grid.cellsMeant() ?? { rows: [], columns: [] }
      const all = allCellRows(grid)
      // Without marked rows the index is -1 - 1 = -2, and for the top row it is 0 - 1 = -1. Both
      // give undefined, so nothing is filled from above.
      const above = all[all.indexOf(toRaw(marked[0] ?? {})) - 1]
      const [first, ...rows] = marked.length === 1 && above ? [above, ...marked] : marked
      if (!first || !rows.length) return
      const filled = inWritingOrder(columns.map((column) => ({ column }))).filter(
        ({ column }) => isEditable(column) && !isFileColumn(column),
      )
      await grid.writeMany('filledDown', async (write) => {
        // Cells that are closed to keys are passed over one by one, and the rest of their row is
        // still filled.
        for (const row of rows)
          for (const { column } of filled)
            if (grid.takesKeys(row, column)) await write(row, column, first[column.field ?? ''])
      })
    },
  }
}
