import { toRaw } from 'vue'
import { isBlank } from '@common/blank'
import {
  isOff,
  isOn,
  walkControls,
  type ControlDescriptor,
  type GridColumn,
  type TableDescriptor,
} from '@common/design'
import { fieldOf } from '@common/fields/field'
import { shownFields, shownInColumns, type ShownField } from '@common/shown-fields'
import { shownColumns, shownGrid } from './bodies'
import { columnTitles } from './column-names'
import type { Host, Row } from './host'
import { itemsOn } from './items'
import { headInputsOf, withParts } from './parts'

/** Filters and labels may have the fields of the record too, but nobody fills it there. */
export const recordInputsOf = (host: Host) =>
  headInputsOf(host).filter((input) => !isOn(input.isfilter) && fieldOf(input).holds !== 'nothing')

/**
 * The inputs that the user has on the page, also where a tab, panel or drawer has to be opened for them. Those
 * that are hidden, or stand in something hidden, are none.
 */
export function inputsOnPage(host: Host, inputs = recordInputsOf(host)): ControlDescriptor[] {
  const isHidden = hiddenOn(host)
  return inputs.filter((control) => !isHidden(control))
}

function hiddenOn(host: Host): (control: ControlDescriptor) => boolean {
  const hidden = new Set<ControlDescriptor>()
  for (const { hiddenControls } of itemsOn(host, false)) {
    for (const control of walkControls(hiddenControls)) hidden.add(toRaw(control))
  }
  return (control) => hidden.has(toRaw(control))
}

/** What grids show in their columns, formulas for the rows that are given. */
const columnsOn = (host: Host, rowsOf: (grid: ControlDescriptor) => readonly Row[]) => ({
  columnsOf: (grid: ControlDescriptor) => shownColumns(host, grid as TableDescriptor),
  titlesOf: columnTitles,
  textsOf: (grid: ControlDescriptor, column: GridColumn) =>
    shownGrid(host, grid as TableDescriptor)?.textsForPaper(column, rowsOf(grid)),
})

export const columnsOnPage = (host: Host, grid: TableDescriptor, rows: readonly Row[]): ShownField[] => [
  ...shownInColumns(
    grid,
    columnsOn(host, () => rows),
  ),
]

/** What the page shows of its record, whatever its scripts and its user have made of the design. */
export function fieldsOnPage(host: Host, linesOf: (grid: ControlDescriptor) => readonly Row[]): ShownField[] {
  const isHidden = hiddenOn(host)
  return withParts(host).flatMap(({ controls }) => [
    ...shownFields(controls.list, {
      // What lies in a closed tab isn't drawn yet.
      isHidden: (control) => isHidden(control) || isOff(control.visible),
      ...columnsOn(host, linesOf),
    }),
  ])
}

/** Lines share their descriptors, and scripts may give one a copy. */
export const identityOf = (control: ControlDescriptor) => control.key ?? toRaw(control)

/**
 * Tells which of the inputs are hidden in a single line. On other pages of a card nothing is drawn: there an input counts
 * as hidden that a formula may hide, or that is hidden in some line of this page, since nobody could fill it.
 */
export function hiddenInLines(host: Host): (line: Row, input: ControlDescriptor) => boolean {
  const drawn = new Map<Row, Set<unknown>>()
  for (const { formdata, hiddenControls } of itemsOn(host, true)) {
    const line = toRaw(formdata)
    if (!line) continue
    const found = drawn.get(line) ?? new Set()
    for (const control of walkControls(hiddenControls)) found.add(identityOf(control))
    drawn.set(line, found)
  }
  const hiddenSomewhere = new Set([...drawn.values()].flatMap((found) => [...found]))
  return (line, input) =>
    drawn.get(toRaw(line))?.has(identityOf(input)) ??
    (!isBlank(input.visibleformula) || hiddenSomewhere.has(identityOf(input)))
}
