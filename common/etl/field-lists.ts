import { isEmptyText } from '../blank'
import type { EtlMeta, FieldRecord } from './process'
import { inOrder } from './sources'

/** A column as the server reads it from a table, a query or a procedure. */
export interface SchemaColumn {
  cfieldname: string
  cdbtype: string
}

type Fields = readonly FieldRecord[]

const step = 10
const numbered = (fields: Fields): FieldRecord[] =>
  fields.map((field, place) => ({ ...field, sortno: step * (place + 1) }))

/** A field as another node takes it over: the marks of the grid that has shown it stay behind. */
export const taken = (field: FieldRecord): FieldRecord =>
  Object.fromEntries(
    Object.entries(field).filter(([key]) => !key.startsWith('sys_zolva')),
  ) as unknown as FieldRecord

/** Adds the columns that no field comes from, and removes the fields whose column is gone. */
export function mergeSchema(fields: Fields, columns: readonly SchemaColumn[]): FieldRecord[] {
  const known = new Set(fields.map(({ orifieldname }) => orifieldname))
  const types = new Map(columns.map(({ cfieldname, cdbtype }) => [cfieldname, cdbtype]))
  const added = [...types]
    .filter(([name]) => !known.has(name))
    .map(([name, dbtype]) => ({ orifieldname: name, fieldname: name, dbtype, fieldtitle: '', digital: '' }))
  return [...fields.filter(({ orifieldname }) => types.has(orifieldname ?? '')), ...numbered(added)]
}

/** The fields of an output after those of its source. What the user has made of the ones that stay, stays. */
export function mergeOutput(
  { name, fields = [] }: Pick<EtlMeta, 'name' | 'fields'>,
  source: Fields,
): FieldRecord[] {
  const isResult = name === 'dataout'
  const taking = (field: FieldRecord): FieldRecord => ({
    ...taken(field),
    ...(isResult && { orifieldname: field.fieldname }),
  })
  if (!fields.length) return source.map((field) => completed(name, taking(field)))
  const sourceOf = (field: FieldRecord) => (isResult ? field.orifieldname : field.fieldname)
  const offered = new Set(source.map(({ fieldname }) => fieldname))
  const known = new Set(fields.map(sourceOf))
  return [
    ...fields.filter((field) => offered.has(sourceOf(field) ?? '')),
    ...source.filter(({ fieldname }) => !known.has(fieldname)).map(taking),
  ]
}

function completed(name: string, field: FieldRecord): FieldRecord {
  if (name === 'excelout' || name === 'csvout')
    return { ...field, width: isEmptyText(field.width) ? 26 : field.width }
  return { ...field, tofieldname: isEmptyText(field.tofieldname) ? field.fieldname : field.tofieldname }
}

/** Adds the fields that an aggregate doesn't have yet. None goes. */
export function mergeSums(fields: Fields, source: Fields): FieldRecord[] {
  const known = new Set(fields.map(({ orifieldname }) => orifieldname))
  const added = source
    .filter(({ fieldname }) => !known.has(fieldname))
    .map(({ fieldname, fieldtitle, dbtype }) => ({
      orifieldname: fieldname,
      fieldname,
      bgroup: '否',
      fieldtitle,
      dbtype,
      sumtype: '',
    }))
  return [...fields, ...added]
}

/** The fields that rows can be sorted by. One that comes later doesn't change an order that stands. */
export function mergeSorts(fields: Fields, source: Fields): FieldRecord[] {
  const sorttype = fields.length ? '' : 'asc'
  const offered = new Set(source.map(({ fieldname }) => fieldname))
  const known = new Set(fields.map(({ fieldname }) => fieldname))
  return [
    ...fields.filter(({ fieldname }) => offered.has(fieldname)),
    ...source
      .filter(({ fieldname }) => !known.has(fieldname))
      .map(({ fieldname, fieldtitle, dbtype }) => ({ fieldname, fieldtitle, dbtype, sorttype })),
  ]
}

/** The fields of joins and unions are those of their inputs. Names that later nodes know and order numbers stay. */
export function mergeInputs(fields: Fields, source: Fields): FieldRecord[] {
  const known = new Map(fields.map((field) => [field.orifieldname, field]))
  let last = Math.max(0, ...fields.map(({ sortno }) => Number(sortno) || 0))
  const merged = source.map((field) => {
    const own = known.get(field.orifieldname)
    if (own) return { ...field, fieldname: own.fieldname, sortno: own.sortno }
    return { ...field, sortno: (last += step) }
  })
  return inOrder(merged)
}

/** What a union delivers: the fields of its first input. */
export const getUnionFields = (source: Fields = [], fields: Fields = []): FieldRecord[] =>
  mergeInputs(
    fields,
    inOrder(source).map((field) => ({ ...taken(field), orifieldname: field.fieldname })),
  )

/** A field that is written by hand. */
export const newField = (fields: Fields): FieldRecord => ({
  fieldname: '',
  fieldtitle: '',
  sortno: step * (fields.length + 1),
})
