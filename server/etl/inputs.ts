import type { EtlMeta, FieldRecord } from '../../common/etl/process'
import type { Sql } from '../core/database'
import { refuse } from '../core/refusal'
import { identifier, type Column } from './columns'
import type { ParameterValues } from './parameters'
import { tableQuery, typeNamed, type Reader } from './reader'
import { selectFields, selectQuery, type NodeQuery, type Selected } from './select'

export interface Source extends ParameterValues {
  reader: Reader
  /** What nodes are called, in small letters. */
  aliases: ReadonlySet<string>
}

/** What a table or query offers, and how a query reads it. */
interface Offer {
  connection: string
  columns: Column[]
  /** Behind "from". */
  from: Sql
  owner: string
}

async function tableOffer({ conncode, tablename }: EtlMeta, { reader, aliases }: Source): Promise<Offer> {
  const connection = reader.connectionNamed(conncode)
  const table = await reader.tableNamed(connection, tablename)
  const columns = await reader.columnsOf({ ...tableQuery(table), file: reader.fileOf(connection) })
  // A node may be called like the table.
  const text = aliases.has(table.toLowerCase()) ? `main.${identifier(table)}` : identifier(table)
  return { connection, columns, from: { text, values: [] }, owner: `表[${table}]` }
}

async function queryOffer({ conncode, sql = '' }: EtlMeta, { reader, bind }: Source): Promise<Offer> {
  const connection = reader.connectionNamed(conncode)
  if (!sql.trim()) refuse('SQL语句未填写')
  const { text, values } = bind(sql)
  const query = { text: `select * from (\n${text}\n)`, values, file: reader.fileOf(connection) }
  await reader.check(query)
  const columns = await reader.columnsOf(query)
  return { connection, columns, from: { text: `(\n${text}\n)`, values }, owner: 'SQL语句的结果' }
}

/** The columns that a node can read or write. */
export async function offeredColumns(meta: EtlMeta, source: Source): Promise<Column[]> {
  if (meta.name === 'sqlin') return (await queryOffer(meta, source)).columns
  if (meta.name === 'tablein' || meta.name === 'tableout') return (await tableOffer(meta, source)).columns
  if (meta.name === 'prod') {
    source.reader.connectionNamed(meta.conncode)
    return refuse(`数据连接中没有存储过程[${String(meta.prodname).slice(0, 100)}]`)
  }
  return refuse(`节点[${meta.label}]没有可以获取的字段`)
}

export async function inputQuery(meta: EtlMeta, source: Source): Promise<NodeQuery & { connection: string }> {
  const isTable = meta.name === 'tablein'
  const offer = await (isTable ? tableOffer : queryOffer)(meta, source)
  const { connection, from, owner } = offer
  const where = isTable && meta.where?.trim() ? source.bind(meta.where) : undefined
  const rest = `from ${from.text}${where ? `\nwhere ${where.text}` : ''}`
  const query = selectQuery(selectFields(meta.fields, offer, owner, readAs), rest, [
    ...from.values,
    ...(where?.values ?? []),
  ])
  if (where) await source.reader.check({ ...query.sql, file: source.reader.fileOf(connection) })
  return { ...query, connection }
}

/** A designer may give a field another type than its column has. */
function readAs({ dbtype }: FieldRecord, { type, expression, name }: Selected): Selected {
  const wanted = typeNamed(dbtype) ?? type
  if (wanted === 'text' && type === 'number') expression = `cast(${expression} as text)`
  if (wanted === 'number' && type !== 'number') expression = `cast(nullif(${expression}, '') as numeric)`
  // Days and moments are both called dates.
  return { name, expression, type: wanted === 'date' && type === 'datetime' ? type : wanted }
}
