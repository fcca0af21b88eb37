import type { GridColumn } from '@common/design'
import { holdsData } from '@common/fields/column-kinds'
import { fieldOf } from '@common/fields/field'
import { isSameColumn, leafColumns, type ColumnOrGroup } from './columns'

export function isEditable(column: GridColumn): boolean {
  return holdsData(column) && fieldOf(column).isOpen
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

/** The column that Enter begins the next row with: never the first one of the list, wherever the screen has it. */
export function firstColumn(
  listed: readonly ColumnOrGroup[],
  isOpen = always,
  onScreen = listed,
): GridColumn | undefined {
  const [first] = leafColumns(listed)
  return firstOpen(
    leafColumns(onScreen).filter(({ column }) => column !== first?.column),
    isOpen,
  )
}

/** Columns in the order of the Tab key. */
export function editableColumns(entries: readonly ColumnOrGroup[]): GridColumn[] {
  return leafColumns(entries).flatMap(({ column }) => (isEditable(column) && column.field ? [column] : []))
}
