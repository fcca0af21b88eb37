/** Runs in a process of its own: gives the rows of a workbook's first sheet, titles first, and the names of the others. */
import { readFileSync } from 'node:fs'
import { cellDateText, type CellContent } from '../../common/cell-content'
import { readWorkbook, type Sheet } from '../../common/read-workbook'
import { rowsOf, type ReadRow } from '../../common/sheet-table'
import { Refused } from '../core/refusal'
import { answerReading } from '../files/reader-process'
import { longestRow, mostColumns, tooMuch } from './limits'

const largestSize = 400 * 1024 * 1024

/** Comes before the rows. */
export interface OtherSheets {
  sheets: string[]
}

function readFirstSheet(path: string): { sheet: Sheet | undefined } & OtherSheets {
  let sheets: string[] = []
  try {
    // `onLeft` fills `sheets` while the workbook is being read, so the names are complete only
    // once this call has returned.
    const [sheet] = readWorkbook(readFileSync(path), {
      isFirstOnly: true,
      onLeft: (names) => (sheets = names),
      onSize: (bytes) => bytes > largestSize && tooMuch(),
    })
    return { sheet, sheets }
  } catch (error) {
    // A refusal keeps its own message. Whatever else reading throws is reported as a wrong file
    // type.
    throw error instanceof Refused ? error : new Refused('文件类型不正确')
  }
}

function sentCells(row: readonly CellContent[]): unknown[] {
  if (row.length > mostColumns) tooMuch()
  // `Array.from` also visits holes, which `map` would skip, and the default turns them into empty
  // text. A date at midnight loses its time. The length is summed afterwards, over the texts as
  // they are sent.
  const cells = Array.from(row, (content = '') =>
    content instanceof Date ? cellDateText(content).replace(' 00:00:00', '') : content,
  )
  return cells.reduce<number>((sum, cell) => sum + String(cell).length, 0) > longestRow ? tooMuch() : cells
}

await answerReading(function* ([path = '']): Iterable<ReadRow | OtherSheets> {
  const { sheet, sheets } = readFirstSheet(path)
  yield { sheets }
  // A hidden row is still sent, but without cells, so its width and length are not checked.
  for (const { cells, ...row } of sheet ? rowsOf(sheet) : [])
    yield { ...row, cells: row.isHidden ? [] : sentCells(cells) }
})
