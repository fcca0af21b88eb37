import { createHash } from 'node:crypto'
import { existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import Database from 'libsql'
import { say } from '../../common/sentence'
import { lookupsBy, type Lookups } from './lookups'
import { createQueryPool, type QueryPool } from './query-pool'
import { dataInUse, refuse } from './refusal'
import { StartFailure } from './start-failure'
import { upgradeTables } from './upgrade'

export type SqlValue = string | number | null
export type Row = Record<string, SqlValue>

/** A statement or a piece of one, with the values that are bound into it. */
export interface Sql {
  text: string
  values: SqlValue[]
}

/** The database as everybody uses it. Values are always bound ("?"), never written into the statement. */
export interface Db extends Lookups {
  run(sql: string, ...values: SqlValue[]): { changes: number; id: number }
  /** Runs a script of several statements. */
  script(sql: string): void
  /** All or nothing; may be nested. The work must not wait for anything. */
  transaction<Result>(work: () => Result): Result
  /**
   * The same, unless another program holds the file: then it says false at once, and nothing was done. Where the work goes
   * on afterwards, a power cut may undo it: whatever else is stored next puts it on the disk, too.
   */
  attempt(work: () => unknown, goesOn?: boolean): boolean
  /**
   * Another number after each statement that has written to one of these tables, for what is remembered of their rows.
   * Other programs may write to the file, too.
   */
  writesTo(tables: Iterable<string>): number
  /** For whatever may take long: everything above holds the whole server up while it runs. */
  queries: QueryPool
  close(): void
}

/** Whether another program held the file for longer than anybody waits. */
export const isInUse = (error: unknown): boolean =>
  String((error as { code?: unknown }).code).startsWith('SQLITE_BUSY')

/** Whether the disk had no room left, for the database or for a file. */
export const isOnFullDisk = (error: unknown): boolean =>
  ['SQLITE_FULL', 'ENOSPC'].includes(String((error as { code?: unknown }).code))

const pause = 50

/**
 * For what must be noted because it has happened already, such as a mail that went out: waits until no other program holds
 * the file, while the server goes on.
 */
export async function whenFree(db: Db, work: () => unknown, goesOn = false): Promise<void> {
  while (!db.attempt(work, goesOn)) await setTimeout(pause)
}

/**
 * For whoever is about to write: waits for another program that holds the file, as long as the driver would. That one would
 * hold up the whole server.
 */
export async function untilFree(db: Db): Promise<void> {
  const { timeout } = db.one<{ timeout: number }>('pragma busy_timeout') ?? { timeout: 0 }
  for (let waited = 0; !db.attempt(() => undefined); waited += pause) {
    if (waited >= timeout) throw dataInUse()
    await setTimeout(pause)
  }
}

/**
 * For what is noted by the way, such as who has looked at a record. While another program holds the file or has filled the
 * disk, people read all the same, and nothing is noted.
 */
export function ifWritable(db: Db, work: () => unknown): void {
  try {
    db.attempt(work)
  } catch (error) {
    if (!isOnFullDisk(error)) throw error
  }
}

export const databaseFile = (folder: string): string => join(folder, 'platform.db')

/**
 * Opens the database of a data folder and makes its tables at the first start. Later ones add what is new, or say what
 * can't be changed: `placeOf` tells where people find a table or column.
 */
export function openDatabase(folder: string, schema: string, placeOf = (name: string) => name): Db {
  const file = databaseFile(folder)
  const raw = openFile(folder, file)
  const db = wrap(raw, createQueryPool(file))
  // "full": a save is on the disk before it is acknowledged, so it survives a power cut too.
  db.script('pragma journal_mode = wal; pragma synchronous = full; pragma foreign_keys = on')
  // 64 MB in place of 2: a large import or the demo's indexes would go to the file again and again.
  db.script('pragma cache_size = -65536')
  const fingerprint = createHash('sha256').update(schema).digest('hex')
  if (!db.has("select 1 from sqlite_master where name = 'schema_state'")) {
    db.transaction(() => {
      db.script(schema)
      db.script('create table schema_state (fingerprint text not null)')
      db.run('insert into schema_state values (?)', fingerprint)
    })
  } else if (!db.has('select 1 from schema_state where fingerprint = ?', fingerprint)) {
    upgrade(db, raw, { folder, schema, fingerprint, placeOf })
  }
  return db
}

/** The same as it is, while a server may be running with it. */
export function openExisting(folder: string): Db {
  const file = databaseFile(folder)
  if (!existsSync(file)) throw new StartFailure(`There is no data in ${folder} yet`)
  return wrap(openFile(folder, file), createQueryPool(file))
}

interface Upgrade {
  folder: string
  schema: string
  fingerprint: string
  placeOf: (name: string) => string
}

/** The data of an older version stays, with whatever is new beside it. */
function upgrade(db: Db, raw: Database.Database, { folder, schema, fingerprint, placeOf }: Upgrade): void {
  try {
    db.transaction(() => {
      const inTheWay = upgradeTables(raw, schema)
      if (inTheWay.length)
        throw new StartFailure(
          `The data in ${folder} is kept otherwise: ${inTheWay.map(placeOf).join(', ')}. Fields keep their types, models their key and bodies their model's file, so give them back the old one or a new name. "npm run reset" lays all data aside and begins afresh`,
        )
      db.run('update schema_state set fingerprint = ?', fingerprint)
    })
  } catch (error) {
    db.close()
    throw error
  }
}

function openFile(folder: string, file: string): Database.Database {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    return new Database(file, { timeout: 5000 })
  } catch (error) {
    throw new StartFailure(
      `No data can be kept in ${folder}: ${(error as Error).message}. Choose another folder with DATA_DIR`,
    )
  }
}

/** The database ends a text at its first NUL, and the rest would be lost without a word. */
export function checkText(value: SqlValue, title?: string): void {
  if (typeof value === 'string' && value.includes('\0'))
    refuse(
      title === undefined
        ? say`输入的内容含有不可见的空字符（NUL），请删除后重试`
        : say`“${title}”含有不可见的空字符（NUL），请删除后重试`,
    )
}

function whole(values: SqlValue[]): SqlValue[] {
  for (const value of values) checkText(value)
  return values
}

const writing = /\b(?:into|update(?:\s+or\s+\w+)?|delete\s+from)\s+["`[]?(\w+)/i

interface Prepared {
  statement: Database.Statement
  /** A table that it writes to. */
  written: string | undefined
  /** Those that make tables and indexes do, too. */
  isWriting: boolean
}

function prepare(raw: Database.Database, sql: string): Prepared {
  const statement = raw.prepare(sql)
  const written = writing.exec(sql)?.[1]?.toLowerCase()
  return { statement, written, isWriting: written !== undefined || !statement.reader }
}

function wrap(raw: Database.Database, pool: QueryPool): Db {
  const statements = new Map<string, Prepared>()
  const writes = new Map<string, number>()
  let scripts = 0
  let depth = 0

  /** Preparing takes longer than most statements run. */
  function prepared(sql: string): Prepared {
    const known = statements.get(sql) ?? prepare(raw, sql)
    if (!statements.has(sql)) {
      // Conditions of flows ask in ever new ways.
      if (statements.size >= 500) statements.clear()
      statements.set(sql, known)
    }
    return known
  }

  /**
   * Another program may be holding the file. Only "begin" meets its lock: a kept statement that does is never ended by
   * the library, and while it is open nothing that follows is stored.
   */
  function execute<Result>(sql: string, work: (statement: Database.Statement) => Result): Result {
    const { statement, written, isWriting } = prepared(sql)
    if (written) writes.set(written, (writes.get(written) ?? 0) + 1)
    return isWriting && !depth ? transaction(() => work(statement)) : work(statement)
  }

  function transaction<Result>(work: () => Result): Result {
    begin()
    return finish(work)
  }

  function attempt(work: () => unknown, goesOn = false): boolean {
    if (goesOn) raw.exec('pragma synchronous = normal')
    try {
      const hasBegun = beginAtOnce()
      if (hasBegun) finish(work)
      return hasBegun
    } finally {
      if (goesOn) raw.exec('pragma synchronous = full')
    }
  }

  function beginAtOnce(): boolean {
    const [{ timeout } = { timeout: 0 }] = all<{ timeout: number }>('pragma busy_timeout')
    raw.exec('pragma busy_timeout = 0')
    try {
      begin()
      return true
    } catch (error) {
      if (isInUse(error)) return false
      throw error
    } finally {
      raw.exec(`pragma busy_timeout = ${timeout}`)
    }
  }

  const begin = () => raw.exec(depth ? `savepoint level${depth}` : 'begin immediate')

  function finish<Result>(work: () => Result): Result {
    const point = `level${depth}`
    depth++
    try {
      const result = work()
      raw.exec(depth > 1 ? `release ${point}` : 'commit')
      return result
    } catch (error) {
      // A full disk has ended all of it already: its error is what the log should tell.
      if (raw.inTransaction) raw.exec(depth > 1 ? `rollback to ${point}; release ${point}` : 'rollback')
      throw error
    } finally {
      depth--
    }
  }

  const all = <Found>(sql: string, ...values: SqlValue[]): Found[] =>
    execute(sql, (statement) => statement.all(whole(values)) as Found[])

  return {
    ...lookupsBy(all),
    run(sql, ...values) {
      const { changes, lastInsertRowid } = execute(sql, (statement) => statement.run(whole(values)))
      return { changes, id: Number(lastInsertRowid) }
    },
    script(sql) {
      scripts++
      raw.exec(sql)
    },
    writesTo(tables) {
      const [{ data_version: others } = { data_version: 0 }] = all<{ data_version: number }>(
        'pragma data_version',
      )
      let count = scripts + others
      for (const table of tables) count += writes.get(table.toLowerCase()) ?? 0
      return count
    },
    transaction,
    attempt,
    queries: {
      ...pool,
      read: async (person, query, limits) =>
        pool.read(person, { ...query, values: whole(query.values) }, limits),
    },
    close() {
      pool.close()
      // All of it into the one file, which people copy.
      raw.prepare('pragma wal_checkpoint(truncate)').all([])
      raw.close()
    },
  }
}
