import { toRaw } from 'vue'
import { textOf } from '@/lib/format/text'
import type { GridFeature } from '../grid'
import type { EditedCell } from './editing'

/** The cell whose value fills the rows below it. */
interface FillStart {
  rowindex: number
  field: string
  rowid: unknown
}

export interface FillDown {
  quickInfo: { start?: FillStart }
  /** Alt and the start key mark the cell that is edited; Alt and the end key fill from there down to this one. */
  quickKey(event: KeyboardEvent): Promise<void>
}

export const fillDown: GridFeature<FillDown> = (grid) => {
  async function fillTo({ row, column }: EditedCell, { rowid, field }: FillStart): Promise<void> {
    const rows = grid.cellRows
    const from = rows.findIndex(({ sys_zolvaguid }) => sys_zolvaguid === rowid)
    const value = rows[from]?.[field]
    const below = from < 0 ? [] : rows.slice(from + 1, rows.findIndex((other) => other === toRaw(row)) + 1)
    await grid.writeMany('filledDown', async (write) => {
      for (const target of below) await write(target, column, value)
    })
  }

  return {
    quickInfo: {},
    async quickKey({ altKey, key }) {
      const { editedCell, config, quickInfo } = grid
      if (!altKey || !editedCell) return
      const { row, field } = editedCell
      if (key === (textOf(config.startkey) || 's')) {
        quickInfo.start = { rowindex: grid.cellRows.indexOf(toRaw(row)), field, rowid: row.sys_zolvaguid }
      } else if (key === (textOf(config.endkey) || 'e') && quickInfo.start?.field === field) {
        await fillTo(editedCell, quickInfo.start)
      }
    },
  }
}
