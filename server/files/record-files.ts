import { longestName } from '../../common/input-limits'
import { companyOf } from '../company/company'
import { bodyTableOf, tableOf, type DataModel, type ModelBody } from '../company/model'
import { recordFields } from '../company/tables'
import type { Db, Row } from '../core/database'
import { quoteName } from '../core/quote-name'
import { readHead } from '../records/store'
import { hasField, unusedOf, type FileRow } from './owners'

/** Files of a new record were filed under a key that its form made up: now they are the record's. */
export function claimFiles(db: Db, model: DataModel, fileKey: string, key: string, person: string): void {
  // Nobody takes files away from another record by naming its key.
  if (!fileKey || fileKey === key || readHead(db, model, fileKey)) return
  db.run(
    'update files set record_key = ? where model = ? and record_key = ? and maker = ?',
    key,
    model.code,
    fileKey,
    person,
  )
  // For uploads that are still on their way.
  db.run('insert or replace into file_keys values (?, ?, ?, ?)', model.code, fileKey, person, key)
}

/**
 * Fields of a model, in its head or its rows, that hold the key of files of their own. From one to the next, past all the
 * files of each.
 */
function fileFields(db: Db, model: string): string[] {
  const next = (than: string) => `(select min(field) from files where model = ?1 and field > ${than})`
  return db
    .all<{ field: string }>(
      `with recursive fields (field) as (
         select ${next("''")} union all select ${next('fields.field')} from fields where field is not null
       ) select field from fields where field is not null`,
      model,
    )
    .map(({ field }) => field)
}

/** Empties what names files in a head, or in the rows of a body. Both may have a field of that name, and one no files. */
export function dropFileKeys(
  db: Db,
  model: DataModel,
  owner: DataModel | ModelBody,
  rows: readonly Row[],
): void {
  const table = 'key' in owner ? tableOf(owner) : bodyTableOf(owner)
  for (const field of fileFields(db, model.code)) {
    if (!hasField(owner, field)) continue
    const column = `t.${quoteName(field)}`
    const holdsKeys = db.one(
      `select 1 from files f join ${table} t on ${column} in (f.record_key, f.stored_name) and ${column} <> ''
       where f.model = ? and f.field = ? limit 1`,
      model.code,
      field,
    )
    if (holdsKeys) for (const row of rows) row[field] = ''
  }
}

/**
 * What fields say of files is looked up each time that a record with files is saved. So they get an index with their
 * first file: nothing else tells which fields of a model will hold some.
 */
export function indexFileFields(db: Db, models: Iterable<DataModel> = companyOf(db).models.values()): void {
  for (const model of models) {
    for (const field of fileFields(db, model.code)) {
      const bodies = (model.bodies ?? []).filter((body) => hasField(body, field)).map(bodyTableOf)
      for (const table of hasField(model, field) ? [tableOf(model), ...bodies] : bodies) {
        const name = `${table}_with_${field}`
        if (db.one("select 1 from sqlite_master where type = 'index' and name = ?", name)) continue
        const column = quoteName(field)
        db.script(`create index ${name} on ${table} (${column}) where ${column} <> ''`)
      }
    }
  }
}

/** The files that are filed under a record, and those that its fields and cells name. */
export function filesOf(db: Db, model: DataModel, key: string): FileRow[] {
  const named = new Set(fileFields(db, model.code))
  const columns = [...recordFields(model).keys()].filter((name) => name === 'keyid' || named.has(name))
  const head = readHead(db, model, key, columns)
  if (!head) return []
  const cells = (model.bodies ?? []).flatMap((body) =>
    body.fields
      .filter(({ name }) => named.has(name))
      .flatMap(({ name }) =>
        db.all(`select distinct ${quoteName(name)} from ${bodyTableOf(body)} where headid = ?`, key),
      ),
  )
  const values = [head, ...cells].flatMap(Object.entries)
  return db.all<FileRow>(
    `with held (name, value) as (select value ->> 0, value ->> 1 from json_each(?1))
     select f.* from held cross join files f on f.model = ?2 and f.record_key = held.value
     where held.name in ('keyid', f.field)
     union
     select f.* from held cross join files f on f.stored_name = held.value and f.model = ?2
     where held.name = f.field`,
    JSON.stringify(
      values.filter(([, value]) => value && typeof value === 'string' && value.length <= longestName),
    ),
    model.code,
  )
}

/** Forgets those of the files that no record uses any more, and gives them back. */
export function forgetUnused(db: Db, model: DataModel, files: readonly FileRow[]): FileRow[] {
  const unused = unusedOf(db, model, files)
  for (const { id } of unused) db.run('delete from files where id = ?', id)
  return unused
}
