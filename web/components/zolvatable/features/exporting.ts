import type { GridColumn } from '@common/design'
import { withBusy } from '@/lib/busy'
import { saveFile } from '@/lib/files/save'
import { toast } from '@/lib/messages'
import { getLang } from '@/lib/translation'
import type { Row } from '@/components/host/host'
import { textOf } from '@/lib/format/text'
import { rawRows } from '../core/raw-rows'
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
    const columns = grid.visibleColumns
      .filter(({ column }) => column.field || column.coltype === 'formula')
      .map((shown) => ({ ...shown, digits: grid.shownDigits(shown.column) }))
    const file = await withBusy('数据处理中', async () => {
      const [{ exportHead, exportParts }, { writeSheetFile }] = await Promise.all([
        import('../core/export-sheet'),
        import('@/lib/workbook/write-sheet'),
      ])
      const valueOf = (row: Row, column: GridColumn) =>
        column.coltype === 'formula' ? grid.formulaVal(grid.formulaKey(column), row) : row[column.field ?? '']
      const styleOf = style && ((...cell: unknown[]) => style(...cell, name))
      return writeSheetFile(exportHead(columns, getLang), exportParts(rows, columns, valueOf, styleOf))
    })
    if (file) saveFile(`${textOf(des) || '导出明细'}.xlsx`, file)
  },
  doExportCmd: (command) => grid.doExport(command === 'all'),
})
