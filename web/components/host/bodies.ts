import { toRaw } from 'vue'
import { isOff, isOn, type ControlDescriptor, type GridColumn, type TableDescriptor } from '@common/design'
import type { BodyRow, Host, Row, RowSource } from './host'
import { partsOn } from './parts'
import type { DocumentControl, UploadControl } from './registries'

/** Designs write the name of a body in either case. */
export function shows({ datasource }: ControlDescriptor, body: string): boolean {
  return datasource?.toLowerCase() === body.toLowerCase()
}

/** The name under which the record keeps the rows of a control. */
export function sourceOf({ datasource = '' }: ControlDescriptor): string {
  return datasource.toLowerCase()
}

/** The data sets that a control draws or takes its choices from, in small letters. */
export function drawnSources({ datasource, resdatasource, options }: ControlDescriptor): string[] {
  const codes = [datasource, resdatasource, options?.datasource].filter((code) => typeof code === 'string')
  return [...new Set(codes.map((code) => code.toLowerCase()))]
}

type Grids = Pick<Host, 'gridControls'>

export function gridOf({ gridControls }: Grids, body: string): TableDescriptor | undefined {
  return gridControls.find((grid) => shows(grid, body))
}

/** The one of that name. */
export function gridNamed({ gridControls }: Grids, name: string): TableDescriptor | undefined {
  return gridControls.find((grid) => grid.name === name)
}

export function gridsOf({ gridControls }: Grids, body: string): TableDescriptor[] {
  return gridControls.filter((grid) => shows(grid, body))
}

/**
 * The grids on the page in which the body's rows are edited. Those of parts only show them without an editable column, or
 * have a data set of their own by that name.
 */
export function editingGrids(host: Host, body: string): TableDescriptor[] {
  const ofParts = [...partsOn(host)].flatMap((part) =>
    body.toLowerCase() in part.bodyitems ? [] : gridsOf(part, body),
  )
  return [
    ...gridsOf(host, body),
    ...ofParts.filter(({ cols }) => cols.some(({ editable }) => isOn(editable))),
  ]
}

/** What draws a grid of the page. A part may have one of the same name. */
export function shownGrid(host: Host, grid: TableDescriptor): Host['tbrefs'][string] {
  const isIn = ({ gridControls }: Host) => gridControls.some((one) => toRaw(one) === toRaw(grid))
  return ([...partsOn(host)].find(isIn) ?? host).tbrefs[grid.name]
}

/** The columns that a grid shows, in its order. One that isn't drawn yet stands as its design has it. */
export const shownColumns = (host: Host, grid: TableDescriptor): GridColumn[] =>
  shownGrid(host, grid)?.shownColumns ?? grid.cols.filter(({ visible }) => !isOff(visible))

/** Whether people see a column of a list, for whatever offers them the columns that they know. */
export function isColumnShown(host: Host, column: GridColumn, listName = ''): boolean {
  return host.tbrefs[listName]?.isColumnShown(column) ?? !isOff(column.visible)
}

/** Whether anything on the page edits the body's rows. */
export const isEditedOnPage = (host: Host, body: string): boolean =>
  editingGrids(host, body).length > 0 || host.repeaters.some((repeater) => shows(repeater, body))

/** The inputs in cards that show the body's rows. */
export function lineInputsOf({ lineInputs }: Pick<Host, 'lineInputs'>, body: string): ControlDescriptor[] {
  return lineInputs.filter((input) => input.body === body.toLowerCase()).map(({ control }) => control)
}

export function bodyOf(
  { bodyitems }: Pick<Host, 'bodyitems'>,
  control: ControlDescriptor,
): string | undefined {
  return Object.keys(bodyitems).find((body) => shows(control, body))
}

export function rowsOf(record: Row, body: string): BodyRow[] {
  const rows = record[body]
  return Array.isArray(rows) ? (rows as BodyRow[]) : []
}

/** Whether a row is still among those that a grid shows of the record. */
export function holdsRow(host: Host, grid: TableDescriptor, row: Row): boolean {
  const raw = toRaw(row)
  // Asked for each of many lines, and nearly always answered by the first.
  const isAmong = (rows: readonly Row[]) =>
    toRaw(rows).includes(raw) || toRaw(rows).some((one) => toRaw(one) === raw)
  return isAmong(rowsOf(host.data, sourceOf(grid))) || isAmong(host.tbrefs[grid.name]?.pivotData ?? [])
}

/** Takes rows out of a list that others hold on to, and gives the ones that were in it. */
export function removeRows<Line extends Row>(list: Line[], gone: ReadonlySet<Line>): Line[] {
  const all = toRaw(list).map(toRaw)
  const start = all.findIndex((row) => gone.has(row))
  if (start < 0) return []
  const kept = all.slice(start).filter((row) => !gone.has(row))
  endWith(list, start, kept)
  return all.filter((row) => gone.has(row))
}

/** Gives a list other rows from a place on. */
export function endWith<Line extends Row>(list: Line[], start: number, rows: readonly Line[]): void {
  list.length = start
  // A single call can't take all rows of a long list.
  const most = 10_000
  for (let place = 0; place < rows.length; place += most) list.push(...rows.slice(place, place + most))
}

/** Rows in the order of their list, however they were chosen, and the place behind the last one, where their copies go. */
export function toCopy<Line extends Row>(
  list: readonly Line[],
  chosen: readonly Line[],
): { originals: Line[]; behind: number } {
  const all = toRaw(list).map(toRaw)
  const wanted = new Set(chosen.map(toRaw))
  const found = all.filter((row) => wanted.delete(row))
  const last = found.at(-1)
  // Those of a tree may stand below others.
  return { originals: [...found, ...wanted], behind: last ? all.lastIndexOf(last) + 1 : all.length }
}

/** On a larger screen a pivoted grid keeps rows of its own; on phones it is like any other. */
export function keepsRows(host: Pick<Host, 'ismobile'>, grid: TableDescriptor): boolean {
  return isOn(grid.bpivot) && !host.ismobile
}

type Items = RowSource['items']

/** The field that names a row, or "". */
export function keyFieldOf(items: Items): string {
  return lastOf(Object.keys(items).filter((field) => isOn(items[field]?.iskey)))
}

/** What a list or a record knows its rows by. */
export const rowKeyIn = (row: Row, { identity, items = {} }: Partial<RowSource> = {}): unknown =>
  row[identity ?? (keyFieldOf(items) || 'keyid')]

/** The field by which the rows are sorted, or "". Servers that don't tell it have "_sortno" in its name. */
export function sortFieldOf(items: Items): string {
  const fields = Object.keys(items)
  const told = fields.find((field) => isOn(items[field]?.issort))
  return told ?? lastOf(fields.filter((field) => field.indexOf('_sortno') > 0))
}

const lastOf = (fields: string[]) => fields.at(-1) ?? ''

/** The office documents that are kept in fields of the record. */
export function recordDocuments({ docrefs }: Pick<Host, 'docrefs'>): DocumentControl[] {
  return Object.values(docrefs).flatMap((control) =>
    control?.config.savemode === 'blob' && control.config.docfield ? [control] : [],
  )
}

/** The control with the files of a class of attachments. */
export function uploadOf(
  { attachment }: Pick<Host, 'attachment'>,
  classCode: string,
): UploadControl | undefined {
  const control = attachment[`upload_${classCode}`]
  return control && 'loadImageList' in control ? control : undefined
}
