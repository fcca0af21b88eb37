/** What names a file: whoever stores, checks, shows, copies or removes files asks here which records they belong to. */
import { companyOf } from '../company/company'
import { bodyTableOf, tableOf, type DataModel, type ModelBody } from '../company/model'
import type { Db } from '../core/database'
import { quoteName } from '../core/quote-name'
import type { FileOwner, FileRow } from './owners'

/** A column in which a head or the rows of a body name files. */
interface Place {
  owner: DataModel | ModelBody
  table: string
  name: string
  /** The name as SQL. */
  column: string
  /** Where the table has the record's key. */
  record: 'keyid' | 'headid'
}

/** Files of a class have no field of their own. A row lists them by the key in this one, as the form does for a head. */
const classField = 'vofileid'

/** The columns that can name files of a field: with the key that these are filed under, or with their stored names. */
export function placesOf(model: DataModel, field: string): Place[] {
  const name = field || classField
  const has = ({ fields }: Pick<DataModel, 'fields'>) => fields.some((one) => one.name === name)
  const place = { name, column: quoteName(name) }
  const bodies = (model.bodies ?? []).filter(has)
  return [
    ...(has(model) ? [{ ...place, owner: model, table: tableOf(model), record: 'keyid' } as const] : []),
    ...bodies.map((owner) => ({ ...place, owner, table: bodyTableOf(owner), record: 'headid' }) as const),
  ]
}

/** What a field, a cell or an address names: by the file's id, its stored name, or the key that it has to itself. */
export const fileNamed = (db: Db, name: string): FileRow | undefined =>
  db.one<FileRow>('select * from files where id = ?1 or stored_name = ?1', name) ??
  db.one<FileRow>(
    "select * from files where record_key = ? and field <> '' order by created desc limit 1",
    name,
  )

type Named = FileOwner & { stored_name?: string }

/** The records that name a file in a field or a row. Copies name the same one. */
function recordsNaming(db: Db, { model, field, record_key, stored_name = '' }: Named): string[] {
  const known = companyOf(db).models.get(model)
  const found = (known ? placesOf(known, field) : []).flatMap(({ table, column, record }) =>
    db.all<{ key: string }>(
      `select distinct ${record} as key from ${table} where ${column} in (?, ?) and ${column} <> ''`,
      record_key,
      stored_name,
    ),
  )
  return [...new Set(found.map(({ key }) => key))]
}

/** Those records, and the one whose own key the file is filed under. */
export function holdersOf(db: Db, file: Named): string[] {
  const model = companyOf(db).models.get(file.model)
  const own = model && db.one(`select 1 from ${tableOf(model)} where keyid = ?`, file.record_key)
  return [...new Set([...(own ? [file.record_key] : []), ...recordsNaming(db, file)])]
}
