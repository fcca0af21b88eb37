import { companyOf, placeIn, type Company } from '../company/company'
import { sectionsOf, type ModelField } from '../company/model'
import { valueChecks } from '../company/shapes'
import type { Db } from '../core/database'
import { quoteName } from '../core/quote-name'
import { StartFailure } from '../core/start-failure'

interface TypedField {
  table: string
  name: string
  type: ModelField['type']
}

/**
 * Notes the types of all fields. One whose column stays the same may get another type, such as a text that becomes a
 * date, as long as its data fits; other columns can't be changed at all, and `openDatabase` says so.
 */
export function takeTypes(db: Db): void {
  const company = companyOf(db)
  const fields = typedFields(company)
  const stored = db.all<{ field: string; type: string }>('select field, type from field_types')
  const former = new Map(stored.map(({ field, type }) => [field, type]))
  for (const field of fields) {
    const name = `${field.table}.${field.name}`
    const before = former.get(name)
    if (before && before !== field.type)
      checkValues(db, field, `${placeIn(company, name)} was a ${before}, and`)
  }
  db.run(
    'insert or replace into field_types (field, type) select value ->> 0, value ->> 1 from json_each(?)',
    JSON.stringify(fields.map(({ table, name, type }) => [`${table}.${name}`, type])),
  )
}

const typedFields = ({ models }: Company): TypedField[] =>
  [...models.values()]
    .flatMap(sectionsOf)
    .flatMap(({ table, fields }) => fields.map(({ name, type }) => ({ table, name, type })))

function checkValues(db: Db, { table, name, type }: TypedField, place: string): void {
  const column = quoteName(name)
  const values = db.all(`select distinct ${column} as value from ${table} where ${column} <> ''`)
  try {
    for (const { value } of values) valueChecks[type](value, place)
  } catch (error) {
    throw new StartFailure(
      `${(error as Error).message}, which its records hold: give the field back its type, or a new name`,
    )
  }
}
