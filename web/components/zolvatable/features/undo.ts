import { reactive, toRaw, watch } from 'vue'
import type { Row } from '@/components/host/host'
import type { GridFeature } from '../grid'
import { putBack } from './put-back'

export interface Undoing {
  /**
   * Something is being entered into a row, alone or as a part of something larger, and can be taken back. Gives what is
   * called when all that follows from it is there.
   */
  noteRow(row: Row, field: string, whole?: object): () => void
  /** Takes back the last entry, and leads to where it was. */
  undoEntry(): Promise<void>
}

/** A row as it was before an entry, and as that has left it. */
interface Change {
  field: string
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
      const change: Change = changes.get(toRaw(row)) ?? { field, before: { ...toRaw(row) } }
      changes.set(toRaw(row), change)
      return () => void (change.after = { ...toRaw(row) })
    },
    async undoEntry() {
      grid.commitCell()
      const { changes } = entries.at(-1) ?? {}
      const [first] = changes ?? []
      if (!changes || !first || !grid.canWriteCell(first[0], first[1].field)) return
      entries.pop()
      const here = new Set(grid.withChildren(grid.pivotedRows))
      // They belong to another record.
      if (![...changes.keys()].every((row) => here.has(row))) return void entries.splice(0)
      const [row, { field }] = first
      grid.reveal([row])
      grid.enterCell({ row, column: grid.columnsByField[field] })
      await putBack(
        grid,
        new Map(Array.from(changes, ([row, change]) => [reactive(row), without(change, row)])),
      )
    },
  }
}
