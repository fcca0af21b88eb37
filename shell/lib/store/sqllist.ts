/*
 * Builds and runs the SQL for the app's three small tables, which share one database file. Names
 * are checked against `tables` and quoted, values are bound as parameters, and the work goes
 * through `run`, which turns a thrown error into a reply with `bsuc: false`. The file has to be
 * open and the table created before rows are read or written, so callers work inside `useStore`.
 * Several operations that must succeed together go through `together`.
 */
import { device, type Row, type SqlValue } from '@shell/device'

/** The small tables that the app keeps on the phone. Each operation is one statement and always ends in a reply. */
const file = '_doc/zolvapop.db'

/**
 * Text columns that all three tables end with. `addUserInformation` doesn't write them, so they
 * stay null in its rows.
 */
const spare = ['f1', 'f2', 'f3', 'f4']
/**
 * Serves both as the layout for `create` and as the list of names that `name` lets through. A
 * column added here doesn't reach a table that a phone has already, since `create table if not
 * exists` leaves that one as it is.
 */
const tables = {
  /** Who signed in last. */
  userInfo: ['id', 'name', 'dentity', ...spare],
  /** The favourite functions. */
  userFun: ['id', 'name', 'dentity', ...spare],
  /** The server's address, and whether the password is remembered. */
  urlInfo: ['id', 'name', 'url', 'remind', ...spare],
}

export type Table = keyof typeof tables
export type Values = Record<string, unknown>
/**
 * Check `bsuc` first: it narrows `data` to the result or to whatever went wrong, an `Error` or a
 * plain message.
 */
export type StoreReply<Data = unknown> = { bsuc: true; data: Data } | { bsuc: false; data: unknown }

/**
 * `work` is called inside the `try`, so errors thrown while the statement is still being built, as
 * by `name`, become replies too.
 */
async function run<Data>(work: () => Promise<Data>): Promise<StoreReply<Data>> {
  try {
    // Without this `await` a rejected promise would slip past the `catch`.
    return { bsuc: true, data: await work() }
  } catch (error) {
    return { bsuc: false, data: error }
  }
}

const refused = (data: string): StoreReply<never> => ({ bsuc: false, data })

export const openSqlite = () => run(() => device.database.open(file))
export const isOpen = (): boolean => device.database.isOpen(file)
export const closeSQL = () => run(() => device.database.close(file))

export const userInfoSQL = () => create('userInfo')
export const myfunInfoSQL = () => create('userFun')
export const urlInfoSQL = () => create('urlInfo')

/**
 * Keys of the record outside the column list are ignored, and listed columns that it lacks become
 * null. `saveDataInfo` gives no `dentity`, so that column is null in the file.
 */
export const addUserInformation = (record?: Values) => insert('userInfo', ['id', 'name', 'dentity'], record)
export const addUrlInformation = (record?: Values) => insert('urlInfo', tables.urlInfo, record)
export const addFunInformation = (record?: Values) => insert('userFun', ['id', 'name', ...spare], record)

/** All rows, or those where one or two columns have these values. */
export const selectInformationType = async (
  table?: Table,
  column?: string,
  value?: unknown,
  column2?: string,
  value2?: unknown,
) => (table ? select(table, pairs(column, value, column2, value2)) : refused('查询错误'))

/**
 * Insists on a column, so a call without one can't empty the table. `clearTable` is the way to do
 * that.
 */
export const deleteInformationType = async (
  table?: Table,
  column?: string,
  value?: unknown,
  column2?: string,
  value2?: unknown,
) => (table && column ? remove(table, pairs(column, value, column2, value2)) : refused('删除错误'))

export const clearTable = async (table?: Table, conditions: Values = {}) =>
  table ? remove(table, conditions) : refused('删除错误')

/** In all rows, or in those where one column has a value. */
export const modifyInformation = (
  table: Table,
  column: string,
  value: unknown,
  whereColumn?: string,
  whereValue?: unknown,
) =>
  run(() => {
    // Without `whereColumn` there are no pairs and no `where`, so all rows change.
    const { text, values } = where(table, pairs(whereColumn, whereValue))
    const sql = `update ${name(table)} set ${name(table, column)} = ?${text}`
    // The new value goes first because its `?` stands before those of the `where` part.
    return device.database.execute(file, sql, [stored(value), ...values])
  })

/** The newest rows first. */
export const pullSQL = (table: Table, count: number) => select(table, {}, count)
export const pullSQL1 = (table: Table, conditions: Values) => select(table, conditions)

/** All of the work or nothing: a reply that failed undoes what came before it. */
export const together = <Data>(work: () => Promise<StoreReply<Data>>) =>
  run(() =>
    device.database.transaction(file, async () => {
      const reply = await work()
      // A failed reply is no exception, so the transaction wouldn't notice it. Thrown here, it is
      // caught by the outer `run` and comes back as the same `data`.
      if (!reply.bsuc) throw reply.data
      return reply.data
    }),
  )

const create = (table: Table) =>
  run(() => {
    const columns = tables[table].map((column) => `, "${column}" text`).join('')
    // `autoincrement` never hands out a number twice, even after deletes, so ordering by "list" is
    // ordering by age.
    const sql = `create table if not exists "${table}" ("list" integer primary key autoincrement${columns})`
    return device.database.execute(file, sql)
  })

async function insert(table: Table, columns: string[], record: Values = {}): Promise<StoreReply> {
  if (!Object.keys(record).length) return refused('错误添加')
  const names = columns.map((column) => `"${column}"`).join()
  const sql = `insert into "${table}" (${names}) values (${columns.map(() => '?').join()})`
  const values = columns.map((column) => stored(record[column]))
  return run(() => device.database.execute(file, sql, values))
}

/**
 * SQLite takes a negative limit as no limit, so leaving out `count` reads all rows.
 */
const select = (table: Table, conditions: Values, count = -1): Promise<StoreReply<Row[]>> =>
  run(() => {
    const { text, values } = where(table, conditions)
    const sql = `select * from ${name(table)}${text} order by "list" desc limit ?`
    return device.database.select(file, sql, [...values, count])
  })

const remove = (table: Table, conditions: Values) =>
  run(() => {
    // Empty conditions give no `where`, and the whole table is emptied.
    const { text, values } = where(table, conditions)
    return device.database.execute(file, `delete from ${name(table)}${text}`, values)
  })

/**
 * `Object.keys` and `Object.values` run in the same order, which keeps each `?` with its value: `{
 * id: 'b' }` gives ` where "id" = ?` and `['b']`. An empty value is bound as null, and `=` with
 * null matches no row.
 */
function where(table: Table, conditions: Values): { text: string; values: SqlValue[] } {
  const tests = Object.keys(conditions).map((column) => `${name(table, column)} = ?`)
  return {
    text: tests.length ? ` where ${tests.join(' and ')}` : '',
    values: Object.values(conditions).map(stored),
  }
}

const pairs = (column?: string, value?: unknown, column2?: string, value2?: unknown): Values =>
  column ? { [column]: value, ...(column2 && { [column2]: value2 }) } : {}

/** Names can't be bound, so only those above get into a statement. */
function name(table: Table, column?: string): string {
  // `hasOwn` also turns down inherited names such as `constructor`. As this throws, call it inside
  // `run`.
  if (!Object.hasOwn(tables, table)) throw new Error(`no such table: ${table}`)
  if (column === undefined) return `"${table}"`
  if (![...tables[table], 'list'].includes(column)) throw new Error(`no such column: ${column}`)
  return `"${column}"`
}

/**
 * The columns hold text: 0 becomes '0' and false becomes 'false', while an empty string is kept as
 * null.
 */
const stored = (value: unknown): string | null =>
  value === undefined || value === null || value === '' ? null : String(value)
