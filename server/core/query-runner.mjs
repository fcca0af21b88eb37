// A process of the query pool: reads rows and nothing else. Plain JavaScript, so that it starts without the compiler.
import { pathToFileURL } from 'node:url'
import { endWithServer } from './end-with-server.mjs'
import { letterPlaces } from './letter-places.mjs'

/** @import { Words } from '../../common/sentence' */
/** @import { SqlValue } from './database' */
/** @import { FilledTable, RunnerJob, RunnerMessage } from './query-pool' */

/** In characters: the server takes in one batch at a time, between other requests. */
const batchSize = 200_000

await serve(process.argv[2] ?? '', Number(process.argv[3]))

/**
 * @param {string} file
 * @param {number} server
 */
async function serve(file, server) {
  endWithServer(server)
  const { default: Database } = await import('libsql')
  // The option `readonly` has no effect in this library.
  const open = (/** @type {string} */ file) =>
    new Database(`${pathToFileURL(file).href}?mode=ro`, { timeout: 5000 })
  const db = open(file)
  // Mapped as far as the library can, because every save empties the page cache of a reader.
  db.exec('pragma mmap_size = 2147418112; pragma hard_heap_limit = 536870912')

  async function answer(/** @type {RunnerJob} */ job) {
    if (job.tables) return readTables(job, job.tables)
    if (!job.file) {
      if (!knowsLetters) knowsLetters = addLetters(db, job)
      return read(db, job)
    }
    const other = open(job.file)
    addLetters(other, job)
    return read(other, job).finally(() => other.close())
  }

  let knowsLetters = false

  /**
   * Databases never see each other: what comes from several is copied into one in memory.
   * @param {RunnerJob} job
   * @param {NonNullable<RunnerJob['tables']>} tables
   */
  async function readTables(job, tables) {
    const memory = 'file:tables?mode=memory&cache=shared'
    const copies = new Database(memory)
    // Dropped tables give their memory back.
    copies.exec('pragma auto_vacuum = full')
    try {
      for (const table of tables) {
        const source = table.file ? open(table.file) : new Database(memory)
        try {
          if (table.change) {
            await copyChanged(source, copies, table, table.change)
          } else {
            source.prepare('attach ? as copies').run([memory])
            source.prepare(`create table copies.${table.name} as ${table.text}`).run(table.values)
          }
        } finally {
          source.close()
        }
      }
      return await read(copies, job)
    } finally {
      for (const { name } of tables) copies.exec(`drop table if exists ${name}`)
      copies.close()
    }
  }

  process.on('message', (/** @type {RunnerJob} */ job) => {
    answer(job).catch((error) => {
      if (error.code === 'SQLITE_NOMEM') return send({ fault: 'size' })
      if (error.code === 'SQLITE_BUSY') return send({ fault: 'inUse' })
      if (error instanceof RowFault) return send({ refused: error.reason })
      // A text that has grown beyond what a program can hold.
      return send(error instanceof RangeError ? { fault: 'row' } : { rejected: error.message })
    })
  })
}

/** @type {Buffer | undefined} */
let places

/**
 * For queries that sort by letters: the database has no order of its own for them.
 * @param {import('libsql').Database} db
 * @param {RunnerJob} job
 */
function addLetters(db, { text }) {
  if (!text.includes('temp.letters')) return false
  places ??= letterPlaces()
  db.exec('create temp table letters (places blob)')
  db.prepare('insert into temp.letters values (?)').run([places])
  return true
}

class RowFault extends Error {
  /** @param {import('../../common/fault').Fault} fault */
  constructor({ message, reason = message }) {
    super(message)
    this.reason = reason
  }
}

/** What records keep for lists and rights alone. Queries of designers that ask for every column find it, too. */
const hiddenColumn = /^zolva_(order|company)(:\d+)?$/

/** @typedef {{ wash(row: SqlValue[], isFirstLook: boolean): SqlValue[], looksFirst: boolean, told(): Words[] }} RowChange */

/**
 * What changes rows, by the address of its module. The compiler is loaded for those alone who need it, and would load a module
 * anew each time.
 * @type {Map<string, Promise<{ default: (settings: unknown) => RowChange }>>}
 */
const changes = new Map()

/** @param {string} module */
function loadChange(module) {
  const loading =
    changes.get(module) ?? import('tsx/esm/api').then(({ tsImport }) => tsImport(module, import.meta.url))
  changes.set(module, loading)
  return loading
}

/**
 * @param {import('libsql').Database} source
 * @param {import('libsql').Database} copies
 * @param {FilledTable} table
 * @param {NonNullable<FilledTable['change']>} change
 */
async function copyChanged(source, copies, { name, text, values }, { module, settings, tells, columns }) {
  const { default: makeChange } = await loadChange(module)
  const { wash, looksFirst, told } = makeChange(settings)
  const changed = (/** @type {SqlValue[]} */ row, isFirstLook = false) => {
    try {
      return wash(row, isFirstLook)
    } catch (error) {
      throw error instanceof RangeError
        ? error
        : new RowFault(/** @type {import('../../common/fault').Fault} */ (error))
    }
  }
  if (looksFirst) for (const row of rowsOf(source.prepare(text), values, true)) changed(row, true)
  copies.exec(`create table ${name} (${columns.join(', ')}); begin`)
  try {
    const insert = copies.prepare(`insert into ${name} values (${columns.map(() => '?').join(', ')})`)
    for (const row of rowsOf(source.prepare(text), values, true)) insert.run(changed(row))
  } finally {
    copies.exec('commit')
  }
  if (tells) await send({ told: told() })
}

/**
 * @param {import('libsql').Statement} statement
 * @param {SqlValue[]} values
 * @param {boolean} [hasLongNumbers]
 * @returns {Iterable<SqlValue[]>}
 */
function rowsOf(statement, values, hasLongNumbers = false) {
  const rows = statement.safeIntegers(hasLongNumbers).raw().iterate(values)
  return hasLongNumbers
    ? withLongNumbers(/** @type {Iterable<(SqlValue | bigint)[]>} */ (rows))
    : /** @type {Iterable<SqlValue[]>} */ (rows)
}

/**
 * @param {import('libsql').Statement} statement
 * @param {SqlValue[][]} each
 * @param {boolean} [hasLongNumbers]
 */
function* rowsOfEach(statement, each, hasLongNumbers) {
  for (const values of each) yield* rowsOf(statement, values, hasLongNumbers)
}

/** @param {Iterable<(SqlValue | bigint)[]>} rows */
function* withLongNumbers(rows) {
  for (const row of rows) {
    yield row.map((value) => {
      if (typeof value !== 'bigint') return value
      const number = Number(value)
      return Number.isSafeInteger(number) ? number : String(value)
    })
  }
}

/**
 * @param {import('libsql').Database} db
 * @param {RunnerJob} job
 */
async function read(db, job) {
  const { text, values, each = [values], describe, hasLongNumbers, mostRows, mostSize, mostRowSize } = job
  const statement = db.prepare(text)
  const found = statement.columns()
  const isShown = found.map(({ name }) => !hiddenColumn.test(name))
  const columns = found.filter((_, at) => isShown[at])
  if (describe) {
    return send({ names: ['name', 'type'], rows: columns.map(({ name, type }) => [name, type]), done: true })
  }
  const names = columns.map(({ name }) => name)
  let rows = []
  let [count, size, sentSize] = [0, 0, 0]
  for (const whole of rowsOfEach(statement, each, hasLongNumbers)) {
    const row = columns.length < found.length ? whole.filter((_, at) => isShown[at]) : whole
    if (row.some((value) => typeof value === 'object' && value !== null)) return send({ fault: 'binary' })
    const before = size
    for (const value of row) size += 8 + (typeof value === 'string' ? value.length : 0)
    if (++count > mostRows || size > mostSize) return send({ fault: 'size' })
    if (size - before > mostRowSize) return send({ fault: 'row' })
    rows.push(row)
    if (size - sentSize < batchSize) continue
    await send({ names, rows, done: false })
    rows = []
    sentSize = size
  }
  // The library leaves an explained statement open, and with it the reader's view of the data: it would grow old.
  if (/^\s*explain\b/i.test(text)) statement.get(values)
  return send({ names, rows, done: true })
}

/** @param {RunnerMessage} message */
function send(message) {
  return new Promise((sent) => process.send?.(message, undefined, undefined, sent))
}
