/*
 * Imports workbook rows into the grid: it picks those of the grid's data source, finds or adds
 * target rows, and writes cell by cell through writeMany. A checked import, the default, goes over
 * the present rows and leaves out cells that a reference brings; an unchecked one puts new rows in
 * place of the old where rows may change. Numbers that ended up in no cell are gathered on the way
 * and told after the writing.
 */
import { reactive } from 'vue'
import type { GridColumn } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { toast } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { getLang } from '@/lib/translation'
import { textOf } from '@/lib/format/text'
import type { Row } from '@/components/host/host'
import { tellFaults } from '../cell-faults'
import { isEditable } from '../core/edit-walk'
import type { GridFeature } from '../grid'
import { closedNumbers } from './paste-cells'
import type { WriteCell } from './writing'
import { filledBy, inWritingOrder } from './writing-order'

export interface PastedRows {
  /** Takes rows from a workbook, by data source. */
  setPaseData(rows: Record<string, Row[]>): Promise<void>
}

const manyRows = 2000

/** Without what only a reference may fill in: it isn't asked again for a line that keeps its code. */
function ownCells(filled: readonly { column: GridColumn }[]): readonly { column: GridColumn }[] {
  // If code brings name, a line with both keeps only its code, unless name is editable or a
  // reference itself. A line without a code still writes its name.
  const brought = filled.flatMap(({ column }) => filledBy(column))
  return filled.filter(
    ({ column }) =>
      fieldOf(column).holds === 'reference' || isEditable(column) || !brought.includes(column.field ?? ''),
  )
}

export const pasteRows: GridFeature<PastedRows> = (grid) => {
  const isChecked = () => grid.parent?.importcheck !== false

  /** The rows to write into: those there are, with new ones for the rest; without checks new ones alone. */
  async function targetsFor(count: number): Promise<Row[]> {
    const { parent, config } = grid
    if (!parent) return []
    if (grid.isPivoted) return grid.bodyForImport(count, !isChecked())
    const rows = grid.boundRows.map((row): Row => reactive(row))
    // Where rows may not change, an unchecked import goes over the present ones too.
    const isReplacing = !isChecked() && grid.canChangeRows()
    if (isReplacing) parent.delRow?.(config.name, rows)
    const present = isReplacing ? [] : rows.slice(0, count)
    // Five lines on three rows miss two; two lines on three rows leave the third untouched.
    const missing = count - present.length
    if (!missing) return present
    if (!grid.canChangeRows()) {
      toast.warning('不能增行，多出的内容没有导入')
      return present
    }
    const grown = await parent.addRow?.(config.name, missing)
    return [...present, ...(grown?.slice(-missing) ?? [])]
  }

  /** Gives the numbers that stand in none of the cells. */
  async function fill(rows: readonly Row[], write: WriteCell): Promise<string[]> {
    // The first line's keys decide for all lines: a field that only a later line has isn't
    // written.
    const known = Object.keys(rows[0] ?? {}).map((field) => grid.columnsByField[field])
    const columns = inWritingOrder(known.flatMap((column) => (column ? [{ column }] : [])))
    const targets = await targetsFor(rows.length)
    for (const [place, target] of targets.entries()) {
      try {
        const row = rows[place] ?? {}
        const filled = columns.filter(({ column }) => textOf(row[column.field ?? '']).trim())
        for (const { column } of isChecked() ? ownCells(filled) : filled)
          await write(target, column, row[column.field ?? ''])
      } catch (error) {
        throw new Error(`${getLang('导入中断，行号')} ${place + 1}: ${failureText(error)}`, { cause: error })
      }
    }
    const given = ({ field = '' }: GridColumn) => rows.map((row) => row[field])
    // Compared after all writing, when formulas may have produced the same number.
    return columns.flatMap(({ column }) => closedNumbers(column, targets, given(column)))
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
      const way = isChecked() ? 'imported' : 'unchecked'
      // Dates have been read together with their columns.
      const entered = (column: GridColumn) =>
        fieldOf(column).holds === 'reference' ? rows.map((row) => row[column.field ?? '']) : []
      // The work hands nothing back through writeMany, so the numbers leave it here; the list
      // stays empty if filling breaks off.
      let closed: string[] = []
      const work = async (write: WriteCell) => void (closed = await fill(rows, write))
      await grid.writeMany(way, work, '数据导入中...', entered)
      tellFaults({ closed })
      grid.refreshPivot()
    },
  }
}
