import { readdirSync } from 'node:fs'
import type { Db, Row } from '../core/database'
import { operation, bare, record, refuse, required, text } from '../core/operation'
import { readDemoFile } from '../demo/files'
import { bindParameters, type Parameters } from './source'

/** A query that forms, charts and scripts read as it is. */
interface DataSource {
  title: string
  params: Parameters
  /** The lines of one query; ":name" stands for a parameter. */
  sql: string[]
}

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
  const { text: sql, values } = bindParameters(source.sql.join('\n'), source.params, given)
  return db.all(sql, ...values)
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
