import { reactive, toRaw, watch } from 'vue'
import type { Row } from '@/components/host/host'
import type { GridFeature } from '../grid'
import type { EditedCell } from './editing'
import { putBack } from './put-back'

export interface Undoing {
  /**
   * Something is being entered into a row, alone or as a part of something larger, and can be taken back. Gives what is
   * called when all that follows from it is there.
   */
  noteRow(row: Row, field: string, whole?: object): () => void
  /** Takes back the last entry, also of one cell alone, and leads to where it was. */
  undoEntry(cell?: Pick<EditedCell, 'row' | 'field'>): Promise<void>
}

/** A row as it was before an entry, and as that has left it. */
interface Change {
  /** What was entered; more may have followed. */
  fields: string[]
  before: Row
  after?: Row
}

interface Entry {
  whole: object
  changes: Map<Row, Change>
  /** Too many rows to remember them all. */
  isOver?: boolean
}

const mostEntries = 100
const mostRows = 10_000

/** How a row would be without an entry. What others have written there since stays. */
function without({ before, after }: Change, row: Row): Row {
  const now = { ...toRaw(row) }
  const state = { ...now }
  let isWhole = true
  for (const field of Object.keys({ ...before, ...now })) {
    if (after && now[field] !== after[field]) isWhole = false
    else if (field in before) state[field] = before[field]
    else Reflect.deleteProperty(state, field)
  }
  // It may have been saved meanwhile.
  return isWhole ? state : { ...state, sys_zolvaflag: '1' }
}

export const undoing: GridFeature<Undoing> = (grid) => {
  const entries: Entry[] = []

  // Whoever has removed a row doesn't mean what was entered before.
  watch(
    () => grid.boundRows.length,
    (count, before) => count < before && entries.splice(0),
  )

  return {
    noteRow(row, field, whole = {}) {
      let entry = entries.find((known) => known.whole === whole)
      if (!entry) entries.push((entry = { whole, changes: new Map() }))
      if (entries.length > mostEntries) entries.shift()
      const { changes } = entry
      entry.isOver ||= changes.size > mostRows
      if (entry.isOver) {
        changes.clear()
        return () => undefined
      }
      const change: Change = changes.get(toRaw(row)) ?? { fields: [], before: { ...toRaw(row) } }
      change.fields.push(field)
      changes.set(toRaw(row), change)
      return () => void (change.after = { ...toRaw(row) })
    },
    async undoEntry(cell) {
      const isAsked = ({ changes }: Entry) =>
        !cell || changes.get(toRaw(cell.row))?.fields.includes(cell.field)
      const entry = entries.filter(isAsked).at(-1)
      const [first] = entry?.changes ?? []
      const [field = ''] = first?.[1].fields ?? []
      if (!entry || !first || !grid.canWriteCell(first[0], field)) return
      grid.commitCell()
      const { changes } = entry
      entries.splice(entries.indexOf(entry), 1)
      const here = new Set(grid.withChildren(grid.pivotedRows))
      // They belong to another record.
      if (![...changes.keys()].every((row) => here.has(row))) return void entries.splice(0)
      const [row] = first
      grid.reveal([row])
      grid.enterCell({ row, column: grid.columnsByField[field] })
      await putBack(
        grid,
        new Map(Array.from(changes, ([row, change]) => [reactive(row), without(change, row)])),
      )
    },
  }
}
