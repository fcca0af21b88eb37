import { reactive, toRaw } from 'vue'
import { isBlank, isDash } from '@common/blank'
import { isOn, type GridColumn } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { shortened } from '@common/shortened'
import { asMarkup } from '@/kit/escape'
import { alertBox, toast } from '@/lib/messages'
import type { Script } from '@/lib/scripts/compile'
import { compileEvent } from '@/lib/scripts/events'
import { getLang } from '@/lib/translation'
import {
  beginOffer,
  checkLater,
  followReference,
  isReferOption,
  keyColumn,
  letFollow,
  openRefer,
  referCondition,
  referPairs,
  type Checked,
  type EnteredValue,
  type Found,
  type LookUp,
  type ReferCondition,
  type ReferPair,
  type ReferSettings,
  type Row,
} from '@/components/host'
import { textOf } from '@/lib/format/text'
import { holdsRow } from '@/components/host/bodies'
import { withoutEntry } from '@/components/host/record/changes'
import { memoryOf, rowNow } from '@/components/host/record/row-memory'
import { beginEntry, momentsOf, type RecordEntry } from '@/components/host/record/written'
import { columnReferClick } from '../events'
import type { Grid, GridFeature } from '../grid'
import { editorOf, hasField, type EditorPlace } from './editing'
import type { ManyCells } from './many-cells'
import type { Entry } from './writing'
import { allCellRows } from './all-cell-rows'

export interface CellReferences {
  /** The settings of the reference that was started last. */
  currefconfig?: (GridColumn['options'] & { field?: string }) | undefined
  /** The last condition of each reference. */
  beforereferdata: Row
  /** A reference cell has a new value: a text, or a row that was picked while typing. */
  referChanged(row: Row, column: GridColumn, value: unknown, entry?: Entry): Promise<void>
  /**
   * Asks the list of a reference cell about one of many values, before anything is written: what the cell can't take is
   * named and leaves the row as it is, and the answer is undefined. Beside a code that the row has already, it takes no
   * names but those that its list knows.
   */
  referTakes(
    row: Row,
    column: GridColumn,
    value: unknown,
    among: ManyCells,
    isBeside?: boolean,
  ): Promise<Pick<Entry, 'condition'> | undefined>
  /** The search for a typed text was lost: the cell keeps the text, and the save looks it up. */
  referUnanswered(row: Row, column: GridColumn, text: string, place: EditorPlace, since: RecordEntry): void
  /**
   * Looks up again what a row holds where these fields were taken back: what its references bring is as old as they are, and
   * an older value is none of theirs. Gives the other fields.
   */
  referAnew(row: Row, fields: readonly string[]): string[]
  /** Opens the list of reference rows for a cell, searched by what was typed. */
  openCellRefer(row: Row, column: GridColumn, typed?: string, place?: EditorPlace): Promise<void>
  referConditionOf(row: Row, column: GridColumn): Promise<ReferCondition>
  /** Called after every write-back. */
  afterRefer(refertype?: string, row?: Row, field?: string, fromtmp?: string): Promise<void>
}

/** A column keeps the settings of its editor one level below its own options. */
export const referSettings = ({ options }: GridColumn): ReferSettings => options?.options ?? {}

/** In the very words of the look-up that follows when the value is written, which is then answered already. */
function questionOf(column: GridColumn, value: unknown): LookUp | undefined {
  const { refertype = '', referfield = '', retfield, autorefer } = referSettings(column)
  const pairs = referPairs(referfield, retfield)
  const ownColumn = keyColumn(pairs, column.field ?? '')
  if (fieldOf(column).holds !== 'reference' || !isOn(autorefer) || !ownColumn) return undefined
  return { refertype, column: ownColumn, value, pairs, condition: '', columns: referfield }
}

export function enteredCell(grid: Grid, row: Row, field: string, value: unknown): EnteredValue {
  const { parent, isRecordBody } = grid
  const record = parent?.record
  const isLineThere = () => isRecordBody && !!parent && holdsRow(parent, grid.config, row)
  const wasLineThere = isLineThere()
  return {
    target: row,
    field,
    value,
    finishedValue(name) {
      const editor = editorOf(grid, row, name)
      return editor ? editor.startValue() : row[name]
    },
    // The record of the row may have left the page, and the row its record.
    isOpen: () =>
      grid.canWriteCell(row, field) &&
      (!isRecordBody || parent?.record === record) &&
      (!wasLineThere || isLineThere()),
  }
}

/** Cells that are filled from a row of a reference list, together with others of their row. */
export const references: GridFeature<CellReferences> = (grid) => {
  function start(column: GridColumn): ReferSettings {
    const { options = {}, field = '' } = column
    grid.currefconfig = Object.assign(options, { field })
    return referSettings(column)
  }

  function clickScript({ label, key, options }: GridColumn): Script | undefined {
    return compileEvent(
      columnReferClick,
      { ...options, label, key },
      {
        owner: grid.config.name,
        host: grid,
        ledger: grid.pending,
      },
    )
  }

  /** Fills the row from what was picked or entered, and gives the one that scripts hear of. */
  async function fillRow(
    row: Row,
    column: GridColumn,
    value: unknown,
    { place, since, isRepeated, among, isFirst, condition }: Entry,
  ): Promise<{ outcome: Checked['outcome']; followed: Row }> {
    const { field = '' } = column
    const settings = referSettings(column)
    const pairs = referPairs(settings.referfield, settings.retfield)
    const own = keyColumn(pairs, field)
    // A drop-down's text is looked up only in place of a search that was lost.
    const isDropDown = isOn(settings.droprefer) && !among && (isReferOption(value) || !isRepeated)
    const before = { ...row }
    const { outcome, written } = await followReference(grid.pending, {
      ...enteredCell(grid, row, field, value),
      settings,
      pairs,
      column: own && (place === 'row' || among ? own : settings.keyfield || own),
      isDropDown,
      async ask() {
        const asked = condition ?? (await grid.referConditionOf(row, column))
        return { ...asked, refused: asked.refused && place !== 'row' && !isDropDown }
      },
      since,
      moment: momentsOf(row).get(field),
      find: among && ((question) => among.find(question, column)),
      tell: among?.tellFailure,
      writable(found) {
        if (!among) for (const { target } of found) hasField(grid, row, target)
        return found
      },
      // As here, one of many values is compared with the column's own reference field.
      again: (since) =>
        grid.referChanged(row, column, value, { place: among ? 'row' : place, since, isRepeated: true }),
    })
    if (outcome === 'unasked') {
      if (!among?.faulty.has(column)) void alertBox('参照回写字段定义不正确')
      among?.faulty.add(column)
    }
    if (outcome === 'found' || outcome === 'failed') among?.settle(row, column, 'followed')
    if (outcome === 'stale') return { outcome, followed: row }
    grid.noteFollowed(row, field)
    const isRefused = !isBlank(value) && isBlank(row[field])
    const followed = isFirst && isRefused ? withoutEntry(row, written) : row
    grid.referWritten(followed, before, written, field)
    return { outcome, followed }
  }

  /** The rows that picks go into, and the place of the asking one. A row that is out of sight takes its pick alone. */
  function pickedInto(row: Row): { griddata: Row[]; rowindex: number } | undefined {
    const rows = allCellRows(grid)
    const rowindex = rows.indexOf(toRaw(row))
    if (rowindex >= 0) return { griddata: reactive([...rows]), rowindex }
    const isThere = grid.selectableRows.includes(toRaw(row)) || grid.boundRows.includes(toRaw(row))
    return isThere ? { griddata: reactive([row]), rowindex: 0 } : undefined
  }

  const runAfterScript = (refertype: string | undefined, row: Row, field: string | undefined) =>
    grid.following([row], field ?? '')(() => grid.afterrefer1?.(refertype, row, field, grid))

  const entryIn = (row: Row, field: string) => `${momentsOf(row).get(field)} ${field}`

  return {
    currefconfig: undefined,
    beforereferdata: {},

    async referConditionOf(row, column) {
      const { refertype } = start(column)
      return referCondition(await grid.beforrefer1?.(refertype, row, column.field, grid))
    },

    async referChanged(row, column, value, entry = {}) {
      const { place = 'cell', among } = entry
      const { field = '' } = column
      const { autorefer, autocheck, refertype } = referSettings(column)
      let followed = row
      let isFound = false
      if (isOn(autorefer)) {
        const offer = beginOffer(grid.pending, textOf(value), () =>
          grid.openCellRefer(row, column, textOf(value), place),
        )
        const asked = entryIn(row, field)
        const filling = grid.pending.during(() => fillRow(row, column, value, entry), row)
        if (!among) grid.noteLookUp({ row, column }, filling)
        const filled = await filling
        const copy = rowNow(row)
        if (filled?.outcome === 'stale' && copy !== toRaw(row))
          return grid.referChanged(reactive(copy), column, value, entry)
        const memory = memoryOf(row)
        memory.answered = [...(memory.answered ?? []), asked]
        const outcome = filled?.outcome ?? 'stale'
        isFound = outcome === 'found'
        followed = filled?.followed ?? row
        // A line that was given up meanwhile stays so.
        if (outcome !== 'stale') grid.rowWritten(followed)
        if (outcome === 'held' || (!among && ['stale', 'refused', 'unasked'].includes(outcome))) return
        const isRefused = outcome === 'several' || (outcome === 'unknown' && isOn(autocheck))
        if (isRefused && !isBlank(value)) {
          if (!isDash(value)) among?.faults[outcome].push(textOf(value))
          if (!among) void offer()
        }
        // `afterRefer` runs the script of the value change too, which a row's form must not get twice.
        if (place === 'row') await runAfterScript(refertype, followed, field)
        else if (among || outcome !== 'failed') await grid.afterRefer(refertype, followed, field)
      } else if (among) await grid.afterRefer(refertype, row, field)
      else grid.rowWritten(row)
      if (place !== 'row' && !among) return isOn(autorefer) ? undefined : grid.formulaExecute(field, row)
      // Of a code that was pasted in other letters, scripts hear as the list writes it.
      const heard = grid.valuechanged(followed, field, among && !isFound ? value : row[field])
      if (among?.scripts) among.scripts.push(heard)
      else await heard
    },

    async referTakes(row, column, value, among, isBeside) {
      const question = questionOf(column, value)
      if (!question || isBlank(value)) return {}
      const condition = await grid.referConditionOf(row, column)
      const isTaken = (found: Found) =>
        found ? !Array.isArray(found) : !isBeside && !isOn(referSettings(column).autocheck)
      try {
        const found =
          condition.refused || (await among.find({ ...question, condition: condition.filter }, column))
        if (found !== true && isTaken(found)) return { condition }
      } catch (error) {
        among.tellFailure(error)
      }
      among.faults.refused.push(textOf(value))
      return undefined
    },

    referUnanswered(row, column, text, place, since) {
      const { autorefer, referfield, retfield } = referSettings(column)
      const pairs = isOn(autorefer) ? referPairs(referfield, retfield) : []
      const again = () => grid.cellChanged(row, column, text, { place, since, isRepeated: true })
      const entered = enteredCell(grid, row, column.field ?? '', text)
      const before = { ...row }
      const emptied = letFollow(entered, since, pairs, (open) =>
        checkLater(grid.pending, { ...entered, again }, open),
      )
      grid.referWritten(row, before, emptied, entered.field)
      grid.rowWritten(row)
    },

    referAnew(row, fields) {
      const moments = momentsOf(row)
      const dateOf = (field: string) => moments.get(field) ?? 0
      const lacking = grid.allColumns.filter((column) => {
        const { field = '' } = column
        const { autorefer, referfield, retfield } = referSettings(column)
        // A newer code may have kept out what a default one brings.
        const isDefault = moments.get(field) === 0
        const isAnswered = isDefault || memoryOf(row).answered?.includes(entryIn(row, field))
        if (fieldOf(column).holds !== 'reference' || !isOn(autorefer) || !isAnswered || isBlank(row[field]))
          return false
        const isOlder = ({ target }: ReferPair) =>
          (fields.includes(field) || fields.includes(target)) &&
          (isDefault ? isBlank(row[target]) && !dateOf(target) : dateOf(target) < dateOf(field))
        return referPairs(referfield, retfield).some(isOlder)
      })
      for (const column of lacking) {
        const { field = '' } = column
        const since = beginEntry(row, { moment: dateOf(field) })
        void grid.cellChanged(row, column, row[field], { since, isRepeated: true })
      }
      return fields.filter((field) => !lacking.some((column) => column.field === field))
    },

    async openCellRefer(row, column, typed, place = 'cell') {
      const { field = '', key = '', label = '' } = column
      // Its user is correcting it already.
      if (typed && editorOf(grid, row, field)?.typedText()) return
      const settings = start(column)
      const { parent, config } = grid
      const { refertype = '' } = settings
      if (!isOn(settings.autorefer)) {
        await clickScript(column)?.(column.options)
        return
      }
      const condition = await grid.referConditionOf(row, column)
      const rows = pickedInto(row)
      if (condition.refused || !parent || !rows) return
      const id = `form_${key}`
      // With a slow server the list may be open for another row by now: what is picked there belongs to that one.
      if (
        typed &&
        [...parent.dialogitems, ...parent.draweritems].some((shown) => shown.id === id && shown.visible)
      ) {
        return toast.warning(
          asMarkup(
            `${getLang(label)} [${shortened(String(typed))}] ${getLang('不存在，行号')} ${rows.rowindex + 1}`,
          ),
          6000,
        )
      }
      openRefer(parent, settings, {
        id,
        title: label,
        condition,
        kept: [grid.beforereferdata, `${refertype}_${field}`, `${refertype}_${field}_1`],
        typed,
        request: {
          bhead: false,
          refervue: grid,
          ...rows,
          gridname: config.name,
          reftype: refertype,
          fieldname: field,
          fromtmp: place === 'row' ? '1' : '0',
          ...(place === 'row' && {
            rowid: textOf(row.sys_zolvaguid),
            filterfield:
              (typed && keyColumn(referPairs(settings.referfield, settings.retfield), field)) || '',
          }),
        },
      })
    },

    async afterRefer(refertype, row, asked) {
      if (!row) return
      const field = grid.isPhoneList ? (grid.currefconfig?.field ?? asked) : asked
      grid.rowWritten(row)
      await runAfterScript(refertype, row, field)
      void grid.following([row], field ?? '')(() => grid.cellvaluechanged?.(row, field, row[field ?? '']))
    },
  }
}
