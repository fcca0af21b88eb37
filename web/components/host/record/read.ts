import { isBlank } from '@common/blank'
import { isOn, type ControlDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { holdsNumbers } from '@common/fields/source-types'
import type { RecordData } from '@common/wire/record'
import { valuesIn, type KnownCodes } from '@common/values-in'
import { gridsOf, lineInputsOf } from '../bodies'
import type { BodyItem, HeadItem, Host, Row } from '../host'
import { headInputsOf } from '../parts'
import { withNumbers } from './field-values'

type Model = Pick<Host, 'headitems' | 'bodyitems' | 'headInputs' | 'lineInputs' | 'gridControls'>

export function isRecordData(data: unknown): boolean {
  return typeof data === 'object' && data !== null && !Array.isArray(data)
}

/** The values of a record, all plain, so that they can be set on the shown one in one go. */
export function readRecord(model: Model, bodies: readonly string[], data: RecordData): Row {
  const { head = [], ...lists } = data
  const items = headItemsOf(model)
  return numbersRead(model, {
    ...Object.fromEntries(bodies.map((body) => [body, []])),
    ...lists,
    ...(head[0] ? headValues(items, head[0]) : emptyHead(items)),
  })
}

/** The same record with numbers in its number fields, where servers and older drafts may have texts. */
export function numbersRead<Values extends Row>(model: Model, values: Values): Values {
  const bodies = Object.entries(model.bodyitems).flatMap(([name, { items }]) => {
    const rows = values[name]
    if (!Array.isArray(rows)) return []
    const columns = gridsOf(model, name).flatMap(({ cols }) => cols)
    const numbers = withTyped(items, [...columns, ...lineInputsOf(model, name)])
    return [[name, (rows as Row[]).map((row) => withNumbers(numbers, row))]]
  })
  return withNumbers(headItemsOf(model), { ...values, ...(Object.fromEntries(bodies) as Row) })
}

function headItemsOf(model: Model): Record<string, HeadItem> {
  return withTyped(
    model.headitems,
    headInputsOf(model).filter(({ isfilter }) => !isOn(isfilter)),
  )
}

/** Fields that numbers are typed into hold numbers, whatever their columns are made for. */
function withTyped<Item extends HeadItem | BodyItem>(
  items: Record<string, Item>,
  inputs: readonly ControlDescriptor[],
): Record<string, Item> {
  const numbers = inputs.flatMap((input) => {
    const { field = '' } = input
    const item = items[field]
    return item && fieldOf(input).holds === 'number' ? [[field, { ...item, dbtype: 'number' }] as const] : []
  })
  return { ...items, ...Object.fromEntries(numbers) }
}

/** The values of a head as the page has them. */
export function headValues(items: Record<string, HeadItem>, row: Row): Row {
  return mapItems(items, (item, field) => {
    const value = row[field]
    if (holdsList(item)) return listOf(value)
    return holdsNumbers(item) && (value === null || value === '') ? undefined : value
  })
}

/** The values of a field that holds several, as servers and designs write them. */
export const listOf = (value: unknown, codes?: KnownCodes): string[] =>
  isBlank(value) ? [] : valuesIn(String(value), codes)

function emptyHead(items: Record<string, HeadItem>): Row {
  return mapItems(items, (item) => (holdsList(item) ? [] : ''))
}

export function holdsList({ type }: HeadItem): boolean {
  return type !== 'string'
}

export function mapItems(
  items: Record<string, HeadItem>,
  value: (item: HeadItem, field: string) => unknown,
): Row {
  return Object.fromEntries(Object.entries(items).map(([field, item]) => [field, value(item, field)]))
}
