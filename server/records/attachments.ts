import type { Db } from '../core/database'

/** Files of a new record were filed under a key that its form made up: now they are the record's. */
export function claimFiles(db: Db, model: string, fileKey: string, key: string, person: string): void {
  if (!fileKey || fileKey === key) return
  // Nobody takes files away from a record by naming its key.
  db.run(
    'update files set record_key = ? where model = ? and record_key = ? and maker = ?',
    key,
    model,
    fileKey,
    person,
  )
  // For uploads that are still on their way.
  db.run('insert or replace into file_keys values (?, ?, ?, ?)', model, fileKey, person, key)
}

/** Head fields that hold the key of files of their own. */
export function fileFields(db: Db, model: string): string[] {
  return db
    .all<{ field: string }>("select distinct field from files where model = ? and field <> ''", model)
    .map(({ field }) => field)
}

/** Forgets a record's files and tells under which names they are stored. */
export function dropFiles(db: Db, model: string, key: string): string[] {
  db.run('delete from file_keys where model = ? and record_key = ?', model, key)
  return db
    .all<{ stored_name: string }>(
      'delete from files where model = ? and record_key = ? returning stored_name',
      model,
      key,
    )
    .map((file) => file.stored_name)
}
