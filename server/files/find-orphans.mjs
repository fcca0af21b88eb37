// Prints the ids of uploads that nothing in the database names. A process of its own, since it reads all there is.
import { constants, setPriority } from 'node:os'
import { pathToFileURL } from 'node:url'
import Database from 'libsql'
import { endWithServer } from '../core/end-with-server.mjs'

const [file = ''] = process.argv.slice(2)
/** Files are named by their id, alone or within an address, or by the key that they are filed under. */
const uuid = /[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/gi
/** A function takes no more. */
const mostColumns = 100

endWithServer()
setPriority(constants.priority.PRIORITY_LOW)
const db = new Database(`${pathToFileURL(file).href}?mode=ro`, { timeout: 5000 })
// One moment for all tables: what is a draft now may be a record before its table is read.
db.exec('begin')

/** What has no model is opened by its address, which may stand anywhere. */
const files = /** @type {{ id: string, key: string }[]} */ (
  db.prepare("select lower(id) as id, lower(record_key) as key from files where model <> ''").all([])
).filter(({ key }) => key.replace(uuid, '') === '' && key)
const wanted = new Set(files.flatMap(({ id, key }) => [id, key]))
const named = new Set()

if (files.length)
  for (const text of texts()) for (const [found] of text.matchAll(uuid)) note(found.toLowerCase())

const orphans = files.filter(({ id, key }) => !named.has(id) && !named.has(key))
process.stdout.write(JSON.stringify(orphans.map(({ id }) => id)))

/** @param {string} found */
function note(found) {
  if (wanted.has(found)) named.add(found)
}

/** Each row of each table but those of the files themselves and of what has ever named them. */
function* texts() {
  const tables = /** @type {{ name: string }[]} */ (
    db
      .prepare(
        "select name from sqlite_master where type = 'table' and name not in ('files', 'record_files')",
      )
      .all([])
  )
  for (const { name } of tables) {
    const columns = /** @type {{ name: string }[]} */ (
      db.prepare('select name from pragma_table_info(?)').all([name])
    ).map((column) => quoted(column.name))
    for (let at = 0; at < columns.length; at += mostColumns) {
      const some = columns.slice(at, at + mostColumns).join(', ')
      // As bytes: the library ends the process at a text that is none.
      const rows = db.prepare(`select cast(concat_ws(' ', ${some}) as blob) from ${quoted(name)}`).raw()
      for (const [bytes] of /** @type {Iterable<[ArrayBuffer]>} */ (rows.iterate([])))
        yield Buffer.from(bytes).toString('latin1')
    }
  }
}

/** @param {string} name */
function quoted(name) {
  return `"${name.replaceAll('"', '""')}"`
}
