import { cellContent, cellDateText, type CellContent } from '../../common/cell-content'
import { refuse } from '../core/operation'

export interface FileTable {
  titles: string[]
  rows: unknown[][]
}

const mostRows = 200_000

/** The first sheet of a workbook: one row of titles, and what stands below it. Read piece by piece, others are served meanwhile. */
export async function readTable(path: string): Promise<FileTable> {
  const { default: excel } = await import('exceljs')
  const reader = new excel.stream.xlsx.WorkbookReader(path, {
    worksheets: 'emit',
    sharedStrings: 'cache',
    styles: 'cache',
    hyperlinks: 'ignore',
    entries: 'ignore',
  })
  const found: CellContent[][] = []
  try {
    for await (const sheet of reader) {
      for await (const row of sheet) {
        const cells: CellContent[] = []
        row.eachCell((cell, column) => (cells[column - 1] = cellContent(cell.value)))
        if (Array.from(cells).some((cell) => cell !== undefined)) found.push(cells)
        if (found.length > mostRows) break
      }
      break
    }
  } catch {
    return refuse('文件类型不正确')
  }
  if (found.length > mostRows) refuse('数据量过大，请分次导入')
  const [titles = [], ...rows] = found
  return {
    titles: Array.from(titles, (cell) => String(cell ?? '').trim()),
    rows: rows.map((cells) => Array.from(cells, valueOf)),
  }
}

function valueOf(cell: CellContent): unknown {
  return cell instanceof Date ? cellDateText(cell).replace(' 00:00:00', '') : (cell ?? '')
}
