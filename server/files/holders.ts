/** What names a file: whoever stores, checks, shows, copies or removes files asks here which records they belong to. */
import { companyOf } from '../company/company'
import { sectionsOf, tableOf, type DataModel, type Section } from '../company/model'
import type { Db, Sql } from '../core/database'
import { quoteName } from '../core/quote-name'
import type { FileOwner, FileRow } from './owners'

/** A column in which a head or the rows of a body name files. */
interface Place extends Pick<Section, 'table' | 'record'> {
  /** The name as SQL. */
  column: string
}

/** Files of a class have no field of their own. A row lists them by the key in this one, as the form does for a head. */
export const classField = 'vofileid'

/** Where a head or a row names the files of a field. */
export const namingField = (field: string): string => field || classField

/** The columns that a model has for a field, in its head and its bodies. */
export function placesOf(model: DataModel, name: string): Place[] {
  const column = quoteName(name)
  return sectionsOf(model)
    .filter(({ fields }) => fields.some((one) => one.name === name))
    .map(({ table, record }) => ({ column, table, record }))
}

const id = '[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}'
const madeUp = new RegExp(String.raw`^(${id})(?:\.\w+)?$`, 'i')

/** Whether this looks like the keys that forms make up and the names that files are stored under. No text reads so. */
export const isMadeUp = (name: string): boolean => madeUp.test(name)

/** Of a value, what may be ids or keys of files: alone, in an address, or several in one text. */
export const idsIn = (value: string): string[] => value.match(new RegExp(id, 'gi')) ?? []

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
  return model !== undefined && db.has(`select 1 from ${tableOf(model)} where keyid = ?`, key)
}

interface Naming {
  /** The record whose own key the file is filed under, if there is one. */
  own: Holder | undefined
  /** What others name the file by: its key and its id, as a list for the database. */
  names: string
}

export function namingOf(db: Db, { model, record_key: key, id: file = '' }: NamedFile): Naming {
  const own = isStored(db, { model, key }) ? { model, key } : undefined
  // Lists show the keys of records: whoever writes one down holds none of its files.
  const names = [own ? '' : (madeUp.exec(key)?.[1] ?? key), file].filter(Boolean)
  return { own, names: JSON.stringify(names) }
}

/** Records of a model that name a file, or have named it, each with the field. */
interface Noted {
  model: DataModel
  records: Sql
}

/** Those of the file's own model come first: a picture of a product may stand in any number of orders. */
export function* notedOf(db: Db, { model: first }: FileOwner, { names }: Naming): Generator<Noted> {
  const { models } = companyOf(db)
  for (const model of new Set([models.get(first), ...models.values()])) {
    const records = {
      text: `select record_key, field from record_files
        where name in (select value from json_each(?)) and model = ?`,
      values: [names, model?.code ?? ''],
    }
    if (model && db.one(`${records.text} limit 1`, ...records.values)) yield { model, records }
  }
}

export const fieldsNaming = (db: Db, { text, values }: Sql): string[] =>
  db.list(`select distinct field from (${text})`, ...values)

/**
 * The records that a file belongs to: the one that it is filed under, and those of its model that name it now, as copies
 * do. Where these are gone, it belongs to those that a reference has brought it to.
 */
export function holdersOf(db: Db, file: NamedFile): Holder[] {
  const naming = namingOf(db, file)
  const { own, names } = naming
  const found: Holder[] = own ? [own] : []
  for (const { model, records } of notedOf(db, file, naming)) {
    if (model.code !== file.model && found[0]?.model === file.model) break
    const keys = fieldsNaming(db, records)
      .flatMap((field) => placesOf(model, field))
      .flatMap(({ table, column, record }) =>
        db.list(
          `select distinct ${record} from ${table}
           where ${record} in (select record_key from (${records.text}))
           and exists (select 1 from json_each(?) where instr(${column}, value))`,
          ...records.values,
          names,
        ),
      )
    const others = new Set(keys.filter((key) => key !== own?.key))
    found.push(...Array.from(others, (key) => ({ model: model.code, key })))
  }
  return found
}
