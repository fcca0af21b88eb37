import type { LostFields } from '../../common/wire/record'
import type { Db } from '../core/database'
import { companyOf } from './company'
import { bodyTableOf, rowColumns, tableOf, type DataModel, type ModelBody, type ModelField } from './model'
import { ownNames } from './tables'

/** Tables keep the columns of fields that their models have lost. Forms may read them, and nobody writes there. */
export function lostFieldsOf(db: Db, model: DataModel): LostFields {
  const lostIn = (table: string, own: readonly string[], fields: readonly ModelField[]) => {
    const known = new Set([...own, ...fields.map(({ name }) => name)])
    return db
      .all<{ name: string }>('select name from pragma_table_xinfo(?)', table)
      .flatMap(({ name }) => (known.has(name) ? [] : name))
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
    .all<{ name: string }>(
      `select tables.name from sqlite_master tables join pragma_foreign_key_list(tables.name) link
       where type = 'table' and tables.name glob 'vb_*' and link."table" = ?`,
      tableOf(model),
    )
    .flatMap(({ name }) => (known.has(name) ? [] : { name: name.replace('vb_', ''), fields: [] }))
}
