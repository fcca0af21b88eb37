import { cellDateText, dateOfCell, type CellContent } from '@common/cell-content'
import type { EditType } from '@common/design'
import { readNumber } from '@common/read-number'
import { getDateTime } from '@/lib/format/dates'
import { readValue } from '@/lib/read-value'
import type { BodyRow, Row } from '@/components/host'
import { captionReader } from '@/components/zolvatable/core/captions'
import type { Header } from './header'

/** The rows below a sheet's header as rows of a grid. `unread` gets the texts of cells that come out empty. */
export function readRows(
  cells: readonly (readonly CellContent[])[],
  { rows: headerRows, places }: Header,
  unread: string[],
  dataSets?: Row,
): BodyRow[] {
  if (!places.size) return []
  const read = [...places].map(([column, place]) => {
    const storedValue = captionReader(column, dataSets)
    return (row: readonly CellContent[]) => {
      const value = importedValue(row[place], column.edittype)
      const text = value === '' && textOf(importedValue(row[place]) as CellContent)
      if (text) unread.push(text)
      return [column.field ?? '', storedValue(value)]
    }
  })
  return cells
    .slice(headerRows)
    .filter((row) => row.some((cell) => cell !== undefined))
    .map((row) => ({ ...Object.fromEntries(read.map((valueIn) => valueIn(row))), sys_zolvaflag: '1' }))
}

const textOf = (cell: CellContent) => String(cell ?? '').trim()

/** The value of a cell as the column's editor would store it. */
export function importedValue(cell: CellContent, edittype: EditType = ''): unknown {
  if (cell === undefined) return ''
  if (edittype === 'number') return cell instanceof Date ? '' : (readNumber(cell) ?? '')
  if (!['date', 'datetime', 'time'].includes(edittype)) {
    return cell instanceof Date ? cellDateText(cell).replace(' 00:00:00', '') : cell
  }
  if (typeof cell !== 'string') return getDateTime(dateOfCell(cell))
  return edittype === 'date'
    ? cell
    : readValue(cell, { kind: edittype === 'time' ? 'time' : 'datetime' }).value
}
