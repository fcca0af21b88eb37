import type { LostFields } from '../../common/wire/record'
import type { Db } from '../core/database'
import { bodyTableOf, rowColumns, tableOf, type DataModel, type ModelField } from './model'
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
      (model.bodies ?? []).map((body) => [body.name, lostIn(bodyTableOf(body), rowColumns, body.fields)]),
    ),
  }
}
