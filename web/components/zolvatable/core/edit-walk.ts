import { isOn, type GridColumn } from '@common/design'
import { isColumnGroup, isSameColumn, leafColumns, type ColumnOrGroup } from './columns'

export function isEditable(column: GridColumn): boolean {
  return !column.coltype && isOn(column.editable) && !!column.edittype
}

/** Whether the form's state lets the user write into a column. */
type IsOpen = (column: GridColumn) => boolean
const always: IsOpen = () => true

function firstOpen(columns: readonly { column: GridColumn }[], isOpen: IsOpen): GridColumn | undefined {
  return columns.find(({ column }) => isEditable(column) && isOpen(column))?.column
}

/** The column that Enter goes to in the same row. */
export function nextColumn(
  entries: readonly ColumnOrGroup[],
  current: GridColumn | undefined,
  isOpen = always,
): GridColumn | undefined {
  const columns = leafColumns(entries)
  const place = columns.findIndex(
    ({ column, group }) => isSameColumn(column, current) && (!!group || isEditable(column)),
  )
  return place < 0 ? undefined : firstOpen(columns.slice(place + 1), isOpen)
}

/** The column that Enter begins the next row with: never the first one of the list. */
export function firstColumn(entries: readonly ColumnOrGroup[], isOpen = always): GridColumn | undefined {
  const [first, ...others] = entries
  const rest = first && isColumnGroup(first) ? [...first.cols.slice(1), ...others] : others
  return firstOpen(leafColumns(rest), isOpen)
}

/** Columns in the order of the Tab key. */
export function editableColumns(entries: readonly ColumnOrGroup[]): GridColumn[] {
  return leafColumns(entries).flatMap(({ column }) => (isEditable(column) && column.field ? [column] : []))
}

/**
 * The columns of a row in the order in which many values are written at once. What others compute or bring along comes
 * first, then references, and last what was entered beside them: each has the last word over the ones before it.
 */
export function inWritingOrder<Entry extends { column: GridColumn }>(entries: readonly Entry[]): Entry[] {
  const rank = ({ column }: Entry) => (isEditable(column) ? (column.edittype === 'refer' ? 1 : 2) : 0)
  return [...entries].sort((one, other) => rank(one) - rank(other))
}
