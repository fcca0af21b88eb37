import { holdsData } from './fields/column-kinds'
import type { EditType } from './fields/input-kinds'

/** One control of a design. Designs carry many more keys; each control type knows its own. */
export interface ControlDescriptor {
  type?: string
  key?: string
  name?: string
  title?: string
  field?: string
  datasource?: string
  visible?: unknown
  options?: Record<string, unknown>
  items?: ControlDescriptor[]
  cols?: ControlDescriptor[]
  headeritems?: ControlDescriptor[]
  asideitems?: ControlDescriptor[]
  mainitems?: ControlDescriptor[]
  [key: string]: unknown
}

/** What a form is made from, as its designer stored it. */
export interface FormDesign {
  /** Settings of the whole form, its event scripts among them. */
  form: FormSettings
  list: ControlDescriptor[]
}

export interface FormSettings {
  title?: string
  [setting: string]: unknown
}

/** A grid: the one control that lists, bodies of records and reference choices are shown with. */
export interface TableDescriptor extends ControlDescriptor {
  name: string
  /** The list, reference, body or other data set whose rows it shows. */
  datasource: string
  cols: GridColumn[]
  pagesize?: number
  /** "inner": all rows are on the page. */
  pagetype?: string
  /** "inner": sorted on the page; "remote": by the server. */
  sorttype?: string
  /** "server": sums over the whole list. */
  summarytype?: string
  /** Rows are shown pivoted: the values of one column become columns. */
  bpivot?: unknown

  // What the host writes while the form is open.
  /** Names the grid's last query on the server. */
  guid?: string
  /** "1" while rows are being asked for. */
  loading?: string
  /** Goes up with every load that is no page change. */
  resetpage?: number
  pagecount?: number
  totalcount?: number
  /** The page that is here, from 1: grids of one data source share their rows. */
  shownpage?: number
  /** What the list was searched and filtered by for the rows that are here. */
  narrowing?: string
  /** How many rows the list has, where only the first ones can be shown. */
  listcount?: number
  /** The fields that the approver at work may edit. */
  approveeditablecols?: string[]
  /** The data model has lost some of its fields. Pivoted rows can't be stored without them. */
  lacksfields?: boolean
}

export interface GridColumn extends ControlDescriptor {
  field?: string
  label?: string
  parentlabel?: string
  /** Its kind, which `fields/column-kinds.ts` describes. */
  coltype?: string
  /** What its values are shown as: see `fields/value-kinds.ts`. */
  viewtype?: unknown
  visible?: unknown
  /** A script or a step of an approval has hidden it: while it is off, neither its formula nor a phone's card shows it. */
  withheld?: boolean
  editable?: unknown
  /** The editor of its cells. */
  edittype?: EditType
  /** Its field holds one choice alone, and a comma in it is part of a text. */
  isSingle?: boolean
  /** Forms show dots in its field, and so do its cells. */
  isSecret?: boolean
  /** Anything but true: a cell must be filled. */
  allownull?: unknown
  autosum?: unknown
  /** Its numbers may be years or codes: they have no commas, unless a format is chosen for them. */
  ungrouped?: unknown
  width?: number | string
}

const containerLists = ['cols', 'headeritems', 'asideitems', 'mainitems'] as const

/** The lists of children that a walk goes into: `items` when the control has them, else the other containers. */
export function childLists(control: ControlDescriptor): ControlDescriptor[][] {
  if (control.items) return [control.items]
  return containerLists.flatMap((name) => (control[name] ? [control[name]] : []))
}

/** Every control of a design, depth first, each before its children. */
export function* walkControls(controls: readonly ControlDescriptor[]): Generator<ControlDescriptor> {
  for (const control of controls) {
    yield control
    for (const children of childLists(control)) yield* walkControls(children)
  }
}

/** The same for what other clients or hands have stored, which may hold anything. */
export function* walkStored(controls: unknown): Generator<ControlDescriptor> {
  for (const control of recordsIn<ControlDescriptor>(controls)) {
    yield control
    for (const children of childLists(control)) yield* walkStored(children)
  }
}

export const recordsIn = <Item extends object>(list: unknown): Item[] =>
  Array.isArray(list) ? list.filter((item): item is Item => typeof item === 'object' && item !== null) : []

/** Its controls stand there once for each row of its data source, and edit the row. */
export const repeatsRows = ({ type, databind }: ControlDescriptor): boolean =>
  type === 'repeat' || (type === 'card' && isOn(databind))

/**
 * The controls that edit rows, with the body of these rows; those of grids are columns, and not among them. It takes all
 * controls of a design.
 */
export function rowControls(controls: Iterable<ControlDescriptor>): Map<ControlDescriptor, string> {
  const found = new Map<ControlDescriptor, string>()
  function note(list: unknown, body: string): void {
    for (const control of recordsIn<ControlDescriptor>(list)) {
      found.set(control, body)
      // What stands in another such card edits the rows of that one.
      if (!repeatsRows(control)) for (const children of childLists(control)) note(children, body)
    }
  }
  for (const card of controls) {
    if (repeatsRows(card)) note(card.cols, String(card.datasource ?? '').toLowerCase())
  }
  return found
}

/** Switches of designs are stored as numbers, texts or booleans. */
export function isOn(flag: unknown): boolean {
  return flag === true || flag === 'true' || String(flag) === '1'
}

/** Switched off by its design: what is not there is on. */
export function isOff(value: unknown): boolean {
  return value !== undefined && value !== null && !isOn(value)
}

/**
 * The column that stands for a field where nothing but the field is known: the first one that is shown, and only without
 * any a hidden one. A link that shows a field too doesn't stand for it.
 */
export function columnsByField(
  columns: readonly GridColumn[],
  isShown = ({ visible }: GridColumn) => !isOff(visible),
): Record<string, GridColumn> {
  const rank = (column: GridColumn) => (holdsData(column) ? 2 : 0) + Number(isShown(column))
  const found = new Map<string, GridColumn>()
  for (const column of columns) {
    if (!column.field) continue
    const other = found.get(column.field)
    if (!other || rank(column) > rank(other)) found.set(column.field, column)
  }
  return Object.fromEntries(found)
}

/** The first of the choices that a new control offers until its designer has written others. */
export const firstChoice = 'Option 1'
