import { existsSync, mkdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'libsql'
import { readDemoFile } from '../demo/files'
import { demoModels } from '../demo/models'

/** A database that data-processing processes read. None of them holds anything of the platform's own. */
export interface Connection {
  code: string
  name: string
}

const folder = 'connections'

export const connections = readDemoFile<Connection[]>(`${folder}/connections.json`)

export const connectionFile = (dataFolder: string, code: string): string =>
  join(dataFolder, folder, `${code}.db`)

/** Makes the databases that the data folder lacks, and fills them by the script that is named like the connection. */
export function fillConnections(dataFolder: string): void {
  const missing = connections.filter(({ code }) => !existsSync(connectionFile(dataFolder, code)))
  if (!missing.length) return
  const rows = demoModels.flatMap(({ model, rows }) =>
    ['customer', 'product', 'order'].includes(model.code)
      ? rows().map((row) => [model.code, JSON.stringify(row)])
      : [],
  )
  mkdirSync(join(dataFolder, folder), { recursive: true })
  for (const { code } of missing) {
    const file = connectionFile(dataFolder, code)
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
      db.exec(readFileSync(new URL(`../demo/${folder}/${code}.sql`, import.meta.url), 'utf8'))
    })()
    db.close()
    renameSync(unfinished, file)
  }
}
