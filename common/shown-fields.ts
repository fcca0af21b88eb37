import { childLists, isOn, recordsIn, repeatsRows, type ControlDescriptor, type GridColumn } from './design'
import { namedField } from './fields/column-kinds'
import { fieldPath } from './following-fields'

/** A field of a record as a form shows it, by its path: "lines.price". */
export interface ShownField {
  field: string
  title: string
  /** Its sum stands below the rows. */
  isSummed?: boolean
  /** It stands there as a code for cameras. */
  isCode?: boolean
}

interface Shown {
  isHidden: (control: ControlDescriptor) => boolean
  columnsOf: (grid: ControlDescriptor) => readonly GridColumn[]
  titlesOf: (columns: readonly GridColumn[]) => (column: GridColumn) => string
}

/** What a form shows of its record, in the order in which it stands there. */
export function* shownFields(list: unknown, shown: Shown, body = ''): Generator<ShownField> {
  for (const control of recordsIn<ControlDescriptor>(list)) {
    if (isOn(control.isfilter) || shown.isHidden(control)) continue
    const { type, title = '', options } = control
    const rows = String(control.datasource ?? '').toLowerCase()
    if (type === 'table') {
      const columns = rows ? shown.columnsOf(control) : []
      const titleOf = shown.titlesOf(columns)
      for (const column of columns) {
        const field = namedField(column)
        if (!field) continue
        yield { field: fieldPath(rows, field), title: titleOf(column), isSummed: isOn(column.autosum) }
      }
      continue
    }
    const field = type === 'image' ? options?.field : control.field
    const isCode = type === 'qrcode'
    if (type && field)
      yield { field: fieldPath(body, String(field)), title: String(title), ...(isCode && { isCode }) }
    const inner = repeatsRows(control) ? rows : body
    for (const children of childLists(control)) yield* shownFields(children, shown, inner)
  }
}
