import type { EtlMeta, EtlNode, FieldRecord } from '../../common/etl/process'
import { inOrder } from '../../common/etl/sources'
import { say, typed, type Words } from '../../common/sentence'
import { ownConnection } from '../company/connections'
import { numberText } from '../company/where'
import type { Sql } from '../core/database'
import { refuse } from '../core/refusal'
import { identifier, type Column } from './columns'
import type { DataSet } from './data-set'
import type { ParameterValues } from './parameters'
import { readingDates } from './read-dates'
import { readingNumbers } from './read-numbers'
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
  owner: Words
}

async function tableOffer({ conncode, tablename }: EtlMeta, { reader, aliases }: Source): Promise<Offer> {
  const connection = reader.connectionNamed(conncode)
  const table = await reader.tableNamed(connection, tablename)
  const columns = await reader.columnsOf({ ...tableQuery(table), file: reader.fileOf(connection) })
  // A node may be called like the table.
  const text = aliases.has(table.toLowerCase()) ? `main.${identifier(table)}` : identifier(table)
  return { connection, columns, from: { text, values: [] }, owner: say`表[${table}]` }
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
  if (meta.name === 'tableout' && meta.conncode === ownConnection.code)
    refuse(say`${ownConnection.name}只能读取，不能写入`)
  if (meta.name === 'sqlin') return (await queryOffer(meta, source)).columns
  if (meta.name === 'tablein' || meta.name === 'tableout') return (await tableOffer(meta, source)).columns
  if (meta.name === 'prod') {
    source.reader.connectionNamed(meta.conncode)
    return refuse(say`数据连接中没有存储过程[${typed(String(meta.prodname).slice(0, 100))}]`)
  }
  return refuse(say`节点[${meta.label}]没有可以获取的字段`)
}

export type InputQuery = NodeQuery & Pick<DataSet, 'connection' | 'inputs'>

/** The rows of an input node. `newName` names a query that its own one reads from. */
export async function inputQuery(node: EtlNode, source: Source, newName: () => string): Promise<InputQuery> {
  const { meta } = node
  const { reader, bind } = source
  const isTable = meta.name === 'tablein'
  const offer = await (isTable ? tableOffer : queryOffer)(meta, source)
  const { connection, from, owner } = offer
  const file = reader.fileOf(connection)
  const where = isTable && meta.where?.trim() ? bind(meta.where) : undefined
  const rest = `from ${from.text}${where ? `\nwhere ${where.text}` : ''}`
  const values = [...from.values, ...(where?.values ?? [])]
  const query = selectQuery(selectFields(meta.fields, offer, owner, readAs), rest, values)
  if (where) await reader.check({ ...query.sql, file })

  const own = selectFields(meta.fields, offer, owner)
  const dates = inOrder(meta.fields).flatMap((field, place) =>
    isDateWanted(field, own[place]) ? (query.columns[place]?.name ?? []) : [],
  )
  const withDates = (set: InputQuery) =>
    dates.length ? readingDates({ ...set, node, name: identifier(newName()) }, dates, reader) : set

  const written = selectQuery(selectFields(meta.fields, offer, owner, asWritten), rest, values)
  const texts = inOrder(meta.fields).flatMap((field, place): [number, string][] => {
    const { name, type } = written.columns[place] as Column
    return isNumberWanted(field, type) ? [[place, name]] : []
  })
  if (!texts.length || !(await reader.read({ ...uncastable(written.sql, texts), file })).length)
    return withDates({ ...query, connection, inputs: [] })

  const read: DataSet = {
    ...written,
    node,
    name: identifier(newName()),
    columns: query.columns,
    inputs: [],
    connection,
    change: readingNumbers(texts),
  }
  const fields = inOrder(meta.fields).map(({ digital }, place) => {
    const { name: fieldname = '' } = query.columns[place] ?? {}
    return { fieldname, digital }
  })
  return withDates({ ...selectQuery(selectFields(fields, read, owner), `from ${read.name}`), inputs: [read] })
}

/** A row where one of the texts is a number for people alone: the database makes 1 of "1,234.50", and 0 of "abc". */
function uncastable({ text, values }: Sql, texts: readonly [place: number, name: string][]): Sql {
  const tests = texts.map(([, name]) => {
    const column = identifier(name)
    return `(trim(${column}) <> '' and ${column} <> cast(${column} as numeric))`
  })
  return { text: `select 1 from (\n${text}\n) where ${tests.join(' or ')} limit 1`, values }
}

const isNumberWanted = ({ dbtype }: FieldRecord, type: Column['type']) =>
  type !== 'number' && typeNamed(dbtype) === 'number'

const isDateWanted = ({ dbtype }: FieldRecord, column?: Column) =>
  /^date/.test(typeNamed(dbtype) ?? '') && (column?.isSampled || !/^date/.test(column?.type ?? ''))

/** A designer may give a field another type than its column has. */
function readAs({ dbtype }: FieldRecord, { type, expression, name }: Selected): Selected {
  const wanted = typeNamed(dbtype) ?? type
  if (wanted === 'text' && type === 'number') expression = numberText(expression)
  if (wanted === 'number' && type !== 'number')
    expression = `cast(nullif(trim(${expression}), '') as numeric)`
  // Days and moments are both called dates.
  return { name, expression, type: wanted === 'date' && type === 'datetime' ? type : wanted }
}

/** The same for all but the texts that are to be numbers. */
const asWritten = (field: FieldRecord, selected: Selected): Selected =>
  isNumberWanted(field, selected.type) ? selected : readAs(field, selected)
