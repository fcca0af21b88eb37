import { cellDateText, dateOfCell, type CellContent } from '@common/cell-content'
import type { EditType, GridColumn } from '@common/design'
import { readNumber } from '@common/read-number'
import { getDateTime } from '@/lib/format/dates'
import type { BodyRow } from '@/components/host'
import { readValue } from '@/lib/read-value'
import { headerRows, labelOf, parentOf } from './columns'

/**
 * A sheet's rows as rows of a grid. Only exported columns tell how many rows its header has. `unread` gets the texts
 * of cells that come out empty.
 */
export function readRows(
  cells: readonly (readonly CellContent[])[],
  columns: readonly GridColumn[],
  exported: readonly GridColumn[],
  unread: string[],
): BodyRow[] {
  const header = headerRows(exported)
  const places = findPlaces(cells.slice(0, header), columns, exported)
  if (!places.size) return []
  return cells
    .slice(header)
    .filter((row) => row.some((cell) => cell !== undefined))
    .map((row) => {
      const values = [...places].map(([{ field = '', edittype }, place]) => {
        const value = importedValue(row[place], edittype)
        const text = value === '' && textOf(importedValue(row[place]) as CellContent)
        if (text) unread.push(text)
        return [field, value]
      })
      return { ...Object.fromEntries(values), sys_zolvaflag: '1' }
    })
}

/**
 * Where the sheet has each column, by upper header and label. Of several columns with the same header each takes its
 * own, exported ones first.
 */
function findPlaces(
  header: readonly (readonly CellContent[])[],
  columns: readonly GridColumn[],
  exported: readonly GridColumn[],
): Map<GridColumn, number> {
  const places = new Map<string, number[]>()
  const labels = header.at(-1) ?? []
  const parents = header.length > 1 ? (header[0] ?? []) : []
  for (let place = 0; place < labels.length; place++) {
    const key = keyOf(textOf(parents[place]), textOf(labels[place]))
    places.set(key, [...(places.get(key) ?? []), place])
  }
  const found = new Map<GridColumn, number>()
  for (const column of new Set([...exported, ...columns])) {
    const open = column.field ? places.get(keyOf(parentOf(column), labelOf(column))) : undefined
    const place = open && (open.length > 1 ? open.shift() : open[0])
    if (place !== undefined) found.set(column, place)
  }
  return new Map([...found].sort(([one], [other]) => columns.indexOf(one) - columns.indexOf(other)))
}

const keyOf = (parent: string, label: string) => JSON.stringify([parent, label])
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
