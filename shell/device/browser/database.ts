/*
 * Runs SQL on databases that are held by file name and loaded from stored bytes when opened. The
 * other calls look a database up in that map and throw when it is absent. A change outside a
 * transaction writes the whole database back at once, while changes inside one are written
 * together after the commit.
 */
import type { Database as Sql } from 'sql.js'
import type { Database } from '../types'
import { readFile, writeFile } from './byte-store'

const databases = new Map<string, Sql>()
const inTransaction = new Set<string>()
let last: Promise<unknown> = Promise.resolve()

async function load(file: string): Promise<Sql> {
  const [{ default: start }, { default: wasm }, bytes] = await Promise.all([
    import('sql.js'),
    import('sql.js/dist/sql-wasm-browser.wasm?url'),
    readFile<Uint8Array>(file),
  ])
  const { Database } = await start({ locateFile: () => wasm })
  return new Database(bytes)
}

function opened(file: string): Sql {
  const sql = databases.get(file)
  if (!sql) throw new Error('The database is not open')
  return sql
}

/** Exporting ends a transaction, so its work is kept when it has been committed. */
async function keep(file: string): Promise<void> {
  if (!inTransaction.has(file)) await writeFile(file, opened(file).export())
}

/** SQLite in memory, whose bytes go to the browser's own store after each change. */
export const database: Database = {
  async open(file) {
    if (!databases.has(file)) databases.set(file, await load(file))
  },
  isOpen: (file) => databases.has(file),
  async close(file) {
    opened(file).close()
    databases.delete(file)
  },
  async select(file, sql, values = []) {
    const statement = opened(file).prepare(sql, values)
    try {
      const rows = []
      while (statement.step()) rows.push(statement.getAsObject() as Record<string, string | number | null>)
      return rows
    } finally {
      // A statement holds memory of the SQLite module that garbage collection doesn't reach, so it
      // is freed even when a step throws.
      statement.free()
    }
  },
  async execute(file, sql, values = []) {
    opened(file).run(sql, values)
    await keep(file)
  },
  async transaction(file, work) {
    const sql = opened(file)
    sql.run('begin')
    inTransaction.add(file)
    try {
      const result = await work()
      sql.run('commit')
      // The mark has to go before `keep`, which writes nothing while the file is still in a
      // transaction.
      inTransaction.delete(file)
      await keep(file)
      return result
    } catch (error) {
      // The mark is still there when the work or the commit failed. If only the storing failed, it
      // is gone, and a rollback after the commit would itself throw and hide the real error.
      if (inTransaction.delete(file)) sql.run('rollback')
      throw error
    }
  },
  inTurn(work) {
    const turn = last.then(work)
    // The queue goes on from a promise that can't fail, so one failed piece of work doesn't block
    // those after it. The caller still gets the failure through `turn`.
    last = turn.catch(() => undefined)
    return turn
  },
}
