/*
 * Answers pages with rows from prepared queries, which JSON files describe. A caller names a query
 * and gives values; those are bound as parameters and never become part of the SQL. Both
 * operations share rowsOf, and differ in where the values come from and in how the answer is
 * wrapped.
 */
import { readdirSync } from 'node:fs'
import { textOf } from '../core/call'
import type { Db, Row, SqlValue } from '../core/database'
import { operation, bare, record, refuse, required, text } from '../core/operation'
import { readDemoFile } from '../demo/files'

interface DataSource {
  title: string
  /** What a caller may set, with what holds otherwise. A number here takes numbers only. */
  params: Record<string, string | number>
  /** The lines of one query; ":name" stands for a parameter. */
  sql: string[]
}

/**
 * Read once, when the module loads, so a changed file counts only after a restart. The file name
 * without .json is the code.
 */
const dataSources = new Map(
  readdirSync(new URL('../demo/datasources', import.meta.url)).map((file) => [
    file.replace(/\.json$/, ''),
    readDemoFile<DataSource>(`datasources/${file}`),
  ]),
)

export function findDataSource(code: string): DataSource | undefined {
  return dataSources.get(code)
}

export function readRows(db: Db, source: DataSource, given: Record<string, unknown>): Row[] {
  const values: SqlValue[] = []
  // Values are pushed in the order of their "?", and a name used twice is pushed twice. Any colon
  // before small letters counts as a parameter, even within a quoted text of the SQL.
  const sql = source.sql.join('\n').replace(/:([a-z]+)/g, (_, name: string) => {
    values.push(valueOf(name, given[name], source.params[name]))
    return '?'
  })
  return db.all(sql, ...values)
}

/**
 * With a usual value of 10, nothing sent gives 10, '25' gives 25, and '-1' or '2.5' is refused. A
 * name that `params` lacks is taken as text.
 */
function valueOf(name: string, given: unknown, usual: SqlValue = ''): SqlValue {
  const sent = textOf(given)
  if (!sent) return usual
  if (typeof usual !== 'number') return sent
  const number = Number(sent)
  return Number.isSafeInteger(number) && number >= 0 ? number : refuse(`参数 ${name} 必须是数字`)
}

function rowsOf(code: string, db: Db, given: Record<string, unknown>): Row[] {
  return readRows(db, findDataSource(code) ?? refuse(`数据源[${code}]不存在`), given)
}

export const dataSourceOperations = [
  operation(
    'sysrun_getjson',
    { fields: { mcode: required }, right: 'user', plain: true, takesRest: true },
    ({ mcode }, { db, rest }) => bare(rowsOf(mcode, db, rest)),
  ),
  operation(
    'sysrun_userdefdata',
    { fields: { formid: text, dscode: required, params: record }, right: 'user' },
    ({ dscode, params }, { db }) => rowsOf(dscode, db, params),
  ),
]
