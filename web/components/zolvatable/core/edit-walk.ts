import { isOn, type GridColumn } from '@common/design'
import { isColumnGroup, leafColumns, type ColumnOrGroup } from './columns'

export function isEditable(column: GridColumn): boolean {
  return !column.coltype && isOn(column.editable) && !!column.edittype
}

/** Whether the form's state lets the user write into a field. */
type IsOpen = (field: string) => boolean
const always: IsOpen = () => true

function firstOpen(columns: readonly { column: GridColumn }[], isOpen: IsOpen): string | undefined {
  return columns.find(({ column }) => isEditable(column) && isOpen(column.field ?? ''))?.column.field
}

/** The field that Enter goes to in the same row. */
export function nextField(
  entries: readonly ColumnOrGroup[],
  field: string,
  isOpen = always,
): string | undefined {
  const columns = leafColumns(entries)
  const place = columns.findIndex(
    ({ column, group }) => column.field === field && (!!group || isEditable(column)),
  )
  return place < 0 ? undefined : firstOpen(columns.slice(place + 1), isOpen)
}

/** The field that Enter begins the next row with: never the first one of the list. */
export function firstField(entries: readonly ColumnOrGroup[], isOpen = always): string | undefined {
  const [first, ...others] = entries
  const rest = first && isColumnGroup(first) ? [...first.cols.slice(1), ...others] : others
  return firstOpen(leafColumns(rest), isOpen)
}

/** Fields in the order of the Tab key. */
export function editableFields(entries: readonly ColumnOrGroup[]): string[] {
  return leafColumns(entries).flatMap(({ column }) =>
    isEditable(column) && column.field ? [column.field] : [],
  )
}
