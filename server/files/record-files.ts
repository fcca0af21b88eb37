import { randomUUID } from 'node:crypto'
import { companyOf } from '../company/company'
import type { DataModel, ModelBody } from '../company/model'
import type { Db, Row } from '../core/database'
import type { User } from '../core/operation'
import { readHead } from '../records/store'
import { holdersOf, placesOf } from './holders'
import { checkRemover, currentKey, type FileRow } from './owners'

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
 * Fields of a model that have had files, with "" for classes of files. From one to the next, past all the files of each.
 */
function fileFields(db: Db, model: string): string[] {
  const next = (than: string) => `(select min(field) from files where model = ?1 and field > ${than})`
  const named = db.all<{ field: string }>(
    `with recursive fields (field) as (
       select ${next("''")} union all select ${next('fields.field')} from fields where field is not null
     ) select field from fields where field is not null`,
    model,
  )
  return ['', ...named.map(({ field }) => field)]
}

/** Empties what names files in a head, or in the rows of a body. Both may have a field of that name, and one no files. */
export function dropFileKeys(
  db: Db,
  model: DataModel,
  owner: DataModel | ModelBody,
  rows: readonly Row[],
): void {
  for (const field of fileFields(db, model.code)) {
    const place = placesOf(model, field).find((one) => one.owner === owner)
    if (!place) continue
    const { table, name, column } = place
    const holdsKeys = db.one(
      `select 1 from files f join ${table} t on t.${column} in (f.record_key, f.stored_name) and t.${column} <> ''
       where f.model = ? and f.field = ? limit 1`,
      model.code,
      field,
    )
    if (holdsKeys) for (const row of rows) row[name] = ''
  }
}

/**
 * Which records name a file is looked up whenever somebody asks for it. So what names files gets an index with their first
 * file: nothing else tells which fields of a model will hold some.
 */
export function indexFileFields(db: Db, models: Iterable<DataModel> = companyOf(db).models.values()): void {
  for (const model of models) {
    for (const { table, name, column } of fileFields(db, model.code).flatMap((field) =>
      placesOf(model, field),
    )) {
      const index = `${table}_with_${name}`
      if (db.one("select 1 from sqlite_master where type = 'index' and name = ?", index)) continue
      db.script(`create index ${index} on ${table} (${column}) where ${column} <> ''`)
    }
  }
}

/**
 * No record lists these files any more. What names one by itself, such as a comment or somebody's open page, still finds
 * it until `orphans.ts` has seen for some weeks that nothing does.
 */
export function letGo(db: Db, files: readonly Pick<FileRow, 'id'>[]): void {
  for (const { id } of files) db.run('update files set record_key = ? where id = ?', randomUUID(), id)
}

/** Takes away what the user has removed from a record's classes of files. A new record goes by the key of its form. */
export function removeFiles(
  db: Db,
  user: User,
  { model, key, isNew }: { model: DataModel; key: string; isNew: boolean },
  ids: readonly string[],
): void {
  if (!ids.length || !key) return
  const owner = currentKey(db, { model: model.code, record_key: key, field: '' }, user.code)
  const files = db.all<FileRow>(
    'select * from files where model = ? and id in (select value from json_each(?))',
    model.code,
    JSON.stringify(ids),
  )
  for (const file of files) {
    const holders = holdersOf(db, file)
    // The line that it was picked for is stored by this save, or was never stored.
    const isUnsaved = !holders.length && file.maker === user.code
    const isOwn = isUnsaved || file.record_key === owner || holders.includes(owner)
    // A copy of the row may list it too.
    if (!isOwn || holders.some((holder) => holder !== owner)) continue
    // Who may only add records still picks the files of a new one.
    if (!isNew || file.maker !== user.code) checkRemover(db, user, file)
    letGo(db, [file])
  }
}

/** For a record that is being deleted. The form that it was made in may still be open, and save it anew with its files. */
export function letGoOfRecord(db: Db, { code }: DataModel, key: string): void {
  db.run(
    `update files set record_key = k.file_key from file_keys k
     where files.model = ?1 and files.record_key = ?2
     and k.model = ?1 and k.record_key = ?2 and k.person = files.maker`,
    code,
    key,
  )
  letGo(db, db.all<FileRow>('select id from files where model = ? and record_key = ?', code, key))
}
