/** What developers read of the company's models and queries. */
import { say } from '../../common/sentence'
import { companyOf, findModel } from '../company/company'
import { recordKey, sectionsOf, type DataModel, type ModelField } from '../company/model'
import { columnOf } from '../company/where'
import type { Db } from '../core/database'
import { operation, refuse, required, text, type User } from '../core/operation'

/** Every stored query by its name: the platform's views. */
function viewsOf(db: Db): Map<string, string> {
  const { lists, refers } = companyOf(db)
  // Only a source in parentheses is a query with a text to show. The outer pair is cut off below,
  // so "(select a from b)" is listed as "select a from b".
  const queries = [...lists.values(), ...refers.values()].filter(({ sql }) => sql.startsWith('('))
  const definitions = db.all<{ ccode: string; csql: string }>(
    'select ccode, csql from vo_json_definition order by ccode',
  )
  // Later entries win: a stored definition replaces the text of a list or reference of the same
  // name.
  return new Map([
    ...queries.map(({ name, sql }) => [name, sql.slice(1, -1).trim()] as const),
    ...definitions.map(({ ccode, csql }) => [ccode, csql] as const),
  ])
}

/** What makes a query slow or fragile, by the text that shows it. */
const findings: [found: string, pattern: RegExp][] = [
  ['子查询', /\(\s*select\b/i],
  ['*', /\bselect\s+(?:\w+\.)?\*/i],
  ['distinct', /\bdistinct\b/],
  ['not in', /\bnot in\b/],
  ['union', /\bunion\b(?!\s+all)/],
  ['or', /\bor\b/],
]

/**
 * Numbers and dates get nullable types because they can be empty; a flag is a plain bool and has
 * no empty state.
 */
const types: Record<ModelField['type'], string> = {
  text: 'string',
  list: 'string',
  flag: 'bool',
  number: 'decimal?',
  integer: 'long?',
  date: 'DateTime?',
  datetime: 'DateTime?',
}

/**
 * Makes a class name of a table's or list's name: place_list becomes PlaceList.
 */
const pascal = (name: string) => name.replace(/(?:^|_)(\w)/g, (_, letter: string) => letter.toUpperCase())

function classText(
  name: string,
  title: string,
  fields: Pick<ModelField, 'name' | 'title' | 'type'>[],
): string {
  // Markup signs would break the XML of the summary, and a line break would end the comment in the
  // middle of the title, so each becomes a space.
  const comment = (text: string) => `/// <summary>${text.replace(/[&<>\r\n]/g, ' ')}</summary>`
  const members = fields.map(
    (field) => `    ${comment(field.title)}\n    public ${types[field.type]} ${field.name} { get; set; }\n`,
  )
  return `${comment(title)}\npublic class ${pascal(name)}\n{\n${members.join('\n')}}\n`
}

/** The classes of a model's tables: its head, and the rows of its bodies. */
function tableClasses({ code, title, fields, bodies = [] }: DataModel): string {
  // The head comes first. linekey and headid are put before each body's own fields, since they are
  // not among those but belong to its rows.
  return [
    classText(code, title, [recordKey, ...fields]),
    ...bodies.map((body) =>
      classText(body.name, body.title, [
        { name: 'linekey', title: '行内码', type: 'integer' },
        { name: 'headid', title: `${title}内码`, type: 'text' },
        ...body.fields,
      ]),
    ),
  ].join('\n')
}

/** The class of the list in which a model's records are seen. */
function viewClass(db: Db, { code, title }: DataModel): string {
  // The list is found by its name alone: the model trip needs a list called trip_list, and without
  // one the request is refused.
  const list = companyOf(db).lists.get(`${code}_list`) ?? refuse(say`${title}没有视图`)
  return classText(list.name, list.title, [...list.fields.values()])
}

/** What inputs take unless their form says otherwise. */
const defaultLength = 100

/** Text columns that hold more than inputs usually take, with their longest text. */
async function longColumns(db: Db, user: User) {
  const found: { ctable: string; ccolname: string; ilen: number }[] = []
  // One query for each head or body table measures all its text columns at once.
  for (const { table, fields } of [...companyOf(db).models.values()].flatMap(sectionsOf)) {
    const columns = fields.filter(({ type }) => type === 'text')
    // The alias repeats the column, so the keys of the row that comes back tell which column each
    // length belongs to.
    const lengths = columns.map((column) => `max(length(${columnOf(column)})) as ${columnOf(column)}`)
    // Without text columns the select would have nothing to select and would be invalid.
    if (!lengths.length) continue
    const [row = {}] = await db.queries.read(user, {
      text: `select ${lengths.join(', ')} from ${table}`,
      values: [],
    })
    for (const [ccolname, length] of Object.entries(row)) {
      // A table without rows gives null, which counts as 0 and is not reported. A longest text of
      // 100 still fits; 101 is listed.
      if (Number(length) > defaultLength) found.push({ ctable: table, ccolname, ilen: Number(length) })
    }
  }
  return found
}

export const sourceTextOperations = [
  operation(
    'sysrun_entity',
    { fields: { vo: required, btb: text }, right: 'designer' },
    ({ vo, btb }, { db }) => {
      const model = findModel(db, vo)
      // Only '0' asks for the class of the list; anything else, also nothing, gives those of the
      // tables.
      return btb === '0' ? viewClass(db, model) : tableClasses(model)
    },
  ),
  operation('sysrun_viewaudit', { right: 'designer' }, (_, { db }) =>
    [...viewsOf(db)].flatMap(([name, sql]) => {
      // "select * from a union select * from b" gives the keys "*,union". A query without findings
      // is left out of the answer.
      const keys = findings.filter(([, pattern]) => pattern.test(sql)).map(([found]) => found)
      return keys.length ? [{ name, keys: keys.join(',') }] : []
    }),
  ),
  operation(
    'sysrun_viewtext',
    { fields: { name: required }, right: 'designer' },
    ({ name }, { db }) => viewsOf(db).get(name) ?? refuse(say`视图[${name.slice(0, 100)}]不存在`),
  ),
  operation('sysrun_tableaudit', { right: 'designer' }, (_, { db, user }) => longColumns(db, user)),
]
