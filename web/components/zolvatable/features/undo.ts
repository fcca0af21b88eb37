import { reactive, toRaw, watch } from 'vue'
import type { Row } from '@/components/host/host'
import { isWrittenSince, newMoment } from '@/components/host/record/untouched'
import type { GridFeature } from '../grid'
import type { EditedCell } from './editing'
import { putBack, type Former } from './put-back'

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
  moment: number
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

/** A row without an entry. What was entered or has come there since stays, or will while it is looked up. */
function without({ fields, before, after, moment }: Change, row: Row, isAwaited: boolean): Former {
  const all = Object.keys({ ...before, ...row })
  const isLater = (field: string) =>
    (after && row[field] !== after[field]) || (!fields.includes(field) && isWrittenSince(row, field, moment))
  if (!isAwaited && !all.some(isLater)) return { row: reactive(row), before }
  const hasFollowed = (field: string) =>
    after ? after[field] !== before[field] && !isLater(field) : fields.includes(field)
  const own = all.filter(hasFollowed).map((field) => [field, before[field]])
  return { row: reactive(row), before: { ...Object.fromEntries(own), sys_zolvaflag: '1' }, isPart: true }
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
      const change: Change = changes.get(toRaw(row)) ?? {
        fields: [],
        before: { ...toRaw(row) },
        moment: newMoment(),
      }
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
      const isAwaited = (row: Row) =>
        entries.some((other) => other.changes.has(row) && !other.changes.get(row)?.after)
      await putBack(
        grid,
        Array.from(changes, ([row, change]) => without(change, row, isAwaited(row))),
      )
    },
  }
}
