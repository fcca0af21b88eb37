/** Runs in a process of its own: gives the rows of a workbook's first sheet, titles first, and the names of the others. */
import { readFileSync } from 'node:fs'
import { cellDateText, type CellContent } from '../../common/cell-content'
import { readWorkbook, type Sheet } from '../../common/read-workbook'
import { Refused } from '../core/refusal'
import { answerReading } from '../files/reader-process'
import { longestRow, mostColumns, tooMuch } from './limits'

const largestSize = 400 * 1024 * 1024

/** A row with the places of what only repeats a row above. */
export interface ReadRow {
  cells: unknown[]
  repeated: number[]
}

/** Comes before the rows. */
export interface OtherSheets {
  sheets: string[]
}

function readFirstSheet(path: string): Pick<Sheet, 'rows' | 'repeated'> & OtherSheets {
  let sheets: string[] = []
  try {
    const [sheet] = readWorkbook(readFileSync(path), {
      isFirstOnly: true,
      onLeft: (names) => (sheets = names),
      onSize: (bytes) => bytes > largestSize && tooMuch(),
    })
    return { rows: [], repeated: [], ...sheet, sheets }
  } catch (error) {
    throw error instanceof Refused ? error : new Refused('文件类型不正确')
  }
}

function sentCells(row: readonly CellContent[]): unknown[] {
  if (row.length > mostColumns) tooMuch()
  const cells = Array.from(row, (content = '') =>
    content instanceof Date ? cellDateText(content).replace(' 00:00:00', '') : content,
  )
  return cells.reduce<number>((sum, cell) => sum + String(cell).length, 0) > longestRow ? tooMuch() : cells
}

await answerReading(function* ([path = '']): Iterable<ReadRow | OtherSheets> {
  const { rows, repeated, sheets } = readFirstSheet(path)
  yield { sheets }
  for (const [place, row] of rows.entries())
    if (row.length) yield { cells: sentCells(row), repeated: repeated[place] ?? [] }
})
