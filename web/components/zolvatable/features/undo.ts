import { reactive, toRaw, watch } from 'vue'
import type { Row } from '@/components/host/host'
import type { GridFeature } from '../grid'
import type { EditedCell } from './editing'
import { putBack, type Former } from './put-back'

export interface Undoing {
  /**
   * Something is being entered into a row, alone or as a part of something larger, and can be taken back. Gives what is
   * called when all that follows from it is there.
   */
  noteRow(row: Row, field: string, whole?: object): () => void
  /**
   * Takes back the last entry and leads to where it was, in an open cell only if it is that of the cell. Whoever goes on
   * takes back one after the other, so that no value stays whose reason has gone.
   */
  undoEntry(cell?: Pick<EditedCell, 'row' | 'field'>): Promise<void>
  /** Whoever has copied or removed rows doesn't mean what was entered before. */
  forgetEntries(): void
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

/** A row without its last entry. What has come there since stays, or will while it is looked up. */
function without({ fields, before, after }: Change, row: Row, isAwaited: boolean): Former {
  const all = Object.keys({ ...before, ...row })
  const isLater = (field: string) => after && row[field] !== after[field]
  if (!isAwaited && !all.some(isLater)) return { row: reactive(row), before }
  const hasFollowed = (field: string) =>
    after ? after[field] !== before[field] && !isLater(field) : fields.includes(field)
  const own = all.filter(hasFollowed).map((field) => [field, before[field]])
  return { row: reactive(row), before: { ...Object.fromEntries(own), sys_zolvaflag: '1' }, isPart: true }
}

export const undoing: GridFeature<Undoing> = (grid) => {
  const entries: Entry[] = []

  watch(
    () => grid.boundRows.length,
    (count, before) => count < before && grid.forgetEntries(),
  )

  return {
    forgetEntries: () => void entries.splice(0),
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
      const { changes } = entries.at(-1) ?? {}
      const [first] = changes ?? []
      const [field = ''] = first?.[1].fields ?? []
      if (!changes || !first || !grid.canWriteCell(first[0], field)) return
      const isOfCell = changes.size === 1 && first[0] === toRaw(cell?.row) && field === cell?.field
      // What is still being pasted would go on behind it.
      if ((cell && !isOfCell) || grid.parent?.massWrites) return
      grid.commitCell()
      entries.pop()
      const here = new Set(grid.withChildren(grid.pivotedRows))
      // They belong to another record.
      if (![...changes.keys()].every((row) => here.has(row))) return grid.forgetEntries()
      const [row] = first
      grid.reveal([row])
      grid.enterCell({ row, column: grid.columnsByField[field] })
      const isAwaited = (row: Row) =>
        entries.some((other) => other.changes.has(row) && !other.changes.get(row)?.after)
      await putBack(
        grid,
        Array.from(changes, ([row, change]) => without(change, row, isAwaited(row))),
      )
    },
  }
}
