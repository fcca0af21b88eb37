import type { GridColumn } from '@common/design'
import { withBusy } from '@/lib/busy'
import { saveFile } from '@/lib/files/save'
import { toast } from '@/lib/messages'
import { getLang } from '@/lib/translation'
import type { Row } from '@/components/host/host'
import { textOf } from '@/lib/format/text'
import { tickText } from '../core/captions'
import { rawRows } from '../core/raw-rows'
import { fileOf, isFileColumn } from '../files/cell-file'
import type { Grid, GridFeature } from '../grid'

export interface Exporting {
  /** Saves the rows that the grid holds as a spreadsheet file; only the selected ones when told so. */
  doExport(all?: boolean): Promise<void>
  doExportCmd(command: string): Promise<void>
}

const mostRows = 300_000

/** In the order in which they were selected; but in a tree children stand below their parents. */
function selectedRows({ rowselection, isTree, selectableRows }: Grid): Row[] {
  const selected = new Set(rawRows(rowselection))
  return isTree ? selectableRows.filter((row) => selected.has(row)) : [...selected]
}

export const exporting: GridFeature<Exporting> = (grid) => ({
  async doExport(all = true) {
    grid.commitCell()
    const rows = all ? grid.withChildren(grid.orderedRows) : selectedRows(grid)
    if (!all && !rows.length) return
    if (Math.max(grid.keptRows.length, rows.length) > mostRows) return toast.warning('数据量过大，不能导出')
    const { name, des } = grid.config
    const style = grid.cellstyle1
    const exported = grid.visibleColumns.filter(({ column }) => column.field || column.coltype === 'formula')
    const file = await withBusy('数据处理中', async () => {
      const [{ exportHead, exportParts, cellWriter }, { writeSheetFile }] = await Promise.all([
        import('../core/export-sheet'),
        import('@/lib/workbook/write-sheet'),
      ])
      /** The value of a cell and what the table draws for it, check boxes and files in words. */
      function shownOf(row: Row, column: GridColumn): [value: unknown, shown: unknown] {
        const { field = '', coltype, edittype } = column
        if (coltype === 'formula') {
          const result = grid.formulaVal(grid.formulaKey(column), row)
          return [result, result]
        }
        const value = row[field]
        if (!coltype && grid.canedit && edittype === 'checkbox') return [value, tickText(column, value)]
        if (grid.canedit && isFileColumn(column)) return [value, fileOf(grid, column, value)?.extension]
        return [value, grid.shownValue(row, column, value, 0)]
      }
      const columns = exported.map((leaf) => {
        const write = cellWriter(leaf.column)
        const cellOf = (row: Row) => write(...shownOf(row, leaf.column))
        return { ...leaf, digits: grid.shownDigits(leaf.column), cellOf }
      })
      const styleOf = style && ((...cell: unknown[]) => style(...cell, name))
      return writeSheetFile(exportHead(columns, getLang), exportParts(rows, columns, styleOf))
    })
    if (file) saveFile(`${textOf(des) || '导出明细'}.xlsx`, file)
  },
  doExportCmd: (command) => grid.doExport(command === 'all'),
})
