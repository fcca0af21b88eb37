import { isBlank } from '@common/blank'
import { cellDateText, dateOfCell, isCellError, type CellContent } from '@common/cell-content'
import type { GridColumn } from '@common/design'
import { shownNumber } from '@common/rounding'
import { getDateTime } from '@/lib/format/dates'
import { readValue, type ValueForm } from '@/lib/read-value'
import type { BodyRow, Row } from '@/components/host'
import { cellForm } from '@/components/zolvatable/core/cell-form'
import type { Header } from './header'

/** The rows below a sheet's header as rows of a grid. */
export function readRows(
  cells: readonly (readonly CellContent[])[],
  { rows: headerRows, places }: Pick<Header, 'rows' | 'places'>,
  dataSets?: Row,
): BodyRow[] {
  if (!places.size) return []
  const columns = [...places].map(([column, place]) => ({ column, place, form: formOf(column, dataSets) }))
  return cells
    .slice(headerRows)
    .filter((row) => row.some((cell) => cell !== undefined))
    .map((row) => {
      const values: BodyRow = {}
      for (const { column, place, form } of columns) {
        const { field = '' } = column
        // Of several columns that show a field, the first one that is filled counts.
        if (isBlank(values[field])) values[field] = importedValue(row[place], form)
      }
      return { ...values, sys_zolvaflag: '1' }
    })
}

/** The grid rounds, which knows the decimals of the data model. */
const formOf = (column: GridColumn, dataSets?: Row): ValueForm => ({
  ...cellForm(column, undefined, dataSets),
  digits: undefined,
  isShown: true,
})

const isDay = ({ kind }: ValueForm) => !['text', 'number', 'choice'].includes(kind)

/** A cell as its column means it. What that doesn't take stays as it is: the grid tells the user. */
function importedValue(cell: CellContent, form: ValueForm): unknown {
  // A look-up of an empty cell gives 0, which is no date.
  if (isDay(form) && cell === 0) return ''
  const { pattern, kind } = form
  const hasTime = kind === 'datetime' || kind === 'time'
  const date = isDay(form) && typeof cell !== 'string' ? dateOfCell(cell, { pattern, hasTime }) : undefined
  const content = date ? getDateTime(date) : plainContent(cell)
  const { value, fault } = readValue(content, form)
  return (fault ? content : value) ?? ''
}

/** Errors stand for no value: the importer names them. */
const plainContent = (cell: CellContent) =>
  isCellError(cell)
    ? undefined
    : cell instanceof Date
      ? cellDateText(cell).replace(' 00:00:00', '')
      : shownNumber(cell)
