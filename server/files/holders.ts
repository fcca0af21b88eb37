/** What names a file: whoever stores, checks, shows, copies or removes files asks here which records they belong to. */
import { companyOf } from '../company/company'
import { bodyTableOf, tableOf, type DataModel, type ModelBody } from '../company/model'
import type { Db } from '../core/database'
import { quoteName } from '../core/quote-name'
import type { FileOwner, FileRow } from './owners'

/** A column in which a head or the rows of a body name files. */
interface Place {
  table: string
  /** The name as SQL. */
  column: string
  /** Where the table has the record's key. */
  record: 'keyid' | 'headid'
}

/** Files of a class have no field of their own. A row lists them by the key in this one, as the form does for a head. */
const classField = 'vofileid'

/** Where a head or a row names the files of a field. */
export const namingField = (field: string): string => field || classField

/** The columns that can name files of a field: with the key that these are filed under, or with their stored names. */
export function placesOf(model: DataModel, field: string): Place[] {
  const name = namingField(field)
  const has = ({ fields }: Pick<DataModel | ModelBody, 'fields'>) => fields.some((one) => one.name === name)
  const column = quoteName(name)
  return [
    ...(has(model) ? [{ column, table: tableOf(model), record: 'keyid' } as const] : []),
    ...(model.bodies ?? [])
      .filter(has)
      .map((body) => ({ column, table: bodyTableOf(body), record: 'headid' }) as const),
  ]
}

const madeUp = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}(?:\.\w+)?$/i

/** Whether this looks like the keys that forms make up and the names that files are stored under. No text reads so. */
export const isMadeUp = (name: string): boolean => madeUp.test(name)

/** About the same for SQL. */
export const madeUpSql = (column: string): string =>
  `(length(${column}) < 50 and ${column} glob '${[8, 4, 4, 4, 12].map((count) => '?'.repeat(count)).join('-')}*')`

/**
 * What a field, a cell or an address names: by the file's id, its stored name, or the key that it has to itself. Anybody can
 * file something else under that key for another field.
 */
export const fileNamed = (db: Db, name: string): FileRow | undefined =>
  db.one<FileRow>('select * from files where id = ?1 or stored_name = ?1', name) ??
  db.one<FileRow>(
    `select * from files where record_key = ?1 and field <> '' and (model, field) = (
       select model, field from files where record_key = ?1 and field <> '' order by created, rowid limit 1
     ) order by created desc limit 1`,
    name,
  )

export type NamedFile = FileOwner & Partial<FileRow>

export interface Holder {
  model: string
  key: string
}

/** Whether there is such a record. */
export function isStored(db: Db, { model: code, key }: Holder): boolean {
  const model = companyOf(db).models.get(code)
  return model !== undefined && db.one(`select 1 from ${tableOf(model)} where keyid = ?`, key) !== undefined
}

/** The record whose own key the file is filed under, if there is one, and the three names that others have for the file. */
function namesOf(db: Db, { model, record_key: key, id = '', stored_name = '' }: NamedFile) {
  const isOwn = isStored(db, { model, key })
  // Lists show the keys of records: whoever writes one down holds none of its files.
  return { own: isOwn ? [{ model, key }] : [], names: [isOwn ? '' : key, id, stored_name] }
}

/** The record that a file is filed under, and those that name it in its field or a row. Copies name the same one. */
export function holdersOf(db: Db, file: NamedFile): string[] {
  const model = companyOf(db).models.get(file.model)
  if (!model) return []
  const { own, names } = namesOf(db, file)
  const found = placesOf(model, file.field).flatMap(({ table, column, record }) =>
    db.all<{ key: string }>(
      `select distinct ${record} as key from ${table}
       where ${record} in (
         select record_key from record_files where name in (?1, ?2, ?3) and model = ?4
       ) and ${column} in (?1, ?2, ?3) and ${column} <> ''`,
      ...names,
      model.code,
    ),
  )
  return [...new Set([...own, ...found].map(({ key }) => key))]
}

/** A picture of a product may stand in any number of orders. */
const mostAsked = 1000

/** All records that name a file or have named it, those of its own model first: pages that show it may still be open. */
export function* recordsWith(db: Db, file: NamedFile): Generator<Holder> {
  const { own, names } = namesOf(db, file)
  yield* own
  for (const comparison of ['=', '<>'])
    yield* db.all<Holder>(
      `select model, record_key as key from record_files
       where name in (?, ?, ?) and model ${comparison} ? limit ${mostAsked}`,
      ...names,
      file.model,
    )
}
