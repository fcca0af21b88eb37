import { existsSync, mkdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { dirname } from 'node:path'
import Database from 'libsql'
import type { Connection } from '../company/company'
import { connectionFile } from '../company/connections'
import { readDemoFile } from './files'
import { demoRows } from './rows'

/** Makes the databases that the data folder lacks, and fills them by the script that is named like the connection. */
export function fillConnections(dataFolder: string): void {
  const missing = readDemoFile<Connection[]>('connections/connections.json').filter(
    ({ code }) => !existsSync(connectionFile(dataFolder, code)),
  )
  if (!missing.length) return
  const rows = ['customer', 'order', 'product'].flatMap((model) =>
    (demoRows.get(model)?.() ?? []).map((row) => [model, JSON.stringify(row)]),
  )
  for (const { code } of missing) {
    const file = connectionFile(dataFolder, code)
    mkdirSync(dirname(file), { recursive: true })
    // What a start that broke off has left is not taken for whole.
    const unfinished = `${file}.new`
    rmSync(unfinished, { force: true })
    const db = new Database(unfinished)
    db.exec(
      'pragma synchronous = off; create temp table demo_rows (id integer primary key, model text, row text)',
    )
    const insert = db.prepare('insert into demo_rows (model, row) values (?, ?)')
    db.transaction(() => {
      for (const row of rows) insert.run(row)
      db.exec(readFileSync(new URL(`connections/${code}.sql`, import.meta.url), 'utf8'))
    })()
    db.close()
    renameSync(unfinished, file)
  }
}
