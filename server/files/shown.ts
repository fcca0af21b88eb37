import { foldCase } from '../../common/fold-case'
import { companyOf } from '../company/company'
import { isQuery } from '../company/data-sets'
import type { DataModel } from '../company/model'
import { bindParameters } from '../company/parameters'
import { modelsIn, type Source } from '../company/source'
import { whereOf } from '../company/where'
import type { Db, Sql } from '../core/database'
import { mayUse } from '../core/rights'
import { mayUseSource } from '../rights/access'
import type { Caller } from '../rights/forms'
import { limitSql, type Limit } from '../rights/limits'
import { formsOf, type Form } from '../rights/stored-forms'
import { fieldsOf } from './holders'

/** Where a form shows pictures of other records than its own. */
interface Shown {
  /** A list or reference, or a query of the form's designer. */
  source: Source | Pick<Source, 'sql' | 'rights' | 'origins'>
  columns: ReadonlySet<string>
  /** There where it shows some of the records alone. */
  limit?: Limit | undefined
}

/**
 * Whether a page that somebody may open shows what these records name in these fields as a picture: by a list, a reference
 * or a query that they may use. A column that shows the key of a file as a text doesn't count.
 */
export function isShown(caller: Caller, model: DataModel, records: Sql): boolean {
  const { db, user } = caller
  const fields = fieldsOf(db, records)
  return [...formsOf(db).values()].some(
    (form) =>
      !form.isSuspended &&
      mayUse(user, form.rights) &&
      shownBy(db, form).some(
        ({ source, columns, limit }) =>
          source.origins.includes(model) &&
          fields.some((field) => columns.has(field)) &&
          mayUseSource(source, caller) &&
          (!limit || ('fields' in source && hasRow(caller, source, { limit, records }))),
      ),
  )
}

function hasRow({ db, user }: Caller, source: Source, { limit, records }: { limit: Limit; records: Sql }) {
  if (!source.fields.has('keyid')) return false
  const rows = bindParameters(source, user)
  const tests = [whereOf([source.condition], source.fields), limitSql(limit, source.fields, user)]
  const found = db.one(
    `select 1 from ${rows.text} m where m.keyid in (select record_key from (${records.text}))
     and ${tests.map(({ text }) => text).join(' and ')}`,
    ...[rows, records, ...tests].flatMap(({ values }) => values),
  )
  return found !== undefined
}

const known = new WeakMap<Form, Shown[]>()

function shownBy(db: Db, form: Form): Shown[] {
  const shown = known.get(form) ?? [...shownRows(db, form), ...broughtPictures(db, form)]
  known.set(form, shown)
  return shown
}

function shownRows(db: Db, { definitions, uses, limits }: Form): Shown[] {
  const { lists, refers, models } = companyOf(db)
  return definitions.flatMap((definition): Shown[] => {
    const { cdscode, clistcode = '', crefertype = '', csql = '' } = definition
    const names = [cdscode, clistcode, crefertype].filter(Boolean).map(foldCase)
    const drawn = uses.pictures.flatMap(({ dataSet, field }) => (names.includes(dataSet) ? field : []))
    const source = isQuery(definition)
      ? { sql: csql, rights: 'user', origins: modelsIn(csql, models) }
      : (lists.get(clistcode.toLowerCase()) ?? refers.get(crefertype.toLowerCase()))
    if (!source || !drawn.length) return []
    const isPart = 'condition' in source && source.condition !== undefined
    const limit = limits.lists.get(clistcode.toLowerCase()) ?? (isPart ? {} : undefined)
    return [{ source, columns: columnsBehind(source.sql, drawn), limit }]
  })
}

/** A query may give a column another name, also where it makes an address of it. */
function columnsBehind(sql: string, shown: readonly string[]): ReadonlySet<string> {
  const renamed = sql.matchAll(/(\w+)(?=["`\]]?\s+(?:as\s+)?["`[]?(\w+))/gi)
  return new Set([
    ...shown,
    ...Array.from(renamed, ([, name = '', as = '']) => (shown.includes(as) ? name : '')),
  ])
}

/** References fill fields that are pictures, or show what they have beside a field: "cproduct$cpicture". */
function broughtPictures(db: Db, { models: [code = ''], uses }: Form): Shown[] {
  const { refers, models } = companyOf(db)
  const model = models.get(code)
  const drawn = new Set(uses.pictures.map(({ field }) => field))
  const beside = [model, ...(model?.bodies ?? [])].flatMap((part) =>
    (part?.fields ?? []).flatMap(({ name, refer }) => {
      const columns = [...drawn].flatMap((one) =>
        one.startsWith(`${name}$`) ? one.slice(name.length + 1) : [],
      )
      return refer ? [{ type: refer.type, columns }] : []
    }),
  )
  const filled = uses.references.map(({ type, from, to }) => {
    const fields = to.split(',')
    return { type, columns: from.split(',').filter((_, place) => drawn.has(fields[place] ?? '')) }
  })
  return [...beside, ...filled].flatMap(({ type, columns }) => {
    const source = refers.get(type.toLowerCase())
    return source && columns.length ? [{ source, columns: columnsBehind(source.sql, columns) }] : []
  })
}
