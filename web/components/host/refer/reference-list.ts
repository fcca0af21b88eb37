import { isOn, type ControlDescriptor, type GridColumn } from '@common/design'
import { fieldOf } from '@common/fields/field'
import type { BodyItem, FormHost } from '../host'
import { headInputsOf } from '../parts'
import { keyColumn, referPairs, type ReferPair } from '.'

/** A field whose value stands for a row of a reference list. */
export interface Reference {
  field: string
  refertype: string
  pairs: ReferPair[]
  /** The column that the value is looked up in. */
  column: string | undefined
  /** A value that the list doesn't know empties what the reference fills. */
  autocheck: boolean
}

/** Items say `reftype`, controls and columns `refertype`. */
interface Settings {
  reftype?: unknown
  refertype?: unknown
  referfield?: unknown
  retfield?: unknown
  autocheck?: unknown
}

function referenceOf(field: string, settings: Settings): Reference {
  const pairs = referPairs(settings.referfield, settings.retfield)
  return {
    field,
    refertype: String(settings.reftype ?? settings.refertype ?? ''),
    pairs,
    column: keyColumn(pairs, field),
    autocheck: isOn(settings.autocheck),
  }
}

/** The references of the listed head fields, or of all that the data model declares. */
export function headReferences(
  host: Pick<FormHost, 'headitems' | 'headInputs'>,
  fields?: readonly string[] | null,
): Reference[] {
  const { headitems } = host
  const names = fields ?? Object.keys(headitems)
  return names.flatMap((field) => {
    const item = headitems[field]
    if (isOn(item?.brefer)) return [referenceOf(field, item ?? {})]
    const control = fields ? headInputsOf(host).find((control) => isRefer(control, field)) : undefined
    return control ? [referenceOf(field, control.options ?? {})] : []
  })
}

/** What a reference control looks its default up by, which is as if it had been typed. */
export function typedReference({ field = '', options = {} }: ControlDescriptor): Reference {
  const reference = referenceOf(field, options)
  const column = String(options.keyfield ?? '') || reference.column
  // A new control has no list yet.
  return { ...reference, column: reference.refertype ? column : undefined }
}

const isRefer = (control: ControlDescriptor, field: string) =>
  control.field === field && fieldOf(control).holds === 'reference'

/** The references of a body's fields: the data model's own, else those of the grid's editable columns. */
export function bodyReferences(
  items: Record<string, BodyItem>,
  columns: readonly GridColumn[],
  fields?: readonly string[] | null,
): Reference[] {
  const names = Object.keys(items).filter((field) => fields?.includes(field) ?? true)
  return names.flatMap((field) => {
    const item = items[field]
    if (isOn(item?.brefer)) return [referenceOf(field, item ?? {})]
    const column = columns.find((column) => isRefer(column, field) && fieldOf(column).isOpen)
    return column ? [referenceOf(field, fieldOf(column).settings)] : []
  })
}
