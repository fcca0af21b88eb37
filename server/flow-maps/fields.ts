/*
 * Flattens a model into one list: the head's fields first, then those of each body, with the title
 * of their table. Only the head's key field gets bkey; other entries lack the property altogether.
 */
import type { ListedField } from '../../common/flow/map'
import { columnTypeOf, type DataModel, type ModelField } from '../company/model'

const listed = (field: ModelField, table: string, isHead: boolean): ListedField => ({
  cfieldname: field.name,
  cdescription: field.title,
  ctabtext: table,
  bhead: isHead ? '是' : '否',
  cdbtype: columnTypeOf(field),
})

/** The fields of a model's head and bodies, as flow designers know them. */
export const listedFields = ({ title, key, fields, bodies = [] }: DataModel): ListedField[] => [
  ...fields.map((field) => ({
    ...listed(field, title, true),
    ...(field.name === key && { bkey: '是' }),
  })),
  ...bodies.flatMap((body) => body.fields.map((field) => listed(field, body.title, false))),
]
