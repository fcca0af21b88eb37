import type { FieldRecord } from '../../common/etl/process'
import { say, typed } from '../../common/sentence'
import { allConnections, fileOfConnection, ownConnection, readsOwnDatabase } from '../company/connections'
import type { Db, Row, Sql } from '../core/database'
import { refuse, type User } from '../core/operation'
import { QueryFault, type Query, type QueryLimits } from '../core/query-pool'
import { checkConnectionProgram, longestProgram, tableHint, type Instruction } from '../rights/designer-sql'
import { recordTables } from '../rights/readable'
import { identifier, type Column } from './columns'

const limits = { mostRowSize: 1_000_000, mostSize: 10_000_000 }

/**
 * Reads connections for one request, in so many milliseconds altogether. What the database rejects, or takes too long
 * over, is a refusal.
 */
export function createReader({ db, user }: { db: Db; user: User }, mostTime = 20_000) {
  const connections = allConnections(db)
  /** Queries over the company's own records that read nothing else. */
  const checked = new Set<string>()
  const end = Date.now() + mostTime
  const fileOf = (connection: string) => fileOfConnection(db, connection)

  async function send(query: Query, within: Partial<QueryLimits> = {}): Promise<Row[]> {
    const left = end - Date.now()
    if (left <= 0) refuse('用时太长，请缩小查询范围')
    try {
      return await db.queries.read(user, query, { ...limits, mostTime: left, ...within })
    } catch (error) {
      if (!(error instanceof QueryFault)) throw error
      return refuse(say`查询语句有误：${typed(error.message.slice(0, 200))}`)
    }
  }

  /** Refuses SQL of a designer that does more than read what it may. */
  async function check({ text, values, file }: Query): Promise<void> {
    const explain = { text: `explain ${text}`, values, ...(file !== undefined && { file }) }
    const program = (await send(explain, { mostRows: longestProgram })) as unknown as Instruction[]
    checkConnectionProgram(db, program, explain)
  }

  /** Whatever a query is made of, of the company's own database it sees the records alone. */
  async function read(query: Query, within?: Partial<QueryLimits>): Promise<Row[]> {
    // Tables without a file read those before them.
    const parts = query.tables ? query.tables.filter(({ file }) => file !== undefined) : [query]
    for (const part of parts) {
      if (!readsOwnDatabase(db, part) || checked.has(part.text)) continue
      await check(part)
      checked.add(part.text)
    }
    return send(query, within)
  }

  async function columnsOf(query: Query): Promise<Column[]> {
    const found = (await read({ ...query, describe: true })) as { name: string; type: string | null }[]
    // The database knows no type for what is computed. Dates mostly stand in columns for texts, and those for days or moments
    // take either.
    const isOpen = (type: string | null) => typeNamed(type) !== 'number'
    // A cell may hold a long text or a picture.
    const beginnings = found.flatMap(({ name, type }) => {
      const column = identifier(name)
      const beginning = `case typeof(${column}) when 'text' then substr(${column}, 1, 30) when 'blob' then '' else ${column} end`
      return isOpen(type) ? `${beginning} as ${column}` : []
    })
    const sampled = `select ${beginnings.join(', ')} from (\n${query.text}\n) limit 100`
    const sample = beginnings.length ? await read({ ...query, text: sampled }) : []
    return found.map(({ name, type }) => {
      const declared = typeNamed(type) ?? 'text'
      if (declared === 'number') return { name, type: declared }
      const held = typeOfValues(sample, name)
      if (declared === 'text' || /^date/.test(held)) return { name, type: held, isSampled: true }
      // Some count the seconds since 1970, which read as a date would be another one.
      return { name, type: declared, isSampled: held !== 'number' }
    })
  }

  function connectionNamed(code = ''): string {
    if (!code) refuse('未选择数据连接')
    fileOf(code)
    return code
  }

  return {
    read,
    check,
    columnsOf,
    fileOf,
    connectionNamed,
    /** A table or view as the connection spells it. */
    async tableNamed(connection: string, name = ''): Promise<string> {
      const wanted = name.trim() || refuse('表名未填写')
      const isOwn = connection === ownConnection.code
      const found = isOwn
        ? recordTables(db).find((table) => table === wanted.toLowerCase())
        : (
            await read({
              text: `select name from sqlite_master where type in ('table', 'view') and lower(name) = lower(?)`,
              values: [wanted],
              file: fileOf(connection),
            })
          )[0]?.name
      const { name: title } = connections.find(({ code }) => code === connection) ?? { name: connection }
      const hint = isOwn ? tableHint(db, wanted) : ''
      return String(found ?? refuse(say`${title}中没有表或视图[${typed(wanted.slice(0, 100))}]${hint}`))
    },
  }
}

export type Reader = ReturnType<typeof createReader>

export const tableQuery = (table: string): Sql => ({ text: `select * from ${identifier(table)}`, values: [] })

/** What a type is called by a database, or in a field list. */
export function typeNamed(type: FieldRecord['dbtype'] | null): Column['type'] | undefined {
  if (!type) return undefined
  if (/datetime|timestamp/i.test(type)) return 'datetime'
  if (/date/i.test(type)) return 'date'
  return /int|num|dec|real|floa|doub|money|bool/i.test(type) ? 'number' : 'text'
}

function typeOfValues(rows: Row[], name: string): Column['type'] {
  const values = rows.map((row) => row[name] ?? '').filter((value) => value !== '')
  const all = (pattern: RegExp) => values.length > 0 && values.every((value) => pattern.test(String(value)))
  if (values.length && values.every((value) => typeof value === 'number')) return 'number'
  if (all(/^\d{4}-\d\d-\d\d$/)) return 'date'
  return all(/^\d{4}-\d\d-\d\d[ T]\d\d:\d\d/) ? 'datetime' : 'text'
}
