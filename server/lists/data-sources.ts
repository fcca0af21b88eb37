import type { DataSetDefinition } from '../../common/wire/data-set'
import type { Access } from '../company/access'
import { isQuery } from '../company/data-sets'
import { parameterNames, type StoredQuery } from '../company/parameters'
import type { Db } from '../core/database'
import { count, sortEntries } from '../core/fields'
import { bare, operation, record, refuseUnknown, required } from '../core/operation'
import { checkAccess } from '../rights/access'
import { readParameters, storedQuery } from '../rights/designer-sql'
import { allowedForm, checkServed, type Caller } from '../rights/forms'
import { formsOf } from '../rights/stored-forms'
import { windowedRows } from './row-window'

interface StoredDefinition {
  csql: string
  cparams: string
  crights: string
  cform: string
}

/** A query that scripts, charts and exports ask for by its code; `kind` is what the caller takes it for. */
export function allowedDataSource(code: string, caller: Caller, kind = '数据源'): StoredQuery {
  const { csql, cparams, crights, cform } =
    caller.db.one<StoredDefinition>(
      'select csql, cparams, crights, cform from vo_json_definition where ccode = ?',
      code,
    ) ?? refuseUnknown(kind, code)
  const access: Access = cform ? { form: cform } : crights
  checkAccess(access, caller)
  return { sql: csql, params: readParameters(kind, code, cparams) }
}

/** The query of a form's data set. */
function queryOf(definitions: DataSetDefinition[], code: string): StoredQuery {
  return storedQuery(
    definitions.find((definition) => definition.cdscode === code && isQuery(definition)) ??
      refuseUnknown('数据源', code),
  )
}

/** A filter stands on the page of the query, on the one around a part, or on another part there. */
const severalFilters = (db: Db): ReadonlySet<string> =>
  new Set(
    Array.from(formsOf(db).values()).flatMap(({ uses }) =>
      uses.filters.flatMap(({ field, isSeveral }) => (isSeveral ? field : [])),
    ),
  )

/** Scripts hand over what they have at hand, such as chosen rows. A list names no parameters. */
const parameters: typeof record = (value, name) =>
  value.trimStart().startsWith('[') ? {} : record(value, name)

export const dataSourceOperations = [
  operation(
    'sysrun_getjson',
    { fields: { mcode: required }, right: 'user', plain: true, takesRest: true },
    async ({ mcode }, context) => {
      const { rest } = context
      const { start, limit } = rest
      const source = allowedDataSource(mcode, context)
      // Here the window stands among the parameters: a query that has one of its names alone means something else by it.
      const names = parameterNames(source.sql)
      const isWindow = names.includes('start') === names.includes('limit')
      return bare(await windowedRows(context, source, rest, isWindow ? { start, limit } : {}))
    },
  ),
  operation(
    'sysrun_userdefdata',
    {
      fields: {
        formid: required,
        dscode: required,
        params: parameters,
        start: count,
        limit: count,
        sort: sortEntries,
      },
      right: 'user',
      guests: true,
    },
    async ({ formid, dscode, params, ...window }, context) => {
      const form = allowedForm(formid, context)
      checkServed(form, context)
      const query = { ...queryOf(form.definitions, dscode), several: severalFilters(context.db) }
      return windowedRows(context, query, params, window)
    },
  ),
]
