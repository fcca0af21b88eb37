import { randomUUID } from 'node:crypto'
import type { RecordFromClient } from '../../common/wire/record'
import { companyOf } from '../company/company'
import type { DataModel } from '../company/model'
import type { Db, Row } from '../core/database'
import type { User } from '../core/operation'
import { quoteName } from '../core/quote-name'
import { mostRows, readHead } from '../records/store'
import { fileNamed, holdersOf, isMadeUp, madeUpSql, namingField, placesOf, type Holder } from './holders'
import { checkRemover, currentKey, mayReadFile, type FileRow } from './owners'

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

/** Empties what names files in a head, or in the rows of a body. Other texts stay, whatever somebody has filed under their field. */
export function dropFileKeys(db: Db, { code }: DataModel, rows: readonly Row[]): void {
  for (const field of fileFields(db, code)) {
    const name = namingField(field)
    const values = JSON.stringify([...new Set(rows.map((row) => row[name]).filter(Boolean))])
    const found = db.all<{ value: string }>(
      `select value from json_each(?1) where
         exists (select 1 from files where model = ?2 and record_key = value and +field = ?3)
         or exists (select 1 from files where stored_name = value and model = ?2 and field = ?3)`,
      values,
      code,
      field,
    )
    const named = new Set<unknown>(found.map(({ value }) => value))
    for (const row of rows) if (named.has(row[name])) row[name] = ''
  }
}

/** Rows have a picture or two. */
const mostNamed = 2 * mostRows

/**
 * Notes which files a save names, as each is looked up by what names it whenever somebody asks for it. Nobody gets at others'
 * files by writing down their keys: what the user may not read counts as a text.
 */
export function noteNames(
  db: Db,
  user: User,
  { model, key }: { model: DataModel; key: string },
  received: Pick<RecordFromClient, 'head' | 'bodies'>,
): void {
  const names = namesIn(model, received, new Set(fileFields(db, model.code).map(namingField)))
  // A phone may send the file later than the record.
  const fresh = db.all<{ name: string }>(
    `select value as name from json_each(?)
     where (${madeUpSql('value')} or exists (select 1 from files where record_key = value and field <> ''))
     and not exists (select 1 from record_files where name = value and model = ? and record_key = ?)
     limit ${mostNamed}`,
    JSON.stringify([...names]),
    model.code,
    key,
  )
  for (const { name } of fresh) {
    const file = fileNamed(db, name)
    const isOpen =
      file?.maker === user.code ||
      mayReadFile(db, user, file ?? { model: model.code, field: '', record_key: name })
    if (isOpen) noteHolder(db, name, { model: model.code, key })
  }
}

function namesIn(
  model: DataModel,
  { head, bodies }: Pick<RecordFromClient, 'head' | 'bodies'>,
  fileFields: ReadonlySet<string>,
): Set<string> {
  const names = new Set<string>()
  const parts = [
    { fields: model.fields, rows: [head] },
    ...(model.bodies ?? []).map(({ name, fields }) => ({ fields, rows: bodies[name] ?? [] })),
  ]
  for (const { fields, rows } of parts)
    for (const { name } of fields)
      for (const { [name]: value } of rows)
        if (typeof value === 'string' && value && (fileFields.has(name) || isMadeUp(value))) names.add(value)
  return names
}

const noteHolder = (db: Db, name: string, { model, key }: Holder) =>
  db.run('insert or ignore into record_files values (?, ?, ?)', name, model, key)

/** They stay known by the files' ids when these get other keys. */
function noteHolders(db: Db, files: readonly FileRow[]): void {
  for (const file of files)
    for (const key of holdersOf(db, file)) noteHolder(db, file.id, { model: file.model, key })
}

/** For the data of versions that took no notes, and had an index for each field instead. */
export function noteEarlierNames(db: Db): void {
  const isNoted = db.one('select 1 from record_files limit 1')
  if (isNoted || !db.one("select 1 from files where field <> '' limit 1")) return
  for (const model of companyOf(db).models.values()) {
    const names = new Set(
      [model, ...(model.bodies ?? [])].flatMap(({ fields }) => fields.map(({ name }) => name)),
    )
    for (const { table, column, record } of [...names].flatMap((name) => placesOf(model, name)))
      db.run(
        `insert or ignore into record_files select distinct ${column}, ?, ${record} from ${table}
         where ${madeUpSql(column)} or ${column} in (select record_key from files where field <> '')`,
        model.code,
      )
  }
  const indexes = db.all<{ name: string }>(
    "select name from sqlite_master where type = 'index' and name glob 'v[bo]_*_with_*' and sql like '% <> '''''",
  )
  for (const { name } of indexes) db.script(`drop index ${quoteName(name)}`)
}

/**
 * No record lists these files any more. What names one by itself, such as a comment or somebody's open page, still finds
 * it until `orphans.ts` has seen for some weeks that nothing does.
 */
export function letGo(db: Db, files: readonly FileRow[]): void {
  noteHolders(db, files)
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
  const filed = () => db.all<FileRow>('select * from files where model = ? and record_key = ?', code, key)
  noteHolders(db, filed())
  db.run(
    `update files set record_key = k.file_key from file_keys k
     where files.model = ?1 and files.record_key = ?2
     and k.model = ?1 and k.record_key = ?2 and k.person = files.maker`,
    code,
    key,
  )
  letGo(db, filed())
}
