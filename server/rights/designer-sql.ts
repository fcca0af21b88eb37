import { parseRecord } from '../../common/record-text'
import { say, typed, type Words } from '../../common/sentence'
import type { DataSetDefinition } from '../../common/wire/data-set'
import { companyOf } from '../company/company'
import { fileOfConnection, ownConnection, readsOwnDatabase } from '../company/connections'
import { bodyTableOf, tableOf } from '../company/model'
import { bindParameters, tokensOf, type Parameters, type StoredQuery } from '../company/parameters'
import { modelsIn } from '../company/source'
import type { Db, Row } from '../core/database'
import { refuse } from '../core/operation'
import { QueryFault, type Query, type QueryLimits } from '../core/query-pool'
import type { Caller } from './forms'
import { allowedFunctions, readableColumns, recordsAlone, type Readable } from './readable'

export const limits = { mostRows: 100_000, mostSize: 32_000_000, mostRowSize: 1_000_000 }
export const longestProgram = 20_000
/** In characters: everybody waits while one is taken apart. */
export const longestQuery = 200_000
export type Limits = typeof limits & Partial<QueryLimits>

/** The query of a form's data set. */
export function storedQuery(definition: DataSetDefinition): StoredQuery {
  const { cdscode, csql = '', cparams = '', cconncode = '' } = definition
  return { sql: csql, params: readParameters('数据集', cdscode, cparams), connection: cconncode.trim() }
}

export function readParameters(kind: string, code: string, text: string): Parameters {
  try {
    return parseRecord<Parameters | null>(text.trim() || '{}') ?? {}
  } catch {
    return refuse(say`${kind}[${code.slice(0, 100)}]的参数不是有效的记录`)
  }
}

/**
 * Runs SQL that a designer wrote: one `select` over what `readable.ts` names or over a data connection, with the caller's
 * values bound. `around` lays the server's own SQL around it.
 * Whatever is wrong with it is a refusal that says so.
 */
export async function runDesignerSql(
  caller: Caller,
  query: StoredQuery,
  given: Record<string, unknown> = {},
  around = (sql: string) => sql,
  within: Limits = limits,
): Promise<Row[]> {
  const checked = await checkDesignerSql(caller, query, given)
  return readOrRefuse(caller, { ...checked, text: around(checked.text) }, within)
}

/** The names of a query's columns, whether it has rows or not. */
export async function columnsOf(
  caller: Caller,
  query: StoredQuery,
  given: Record<string, unknown> = {},
): Promise<string[]> {
  const checked = await checkDesignerSql(caller, query, given)
  const found = await caller.db.queries.read(caller.user, { ...checked, describe: true })
  return found.map(({ name }) => String(name))
}

/** Statements over this database that may run, whatever their values are: its tables stay while the server runs. */
const sound = new WeakMap<Db, Set<string>>()
const mostSound = 100

/**
 * Refuses what could not run, and gives the statement with the caller's values. Whoever writes it may read less than those
 * to whom its page shows the result.
 */
export async function checkDesignerSql(
  caller: Caller,
  query: StoredQuery,
  given: Record<string, unknown> = {},
  narrowed?: (readable: Readable) => Readable,
): Promise<Query> {
  checkIsOneQuery(query.sql)
  const { db, user } = caller
  const { connection } = query
  const origins = modelsIn(query.sql, companyOf(db).models)
  const other = connection === ownConnection.code ? '' : (connection ?? '')
  const file = connection && { file: fileOfConnection(db, connection) }
  const amounts = other && file ? await amountsIn(caller, file) : []
  const checked: Query = {
    ...bindParameters({ ...query, origins, amounts, connection: other }, user, given),
    ...file,
  }
  const known = sound.get(db) ?? new Set()
  const isForAll = !connection && !narrowed
  if (isForAll && known.has(checked.text)) return checked
  const explain = { ...checked, text: `explain ${checked.text}` }
  const found = await readOrRefuse(caller, explain, { ...limits, mostRows: longestProgram })
  const program = found as unknown as Instruction[]
  const readable = connection ? recordsAlone : readableColumns
  checkConnectionProgram(db, program, checked, narrowed?.(readable) ?? readable)
  if (isForAll) {
    if (known.size >= mostSound) known.clear()
    sound.set(db, known.add(checked.text))
  }
  return checked
}

/** The columns of another database that are declared for amounts with decimals. It keeps 100.00 there as a whole number. */
async function amountsIn(caller: Caller, file: { file: string }): Promise<string[]> {
  // Views and virtual tables may be broken, and have no columns then.
  const text = `select c.name, c.type from sqlite_master t, pragma_table_info(t.name) c where t.type = 'table' and t.rootpage`
  const columns = await readOrRefuse(caller, { text, values: [], ...file })
  return columns.flatMap(({ name, type }) => (takesDecimals(String(type)) ? String(name) : []))
}

/** As "decimal(12, 2)" and "money" do, unlike "number(4)". */
const takesDecimals = (type: string): boolean =>
  /dec|num|money|curr/i.test(type) && !/\( *\d+ *(, *0 *)?\)/.test(type)

/** Runs what was checked. */
export async function readOrRefuse(
  { db, user }: Pick<Caller, 'db' | 'user'>,
  query: Query,
  within: Partial<QueryLimits> = limits,
): Promise<Row[]> {
  try {
    return await db.queries.read(user, query, within)
  } catch (error) {
    if (!(error instanceof QueryFault)) throw error
    const [, name = ''] = /^(?:no such table: |near ")([^"]+)/.exec(error.message) ?? []
    const hint = readsOwnDatabase(db, query) ? tableHint(db, name) : ''
    return refuse(say`查询语句有误：${typed(error.message.slice(0, 200))}${hint}`)
  }
}

/** For who names a data model or body by its code where its table is meant. */
export function tableHint(db: Db, name: string): Words {
  const { models } = companyOf(db)
  const model = models.get(name)
  const body = [...models.values()].flatMap(({ bodies = [] }) => bodies).find((each) => each.name === name)
  const table = model ? tableOf(model) : body && bodyTableOf(body)
  return table ? say`（数据模型[${name}]的表名是 ${table}）` : ''
}

const refuseStatement = () => refuse('查询语句只能是一条 select 语句')

/** Before the database sees it: a pragma takes effect even when it is only explained. */
function checkIsOneQuery(sql: string): void {
  if (sql.length > longestQuery) refuse(say`查询语句太长，最多 ${longestQuery} 个字符`)
  const tokens = tokensOf(sql)
  if (!/^(select|with)$/i.test(tokens[0] ?? '') || tokens.slice(0, -1).includes(';')) refuseStatement()
}

/** A step of the program that the database makes of a statement; "explain" answers with them. */
export interface Instruction {
  opcode: string
  p1: number
  p2: number
  p3: number
  p4: string | null
}

/** Refuses what does more than read a connection. Other databases hold nothing that designers may not read. */
export function checkConnectionProgram(
  db: Db,
  program: Instruction[],
  query: Pick<Query, 'file'>,
  readable: Readable,
): void {
  if (readsOwnDatabase(db, query)) checkProgram(db, program, readable)
  else checkOnlyReads(program)
}

/** Refuses what does more than read tables and compute. */
function checkOnlyReads(program: Instruction[]): void {
  if (program.some(({ opcode, p2 }) => opcode === 'Transaction' && p2)) refuseStatement()
  for (const { opcode, p4 } of program) {
    if (opcode === 'VOpen') refuse('查询语句不能使用虚拟表')
    if (/^(Function|PureFunc|Agg)/.test(opcode)) {
      const name = String(p4).replace(/\(.*/, '')
      if (!allowedFunctions.has(name)) refuse(say`查询语句不能使用函数[${name}]`)
    }
  }
}

/** The program names all that is really read, however the text reaches it: by views, indexes or other spellings. */
function checkProgram(db: Db, program: Instruction[], readable: Readable): void {
  checkOnlyReads(program)
  const opened = new Map<number, Set<number>>()
  for (const { opcode, p1: cursor, p2: page, p3: database } of program) {
    if (opcode === 'OpenRead' || opcode === 'ReopenIdx') {
      if (database) refuseTable('sqlite_temp_master')
      opened.set(page, (opened.get(page) ?? new Set<number>()).add(cursor))
    }
  }
  for (const [page, cursors] of opened) {
    const reads = program.filter(({ opcode, p1 }) => opcode === 'Column' && cursors.has(p1))
    checkTableOrIndex(db, page, new Set(reads.map(({ p2 }) => p2)), readable)
  }
}

const refuseTable = (name: string) => refuse(say`查询语句不能读取[${name}]`)

/** `places` are those of the columns that are read from it. */
function checkTableOrIndex(db: Db, page: number, places: Set<number>, readableIn: Readable): void {
  const { name, table } =
    db.one<{ name: string; table: string }>(
      'select name, tbl_name as "table" from sqlite_master where rootpage = ?',
      page,
    ) ?? refuseTable('sqlite_master')
  const readable = readableIn(db, table) ?? refuseTable(table)
  if (readable === 'all') return
  type Column = { cid: number; name: string | null }
  // An index gives its columns away by its order alone.
  const keys = db.all<Column>('select cid, name from pragma_index_xinfo(?) where cid <> -1', name)
  const columns = db.all<Column>('select cid, name from pragma_table_xinfo(?)', name)
  for (const column of [...keys, ...columns.filter(({ cid }) => places.has(cid))]) {
    if (!readable.has(column.name ?? '')) refuseTable(`${table}.${column.name ?? name}`)
  }
}
