import { say } from '../../common/sentence'
import { refuse } from '../core/operation'
import { bodyTableOf, tableOf, type DataModel, type ModelBody, type ModelField } from './model'
import { recordFields } from './tables'
import { columnOf } from './where'

export interface FieldPlace {
  field: ModelField
  /** Nothing for the head. */
  body?: ModelBody
}

/** The field of a name, where nobody says of which table: the head's comes first. */
export function findPlace(model: DataModel, name: string): FieldPlace | undefined {
  const head = recordFields(model).get(name)
  if (head) return { field: head }
  for (const body of model.bodies ?? []) {
    const field = body.fields.find((each) => each.name === name)
    if (field) return { field, body }
  }
  return undefined
}

export const knownPlace = (model: DataModel, name: string): FieldPlace =>
  findPlace(model, name) ?? refuse(say`${model.title}没有字段[${name.slice(0, 100)}]`)

/** Selects the records of a model, as `record`, with these fields under names of their own: a row for each of their lines. */
export function valuesAt(model: DataModel, places: ReadonlyMap<string, FieldPlace>, where = '1'): string {
  const columns = ['head.keyid as record']
  const tables = new Set<string>()
  for (const [name, { field, body }] of places) {
    const table = body ? bodyTableOf(body) : 'head'
    if (body) tables.add(table)
    columns.push(`${table}.${columnOf(field)} as ${name}`)
  }
  const joins = [...tables].map((table) => `join ${table} on ${table}.headid = head.keyid`)
  return `select ${columns.join(', ')} from ${tableOf(model)} head ${joins.join(' ')} where ${where}`
}
