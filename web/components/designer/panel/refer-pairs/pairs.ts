import { textOf } from '@/lib/format/text'
import type { DataSourceField } from '../../core/data-source'
import { valueAt } from '../conditions'
import type { Panel } from '../panel'
import type { PanelRow, Target } from '../rows'

/** A column of a reference's list, and the field that takes its value. */
export type Pair = { column: string; field: string }

const listed = (text: unknown) => (textOf(text) ? textOf(text).split(',') : [])

/** For names with commas between them. The keys for Chinese write others. */
export const namesRow = (label: string, path: string): PanelRow => ({
  label,
  path,
  afterTyping(target, panel) {
    const names = textOf(valueAt(target, path))
    if (names.includes('，')) panel.edit(target, path, names.replaceAll('，', ','))
  },
})

/** The two lists of a reference as pairs, also where one is longer. */
export function pairsOf({ referfield, retfield }: Target): Pair[] {
  const [columns, fields] = [listed(referfield), listed(retfield)]
  return Array.from({ length: Math.max(columns.length, fields.length) }, (_, place) => ({
    column: columns[place]?.trim() ?? '',
    field: fields[place]?.trim() ?? '',
  }))
}

export const listsOf = (pairs: readonly Pair[]) => ({
  referfield: pairs.map(({ column }) => column).join(','),
  retfield: pairs.map(({ field }) => field).join(','),
})

/** The settings for another reference, which may lack what the one before had, and the columns that went with it. */
export function fitted(
  settings: Target,
  field: unknown,
  columns: ReadonlySet<string>,
): { settings: Target; gone: string[] } {
  const pairs = pairsOf(settings)
  const kept = pairs.filter(({ column }) => !column || columns.has(column))
  const keyfield = columns.has(textOf(settings.keyfield))
    ? settings.keyfield
    : (kept.find((pair) => pair.field === field)?.column ?? '')
  const gone = pairs.filter((pair) => !kept.includes(pair)).map(({ column }) => column)
  return { settings: { ...listsOf(kept), keyfield }, gone }
}

const isColumn = (target: Target) => 'edittype' in target

/** The fields that a reference can fill: those of its record, its filters or its row. */
export function takersOf(target: Target, panel: Panel): readonly DataSourceField[] {
  return isColumn(target) ? panel.fieldsOf(panel.config.datasource) : panel.bindableFields
}

/** What the data model says of the bound field, where that is filled from the same reference. */
export function modelSettings(target: Target, path: string, panel: Panel): Target | undefined {
  const type = textOf(valueAt(target, `${path}.refertype`)).toLowerCase()
  const known = takersOf(target, panel).find(({ field }) => field && field === target.field)
  const settings = known && (valueAt(known, path) as Target | undefined)
  return type && settings?.referfield && textOf(settings.refertype).toLowerCase() === type
    ? settings
    : undefined
}
