import { reactive } from 'vue'
import { isOn, type GridColumn } from '@common/design'
import { alertBox, toast } from '@/lib/messages'
import { failureText, TransportError } from '@/lib/request/failure'
import { getLang } from '@/lib/translation'
import {
  askOnce,
  checkLater,
  clearFilled,
  fillFrom,
  findRow,
  keyColumn,
  referPairs,
  type Row,
} from '@/components/host'
import { pastedValue } from '../core/pasted-value'
import { warnOfEmptied, type EmptiedCells } from '../emptied-cells'
import { textOf } from '@/lib/format/text'
import type { Grid, GridFeature } from '../grid'
import { referSettings } from './references'

export interface PastedRows {
  /** Takes rows from a workbook, by data source. */
  setPaseData(rows: Record<string, Row[]>): Promise<void>
}

const manyRows = 2000

export const pasteRows: GridFeature<PastedRows> = (grid) => {
  const isChecked = () => grid.parent?.importcheck !== false

  /** The rows to write into: those there are, with new ones for the rest; without checks new ones alone. */
  async function targetsFor(count: number): Promise<Row[]> {
    const { parent, config } = grid
    if (!parent) return []
    if (grid.isPivoted) return grid.bodyForImport(count, !isChecked())
    const rows = grid.boundRows.map((row): Row => reactive(row))
    if (!isChecked()) parent.delRow?.(config.name, rows)
    const present = isChecked() ? rows.slice(0, count) : []
    const missing = count - present.length
    if (!missing || !grid.canChangeRows()) return present
    const grown = await parent.addRow?.(config.name, missing)
    return [...present, ...(grown?.slice(-missing) ?? [])]
  }

  async function write(rows: readonly Row[], emptied: EmptiedCells): Promise<void> {
    const columns = Object.keys(rows[0] ?? {})
      .map((field) => grid.columnsByField[field])
      .filter((column) => column !== undefined)
    const targets = await targetsFor(rows.length)
    const checkReference = referenceCheck(grid, emptied)
    const scripts: Promise<void>[] = []
    for (const [place, target] of targets.entries()) {
      try {
        for (const column of columns) {
          const { field = '' } = column
          const value = rows[place]?.[field]
          if (!textOf(value).trim() || !grid.canWriteCell(target, field)) continue
          const written = pastedValue(value, column, grid.getPrecision(column), grid.props.remotedata)
          if (written === '') emptied[column.edittype === 'select' ? 'unknown' : 'unread'].push(textOf(value))
          target[field] = written
          target.sys_zolvaflag = '1'
          if (!isChecked()) continue
          if (column.edittype === 'refer') await checkReference(target, column)
          scripts.push(grid.valuechanged(target, field, written))
        }
      } catch (error) {
        throw new Error(`${getLang('导入中断，行号')} ${place + 1}: ${failureText(error)}`, { cause: error })
      }
    }
    await Promise.all(scripts)
  }

  return {
    async setPaseData(bySource) {
      const name = grid.config.datasource.toLowerCase()
      const rows = Object.entries(bySource).find(([source]) => source.toLowerCase() === name)?.[1] ?? []
      if (!rows.length) return
      if (grid.isRecordBody && grid.parent?.formlock && !grid.parent.isapproving) {
        return toast.warning('单据不在编辑状态，不能导入数据')
      }
      if (rows.length > manyRows) toast.warning('数据超过2000条，建议分次导入')
      grid.commitCell()
      const emptied: EmptiedCells = { unread: [], unknown: [] }
      await grid.writeMany(() => write(rows, emptied), '数据导入中...')
      warnOfEmptied(emptied)
      grid.refreshPivot()
    },
  }
}

/** Looks pasted values up in their reference lists, which fill the other fields of the row. */
export function referenceCheck(
  grid: Grid,
  emptied: EmptiedCells,
): (row: Row, column: GridColumn) => Promise<void> {
  let isLost = false
  // A refusal concerns one value; without a connection the others can't be looked up either.
  const ask = askOnce((question) =>
    findRow(question).catch((error: unknown) => {
      isLost = error instanceof TransportError
      if (isLost)
        toast.warning(`${getLang(failureText(error))}<br/>${getLang('内容已经写入，保存时会再核对')}`, 6000)
      else console.error(failureText(error))
      return undefined
    }),
  )
  const faulty = new Set<GridColumn>()

  async function fill(row: Row, column: GridColumn): Promise<void> {
    const { field = '' } = column
    const { refertype = '', referfield = '', retfield, autocheck } = referSettings(column)
    const pairs = referPairs(referfield, retfield)
    const { filter, refused } = await grid.referConditionOf(row, column)
    const before = { ...row }
    if (refused) return grid.referWritten(row, before, clearFilled(row, pairs))
    const keyField = keyColumn(pairs, field)
    if (!keyField) {
      if (!faulty.has(column)) void alertBox('参照回写字段定义不正确')
      faulty.add(column)
      return
    }
    const value = row[field]
    const question = { refertype, column: keyField, value, pairs, condition: filter, columns: referfield }
    const found = isLost ? undefined : await ask(question)
    if (isLost) {
      const isOpen = () => grid.canWriteCell(row, field)
      // As here, the value is compared with the column's own reference field.
      const again = () => grid.referChanged(row, column, value, 'row')
      checkLater(grid.parent ?? grid, { target: row, field, value, isOpen, again }, pairs)
    } else if (found && !Array.isArray(found)) grid.referWritten(row, before, fillFrom(row, pairs, found))
    else if (found !== undefined && isOn(autocheck)) {
      grid.referWritten(row, before, clearFilled(row, pairs))
      emptied.unknown.push(textOf(value))
    }
  }

  return async (row, column) => {
    const { autorefer, refertype } = referSettings(column)
    if (isOn(autorefer)) await fill(row, column)
    await grid.afterRefer(refertype, row, column.field)
  }
}
