import { isBlank } from '@common/blank'
import {
  cellDateText,
  dateOfCell,
  hasLostDigits,
  isCellError,
  mayLackZero,
  typedCell,
  type CellContent,
} from '@common/cell-content'
import type { GridColumn } from '@common/design'
import { formulaFields } from '@common/formula-fields'
import { shownNumber, storedNumber } from '@common/rounding'
import { readFormula } from '@common/row-formula'
import { columnLetters } from '@common/sheet-markup'
import type { ReadRow } from '@common/sheet-table'
import { getDateTime } from '@/lib/format/dates'
import { textOf } from '@/lib/format/text'
import { formOfColumn, readValue, type ValueForm } from '@/lib/read-value'
import type { BodyRow, Row } from '@/components/host'
import { cellForm, sharedColumns } from '@/components/zolvatable/core/cell-form'
import { isEditable } from '@/components/zolvatable/core/edit-walk'
import { isCounted } from '@/components/zolvatable/core/line-unit'
import { hasOwnFormula, isWrittenAlike } from '@/components/zolvatable/core/value-formula'
import type { Header } from './header'

/** The rows below a sheet's header as rows of a grid. */
export function readRows(
  rows: readonly Pick<ReadRow<CellContent>, 'cells' | 'repeated'>[],
  places: Header['places'],
  dataSets?: Row,
): BodyRow[] {
  if (!places.size) return []
  const shared = sharedColumns([...places.keys()])
  const columns = [...places].map(([column, place]) => {
    const { field = '' } = column
    const entered = rows.map(({ cells }) => cells[place])
    const form = formOfColumn(formOf(column, dataSets), entered)
    return { field, place, form, isShared: shared.has(column) }
  })
  return rows.map(({ cells, repeated }) => {
    const values: BodyRow = {}
    for (const { field, place, form, isShared } of columns) {
      // Of several columns that show a field, the first one that is filled counts.
      if (!isBlank(values[field])) continue
      // An empty cell would be computed.
      values[field] = isShared && repeated.includes(place) ? 0 : importedValue(cells[place], form)
    }
    return { ...values, sys_zolvaflag: '1' }
  })
}

/**
 * The cells whose columns the grid works out itself, and comes to other numbers: "E3: 2340 → 2600". Where a value of the
 * formula is missing, a reference may bring it.
 */
export function otherwiseComputed(
  { rows, places }: Pick<Header, 'rows' | 'places'>,
  values: readonly BodyRow[],
): string[] {
  return [...places].flatMap(([column, place]) => {
    const { field = '', formula } = column
    const compute = !isEditable(column) && hasOwnFormula(column) && readFormula(textOf(formula))
    if (!compute) return []
    const fields = [field, ...formulaFields(formula)]
    return values.flatMap((row, at) => {
      const { number = 0, repeated = [] } = rows[at] ?? {}
      if (repeated.includes(place) || fields.some((name) => isBlank(row[name]))) return []
      const [given, kept] = [Number(row[field]), Number(compute((name) => row[name]))]
      if (Number.isNaN(given - kept) || isWrittenAlike(column, given, kept)) return []
      return `${columnLetters(place)}${number}: ${given} → ${storedNumber(kept)}`
    })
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
function importedValue(content: CellContent, form: ValueForm): unknown {
  const cell = isDay(form) ? typedCell(content, form.pattern) : content
  // A look-up of an empty cell gives 0, which is no date.
  if (isDay(form) && cell === 0) return ''
  const { pattern, kind } = form
  // Both readings are no date, and tell the user what is to be decided.
  if (isDay(form) && mayLackZero(cell, pattern)) return `${String(cell)}/${String(cell)}0`
  const hasTime = kind === 'datetime' || kind === 'time'
  const date = isDay(form) && typeof cell !== 'string' ? dateOfCell(cell, { pattern, hasTime }) : undefined
  const entered = date ? getDateTime(date) : plainContent(cell)
  if (kind === 'number' && isCounted(entered)) return entered
  const { value, fault } = readValue(entered, form)
  return (fault ? entered : value) ?? ''
}

/** Errors, and numbers that have lost their end, stand for no value: the importer names them. */
const plainContent = (cell: CellContent) =>
  isCellError(cell) || hasLostDigits(cell)
    ? undefined
    : cell instanceof Date
      ? cellDateText(cell).replace(' 00:00:00', '')
      : shownNumber(cell)
