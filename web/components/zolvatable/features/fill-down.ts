import { toRaw } from 'vue'
import { shortcutKeyInText } from '@/kit/shortcut-key'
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
    async quickKey(event) {
      const { editedCell, config, quickInfo } = grid
      // With both keys some keyboards write letters of their own.
      if (!event.altKey || event.ctrlKey || !editedCell) return
      const { row, field } = editedCell
      const isPressed = (letter: string) => shortcutKeyInText(event) === letter.toLowerCase()
      if (isPressed(textOf(config.startkey) || 's')) {
        event.preventDefault()
        quickInfo.start = { rowindex: grid.cellRows.indexOf(toRaw(row)), field, rowid: row.sys_zolvaguid }
      } else if (isPressed(textOf(config.endkey) || 'e')) {
        event.preventDefault()
        if (quickInfo.start?.field !== field) return
        await fillTo(editedCell, quickInfo.start)
      }
    },
  }
}
