import type { EtlMeta, EtlNode } from '../../common/etl/process'
import { inOrder } from '../../common/etl/sources'
import { datePatterns } from '../../common/etl/wash-types'
import { foldCase } from '../../common/fold-case'
import { say, type Words } from '../../common/sentence'
import { comparisonsIn } from '../company/comparisons'
import { ownConnection } from '../company/connections'
import { tokensOf } from '../company/parameters'
import type { Sql } from '../core/database'
import { refuse, Refused } from '../core/refusal'
import { findColumn, identifier, kindOf, nameIn, type Column, type Columns } from './columns'
import { readConstants } from './constants'
import type { DataSet } from './data-set'
import type { ParameterValues } from './parameters'
import type { Look, Reader } from './reader'
import { plain, selectFields, selectQuery, type NodeQuery, type Selected } from './select'
import { madeValue, namesTime, typeNamed, wayOf } from './values'
import { washing } from './wash'

export interface Source extends ParameterValues {
  reader: Reader
}

/** What a table or query offers, and how a query reads it: what stands behind its "from". */
async function offerOf({ name, conncode, tablename, sql = '' }: EtlMeta, { reader, bind }: Source) {
  const connection = reader.connectionNamed(conncode)
  const file = reader.fileOf(connection)
  const lookAt = ({ text, values }: Sql) => reader.lookAt({ text: `select * from ${text}`, values, file })
  if (name !== 'sqlin') {
    const table = await reader.tableNamed(connection, tablename)
    const from = fromTable(table)
    return { ...(await lookAt(from)), connection, from, warnings: [], owner: say`表[${table}]` }
  }
  if (!sql.trim()) refuse('SQL语句未填写')
  const own = bind(sql)
  const names = tokensOf(own.text).map(nameIn)
  const looks: Look[] = []
  const tables: string[] = []
  for (const table of await reader.tablesIn(connection, names)) {
    const look = await lookAt(fromTable(table))
    looks.push(look)
    const made = await withoutBlankDays(table, look, names)
    if (made) tables.push(made)
  }
  const { text, values, warnings } = readConstants(own, looks)
  const query = tables.length ? `with ${tables.join(',\n')}\nselect * from (\n${text}\n)` : text
  const from = { text: `(\n${query}\n)`, values }
  await reader.check({ text: `select * from ${from.text}`, values, file })
  warnings.push(...reader.strangeValues(connection, sql))
  const { columns, rows } = await lookAt(from)
  const { givesNumber } = comparisonsIn(tokensOf(text))
  // A query for differences has no rows as long as all is well.
  const isNumber = ({ name }: Column) => !rows.length && givesNumber(name.toLowerCase())
  const typed = columns.map((column) => (isNumber(column) ? { ...column, type: 'number' as const } : column))
  return { columns: typed, rows, connection, from, warnings, owner: 'SQL语句的结果' }

  /** A table whose missing days are blank texts, which come before all days, as a query has to see it. */
  async function withoutBlankDays(table: string, { columns }: Look, names: string[]) {
    const words = new Set(names.map(foldCase))
    const days = columns.filter((column) => kindOf(column) === 'date' && words.has(foldCase(column.name)))
    const tests = days.map(({ name }) => `max(${identifier(name)} = '') as ${identifier(name)}`)
    const { text: rows } = fromTable(table)
    const text = `select ${tests.join(', ')} from ${rows}`
    const [found = {}] = tests.length ? await reader.read({ text, values: [], file }) : []
    if (days.every(({ name }) => !found[name])) return undefined
    const fields = columns.map((column) => {
      const name = identifier(column.name)
      return found[column.name] ? `nullif(${name}, '') as ${name}` : name
    })
    return `${identifier(table)} as (select ${fields.join(', ')} from ${rows})`
  }
}

/** A node may be called like the table. */
const fromTable = (table: string): Sql => ({ text: `main.${identifier(table)}`, values: [] })

/** The columns that a node can read or write. */
export async function offeredColumns(meta: EtlMeta, source: Source): Promise<Column[]> {
  if (meta.name === 'tableout' && meta.conncode === ownConnection.code)
    refuse(say`${ownConnection.name}只能读取，不能写入`)
  if (/^(sqlin|tablein|tableout)$/.test(meta.name)) return (await offerOf(meta, source)).columns
  return refuse(say`节点[${meta.label}]没有可以获取的字段`)
}

/** Why the rows of a table output can't be written. Nothing is written in a trial, so its rows can be seen first. */
export async function targetFault(
  meta: EtlMeta,
  { columns: written }: Columns,
  source: Source,
): Promise<Words[]> {
  try {
    const columns = await offeredColumns(meta, source)
    const missing = written.filter(({ name }) => !findColumn({ columns }, name))
    if (missing.length)
      return [say`表[${meta.tablename ?? ''}]中没有字段：${missing.map(({ name }) => name)}，请修改字段映射`]
  } catch (error) {
    if (!(error instanceof Refused)) throw error
    return [error.reason]
  }
  const isUpdate = meta.addtype === 'normal' || meta.addtype === 'update'
  return isUpdate && !meta.fields?.some(({ bkey }) => bkey === '1')
    ? ['更新数据需要主键，请在字段映射中勾选']
    : []
}

/** Whoever has more rows can see and filter them all the same. */
const mostChecked = 1_000_000
/** In characters: a column may be written in as many ways as it has rows. */
const mostWritten = { mostSize: 64_000_000, mostRowSize: 64_000_000 }

/** The rows of an input node, with their values made. */
export async function inputQuery(
  { meta }: EtlNode,
  source: Source,
): Promise<NodeQuery & Pick<DataSet, 'connection'>> {
  const { reader, bind } = source
  const { from, owner, connection, ...offer } = await offerOf(meta, source)
  const file = reader.fileOf(connection)
  const warnings: Words[] = [...offer.warnings]
  let note: Words = ''

  // The designer's word decides what a field is.
  const types = inOrder(meta.fields).map(({ dbtype }) => typeNamed(dbtype))
  const fields = selectFields(meta.fields, offer, owner).map((field, at) => ({
    ...field,
    type: types[at] ?? field.type,
  }))
  const isFiltered = meta.name !== 'sqlin' && meta.where?.trim()
  const query = await makeRows(fields, isFiltered ? await filteredRows(bind(meta.where ?? '')) : from)
  return { ...query, isComputed: query.isComputed || meta.name === 'sqlin', note, warnings, connection }

  /** What the node's own condition leaves. It meets numbers and dates as such, and texts as the database has them. */
  async function filteredRows(own: Sql): Promise<Sql> {
    await reader.check({ ...filtered(from, own), file })
    const typesOf = (column: Column) =>
      fields.flatMap(({ expression, type }) => (expression === plain(column).expression ? type : []))
    const columns = offer.columns.map((column) => ({
      ...column,
      type: typesOf(column).find((type) => type !== 'text') ?? column.type,
    }))
    const { warnings: told, ...where } = readConstants(own, [{ columns, rows: offer.rows }], true)
    warnings.push(
      ...told,
      ...reader.strangeValues(connection, `select * from ${from.text} where ${meta.where}`),
    )
    const words = new Set(tokensOf(where.text).map((word) => foldCase(nameIn(word))))
    const isNamed = ({ name }: Column) => words.has(foldCase(name))
    const isRead = (column: Column) => column.type !== 'text' && isNamed(column)
    const others = columns.filter((column) => !isRead(column) && (isNamed(column) || typesOf(column).length))
    const { isComputed, sql } = await makeRows(columns.filter(isRead).map(plain), from, others.map(plain))
    // A condition that meets values as the database has them can use its indexes.
    const name = from.text.replace(/^main\./, '')
    const rows = isComputed ? { text: `(\n${sql.text}\n) as ${name}`, values: sql.values } : from
    const { text, values } = filtered(rows, where)
    return { text: `(\n${text}\n)`, values }
  }

  /**
   * Rows with the values of some fields made, and `others` as they are: a condition may then leave out words among numbers. Where
   * nothing unusual is found a field stays the plain column, which can have an index.
   */
  async function makeRows(fields: Selected[], from: Sql, others?: Selected[]): Promise<NodeQuery> {
    const isDate = ({ type }: Column) => type === 'date' || type === 'datetime'
    const tests = fields.flatMap((field, at) => {
      const types = isDate(field) ? (['date', 'datetime'] as const) : [field.type]
      const ways = types.map((type) => `max(${wayOf(field.expression, type)}) as ${type}${at}`)
      return isDate(field) ? [...ways, `max(${namesTime(field.expression)}) as time${at}`] : ways
    })
    const text = `select ${[...tests, 'count(*) as count'].join(', ')} from (select * from ${from.text} limit ${mostChecked})`
    const [found = {}] = tests.length ? await reader.read({ ...from, text, file }) : []
    if (found.count === mostChecked) note = say`数据太多，只检查了前 ${mostChecked} 行中数字和日期的写法`

    const rest = { text: `from ${from.text}`, values: [...from.values] }
    const made: Selected[] = []
    for (const [at, field] of fields.entries()) {
      // All dates of a column have their time as soon as one of them has.
      const type = isDate(field) ? (found[`time${at}`] ? 'datetime' : 'date') : field.type
      const [way, column] = [found[`${type}${at}`], field.expression]
      const [written, meant] = ['写法', '值'].map((title) => identifier(`${field.name}的${title}`))
      made.push({
        ...field,
        type,
        expression: way ? madeValue(column, type, way === 2 ? meant : 'null') : column,
      })
      if (way !== 2) continue
      // With a limit the database makes these rows once, and an index for them.
      rest.text += `\nleft join (
select value ->> 0 as ${written}, value ->> 1 as ${meant} from json_each(?) limit -1
) on ${written} = quote(${column})`
      rest.values.push(await readWritten({ ...field, type }, from, Boolean(others)))
    }
    // A condition of a later node would keep the database from making that index.
    if (rest.values.length > from.values.length) rest.text += '\nlimit -1'
    const isComputed = made.some(
      ({ expression, digits }, at) => digits || expression !== fields[at]?.expression,
    )
    return { isComputed, ...selectQuery([...made, ...(others ?? [])], rest.text, rest.values) }
  }

  /** What people mean by each way in which they have written the values of a field. */
  async function readWritten(
    { name: fieldname, type, expression }: Selected,
    from: Sql,
    keepsWords: boolean,
  ) {
    const formatstr = type === 'datetime' ? datePatterns.datetime : datePatterns.date
    const name = type === 'number' ? type : 'dateformat'
    const cols = [{ fieldname, fieldtitle: '', formatstr }]
    const rules = [{ name, fieldname, keepsWords, cols, times: '"' }]
    // No field has quotes in its name.
    const columns = [
      { name: '""', type: 'text' } as const,
      { name: fieldname, type },
      { name: '"', type: 'number' } as const,
    ]
    const made = {
      name: 'made',
      text: `select quote(${expression}), ${expression}, count(*) from ${from.text} where ${wayOf(expression, type)} = 2 group by 1`,
      values: from.values,
      file,
      change: {
        ...washing({ columns, rules, names: [] }),
        tells: true,
        columns: ['written', 'value', 'times'],
      },
    }
    const text = 'select json_group_array(json_array(written, value)) as pairs from made'
    const hear = (told: Words[]) => void warnings.push(...told)
    const [found] = await reader.read({ text, values: [], tables: [made], hear }, mostWritten)
    return String(found?.pairs)
  }
}

const filtered = (from: Sql, where: Sql): Sql => ({
  text: `select *\nfrom ${from.text}\nwhere ${where.text}`,
  values: [...from.values, ...where.values],
})
