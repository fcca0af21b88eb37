import { nextTick, reactive, toRaw, watch } from 'vue'
import { isLine } from '@/lib/lines'
import type { Row } from '@/components/host/host'
import { beginningRow, giveUpEmptied, inTheMaking, startWith } from '@/components/host/record/changes'
import { holdCodes, momentsOf, newMoment, takenBack } from '@/components/host/record/written'
import { causedBy, causeNow } from '@/components/host/run'
import { isEditable } from '../core/edit-walk'
import type { GridFeature } from '../grid'
import { editorOf, type EditedCell } from './editing'

export interface Undoing {
  /**
   * Something is being entered into a row, alone or as a part of something larger. Gives what is called when it is there.
   * `date`: the moment of the entry that the field has held until now.
   */
  noteRow(row: Row, field: string, date: number | undefined): () => void
  /** For work that follows from what stands in a field: what it writes into these rows, also late, is taken back with that. */
  following(rows: readonly Row[], field: string): <Answer>(work: () => Answer) => Answer
  /** A new line that was emptied by an entry into this field is none any more. */
  giveUpEmptied(row: Row, field: string): void
  /** What somebody has entered into a field has brought something, or was refused by now. */
  noteFollowed(row: Row, field: string): void
  /**
   * Takes back the last entry and leads to where it was. An open cell has only its own, and those from which keys have led
   * on to it, as long as nothing is typed there. What others have written since stays. Whoever goes on takes back one after
   * the other, so that no value stays whose reason has gone. `asked`: when, if that was before now and its user has gone on
   * in another cell since, where the keyboard stays.
   */
  undoEntry(cell?: Pick<EditedCell, 'row' | 'field' | 'since'>, asked?: number): Promise<void>
  /** Brings a row back to how it was, whoever has written into it since. */
  putBack(row: Row, before: Row): Promise<void>
  /** Whoever has copied or removed rows doesn't mean what was entered before. */
  forgetEntries(): void
  /** Rows were added, removed or copied by hand: after the entries since then, that is what is taken back. */
  noteRows(undo: () => unknown): void
}

interface Change {
  field: string
  /** The entry that has written there, or 0. */
  moment: number
  /** What the field held before, and the moment of the entry that this came from. */
  value: unknown
  date?: number | undefined
}

interface History {
  /** The row without what has been written into it since the last look. */
  seen: Row
  dates: Map<string, number>
  changes: Change[]
  /** What the entry had written there, and others since: scripts that hear of its end may. */
  open: Set<string>
  /** The entries by which the row has become a line, or is none any more: defaults come and go with them. */
  turns: number[]
  /** Opens again the codes that were open before an entry. */
  reopen: Map<number, () => void>
}

interface Entry {
  moment: number
  /** The first field of each row. */
  rows: Map<Row, string>
  /** Too many rows to remember them all. */
  isOver?: boolean
}

const mostEntries = 100
const mostKeptRows = 10_000
/** Stands for an entry that is being taken back: scripts hear of it, and may write elsewhere. */
const undone = -1
const isGone = (moment: number) => moment === undone || takenBack.has(moment)

function setDate(dates: Map<string, number>, field: string, date: number | undefined): void {
  if (date === undefined) dates.delete(field)
  else dates.set(field, date)
}

export const undoing: GridFeature<Undoing> = (grid) => {
  const entries: Entry[] = []
  let histories = new WeakMap<Row, History>()
  let rowSteps: { moment: number; undo: () => unknown }[] = []

  let isStepBack = false

  watch(
    () => grid.boundRows.length,
    (count, before) => count < before && !isStepBack && grid.forgetEntries(),
  )

  function historyOf(row: Row): History {
    const raw = toRaw(row)
    const { editedCell, openEditor } = grid
    const history = histories.get(raw) ?? {
      seen: { ...raw },
      dates: new Map(momentsOf(raw)),
      changes: [],
      open: new Set<string>(),
      turns: [],
      reopen: new Map<number, () => void>(),
    }
    if (!histories.has(raw) && openEditor && toRaw(editedCell?.row) === raw)
      history.seen[editedCell?.field ?? ''] = openEditor.startValue()
    histories.set(raw, history)
    return history
  }

  function put(row: Row, { field, value, date }: Omit<Change, 'moment'>): void {
    const { seen, dates } = historyOf(row)
    if (value === undefined) Reflect.deleteProperty(reactive(row), field)
    else reactive(row)[field] = value
    seen[field] = value
    for (const known of [dates, momentsOf(row)]) setDate(known, field, date)
    if (date === 0) startWith(row, [field])
  }

  /** Defaults belong to the entry by which the row has become a line. */
  const lastTurn = (row: Row) =>
    histories
      .get(toRaw(row))
      ?.turns.filter((turn) => !isGone(turn))
      .at(-1) ?? 0

  /** The entry that a field's value is from. */
  const writerIn = (row: Row, field: string) => {
    const moment = momentsOf(row).get(field)
    return moment === 0 ? lastTurn(row) : (moment ?? 0)
  }

  /** What has changed in a row was written by this entry, where the ledger knows no other. */
  function note(row: Row, moment = causeNow()?.moment ?? 0, entered?: string): void {
    const raw = toRaw(row)
    const history = histories.get(raw)
    if (!history) return
    const { seen, dates, changes, open } = history
    const moments = momentsOf(raw)
    function take(field: string, value: unknown): void {
      const held = { field, value: seen[field], date: dates.get(field) }
      const date = field === entered ? undefined : moments.get(field)
      const writer = date === 0 ? lastTurn(raw) : date && date !== held.date ? date : moment
      seen[field] = value
      if (date !== undefined) dates.set(field, date)
      if (isGone(writer) && !(writer === undone && open.has(field))) put(raw, held)
      else changes.push({ ...held, moment: writer })
    }
    for (const field in raw) {
      if (raw[field] === seen[field] || field.startsWith('sys_zolva')) continue
      const editor = editorOf(grid, raw, field)
      const value = editor ? editor.startValue() : raw[field]
      if (!Object.is(value, seen[field])) take(field, value)
    }
    // An answer may have brought the same value.
    for (const [field, date] of moments) {
      if (field === entered || date === dates.get(field)) continue
      const isPart = (entry: Entry) => entry.moment === date && (entry.isOver || entry.rows.has(raw))
      if (entries.some(isPart)) take(field, seen[field])
      else dates.set(field, date)
    }
  }

  function noteTurn(row: Row, moment: number): void {
    if (!isLine(row)) histories.get(toRaw(row))?.turns.push(moment)
  }

  /** Gives the fields that hold again what they did before the entry. */
  function takeBack(row: Row, moment: number): string[] {
    const { seen, changes, open, reopen } = historyOf(row)
    open.clear()
    reopen.get(moment)?.()
    const before = { ...row }
    const fields = new Set<string>()
    let place = changes.length
    for (const change of changes.filter((one) => one.moment === moment).reverse()) {
      place = changes.indexOf(change)
      changes.splice(place, 1)
      const { field, value, date } = change
      const later = changes.slice(place).find((other) => other.field === field)
      // Its own way back leads past what has gone.
      if (later) Object.assign(later, { value, date })
      else {
        put(row, change)
        fields.add(field)
      }
    }
    // The amounts that stood there are right, but for what others have written since. They remain theirs.
    const { length } = changes
    for (const { field } of changes.slice(place)) open.add(field)
    const isChanged = changes.some(({ field, value }) => value !== seen[field])
    const target = seen.sys_zolvaflag === '' && !isChanged ? beginningRow(row) : row
    grid.referWritten(target, before, [...fields])
    for (const { field } of changes.slice(place)) grid.formulaExecute(field, target)
    changes.length = length
    row.sys_zolvaflag = isChanged ? '1' : seen.sys_zolvaflag
    if (grid.isRecordBody) giveUpEmptied(grid.rowSource?.items ?? {}, row)
    return [...fields]
  }

  async function tell(row: Row, fields: readonly string[]): Promise<void> {
    for (const field of fields) {
      const column = grid.columnsByField[field]
      if (column && isEditable(column))
        await causedBy({ moment: undone }, () => grid.tellChange(row, field, row[field]))
    }
  }

  return {
    forgetEntries() {
      entries.length = 0
      histories = new WeakMap()
      rowSteps = []
    },
    noteRows: (undo) => void rowSteps.push({ moment: newMoment(), undo }),
    noteRow(row, field, date) {
      const moment = momentsOf(row).get(field) ?? 0
      let entry = entries.find((known) => known.moment === moment)
      if (!entry) {
        entries.push((entry = { moment, rows: new Map() }))
        // A code may have been looked up before it came.
        entries.sort((one, other) => one.moment - other.moment)
      }
      if (entries.length > mostEntries) entries.shift()
      const { rows } = entry
      entry.isOver ||= rows.size > mostKeptRows
      if (entry.isOver) rows.clear()
      else if (!rows.has(toRaw(row))) rows.set(toRaw(row), field)
      const { reopen, dates } = entry.isOver ? {} : historyOf(row)
      if (dates?.get(field) === moment) setDate(dates, field, date)
      if (!reopen?.has(moment)) reopen?.set(moment, holdCodes(row))
      note(row, undefined, field)
      noteTurn(row, moment)
      return () => note(row, moment)
    },
    giveUpEmptied(row, field) {
      const moment = momentsOf(row).get(field) ?? 0
      note(row)
      giveUpEmptied(grid.rowSource?.items ?? {}, row)
      noteTurn(row, moment)
      note(row)
    },
    noteFollowed: (row, field) => note(row, momentsOf(row).get(field)),
    following(rows, field) {
      const [row] = rows
      const moment = causeNow()?.moment ?? (row ? writerIn(row, field) : 0)
      const begin = () => {
        for (const row of rows) note(row)
        return () => {
          for (const row of rows) note(row, moment)
        }
      }
      return (work) => {
        const end = begin()
        try {
          const answer = causedBy({ moment, begin }, work)
          if (answer instanceof Promise) answer.then(end, end)
          return answer
        } finally {
          end()
        }
      }
    },
    async undoEntry(cell, asked) {
      const entry = entries.filter(({ moment }) => moment < (asked ?? Infinity)).at(-1)
      const isLater = ({ moment }: { moment: number }) => moment > (entry?.moment ?? 0)
      const isTyping = !asked && grid.openEditor?.typedText() !== undefined
      if ((!cell || !isTyping) && rowSteps.some(isLater)) {
        isStepBack = true
        await rowSteps.pop()?.undo()
        await nextTick()
        isStepBack = false
        return
      }
      const [[first, field] = []] = entry?.rows ?? []
      if (!entry || !first || !field || !grid.canWriteCell(first, field)) return
      const { rows, moment } = entry
      const isOfCell = rows.size === 1 && first === toRaw(cell?.row) && field === cell?.field
      const isOnWay = moment > (cell?.since ?? Infinity) && !isTyping
      if (cell && !isOfCell && !isOnWay) return
      if (!asked) grid.commitCell()
      entries.splice(entries.indexOf(entry), 1)
      const here = new Set(grid.withChildren(grid.pivotedRows))
      // They belong to another record.
      if (![...rows.keys()].every((row) => here.has(row))) return grid.forgetEntries()
      for (const row of rows.keys()) note(row)
      takenBack.add(moment)
      if (!asked) {
        grid.reveal([first])
        grid.enterCell({ row: first, column: grid.columnsByField[field] })
      }
      const changed = Array.from(rows.keys(), (raw) => {
        const row = reactive(raw)
        inTheMaking.add(raw)
        grid.rowWritten(row)
        const fields = takeBack(row, moment)
        inTheMaking.delete(raw)
        return () => tell(row, grid.referAnew(row, fields))
      })
      const tellAll = async () => {
        for (const tellOf of changed) await tellOf()
      }
      await (rows.size > 1 ? grid.writeMany('changed', tellAll) : grid.pending.during(tellAll, first))
    },
    async putBack(row, before) {
      historyOf(row)
      note(row)
      const fields = Object.keys({ ...before, ...row }).filter((field) => row[field] !== before[field])
      for (const field of fields) {
        const date = momentsOf(row).get(field)
        if (date) takenBack.add(date)
        put(row, { field, value: before[field] })
      }
      await grid.pending.during(() => tell(row, fields), row)
    },
  }
}
