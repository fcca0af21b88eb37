/*
 * Draws two HTML pages for designers. Each operation turns its source, a data model or a list,
 * into an array of `Table` values; `definitionPage` writes one heading and one grid per table, and
 * `rowOf` writes the rows. A model gives a table for its head and one for each of its bodies,
 * while a list gives a single table. A third operation only redirects.
 */
import { say } from '../../common/sentence'
import { companyOf, findModel } from '../company/company'
import { bodyTableOf, columnTypeOf, recordKey, tableOf, type ModelField } from '../company/model'
import { operation, RawReply, refuse, required } from '../core/operation'
import { markup, page } from '../core/page'

/** Pages that show designers what a data model or a list consists of. */
export const definitionPageOperations = [
  operation(
    'userdefvoucher',
    { fields: { type: required }, right: 'designer', page: true },
    ({ type }, { db }) => {
      const model = findModel(db, type)
      const { code, title, fields, bodies = [] } = model
      // The head comes first. It gets the record's own key as its first row, and each body gets
      // `headKey` there instead, so a designer sees both columns of the join.
      return definitionPage(code, title, [
        { code, title, stored: tableOf(model), fields: [recordKey, ...fields] },
        ...bodies.map((body) => ({
          code: body.name,
          title: body.title,
          stored: bodyTableOf(body),
          fields: [headKey, ...body.fields],
        })),
      ])
    },
  ),
  operation(
    'listdefine',
    { fields: { listcode: required }, right: 'designer', plain: true, page: true },
    ({ listcode }, { db }) => {
      // Codes are looked up in lower case, so `Order_List` finds `order_list`. The refusal repeats
      // at most 100 characters of what was asked for.
      const { name, title, fields } =
        companyOf(db).lists.get(listcode.toLowerCase()) ?? refuse(say`列表[${listcode.slice(0, 100)}]不存在`)
      // `stored` is left out, so the page shows no table name for queries.
      return definitionPage(name, title, [{ code: name, title, fields: [...fields.values()] }])
    },
  ),
  // The icons have one page, which the client brings along.
  operation(
    'iconset',
    { right: 'open', plain: true, page: true },
    () => new RawReply('', { location: '/zolva/iconfont/iconset.htm' }, 302),
  ),
]

/** Queries join the tables of a model by this and the record's own key. */
const headKey: ModelField = { name: 'headid', title: '所属单据的内码', type: 'text' }

interface Table {
  code: string
  title: string
  /** The table that queries read. */
  stored?: string
  fields: readonly ModelField[]
}

const style = `
  main { max-width: 880px }
  table { width: 100%; margin: 8px 0 24px; border-collapse: collapse }
  th, td { padding: 6px 8px; text-align: left; overflow-wrap: anywhere; border-bottom: 1px solid var(--line) }
  th { color: var(--faint); font-weight: 500 }
  h2 { margin: 24px 0 0; font-size: 16px }
  p { margin: 4px 0 0 }
  code { color: var(--faint) }`

/**
 * Titles and codes go through `markup` here, and the cells do so in `rowOf`. A new value taken
 * from a definition needs the same, or its `<` would be read as a tag.
 */
function definitionPage(code: string, title: string, tables: Table[]): RawReply {
  const content = tables.map(
    (table) => `
      <h2>${markup(table.title)} <code>${markup(table.code)}</code></h2>
      ${table.stored ? `<p>查询语句中的表名 <code>${markup(table.stored)}</code></p>` : ''}
      <table>
        <tr>${['字段', '名称', '类型', '参照', '可选值'].map((head) => `<th data-text>${head}</th>`).join('')}</tr>
        ${table.fields.map(rowOf).join('')}
      </table>`,
  )
  return page(title, `<h1>${markup(title)} <code>${markup(code)}</code></h1>${content.join('')}`, { style })
}

/**
 * A field with the choices `a` One and `b` Two shows `a One、b Two`. A field without choices or a
 * reference gets empty cells, which keeps the columns aligned.
 */
function rowOf(field: ModelField): string {
  const choices = field.choices?.map(({ code, name }) => `${code} ${name}`).join('、') ?? ''
  const cells = [field.name, field.title, columnTypeOf(field), field.refer?.type ?? '', choices]
  return `<tr>${cells.map((cell) => `<td>${markup(cell)}</td>`).join('')}</tr>`
}
