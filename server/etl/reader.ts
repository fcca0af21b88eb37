import { faultIn } from '../../common/fault'
import { foldCase } from '../../common/fold-case'
import { say, typed, type Words } from '../../common/sentence'
import { allConnections, fileOfConnection, ownConnection, readsOwnDatabase } from '../company/connections'
import type { Db, Row } from '../core/database'
import { refuse, type User } from '../core/operation'
import type { Query, QueryLimits } from '../core/query-pool'
import { checkQueryCompares } from '../form-words/compared-names'
import {
  checkConnectionProgram,
  longestProgram,
  readOrRefuse,
  tableHint,
  type Instruction,
} from '../rights/designer-sql'
import { openTo, recordsAlone, recordTables } from '../rights/readable'
import { identifier, type Column } from './columns'
import { typeNamed } from './values'

const mostLooked = 1000
const limits = { mostRowSize: 1_000_000, mostSize: 10_000_000 }

/** The columns of a query, and its first rows with the beginnings of their texts. */
export interface Look {
  columns: Column[]
  rows: Row[]
}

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
    return readOrRefuse({ db, user }, query, { ...limits, mostTime: left, ...within })
  }

  /** Refuses SQL of a designer that does more than read what it may. */
  async function check({ text, values, file }: Query): Promise<void> {
    // Of all virtual tables this one reads nothing but what it is given.
    const known = text.replaceAll('json_each(?)', '(select ? as value)')
    const explain = { text: `explain ${known}`, values, ...(file !== undefined && { file }) }
    const program = (await send(explain, { mostRows: longestProgram })) as unknown as Instruction[]
    checkConnectionProgram(db, program, explain, openTo(user)(recordsAlone))
  }

  /** Whatever a query is made of, of the company's own database it sees the records alone that are open to the user. */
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

  /** Columns that are called like some words, in small letters, are looked at more closely. */
  async function lookAt(query: Query, words: readonly string[] = []): Promise<Look> {
    const found = (await read({ ...query, describe: true })) as { name: string; type: string | null }[]
    // A cell may hold a long text or a picture.
    const beginnings = found.map(({ name }) => {
      const column = identifier(name)
      return `case typeof(${column}) when 'text' then substr(${column}, 1, 30) when 'blob' then '' else ${column} end as ${column}`
    })
    const begun = `select ${beginnings.join(', ')} from (\n${query.text}\n)`
    const rows = await read({ ...query, text: `${begun} limit ${mostLooked}` })
    // A ledger may have its credits behind a thousand debits, and accounts behind a thousand numbers.
    const mayChange = ({ name }: { name: string }) => {
      const isOpen = words.includes(foldCase(name)) ? /^[\s\d.]*$/ : /^\s*$/
      return rows.every((row) => typeof row[name] !== 'number' && isOpen.test(row[name] ?? ''))
    }
    for (const { name } of rows.length < mostLooked ? [] : found.filter(mayChange)) {
      const column = identifier(name)
      const ends = `select min(${column}) as first, max(${column}) as last from (${begun}) where ${column} <> '' group by length(${column})`
      for (const { first = '', last = '' } of await read({ ...query, text: ends }))
        rows.push({ [name]: first }, { [name]: last })
    }
    // What a database declares says little: it knows no type for what is computed, and takes any text for a date or a number.
    const columns = found.map(({ name, type }) => ({
      name,
      type: typeOfValues(rows, name) ?? typeNamed(type) ?? 'text',
    }))
    return { columns, rows }
  }

  /** The tables and views among some words. */
  async function tablesIn(connection: string, words: readonly string[]): Promise<string[]> {
    const wanted = new Set(words.map((word) => word.toLowerCase()))
    const text = "select name from sqlite_master where type in ('table', 'view')"
    const tables =
      connection === ownConnection.code
        ? recordTables(db)
        : (await read({ text, values: [], file: fileOf(connection) })).map(({ name }) => String(name))
    return tables.filter((table) => wanted.has(table.toLowerCase()))
  }

  /** What a query asks for that the company's own records call otherwise. */
  function strangeValues(connection: string, sql: string): Words[] {
    const fault = faultIn(() => checkQueryCompares({ db, user }, { sql, connection }))
    return fault === undefined ? [] : [fault]
  }

  function connectionNamed(code = ''): string {
    if (!code) refuse('未选择数据连接')
    fileOf(code)
    return code
  }

  return {
    read,
    check,
    lookAt,
    fileOf,
    connectionNamed,
    tablesIn,
    strangeValues,
    /** A table or view as the connection spells it. */
    async tableNamed(connection: string, name = ''): Promise<string> {
      const wanted = name.trim() || refuse('表名未填写')
      const [found] = await tablesIn(connection, [wanted])
      const { name: title } = connections.find(({ code }) => code === connection) ?? { name: connection }
      const hint = connection === ownConnection.code ? tableHint(db, wanted) : ''
      return found ?? refuse(say`${title}中没有表或视图[${typed(wanted.slice(0, 100))}]${hint}`)
    },
  }
}

export type Reader = ReturnType<typeof createReader>

function typeOfValues(rows: Row[], name: string): Column['type'] | undefined {
  const values = rows.map((row) => row[name] ?? '').filter((value) => value !== '')
  const all = (pattern: RegExp) => values.every((value) => pattern.test(String(value)))
  if (!values.length) return undefined
  if (values.every((value) => typeof value === 'number')) return 'number'
  if (all(/^\d{4}-\d\d-\d\d$/)) return 'date'
  return all(/^\d{4}-\d\d-\d\d[ T]\d\d:\d\d/) ? 'datetime' : 'text'
}
