import type { LostFields } from '../../common/wire/record'
import type { Db } from '../core/database'
import { companyOf } from './company'
import {
  bodyTableOf,
  rowColumns,
  tableOf,
  withFields,
  type DataModel,
  type ModelBody,
  type ModelField,
} from './model'
import { ownNames } from './tables'

/**
 * Tables keep the columns of fields that their models have lost. Forms that were designed before go on reading them, and
 * write there what they compute. Nobody enters anything.
 */
export function lostFieldsOf(db: Db, model: DataModel): LostFields {
  const lostIn = (table: string, own: readonly string[], fields: readonly ModelField[]) => {
    const known = new Set([...own, ...fields.map(({ name }) => name)])
    return db.list('select name from pragma_table_xinfo(?)', table).filter((name) => !known.has(name))
  }
  return {
    head: lostIn(
      tableOf(model),
      [...ownNames, ...(model.bodies ?? []).map(({ name }) => name)],
      model.fields,
    ),
    bodies: Object.fromEntries(
      [...(model.bodies ?? []), ...lostBodies(db, model)].map((body) => [
        body.name,
        lostIn(bodyTableOf(body), rowColumns, body.fields),
      ]),
    ),
  }
}

/** Their tables still belong to the model's, and no model has them. */
function lostBodies(db: Db, model: DataModel): Pick<ModelBody, 'name' | 'fields'>[] {
  const known = new Set(
    [...companyOf(db).models.values()].flatMap(({ bodies = [] }) => bodies.map(bodyTableOf)),
  )
  return db
    .list(
      `select tables.name from sqlite_master tables join pragma_foreign_key_list(tables.name) link
       where type = 'table' and tables.name glob 'vb_*' and link."table" = ?`,
      tableOf(model),
    )
    .flatMap((name) => (known.has(name) ? [] : { name: name.replace('vb_', ''), fields: [] }))
}

/**
 * The model as pages know it, which close the inputs of lost fields and go on computing what they hold: with all of them, or
 * with those that a page has `closed`.
 */
export function withLostFields(db: Db, model: DataModel, closed?: LostFields): DataModel {
  const lost = lostFieldsOf(db, model)
  const typed = (table: string, names: readonly string[] = [], known?: readonly string[]): ModelField[] =>
    names
      .filter((name) => !closed || known?.includes(name))
      .map((name) => ({ name, title: name, type: typeOf(db, table, name) }))
  const lostIn = (body: string, { head, bodies }: LostFields) => (body ? bodies[body] : head)
  return withFields(model, ({ body, table, fields }) => [
    ...fields,
    ...typed(table, lostIn(body, lost), closed && lostIn(body, closed)),
  ])
}

/** As the last start that had the field noted it. What was lost before is told by its column as far as it needs be. */
function typeOf(db: Db, table: string, name: string): ModelField['type'] {
  const noted = db.value<ModelField['type']>(
    'select type from field_types where field = ?',
    `${table}.${name}`,
  )
  if (noted) return noted
  const column = db.one<{ type: string; notnull: number }>(
    'select lower(type) as type, "notnull" from pragma_table_xinfo(?) where name = ?',
    table,
    name,
  )
  if (column?.type === 'text') return 'text'
  return column?.notnull ? 'flag' : 'number'
}
