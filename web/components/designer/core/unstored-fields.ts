import {
  childLists,
  isOn,
  repeatsRows,
  rowControls,
  walkControls,
  type ControlDescriptor,
} from '@common/design'
import { holdsData } from '@common/fields/column-kinds'
import { fieldOf } from '@common/fields/field'
import { splitFilterKey } from '@common/filter-key'
import { shortened } from '@common/shortened'
import { shows } from '@/components/host/bodies'
import { commonFields } from '@/components/host/record-names'
import { getLang, listed } from '@/lib/translation'
import { pairsOf } from '../panel/refer-pairs/pairs'
import type { DataSource } from './data-source'
import { titleOf } from './tree'

/** The names that one place of a design can store; nothing where that is not known, or where no record is edited. */
type Fields = ReadonlySet<unknown> | undefined

/**
 * The inputs and grid columns whose field the data model lacks: they take what is entered, and no save stores it. So do
 * filters that belong to no field of a list. Names count letter for letter, as they do when a record is saved.
 */
export function findUnstored(
  controls: readonly ControlDescriptor[],
  dataSources: readonly DataSource[],
): ControlDescriptor[] {
  const isLostFilter = lostFilters(dataSources)

  function* walk(list: readonly ControlDescriptor[], fields: Fields): Generator<ControlDescriptor> {
    for (const control of list) {
      if (control.type === 'table') {
        const known = rowFields(control, dataSources)
        yield* (control.cols ?? []).filter((column) => holdsData(column) && lacks(known, column))
        continue
      }
      if (isOn(control.isfilter) ? isLostFilter(control) : isInput(control) && lacks(fields, control))
        yield control
      const inside = repeatsRows(control) ? rowFields(control, dataSources) : fields
      for (const children of childLists(control)) yield* walk(children, inside)
    }
  }
  return [...walk(controls, headFields(dataSources))]
}

/** The inputs and columns whose reference has names without a partner, or would fill fields that there aren't. */
export function withLostPairs(
  controls: readonly ControlDescriptor[],
  dataSources: readonly DataSource[],
): ControlDescriptor[] {
  const isLost = (inputs: readonly ControlDescriptor[], fields: Fields) => (input: ControlDescriptor) => {
    const { holds, settings } = fieldOf(input)
    if (holds !== 'reference' || isOn(input.isfilter)) return false
    const others = inputs.map(({ field }) => field)
    return pairsOf(settings).some(
      ({ column, field }) => !column || !field || (lacks(fields, { field }) && !others.includes(field)),
    )
  }
  const all = [...walkControls(controls)]
  const rowInputs = rowControls(all)
  const head = all.filter((control) => control.type && !rowInputs.has(control))
  return [
    ...head.filter(isLost(head, headFields(dataSources))),
    ...head.flatMap((grid) => {
      const rows = dataSources.filter(({ type, sourcecode }) => type === 'vobody' && shows(grid, sourcecode))
      const { cols = [] } = grid
      return grid.type === 'table' && rows.length ? cols.filter(isLost(cols, storedFields(rows))) : []
    }),
  ]
}

/** What the designer reads about them, or "". */
export function unstoredText(controls: readonly ControlDescriptor[]): string {
  const filters = controls.filter(({ isfilter }) => isOn(isfilter))
  const others = controls.filter((control) => !filters.includes(control))
  const names = (found: readonly ControlDescriptor[]) => found.map(({ field = '' }) => field)
  return [
    textAbout('字段 {0} 不在数据模型中，不会保存', names(others)),
    textAbout('查询条件 {0} 不对应列表的任何字段，不起作用', names(filters)),
  ]
    .filter(Boolean)
    .join('; ')
}

/** A text about a few of these names or controls, and how many they are; "" without any. */
export function textAbout(text: string, all: readonly (string | ControlDescriptor)[]): string {
  const names = [...new Set(all.map((one) => (typeof one === 'string' ? one : titleOf(one))))]
  if (!names.length) return ''
  const first = names.slice(0, 5).map((name) => shortened(name))
  const more = names.length > first.length ? ` … (${names.length})` : ''
  return getLang(text).replace('{0}', () => listed(first) + more)
}

/**
 * Filters go by a field of a list and the code of its data set. Scripts may read others, so only those count that begin
 * like one of a list, or end with its code.
 */
function lostFilters(dataSources: readonly DataSource[]): (control: ControlDescriptor) => boolean {
  const lists = dataSources.filter(
    ({ type, dscode, cols }) => type === 'filter' && dscode !== 'filter' && cols.length,
  )
  const known = new Set(lists.flatMap(({ cols }) => cols.map(({ field = '' }) => field)))
  const starts = lists.flatMap(({ dscode, cols }) =>
    cols.map(({ field = '' }) => field.slice(0, field.length - dscode.length)),
  )
  const codes = dataSources.flatMap(({ dscode, sourcecode }) => [dscode, sourcecode])
  return ({ field = '' }) => {
    if (known.has(field)) return false
    const named = splitFilterKey(field, codes)
    return named
      ? lists.some(({ dscode }) => dscode === named.code)
      : starts.some((start) => field.startsWith(start))
  }
}

export const fieldNames = (tables: readonly DataSource[]) =>
  tables.flatMap(({ cols }) =>
    cols.flatMap(({ field, Items = [] }) => [field, ...Items.map((item) => item.field)]),
  )

/** A model that is gone has no fields. */
export function storedFields(tables: readonly DataSource[]): Fields {
  const fields = fieldNames(tables)
  return fields.length ? new Set([...commonFields, ...fields]) : undefined
}

/** The fields of the record itself. */
export const headFields = (dataSources: readonly DataSource[]): Fields =>
  storedFields(dataSources.filter(({ type }) => type === 'vohead'))

/** The fields of the lines that a control edits. */
export const rowFields = (control: ControlDescriptor, dataSources: readonly DataSource[]): Fields =>
  storedFields(dataSources.filter(({ type, sourcecode }) => type === 'vobody' && shows(control, sourcecode)))

/** "product$category" shows what a reference knows, and stores nothing that people write there. */
function lacks(fields: Fields, input: ControlDescriptor): boolean {
  const { field } = input
  const isShown = field?.includes('$') && !fieldOf(input).isOpen
  return Boolean(fields && field && !isShown && !fields.has(field))
}

/** Its user fills the field. The files of a class belong to the record as a whole. */
function isInput(control: ControlDescriptor): boolean {
  const { holds = 'nothing', settings } = fieldOf(control)
  if (holds === 'file') return !isOn(settings.multiple)
  return control.type === 'step' || holds !== 'nothing'
}
