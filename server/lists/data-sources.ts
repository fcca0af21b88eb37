import { readdirSync } from 'node:fs'
import { bare, operation, record, refuse, required } from '../core/operation'
import type { User } from '../core/operation'
import { readDemoFile } from '../demo/files'
import { checkAccess, type Access } from '../forms/access'
import { hasQuery } from '../forms/data-sets'
import { allowedForm } from '../forms/forms'
import { runDesignerSql } from './designer-sql'
import type { Parameters, StoredQuery } from './parameters'

/** A query that forms, charts and scripts read as it is. */
interface DataSource extends StoredQuery {
  /** Who may ask for it by its code alone. Without it, it serves only the forms that have it as a data set. */
  rights?: Access
}

interface DataSourceFile {
  title: string
  rights?: Access
  params?: Parameters
  /** The lines of one query. */
  sql: string[]
}

export const dataSources = new Map(
  readdirSync(new URL('../demo/datasources', import.meta.url)).map((file): [string, DataSource] => {
    const { rights, params, sql } = readDemoFile<DataSourceFile>(`datasources/${file}`)
    return [file.replace(/\.json$/, ''), { rights, params, sql: sql.join('\n') }]
  }),
)

/** `kind` is what the caller takes it for. */
export function allowedDataSource(code: string, user: User, kind = '数据源'): DataSource {
  const source = dataSources.get(code) ?? refuse(`${kind}[${code.slice(0, 100)}]不存在`)
  checkAccess(source.rights, user)
  return source
}

export const dataSourceOperations = [
  operation(
    'sysrun_getjson',
    { fields: { mcode: required }, right: 'user', plain: true, takesRest: true },
    async ({ mcode }, context) =>
      bare(await runDesignerSql(context, allowedDataSource(mcode, context.user), context.rest)),
  ),
  operation(
    'sysrun_userdefdata',
    { fields: { formid: required, dscode: required, params: record }, right: 'user' },
    async ({ formid, dscode, params }, context) => {
      const { dataSets } = allowedForm(formid, context)
      const source =
        (hasQuery(dataSets, dscode) && dataSources.get(dscode)) ||
        refuse(`数据源[${dscode.slice(0, 100)}]不存在`)
      return runDesignerSql(context, source, params)
    },
  ),
]
