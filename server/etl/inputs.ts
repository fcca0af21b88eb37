import type { EtlMeta, EtlNode } from '../../common/etl/process'
import { inOrder } from '../../common/etl/sources'
import { foldCase } from '../../common/fold-case'
import { say, type Words } from '../../common/sentence'
import { ownConnection } from '../company/connections'
import { tokensOf } from '../company/parameters'
import type { Row, Sql } from '../core/database'
import { refuse, Refused } from '../core/refusal'
import { findColumn, identifier, nameIn, type Column, type Columns } from './columns'
import type { DataSet } from './data-set'
import { makeRows } from './made-rows'
import { areStampedDays, isWritten, meaningOf } from './meaning'
import type { ParameterValues } from './parameters'
import type { Reader } from './reader'
import { selectFields, type NodeQuery } from './select'
import { overTables, type Table } from './statement'
import { typeNamed } from './values'

export interface Source extends ParameterValues {
  reader: Reader
}

/** The tables that a statement names. */
async function tablesIn({ text }: Sql, connection: string, reader: Reader): Promise<Table[]> {
  const file = reader.fileOf(connection)
  const tables: Table[] = []
  const words = tokensOf(text).map((token) => foldCase(nameIn(token)))
  for (const name of await reader.tablesIn(connection, words)) {
    const from = fromTable(name)
    tables.push({
      name,
      from,
      ...(await reader.lookAt({ ...from, text: `select * from ${from.text}`, file }, words)),
    })
  }
  return tables
}

/** What a table or query offers, and how a query reads it: what stands behind its "from". */
async function offerOf(
  { name, conncode, tablename, sql = '', where = '' }: EtlMeta,
  { reader, bind }: Source,
) {
  const connection = reader.connectionNamed(conncode)
  const file = reader.fileOf(connection)
  const table = name === 'sqlin' ? '' : await reader.tableNamed(connection, tablename)
  const condition = table && where.trim() && `${identifier(table)} where ${where}`
  if (!table && !sql.trim()) refuse('SQL语句未填写')
  const own = bind(condition || sql)
  const made =
    table && !condition
      ? undefined
      : await overTables(own, await tablesIn(own, connection, reader), reader, file)
  const from = made?.over(table ? `select * from ${made.text}` : made.text) ?? fromTable(table)
  if (made) await reader.check({ ...from, text: `select * from ${from.text}`, file })
  // A table's fields are the same ones in a month without rows.
  const all = table ? fromTable(table) : from
  const { columns, rows } = await reader.lookAt({ ...all, text: `select * from ${all.text}`, file })
  const written = condition ? `select * from ${condition}` : sql
  const typed = (column: Column): Column =>
    table ? typedBy(rows, column, connection) : { ...column, type: made?.typeOf(column, rows) ?? column.type }
  return {
    columns: columns.map(typed),
    rows,
    connection,
    from,
    warnings: made ? [...made.warnings, ...reader.strangeValues(connection, written)] : [],
    owner: table ? say`表[${table}]` : 'SQL语句的结果',
    isComputed: !!made,
  }
}

/** Sheets have amounts and days as texts, also as plain figures. Codes are such figures, too, but as long as each other and not round. */
function typedBy(rows: Row[], column: Column, connection: string): Column {
  // Of the company's own records the models say what is a text.
  if (column.type !== 'text' || connection === ownConnection.code) return column
  const texts = rows.map((row) => String(row[column.name] ?? ''))
  const written = texts.filter(isWritten).map((text) => text.trim())
  const areSuch = (pattern: RegExp) => written.length > 0 && written.every((text) => pattern.test(text))
  const areRound = areSuch(/^[1-9]\d{0,2}00$/)
  const areCodes = areSuch(/^\d{3,}$/) && new Set(written.map(({ length }) => length)).size === 1
  const isRanged = areRound || (areSuch(/^(\d+(\.\d+)?|\(\d+\.\d+\))$/) && !areCodes)
  const use = { isDay: areStampedDays(texts), isRanged, isQuoted: isRanged && !areRound }
  return { ...column, type: meaningOf(texts, use) }
}

/** A node may be called like the table. */
const fromTable = (table: string): Sql => ({ text: `main.${identifier(table)}`, values: [] })

/** The columns that a node can read or write. */
export async function offeredColumns(meta: EtlMeta, source: Source): Promise<Column[]> {
  if (meta.name === 'tableout' && meta.conncode === ownConnection.code)
    refuse(say`${ownConnection.name}只能读取，不能写入`)
  if (/^(sqlin|tablein|tableout)$/.test(meta.name)) {
    const { columns, rows, connection } = await offerOf({ ...meta, where: '' }, source)
    return columns.map((column) => typedBy(rows, column, connection))
  }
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

/** The rows of an input node, with their values made. */
export async function inputQuery(
  { meta }: EtlNode,
  source: Source,
): Promise<NodeQuery & Pick<DataSet, 'connection'>> {
  const { reader } = source
  const { from, owner, connection, isComputed, warnings, ...offer } = await offerOf(meta, source)
  // The designer's word decides what a field is.
  const types = inOrder(meta.fields).map(({ dbtype }) => typeNamed(dbtype))
  const fields = selectFields(meta.fields, offer, owner).map((field, at) => ({
    ...field,
    type: types[at] ?? field.type,
    words: types[at] ? undefined : ('left out' as const),
  }))
  const query = await makeRows(reader, fields, { ...from, file: reader.fileOf(connection) })
  return {
    ...query,
    isComputed: query.isComputed || isComputed,
    warnings: [...warnings, ...(query.warnings ?? [])],
    connection,
  }
}
