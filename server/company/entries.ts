import { sourceTypes } from '../../common/fields/source-types'
import { columnFor, columnTypeOf, isNumber, type ModelField } from './model'
import type { Source } from './source'

/** A list as a form's data set: its rows are found under the list's name. */
export function listEntry({ name, identity, fields }: Source) {
  const kinds = byName(fields, filterChoices)
  return {
    TargetCode: name,
    Items: kinds,
    bodyitems: [
      {
        name,
        identity,
        item: byName(fields, itemOf),
        fields: kinds,
        precisionitem: byName(fields, precisionOf),
      },
    ],
  }
}

/** A reference type as a form's data set: its rows are found under the code of the data set, in small letters. */
export function referEntry({ name, identity, fields }: Source, code: string) {
  const rows = {
    name: code.toLowerCase(),
    identity,
    item: byName(fields, itemOf),
    fields: byName(fields, filterChoices),
  }
  return { ReferType: name, bodyitems: [rows] }
}

function byName<Value>(fields: Source['fields'], valueOf: (field: ModelField) => Value | undefined) {
  const entries = [...fields.values()].map((field) => [field.name, valueOf(field)] as const)
  return Object.fromEntries(entries.filter(([, value]) => value !== undefined))
}

function itemOf(field: ModelField) {
  return {
    field: field.name,
    title: field.title,
    dbtype: columnTypeOf(field),
    precision: String(field.precision ?? -1),
    ...(field.type === 'flag' && { type: 'flag' }),
  }
}

/** What filters offer for a field: its choices, a reference list, or nothing but an input. */
function filterChoices(field: ModelField): string {
  const { name, title, choices, refer } = field
  if (choices) return `枚举$${choices.map((choice) => JSON.stringify(choice)).join(',')}`
  const column = columnFor(field, name)
  return refer && column ? `参照$${refer.type}$${column}` : title
}

function precisionOf(field: ModelField) {
  return isNumber(field) && field.precision !== undefined
    ? { dbtype: sourceTypes.number, precision: String(field.precision) }
    : undefined
}
