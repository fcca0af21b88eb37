import { nextTick, reactive, toRaw, watch } from 'vue'
import { isBlank, isDash } from '@common/blank'
import type { GridColumn } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { isPartOfDay, isTwoDates, nearYear } from '@common/read-date'
import { say, typed } from '@common/sentence'
import { valuesIn } from '@common/values-in'
import { afterClick } from '@/kit/after-click'
import { today } from '@/kit/today'
import { withBusy } from '@/lib/busy'
import { textOf } from '@/lib/format/text'
import { isLine } from '@/lib/lines'
import { formOfColumn, readPicked, readValue, type ValueForm } from '@/lib/read-value'
import { getLang } from '@/lib/translation'
import { tellLimited, tellMistyped, tellRounded, unreadAs } from '@/lib/typing'
import { isReferOption } from '@/components/host'
import type { Row } from '@/components/host/host'
import { beginEntry, enterCode, momentsOf, type RecordEntry } from '@/components/host/record/written'
import type { ReferCondition } from '@/components/host/refer'
import { tellFaults, type CellFaults } from '../cell-faults'
import { cellForm } from '../core/cell-form'
import { inOwnUnit } from '../core/line-unit'
import type { Grid, GridFeature } from '../grid'
import { allCellRows } from './all-cell-rows'
import { editorOf, type EditorPlace } from './editing'
import { manyCells, type ManyCells } from './many-cells'

/** What one way into a cell does differently from the others. */
export interface Manner {
  /** The value that is there already is no news. */
  isNewsOnly?: boolean
  /** The value is one that a cell has held, or the name of a stored file: there is nothing to read in it. */
  isStored?: boolean
  /** The value comes as cells show it: the name of a choice may be the code of another. */
  isShown?: boolean
  /** The texts that choices are shown by are no values. */
  isCodesOnly?: boolean
  /** What a cell can't take leaves its row as it was: a slip is not to empty a whole column. */
  keepsKnown?: boolean
  /** The next cell doesn't wait for the scripts of the last one. */
  runsOn?: boolean
  /** No reference, formula or script follows. */
  isAlone?: boolean
}

/** The ways on which a value comes into a cell. All that they don't say here is the same for all of them. */
const ways = {
  typed: { isNewsOnly: true },
  picked: {},
  ticked: { isStored: true },
  pasted: { isShown: true },
  emptied: { isNewsOnly: true },
  imported: { isCodesOnly: true, runsOn: true },
  /** From a workbook whose rows are taken as they are. */
  unchecked: { isCodesOnly: true, isAlone: true },
  filledDown: { isStored: true, keepsKnown: true },
  /** One value for many rows. */
  changed: { keepsKnown: true },
  uploaded: { isStored: true },
  /** The phone app has uploaded it, at any time. */
  photographed: { isStored: true, isAlone: true },
} satisfies Record<string, Manner>

export type Way = keyof typeof ways

/** What is known of an entered value beside it. */
export interface Entry {
  place?: EditorPlace
  /** When the user has entered the value, if that was before now. */
  since?: RecordEntry | undefined
  /** Its look-up was lost. */
  isRepeated?: boolean
  /** What scripts hear of, in place of the value. */
  heard?: unknown
  /** It is one of many. */
  among?: ManyCells | undefined
  /** The row was no line before: nobody had entered anything. */
  isFirst?: boolean
  /** The condition of its reference, where that was asked for already. */
  condition?: ReferCondition
}

export type WriteCell = (row: Row, column: GridColumn, value: unknown) => Promise<void>

export interface Writing {
  /**
   * The one road for a value into a cell: the user may write there, the value is read as the column means it and held
   * to its limits, the cell and its open editor get it, and what depends on it follows.
   */
  write(row: Row, column: GridColumn, value: unknown, way: Way, entry?: Entry): Promise<void>
  /**
   * Writes many cells: rows keep their places, and sums their values, until the work has ended. The answer is what
   * cells didn't take as it was, and nothing when the work has failed. A mask covers work that takes a while; one with
   * a text of its own comes at once. Where a column gets values that were written together, `entered` gives them all.
   */
  writeMany(
    way: Way,
    work: (write: WriteCell) => Promise<void>,
    text?: string,
    entered?: (column: GridColumn) => readonly unknown[],
  ): Promise<CellFaults | undefined>
  /** A cell has a new value: references, formulas and scripts follow. */
  cellChanged(row: Row, column: GridColumn, value: unknown, entry?: Entry): Promise<void>
  valuechanged(row: Row, field: string, value: unknown): Promise<void>
  /** Scripts hear of it. */
  tellChange(row: Row, field: string, value: unknown): Promise<void>
  /** Something was written into a row: it is sent with the next save, and sums and order follow. */
  rowWritten(row: Row): void
  /** The keyboard leaves the table. */
  placeWritten(): void
}

/** How long the page may be blocked, in milliseconds. */
const longestBlock = 200
/** How long people may go on in the page before a mask covers it, in milliseconds: most work has ended by then. */
const patience = 500

export const writing: GridFeature<Writing> = (grid) => {
  /**
   * Written rows wait until the keyboard has left the table before they are filtered and sorted again: whoever goes on with
   * the next one finds it below.
   */
  let hasWrittenRows = false
  let massWrites = 0
  /** When the page could draw last. */
  let lastDrawn = 0

  watch(
    () => grid.editedCell,
    () => afterClick(placeRows),
  )

  function placeRows(): void {
    if (!hasWrittenRows || massWrites || grid.editedCell || grid.rowsView?.hasKeyboard?.()) return
    hasWrittenRows = false
    const isMoved = grid.sortlist.length > 0 || grid.isFiltered || grid.isGrouped
    if (isMoved) grid.rowsVersion++
  }

  function formOf(column: GridColumn, way: Way): ValueForm {
    const form = cellForm(column, grid.getPrecision(column), grid.props.remotedata)
    const { isCodesOnly, isShown }: Manner = ways[way]
    if (!isCodesOnly || fieldOf(column).holds === 'tick') return { ...form, isShown }
    return { ...form, choices: form.choices?.map(({ value }) => ({ value, label: value })) }
  }

  /** Undefined for what the cell doesn't take. */
  function read(
    column: GridColumn,
    entered: unknown,
    way: Way,
    { among, isFirst }: Entry,
    row: Row,
  ): { value: unknown } | undefined {
    const held = row[column.field ?? '']
    const form = among ? among.formOf(column) : formOf(column, way)
    const { allColumns, props } = grid
    const counted =
      form.kind === 'number' ? inOwnUnit(entered, row, column, allColumns, props.remotedata) : entered
    const isPicked = Array.isArray(entered)
    const found = isPicked
      ? readPicked(entered, held, form)
      : readValue(counted, form, way === 'typed' ? held : undefined)
    const fault = among && isDash(entered) ? undefined : found.fault
    const { keepsKnown }: Manner = ways[way]
    const isTaken = !fault || fault === 'limited' || fault === 'rounded'
    const isRefused = !isTaken && (keepsKnown || !among || isFirst)
    if (among) {
      const isKept = isRefused && (keepsKnown || !isBlank(held))
      const isOpen = fault === 'unread' && form.kind !== 'number' && isTwoDates(textOf(entered))
      if (fault) among.faults[isKept ? 'refused' : isOpen ? 'twoDates' : fault].push(textOf(entered))
      else if (isOfLastYear(textOf(entered), form)) among.faults.lastYear.push(textOf(entered))
      else if (form.writtenOn && nearYear(textOf(entered), form.pattern, today()))
        among.faults.thisYear.push(textOf(entered))
    } else if (fault === 'limited') tellLimited(textOf(entered), textOf(found.value))
    else if (fault === 'rounded') tellRounded(textOf(entered), textOf(found.value))
    else if (fault === 'unread') tellMistyped(textOf(entered), unreadAs(form))
    else if (fault) tellFaults({ refused: [textOf(isPicked ? newAmong(entered, held) : entered)] })
    // A save that waits for many cells doesn't go on without some of them.
    if (!isTaken && among) grid.pending.rejections++
    else if (!isTaken) void grid.pending.stopClicked()
    return isRefused ? undefined : found
  }

  const lineText = (row: Row, value: unknown) =>
    getLang(say`第${allCellRows(grid).indexOf(toRaw(row)) + 1}行${typed(textOf(value))}`)

  return {
    async write(row, column, entered, way, given = {}) {
      const { field = '' } = column
      const { isStored, isNewsOnly, isAlone, keepsKnown }: Manner = ways[way]
      const { among, since = beginEntry(row, { moment: among?.moment }) } = given
      const isOpen = () =>
        grid.canWriteCell(row, field) && since.mayWrite(field) && !among?.isTypedInto(row, field)
      const twin = among?.twinOf(row, column)
      // Whoever leaves out the name beside a code doesn't mean to empty the line.
      if (!isOpen() || twin === 'followed' || (twin && isBlank(entered))) return
      const entry = { ...given, isFirst: !isLine(row) }
      const option = isReferOption(entered) ? entered : undefined
      const found =
        isStored || option
          ? { value: option ? option.value : entered }
          : read(column, entered, way, entry, row)
      if (!found) return
      const isReference = fieldOf(column).holds === 'reference'
      const isKnown = (isReference ? isSameCode : isSame)(found.value, row[field])
      // Nothing in a line that stands ready is no entry.
      if (entry.isFirst && isKnown && isBlank(found.value)) return
      // Asked again, a reference would bring back the prices that the user has changed in its lines.
      const isKept = isKnown && (isNewsOnly || (isReference && !!among && !entry.isFirst))
      const isAsked = among && !isKept && (keepsKnown || twin)
      const answer = isAsked ? await grid.referTakes(row, column, found.value, among, !!twin) : {}
      const decision = !answer || !isOpen() ? 'leave' : isKept ? 'keep' : 'write'
      if (decision === 'leave') return
      // What a default code brings may still be on its way, and is as old as that.
      const date = momentsOf(row).get(field)
      const isDefault = isReference && isKnown && date === 0
      if (!isDefault) since.wrote([field])
      if (decision === 'keep') return among?.settle(row, column, 'kept')
      if (twin) among?.faults.replaced.push(lineText(row, found.value))
      const endEntry = grid.noteRow(row, field, date)
      if (isReference) enterCode(row, field, found.value)
      const written = putCell(grid, row, field, found.value)
      endEntry()
      grid.tellUnkept()
      if (isAlone) grid.rowWritten(written)
      else await grid.cellChanged(written, column, option ?? found.value, { ...entry, ...answer })
    },

    async writeMany(way, work, text, entered = () => []) {
      const { parent } = grid
      massWrites++
      if (parent) parent.massWrites++
      lastDrawn = performance.now()
      const among = manyCells(
        grid,
        (column) => formOfColumn(formOf(column, way), entered(column)),
        ways[way],
        entered,
      )
      const entry: Entry = { among }
      const faults = await withBusy(
        text ?? '数据处理中',
        () =>
          grid.pending.during(async () => {
            await work(async (row, column, value) => {
              await grid.write(row, toRaw(column), value, way, entry)
              grid.pending.stepDone()
            })
            await Promise.all(among.scripts ?? [])
            return among.faults
          }),
        text ? 0 : patience,
      )
      massWrites--
      if (parent) parent.massWrites--
      grid.sumsVersion++
      placeRows()
      tellFaults(among.faults)
      return faults
    },

    cellChanged(row, column, value, entry = {}) {
      const { field = '' } = column
      const isReference = fieldOf(column).holds === 'reference'
      const follow = async () => {
        if (isReference) await grid.referChanged(row, column, value, entry)
        else await grid.valuechanged(row, field, entry.heard ?? value)
        if (grid.isRecordBody && isBlank(row[field])) grid.giveUpEmptied(row, field)
      }
      const { among } = entry
      if (!among) return grid.pending.during(follow, row)
      const done = follow()
      if (!among.scripts || isReference) return done
      among.scripts.push(done)
      return Promise.resolve()
    },

    rowWritten(row) {
      if (toRaw(row).sys_zolvaflag !== '1') row.sys_zolvaflag = '1'
      hasWrittenRows = true
      if (massWrites) return
      grid.sumsVersion++
      placeRows()
    },

    // An editor that closes gives the keyboard back to its cell.
    placeWritten: () => void setTimeout(() => afterClick(placeRows)),

    valuechanged(row, field, value) {
      grid.rowWritten(row)
      grid.formulaExecute(field, row)
      return grid.tellChange(row, field, value)
    },

    async tellChange(row, field, value) {
      const follow = grid.following([row], field)
      await nextTick()
      if (massWrites && performance.now() - lastDrawn > longestBlock) {
        // The page gets the chance to draw.
        await new Promise((resolve) => setTimeout(resolve))
        lastDrawn = performance.now()
      }
      await follow(async () => {
        await grid.cellvaluechanged?.(row, field, value)
        await grid.props.cellvaluechanged1?.(row, field, value)
      })
    },
  }
}

const isOfLastYear = (text: string, { pattern, writtenOn }: ValueForm) =>
  Boolean(writtenOn?.(text)) && isPartOfDay(text, pattern)

function newAmong(picked: readonly unknown[], held: unknown): unknown[] {
  const before = valuesIn(textOf(held))
  return picked.filter((value) => !before.includes(textOf(value)))
}

const isSame = (value: unknown, other: unknown) => value === other || (isBlank(value) && isBlank(other))

/** Workbooks have codes as numbers, and with blanks around them. */
const isSameCode = (value: unknown, other: unknown) => textOf(value).trim() === textOf(other).trim()

/** Writes a cell from outside its editor, which follows if it is open. Gives the row as the table watches it. */
function putCell(grid: Grid, row: Row, field: string, value: unknown): Row {
  const watched = reactive(row)
  watched[field] = value
  editorOf(grid, row, field)?.renew()
  return watched
}
