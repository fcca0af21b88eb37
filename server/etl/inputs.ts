import type { EtlMeta, EtlNode } from '../../common/etl/process'
import { inOrder } from '../../common/etl/sources'
import { datePatterns } from '../../common/etl/wash-types'
import { foldCase } from '../../common/fold-case'
import { say, type Words } from '../../common/sentence'
import { ownConnection } from '../company/connections'
import { tokensOf } from '../company/parameters'
import type { Sql } from '../core/database'
import { refuse, Refused } from '../core/refusal'
import { findColumn, identifier, nameIn, type Column, type Columns } from './columns'
import { readConstants } from './constants'
import { fileHolding, runnableQuery, type DataSet } from './data-set'
import type { ParameterValues } from './parameters'
import type { Look, Reader } from './reader'
import { plain, selectFields, selectQuery, type NodeQuery, type Selected } from './select'
import { makeFields, typeNamed } from './values'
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
  const looks: Look[] = []
  for (const table of await reader.tablesIn(connection, tokensOf(own.text).map(nameIn)))
    looks.push(await lookAt(fromTable(table)))
  const { text, values, warnings } = readConstants(own, looks)
  const from = { text: `(\n${text}\n)`, values }
  await reader.check({ text: `select * from ${from.text}`, values, file })
  warnings.push(...reader.strangeValues(connection, sql))
  return { ...(await lookAt(from)), connection, from, warnings, owner: 'SQL语句的结果' }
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

type Rows = Pick<DataSet, 'connection' | 'inputs'>

/** The rows of an input node, with their values made. `newName` names a query that its own one reads from. */
export async function inputQuery(
  node: EtlNode,
  source: Source,
  newName: () => string,
): Promise<NodeQuery & Rows> {
  const { meta } = node
  const { reader, bind } = source
  const { from, owner, connection, ...offer } = await offerOf(meta, source)
  const table = { connection, inputs: [] }

  // The designer's word decides what a field is.
  const types = inOrder(meta.fields).map(({ dbtype }) => typeNamed(dbtype))
  const fields = selectFields(meta.fields, offer, owner).map((field, at) => ({
    ...field,
    type: types[at] ?? field.type,
  }))
  if (meta.name === 'sqlin' || !meta.where?.trim())
    return { ...(await makeRows(fields, from, table)), warnings: offer.warnings }

  const own = bind(meta.where)
  const all = { text: `select * from ${from.text}`, values: [] }
  await reader.check({ ...filtered(all, own), file: reader.fileOf(connection) })
  const typesOf = (column: Column) =>
    fields.flatMap(({ expression, type }) => (expression === plain(column).expression ? type : []))
  const columns = offer.columns.map((column) => ({
    ...column,
    type: typesOf(column).find((type) => type !== 'text') ?? column.type,
  }))
  const { warnings, ...where } = readConstants(own, [{ columns, rows: offer.rows }], true)
  warnings.push(...reader.strangeValues(connection, `select * from ${from.text} where ${meta.where}`))
  const words = new Set(tokensOf(where.text).map((word) => foldCase(nameIn(word))))
  const isNamed = ({ name }: Column) => words.has(foldCase(name))
  // A condition that meets values as the database has them can use its indexes.
  const read = columns.filter((column) => column.type !== 'text' && isNamed(column))
  const made = read.length ? await makeRows(read.map(plain), from, table) : undefined
  if (!made?.isComputed && !made?.inputs.length)
    return { ...(await makeRows(fields, filtered(from, where), table)), warnings }

  const needed = columns.flatMap((column) => {
    const type = isNamed(column) ? column.type : typesOf(column)[0]
    return type ? { ...plain(column), type } : []
  })
  const set: DataSet = { ...(await makeRows(needed, from, table, true)), node, name: identifier(newName()) }
  const before = { text: `${set.name} as ${from.text.replace(/^main\./, '')}`, values: [] }
  const rest = { connection: fileHolding(set), inputs: [set] }
  // In memory a condition with queries of its own needs their tables, too.
  if (rest.connection === undefined && words.has('select'))
    for (const other of await reader.tablesIn(connection, [...words])) {
      const sql = { text: `select * from ${fromTable(other).text}`, values: [] }
      rest.inputs.push({ node, name: identifier(other), columns: [], sql, connection, inputs: [] })
    }
  return { ...(await makeRows(fields, filtered(before, where), rest)), warnings }

  /** What stands behind "from", with the values of its fields made. A condition may still ask for blank texts, or leave out words. */
  async function makeRows(
    fields: Selected[],
    from: Sql,
    { connection, inputs }: Rows,
    isFiltered = false,
  ): Promise<NodeQuery & Rows> {
    const rest = `from ${from.text}`
    const { columns, sql } = selectQuery(fields.map(unrounded), rest, from.values)
    const set: DataSet = { node, name: '', columns, sql, connection, inputs }
    let note: Words = ''
    const made = await makeFields(fields, !isFiltered && connection === ownConnection.code, async (tests) => {
      const text = `select ${tests}, count(*) as count from (\n${sql.text}\nlimit ${mostChecked}\n)`
      const [found = {}] = await reader.read(runnableQuery({ ...set, sql: { ...sql, text } }, reader.fileOf))
      if (found.count === mostChecked) note = say`数据太多，只检查了前 ${mostChecked} 行中数字和日期的写法`
      return found
    })
    const open = made.filter(({ isOpen }) => isOpen)
    const isComputed = meta.name === 'sqlin' || made.some(({ isMade, digits }) => isMade || digits)
    if (!open.length) return { isComputed, note, ...selectQuery(made, rest, from.values), connection, inputs }

    const rules = open.map(({ name: fieldname, type }) =>
      type === 'date' || type === 'datetime'
        ? { name: 'dateformat', cols: [{ fieldname, fieldtitle: '', formatstr: datePatterns[type] }] }
        : { name: 'number', fieldname, keepsWords: isFiltered },
    )
    const before: DataSet = {
      ...set,
      name: identifier(newName()),
      ...selectQuery(made.map(unrounded), rest, from.values),
      change: washing({ columns: made, rules, names: [] }),
    }
    const read = made.map((field) => ({ ...field, expression: identifier(field.name) }))
    return { isComputed, note, ...selectQuery(read, `from ${before.name}`), inputs: [before] }
  }
}

const filtered = (from: Sql, where: Sql): Sql => ({
  text: `${from.text}\nwhere ${where.text}`,
  values: [...from.values, ...where.values],
})

const unrounded = (field: Selected): Selected => ({ ...field, digits: undefined })
