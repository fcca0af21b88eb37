import { untitledTable } from './control-options'
import { childLists, isOn, recordsIn, repeatsRows, type ControlDescriptor, type GridColumn } from './design'
import { columnKind, namedField } from './fields/column-kinds'
import { fieldPath } from './following-fields'

/** A field of a record as a form shows it, by its path: "lines.price". */
export interface ShownField {
  field: string
  title: string
  /** Its sum stands below the rows. */
  isSummed?: boolean
  /** It stands there as a code for cameras. */
  isCode?: boolean
  /** It is no field, but what only the page can work out. */
  computed?: PageTexts
}

/** What a formula column shows in rows, which have these keys. A record of so many names would be refused. */
export interface PageTexts {
  keys: readonly string[]
  texts: readonly string[]
  isNumber: boolean
}

interface Shown {
  isHidden: (control: ControlDescriptor) => boolean
  columnsOf: (grid: ControlDescriptor) => readonly GridColumn[]
  titlesOf: (columns: readonly GridColumn[]) => (column: GridColumn) => string
  /** What a formula column of the grid shows, for whoever can work it out. */
  textsOf?: (grid: ControlDescriptor, column: GridColumn) => PageTexts | undefined
}

/** What a grid shows in its columns, which belong to the body of that name. */
export function* shownInColumns(
  grid: ControlDescriptor,
  { columnsOf, titlesOf, textsOf }: Omit<Shown, 'isHidden'>,
  body = '',
): Generator<ShownField> {
  const columns = columnsOf(grid)
  const titleOf = titlesOf(columns)
  for (const column of columns) {
    const field = namedField(column)
    const computed = columnKind(column).isComputed ? textsOf?.(grid, column) : undefined
    if (computed) yield { field: fieldPath(body, ''), title: titleOf(column), computed }
    else if (field)
      yield { field: fieldPath(body, field), title: titleOf(column), isSummed: isOn(column.autosum) }
  }
}

/** What a form shows of its record, in the order in which it stands there. */
export function* shownFields(list: unknown, shown: Shown, body = ''): Generator<ShownField> {
  for (const control of recordsIn<ControlDescriptor>(list)) {
    if (isOn(control.isfilter) || shown.isHidden(control)) continue
    const { type, title = '', options } = control
    const rows = String(control.datasource ?? '').toLowerCase()
    if (type === 'table') {
      if (rows) yield* shownInColumns(control, shown, rows)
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

/** Buttons may stand beside a table. */
const holdsMore = (control: ControlDescriptor) =>
  Boolean(control.field || control.datasource || childLists(control).length)

/** What a form calls the rows of a body: what their table says of itself, and the heading of a card that holds no other data. */
export function* tableTitles(list: unknown, heading = ''): Generator<[body: string, title: string]> {
  for (const control of recordsIn<ControlDescriptor>(list)) {
    const { type, title = '', datasource } = control
    if (type === 'table' || repeatsRows(control)) {
      const body = String(datasource ?? '').toLowerCase()
      for (const text of [title, heading]) if (text && text !== untitledTable) yield [body, String(text)]
    }
    if (type === 'table') continue
    for (const children of childLists(control)) {
      const isShared = recordsIn<ControlDescriptor>(children).filter(holdsMore).length > 1
      yield* tableTitles(children, isShared ? '' : (type === 'card' && title) || heading)
    }
  }
}
