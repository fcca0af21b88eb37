import { toRaw } from 'vue'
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
  type ReferCondition,
  type ReferSettings,
  type Row,
} from '@/components/host'
import { textOf } from '@/lib/format/text'
import { columnReferClick } from '../events'
import type { GridFeature } from '../grid'
import { hasField } from './editing'

export interface CellReferences {
  /** The settings of the reference that was started last. */
  currefconfig?: (GridColumn['options'] & { field?: string }) | undefined
  /** The last condition of each reference. */
  beforereferdata: Row
  /** A reference cell has a new value: a text, or a row that was picked while typing. */
  referChanged(row: Row, column: GridColumn, value: unknown): Promise<void>
  /** Opens the list of reference rows for a cell, searched by what was typed. */
  openCellRefer(row: Row, column: GridColumn, typed?: string): Promise<void>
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

  return {
    currefconfig: undefined,
    beforereferdata: {},

    async referConditionOf(row, column) {
      const { refertype } = start(column)
      return referCondition(await grid.beforrefer1?.(refertype, row, column.field, grid))
    },

    async referChanged(row, column, value) {
      grid.rowWritten(row)
      const { field = '' } = column
      const settings = referSettings(column)
      if (!isOn(settings.autorefer)) return
      const pairs = referPairs(settings.referfield, settings.retfield)
      const host = grid.parent ?? grid
      const condition = await partOfCheck(host, grid.referConditionOf(row, column))

      if (isOn(settings.droprefer)) {
        if (isReferOption(value)) fillFrom(row, pairs, value.data)
        else if (isBlank(value)) clearFilled(row, pairs)
      } else {
        if (!keyColumn(pairs, field)) return void alertBox('参照回写字段定义不正确')
        if (condition.refused) return void clearFilled(row, pairs)
        const { outcome } = await checkTyped(host, {
          settings,
          condition,
          target: row,
          field,
          value,
          isOpen: () => grid.canWriteCell(row, field),
          writable(found) {
            for (const { target } of found) hasField(grid, row, target)
            return found
          },
          again: () => grid.referChanged(row, column, value),
        })
        if (outcome === 'late' || outcome === 'failed') return
        if (outcome === 'unknown' && isOn(settings.autocheck) && !isBlank(value)) {
          void grid.openCellRefer(row, column, textOf(value))
        }
      }
      await grid.afterRefer(settings.refertype, row, field)
    },

    async openCellRefer(row, column, typed) {
      const settings = start(column)
      const { parent, config } = grid
      const { field = '', key = '', label = '' } = column
      const { refertype = '' } = settings
      if (!isOn(settings.autorefer)) {
        await clickScript(column)?.(column.options)
        return
      }
      const condition = await grid.referConditionOf(row, column)
      const rowindex = grid.keptRows.indexOf(toRaw(row))
      if (condition.refused || !parent || rowindex < 0) return
      const id = `form_${key}`
      // With a slow server the list may be open for another row by now: what is picked there belongs to that one.
      if (
        typed &&
        [...parent.dialogitems, ...parent.draweritems].some((shown) => shown.id === id && shown.visible)
      ) {
        return msg(
          asMarkup(
            `${getLang(label)} [${shortened(String(typed))}] ${getLang('不存在，行号')} ${rowindex + 1}`,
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
          griddata: grid.tableData,
          rowindex,
          gridname: config.name,
          reftype: refertype,
          fieldname: field,
          fromtmp: '0',
        },
      })
    },

    async afterRefer(refertype, row, asked) {
      if (!row) return
      const field = grid.ismobile ? (grid.currefconfig?.field ?? asked) : asked
      grid.rowWritten(row)
      await grid.afterrefer1?.(refertype, row, field, grid)
      void grid.cellvaluechanged?.(row, field, row[field ?? ''])
    },
  }
}
