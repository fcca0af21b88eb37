import { foldCase } from '../../common/fold-case'
import { onceFor } from '../../common/read-once'
import type { Access } from '../company/access'
import { companyOf } from '../company/company'
import { isQuery, targetOf } from '../company/data-sets'
import { tableOf, type DataModel } from '../company/model'
import { modelsIn, type Source } from '../company/source'
import type { Db, Sql } from '../core/database'
import { mayUse } from '../core/rights'
import { mayUseSource } from '../rights/access'
import { isServed, mayOpen, type Caller } from '../rights/forms'
import { limitSql, type Limit } from '../rights/limits'
import { wordsOf } from '../design-reading/named-words'
import { showsOneOf } from '../rights/seen-records'
import { formsOf, type Form } from '../rights/stored-forms'
import { fieldsNaming } from './holders'

/** Where a page may show files of other records than its own. */
interface Shown {
  /** A list, reference or query. */
  source: Pick<Source, 'rights' | 'origins'> | Source
  columns: ReadonlySet<string>
  /** There where it shows some of the records alone. */
  limit?: Limit | undefined
}

/**
 * Whether a page that somebody may open shows what these records name in these fields as a picture or file: by a list, a
 * reference or a query that they may use. A column that shows the key of a file as a text doesn't count.
 */
export function isShown(caller: Caller, model: DataModel, records: Sql): boolean {
  const { db, user } = caller
  const fields = fieldsNaming(db, records).map(foldCase)
  const isTheirs = (form: Form) =>
    // A task shows no other records of its own kind.
    mayUse(user, form.rights) || (!form.models.includes(model.code) && mayOpen(form, caller))
  const queries = queriesOver(db, model)
  return [...formsOf(db).values()].some(
    (form) =>
      isServed(form, caller) &&
      isTheirs(form) &&
      [...shownBy(form, db), ...askedBy(db, form, queries)].some(
        ({ source, columns, limit }) =>
          source.origins.includes(model) &&
          fields.some((field) => columns.has(field)) &&
          mayUseSource(source, caller) &&
          (!limit || ('fields' in source && hasRow(caller, source, { limit, records }))),
      ),
  )
}

function hasRow(caller: Caller, source: Source, { limit, records }: { limit: Limit; records: Sql }): boolean {
  const keys = { text: `select record_key from (${records.text})`, values: records.values }
  const visible = limitSql(limit, source.fields, caller.user)
  return source.fields.has('keyid') && showsOneOf(keys, source, caller, visible)
}

const shownBy = onceFor((form: Form, db: Db) => [...listed(db, form), ...brought(db, form)])

function listed(db: Db, { definitions, uses: { drawn }, limits }: Form): Shown[] {
  return definitions.flatMap((definition): Shown[] => {
    if (isQuery(definition)) return [byQuery(db, definition.csql ?? '', 'user', drawn)]
    const { list, refer } = targetOf(companyOf(db), definition)
    const source = list ?? refer
    if (!source) return []
    const limit = (list && limits.lists.get(list.name)) ?? (source.condition ? {} : undefined)
    return [{ source, columns: columnsBehind(source.sql, drawn), limit }]
  })
}

const byQuery = (db: Db, sql: string, rights: Access, drawn: ReadonlySet<string>): Shown => ({
  source: { rights, origins: modelsIn(sql, companyOf(db).models) },
  columns: columnsBehind(sql, drawn),
})

interface StoredQuery {
  ccode: string
  csql: string
  crights: string
  cform: string
}

/** Queries that stand apart from forms. */
const queriesOver = (db: Db, model: DataModel): StoredQuery[] =>
  db.all(
    'select ccode, csql, crights, cform from vo_json_definition where instr(lower(csql), lower(?))',
    tableOf(model),
  )

/** A page asks for them by their codes. */
function askedBy(db: Db, { definitions, uses: { drawn } }: Form, queries: StoredQuery[]): Shown[] {
  const addresses = definitions.flatMap(({ cjsonurl = '', cjsonurl1 = '' }) => [cjsonurl, cjsonurl1])
  return queries
    .filter(({ ccode }) => drawn.has(foldCase(ccode)) || addresses.some((address) => address.includes(ccode)))
    .map(({ csql, crights, cform }) => byQuery(db, csql, cform ? { form: cform } : crights, drawn))
}

/** A list or query may give a column another name, and make an address of it or choose between several. */
function columnsBehind(sql: string, shown: ReadonlySet<string>): ReadonlySet<string> {
  let depth = 0
  const apart = foldCase(sql).replace(/[(),]|\b(?:select|from)\b/g, (sign) => {
    depth += Number(sign === '(') - Number(sign === ')')
    return depth || sign === ')' ? sign : '\0'
  })
  const columns = apart.split('\0').map(wordsOf)
  return new Set([...shown, ...columns.filter((words) => shown.has(words.at(-1) ?? '')).flat()])
}

/** References fill fields, show what they have beside one ("cproduct$cpicture"), and hand their rows to scripts. */
function brought(db: Db, { models: [code = ''], uses: { drawn, references } }: Form): Shown[] {
  const { refers, models } = companyOf(db)
  const model = models.get(code)
  const beside = [model, ...(model?.bodies ?? [])].flatMap((part) =>
    (part?.fields ?? []).flatMap(({ name, refer }) => {
      const start = `${foldCase(name)}$`
      const columns = [...drawn].flatMap((one) => (one.startsWith(start) ? one.slice(start.length) : []))
      return refer ? [{ type: refer.type, columns }] : []
    }),
  )
  const filled = references.map(({ type, from, to }) => {
    const fields = foldCase(to).split(',')
    return {
      type,
      columns: foldCase(from)
        .split(',')
        .filter((_, place) => drawn.has(fields[place] ?? '')),
    }
  })
  return [...beside, ...filled].flatMap(({ type, columns }) => {
    const source = refers.get(type.toLowerCase())
    return source ? [{ source, columns: columnsBehind(source.sql, new Set([...drawn, ...columns])) }] : []
  })
}
