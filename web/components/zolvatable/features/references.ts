import { reactive, toRaw } from 'vue'
import { isBlank } from '@common/blank'
import { isOn, type GridColumn } from '@common/design'
import { shortened } from '@common/shortened'
import { asMarkup } from '@/kit/escape'
import { alertBox, msg } from '@/lib/messages'
import type { Script } from '@/lib/scripts/compile'
import { compileEvent } from '@/lib/scripts/events'
import { getLang } from '@/lib/translation'
import {
  checkTyped,
  clearFilled,
  fillFrom,
  isReferOption,
  keyColumn,
  openRefer,
  partOfCheck,
  referCondition,
  referPairs,
  type Checked,
  type ReferCondition,
  type ReferSettings,
  type Row,
} from '@/components/host'
import { afterEntry } from '@/components/host/entry-scripts'
import { textOf } from '@/lib/format/text'
import { columnReferClick } from '../events'
import type { GridFeature } from '../grid'
import { editorOf, hasField, type EditorPlace } from './editing'
import { screenRows } from './screen-rows'

export interface CellReferences {
  /** The settings of the reference that was started last. */
  currefconfig?: (GridColumn['options'] & { field?: string }) | undefined
  /** The last condition of each reference. */
  beforereferdata: Row
  /** A reference cell has a new value: a text, or a row that was picked while typing. */
  referChanged(row: Row, column: GridColumn, value: unknown, place?: EditorPlace): Promise<void>
  /** Opens the list of reference rows for a cell, searched by what was typed. */
  openCellRefer(row: Row, column: GridColumn, typed?: string, place?: EditorPlace): Promise<void>
  referConditionOf(row: Row, column: GridColumn): Promise<ReferCondition>
  /** Called after every write-back. */
  afterRefer(refertype?: string, row?: Row, field?: string, fromtmp?: string): Promise<void>
}

/** A column keeps the settings of its editor one level below its own options. */
export const referSettings = ({ options }: GridColumn): ReferSettings => options?.options ?? {}

/** Cells that are filled from a row of a reference list, together with others of their row. */
export const references: GridFeature<CellReferences> = (grid) => {
  function start(column: GridColumn): ReferSettings {
    const { options = {}, field = '' } = column
    grid.currefconfig = Object.assign(options, { field })
    return referSettings(column)
  }

  function clickScript({ label, key, options }: GridColumn): Script | undefined {
    return compileEvent(columnReferClick, { ...options, label, key }, { owner: grid.config.name, host: grid })
  }

  const host = () => grid.parent ?? grid

  /** Fills the row from what was picked or typed. Without an outcome the design or its script has ended the matter. */
  async function fillRow(
    row: Row,
    column: GridColumn,
    value: unknown,
    place: EditorPlace,
  ): Promise<Checked['outcome'] | undefined> {
    const { field = '' } = column
    const settings = referSettings(column)
    const pairs = referPairs(settings.referfield, settings.retfield)
    const condition = await grid.referConditionOf(row, column)
    if (isOn(settings.droprefer)) {
      if (isReferOption(value)) fillFrom(row, pairs, value.data)
      else if (isBlank(value)) clearFilled(row, pairs)
      return 'found'
    }
    const ownColumn = keyColumn(pairs, field)
    if (!ownColumn) return void alertBox('参照回写字段定义不正确')
    if (condition.refused && place === 'cell') return void clearFilled(row, pairs)
    const { outcome } = await checkTyped(host(), {
      settings: place === 'row' ? { ...settings, keyfield: ownColumn } : settings,
      condition,
      target: row,
      field,
      value,
      finishedValue(name) {
        const editor = editorOf(grid, row, name)
        return editor ? editor.startValue() : row[name]
      },
      isOpen: () => grid.canWriteCell(row, field),
      writable(found) {
        for (const { target } of found) hasField(grid, row, target)
        return found
      },
      again: () => grid.referChanged(row, column, value, place),
    })
    return outcome
  }

  /** The rows that picks go into, and the place of the asking one. A row that is out of sight takes its pick alone. */
  function pickedInto(row: Row): { griddata: Row[]; rowindex: number } | undefined {
    const rows = screenRows(grid)
    const rowindex = rows.indexOf(toRaw(row))
    if (rowindex >= 0) return { griddata: reactive([...rows]), rowindex }
    const isThere = grid.recordRows.includes(toRaw(row)) || grid.boundRows.includes(toRaw(row))
    return isThere ? { griddata: reactive([row]), rowindex: 0 } : undefined
  }

  const runAfterScript = (refertype: string | undefined, row: Row, field: string | undefined) =>
    afterEntry(host(), () => grid.afterrefer1?.(refertype, row, field, grid))

  return {
    currefconfig: undefined,
    beforereferdata: {},

    async referConditionOf(row, column) {
      const { refertype } = start(column)
      return referCondition(await grid.beforrefer1?.(refertype, row, column.field, grid))
    },

    async referChanged(row, column, value, place = 'cell') {
      grid.rowWritten(row)
      const { field = '' } = column
      const { autorefer, autocheck, refertype } = referSettings(column)
      if (isOn(autorefer)) {
        const outcome = await partOfCheck(host(), fillRow(row, column, value, place))
        if (!outcome || outcome === 'late') return
        if (outcome === 'unknown' && isOn(autocheck) && !isBlank(value)) {
          void grid.openCellRefer(row, column, textOf(value), place)
        }
        // `afterRefer` runs the script of the value change too, which a row's form must not get twice.
        if (place === 'row') await runAfterScript(refertype, row, field)
        else if (outcome !== 'failed') await grid.afterRefer(refertype, row, field)
      }
      if (place === 'row') await grid.valuechanged(row, field, row[field])
    },

    async openCellRefer(row, column, typed, place = 'cell') {
      const settings = start(column)
      const { parent, config } = grid
      const { field = '', key = '', label = '' } = column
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
        return msg(
          asMarkup(
            `${getLang(label)} [${shortened(String(typed))}] ${getLang('不存在，行号')} ${rows.rowindex + 1}`,
          ),
          4,
          6000,
        )
      }
      openRefer(parent, settings, {
        id,
        title: label,
        condition,
        kept: {
          cache: grid.beforereferdata,
          filterName: `${refertype}_${field}`,
          paraName: `${refertype}_${field}_1`,
        },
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
      const field = grid.ismobile ? (grid.currefconfig?.field ?? asked) : asked
      grid.rowWritten(row)
      await runAfterScript(refertype, row, field)
      void afterEntry(host(), () => grid.cellvaluechanged?.(row, field, row[field ?? '']))
    },
  }
}
