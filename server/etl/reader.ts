import type { FieldRecord } from '../../common/etl/process'
import { companyOf } from '../company/company'
import { fileOfConnection } from '../company/connections'
import type { Db, Row, Sql } from '../core/database'
import { refuse, type User } from '../core/operation'
import { QueryFault, type Query, type QueryLimits } from '../core/query-pool'
import { checkOnlyReads, longestProgram, type Instruction } from '../lists/designer-sql'
import { identifier, type Column } from './columns'

const limits = { mostRowSize: 1_000_000, mostSize: 10_000_000 }

/**
 * Reads connections for one request, in so many milliseconds altogether. What the database rejects, or takes too long
 * over, is a refusal.
 */
export function createReader({ db, user }: { db: Db; user: User }, mostTime = 20_000) {
  const { connections } = companyOf(db)
  const end = Date.now() + mostTime
  const fileOf = (connection: string) => fileOfConnection(db, connection)

  async function read(query: Query, within: Partial<QueryLimits> = {}): Promise<Row[]> {
    const left = end - Date.now()
    if (left <= 0) refuse('用时太长，请缩小查询范围')
    try {
      return await db.queries.read(user.code, query, { ...limits, mostTime: left, ...within })
    } catch (error) {
      if (!(error instanceof QueryFault)) throw error
      return refuse(`查询语句有误：${error.message.slice(0, 200)}`)
    }
  }

  /** Refuses SQL of a designer that does more than read. */
  async function check({ text, ...query }: Query): Promise<void> {
    const program = await read({ ...query, text: `explain ${text}` }, { mostRows: longestProgram })
    checkOnlyReads(program as unknown as Instruction[])
  }

  async function columnsOf(query: Query): Promise<Column[]> {
    const found = (await read({ ...query, describe: true })) as { name: string; type: string | null }[]
    // The database knows no type for what is computed.
    const sample = found.every(({ type }) => type)
      ? []
      : await read({ ...query, text: `select * from (\n${query.text}\n) limit 100` })
    return found.map(({ name, type }) => ({ name, type: typeNamed(type) ?? typeOfValues(sample, name) }))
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
      if (!name.trim()) refuse('表名未填写')
      const [found] = await read({
        text: `select name from sqlite_master where type in ('table', 'view') and lower(name) = lower(?)`,
        values: [name.trim()],
        file: fileOf(connection),
      })
      const { name: title } = connections.find(({ code }) => code === connection) ?? { name: connection }
      return String(found?.name ?? refuse(`${title}中没有表或视图[${name.slice(0, 100)}]`))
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
  const values = rows.map((row) => row[name]).filter((value) => value !== null && value !== undefined)
  const all = (pattern: RegExp) => values.length > 0 && values.every((value) => pattern.test(String(value)))
  if (values.length && values.every((value) => typeof value === 'number')) return 'number'
  if (all(/^\d{4}-\d\d-\d\d$/)) return 'date'
  return all(/^\d{4}-\d\d-\d\d[ T]\d\d:\d\d/) ? 'datetime' : 'text'
}
