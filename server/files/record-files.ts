import { randomUUID } from 'node:crypto'
import type { RecordFromClient } from '../../common/wire/record'
import { companyOf } from '../company/company'
import { withLostFields } from '../company/lost-fields'
import { sectionsOf, type DataModel, type Section } from '../company/model'
import type { Db, Row } from '../core/database'
import type { User } from '../core/operation'
import { quoteName } from '../core/quote-name'
import { insertRow, unlessKnown } from '../core/rows'
import { mostRecordLines, readHead } from '../records/store'
import { formsWithModel } from '../rights/forms'
import {
  classField,
  fileNamed,
  holdersOf,
  idsIn,
  isMadeUp,
  isStored,
  namingField,
  type Holder,
} from './holders'
import { checkRemover, currentKey, mayReadAll, type FileRow } from './owners'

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
  const named = db.list(
    `with recursive fields (field) as (
       select ${next("''")} union all select ${next('fields.field')} from fields where field is not null
     ) select field from fields where field is not null`,
    model,
  )
  return ['', ...named]
}

/**
 * Empties what names files in a head and its lines, and gives whether there was any. Other texts stay, whatever somebody has
 * filed under their field.
 */
export function dropFileKeys(db: Db, { code }: DataModel, rows: readonly Row[]): boolean {
  let isAnyDropped = false
  const drop = (row: Row, name: string) => {
    row[name] = ''
    isAnyDropped = true
  }
  for (const field of fileFields(db, code)) {
    const name = namingField(field)
    const values = JSON.stringify([...new Set(rows.map((row) => row[name]).filter(Boolean))])
    const found = db.list(
      `select value from json_each(?1) where
         exists (select 1 from files where model = ?2 and record_key = value and +field = ?3)
         or exists (select 1 from files where stored_name = value and model = ?2 and field = ?3)`,
      values,
      code,
      field,
    )
    const named = new Set<unknown>(found)
    for (const row of rows) if (named.has(row[name])) drop(row, name)
  }
  // A phone may still have to send the file.
  for (const field of new Set(formsWithModel(db, code).flatMap(({ uses }) => [...uses.uploadFields])))
    for (const row of rows) {
      const value = String(row[field] ?? '')
      if (isMadeUp(value) && !fileNamed(db, value)) drop(row, field)
    }
  return isAnyDropped
}

/** Rows have a picture or two. */
const mostNamed = 2 * mostRecordLines

/** What may name a file, and the field where it stands. */
interface Named {
  name: string
  field: string
  /** It is all that stands there: a phone may send the file later than the record. */
  isWhole: boolean
}

/**
 * Notes which files a save names, as each is looked up by what names it whenever somebody asks for it. Nobody gets at others'
 * files by writing down their keys: what the user may not read counts as a text.
 */
export function noteNames(
  db: Db,
  user: User,
  { model, key }: { model: DataModel; key: string },
  { head, bodies }: Pick<RecordFromClient, 'head' | 'bodies'>,
): void {
  const columns = fileColumns(db, model)
  const named = new Map<string, Named>()
  for (const { body, fields } of sectionsOf(model))
    for (const { name } of fields)
      for (const { [name]: value } of body ? (bodies[body] ?? []) : [head])
        if (typeof value === 'string')
          for (const one of namesIn(value, name, columns)) named.set(`${one.name} ${name}`, one)
  const fresh = db.all<Named>(
    `select value ->> 'name' as name, value ->> 'field' as field from json_each(?) where
     (value ->> 'isWhole' or exists (select 1 from files where id = value ->> 'name' or record_key = value ->> 'name'))
     and not exists (
       select 1 from record_files r
       where r.name = value ->> 'name' and r.model = ? and r.record_key = ? and r.field = value ->> 'field'
     ) limit ${mostNamed}`,
    JSON.stringify([...named.values()]),
    model.code,
    key,
  )
  for (const { name, field } of fresh)
    if (mayReadAll(db, user, { model: model.code, field: '', record_key: name }))
      noteHolder(db, name, { model: model.code, key, field })
}

/** The columns in which chosen keys are no mere texts. */
const fileColumns = (db: Db, { code }: DataModel): ReadonlySet<string> =>
  new Set(fileFields(db, code).map(namingField))

function namesIn(value: string, field: string, columns: ReadonlySet<string>): Named[] {
  const isWhole = isMadeUp(value)
  const ids = idsIn(value).map((name) => ({ name, field, isWhole }))
  return !isWhole && value && columns.has(field) ? [...ids, { name: value, field, isWhole }] : ids
}

const noteHolder = (db: Db, name: string, { model, key, field }: Holder & { field: string }) =>
  insertRow(db, 'record_files', { name, model, record_key: key, field }, unlessKnown)

/** They stay known by the files' ids when these get other keys. */
function noteHolders(db: Db, files: readonly FileRow[]): void {
  for (const { id, model, record_key: key } of files) {
    if (isStored(db, { model, key })) noteHolder(db, id, { model, key, field: classField })
    else
      db.run(
        `insert or ignore into record_files (name, model, record_key, field)
         select ?, model, record_key, field from record_files where name = ?`,
        ...[id, key],
      )
  }
}

/** For the data of versions that took no notes, or not all of them. */
export function noteEarlierNames(db: Db): void {
  for (const model of companyOf(db).models.values()) {
    // A model may be away at one start, and back at a later one.
    const upgrade = `names of files of ${model.code}`
    if (db.has('select 1 from upgrades where name = ?', upgrade)) continue
    db.transaction(() => {
      const columns = fileColumns(db, model)
      // All texts, also those that the model has lost: it may get them back.
      for (const section of sectionsOf(withLostFields(db, model)))
        for (const { name, type } of section.fields)
          if (type === 'text') noteColumn(db, model, { ...section, field: name }, columns)
      db.run('insert into upgrades values (?)', upgrade)
    })
  }
  const indexes = db.list(
    "select name from sqlite_master where type = 'index' and name glob 'v[bo]_*_with_*' and sql like '% <> '''''",
  )
  for (const name of indexes) db.script(`drop index ${quoteName(name)}`)
}

function noteColumn(
  db: Db,
  { code }: DataModel,
  { table, record, field }: Pick<Section, 'table' | 'record'> & { field: string },
  columns: ReadonlySet<string>,
): void {
  const column = quoteName(field)
  const rows = db.all<{ key: string; value: string }>(
    `select ${record} as key, ${column} as value from ${table}
     where ${column} glob '*-????-????-????-*' or ${column} in (select record_key from files where ?)`,
    Number(columns.has(field)),
  )
  for (const { key, value } of rows)
    for (const { name } of namesIn(value, field, columns)) noteHolder(db, name, { model: code, key, field })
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
  { model, key }: { model: DataModel; key: string },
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
    const holders = holdersOf(db, file).map((holder) => holder.key)
    // The line that it was picked for is stored by this save, or was never stored.
    const isUnsaved = !holders.length && file.maker === user.code
    const isOwn = isUnsaved || file.record_key === owner || holders.includes(owner)
    // A copy of the row may list it too.
    if (!isOwn || holders.some((holder) => holder !== owner)) continue
    // Who may only add records still picks the files of a new one.
    if (!isUnsaved) checkRemover(db, user, file)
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
