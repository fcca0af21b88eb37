import { isBlank } from '@common/blank'
import {
  childLists,
  isOn,
  recordsIn,
  rowControls,
  walkControls,
  type ControlDescriptor,
  type FormDesign,
  type GridColumn,
} from '@common/design'
import { holdsData } from '@common/fields/column-kinds'
import { fieldOf } from '@common/fields/field'
import { fieldPath } from '@common/following-fields'
import type { DataModelTable } from '@common/wire/data-model'
import { mayBeFilled } from './lost-sources'
import { isGrid, isHidden, titleOf } from './tree'

/** Titles of what people have to fill in, or of what is filled for them, by the paths of its fields: "lines.price". */
export type Demands = ReadonlyMap<string, string>

/** The inputs that people can get to see, also on phones, and the columns of grids, each with the path of its field. */
function* inputsIn(list: readonly ControlDescriptor[]): Generator<[path: string, input: ControlDescriptor]> {
  const rows = rowControls(walkControls(list))
  function* walk(controls: readonly ControlDescriptor[]): Generator<[string, ControlDescriptor]> {
    for (const control of controls) {
      const { field, mobilehidden, datasource = '' } = control
      if (isHidden(control) || isOn(mobilehidden)) continue
      if (isGrid(control))
        for (const column of recordsIn<GridColumn>(control.cols).filter(holdsData))
          yield [fieldPath(datasource.toLowerCase(), column.field ?? ''), column]
      else {
        if (field && !isOn(control.isfilter)) yield [fieldPath(rows.get(control) ?? '', field), control]
        for (const children of childLists(control)) yield* walk(children)
      }
    }
  }
  yield* walk(list)
}

export const demandsIn = ({ list }: FormDesign): Demands =>
  new Map(
    [...inputsIn(list)]
      .filter(([, input]) => fieldOf(input).isRequired && fieldOf(input).isOpen)
      .map(([path, input]) => [path, titleOf(input)]),
  )

/** The fields that formulas of columns and references fill. Without them sums stay 0, and codes stand beside other names. */
export function filledIn({ list }: FormDesign): Demands {
  const inputs = [...inputsIn(list)]
  const titles = new Map(inputs.map(([path, input]) => [path, titleOf(input)]))
  return new Map(
    inputs.flatMap(([path, input]) => {
      const { field = '', formula, targetfield } = input
      const computed = isBlank(formula) ? [] : [isBlank(targetfield) ? field : String(targetfield)]
      return [...computed, ...fieldOf(input).filledFields].filter(Boolean).map((name) => {
        const filled = path.slice(0, path.length - field.length) + name
        return [filled, titles.get(filled) ?? name] as const
      })
    }),
  )
}

/**
 * The titles of what was filled before and isn't now, though neither a reference nor a script may fill it. Without their grid
 * there are no lines.
 */
function lostIn(before: Demands, design: FormDesign, now: ReadonlySet<string>): string[] {
  const paths = Array.from(inputsIn(design.list), ([path]) => path)
  const isLost = (path: string) => {
    const [field = '', body = ''] = path.split('.').reverse()
    const isThere = paths.some((other) => other.startsWith(body && `${body}.`))
    return isThere && !now.has(path) && !mayBeFilled(design, field)
  }
  return [...before].flatMap(([path, title]) => (isLost(path) ? title : []))
}

/** What nothing in the design fills any more. */
export const lostFilled = (before: Demands, design: FormDesign): string[] =>
  lostIn(before, design, new Set(filledIn(design).keys()))

/**
 * What people had to fill in before, and what new records lack from now on: its input is deleted, hidden or has another field.
 * Whoever no longer demands it in its place has meant that.
 */
export function lostDemands(
  before: Demands,
  design: FormDesign,
  tables: readonly DataModelTable[],
): string[] {
  const filled = new Set([
    ...tables.flatMap(({ given = [] }) => given),
    ...[...walkControls(design.list)].flatMap(({ field, options }) =>
      isBlank(options?.defaultValue) ? [] : field,
    ),
  ])
  const byOthers = [...before.keys()].filter((path) => filled.has(path.split('.').at(-1)))
  return lostIn(
    before,
    design,
    new Set([...byOthers, ...Array.from(inputsIn(design.list), ([path]) => path)]),
  )
}
