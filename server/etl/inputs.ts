import type { EtlMeta, EtlNode } from '../../common/etl/process'
import { inOrder } from '../../common/etl/sources'
import { datePatterns } from '../../common/etl/wash-types'
import { say, typed, type Words } from '../../common/sentence'
import { ownConnection } from '../company/connections'
import type { Sql } from '../core/database'
import { refuse } from '../core/refusal'
import { identifier, type Column } from './columns'
import { printedQuery, type DataSet } from './data-set'
import { comparedIn, misreadDates, misreadTexts } from './database-condition'
import type { ParameterValues } from './parameters'
import type { Reader } from './reader'
import { selectFields, selectQuery, type NodeQuery, type Selected } from './select'
import { makeFields, typeNamed } from './values'
import { washing } from './wash'

export interface Source extends ParameterValues {
  reader: Reader
  /** What nodes are called, in small letters. */
  aliases: ReadonlySet<string>
}

/** What a table or query offers, and how a query reads it: what stands behind its "from". */
async function offerOf({ name, conncode, tablename, sql = '' }: EtlMeta, source: Source) {
  const { reader, bind, aliases } = source
  const connection = reader.connectionNamed(conncode)
  const file = reader.fileOf(connection)
  if (name !== 'sqlin') {
    const table = await reader.tableNamed(connection, tablename)
    const columns = await reader.columnsOf({ text: `select * from ${identifier(table)}`, values: [], file })
    // A node may be called like the table.
    const text = aliases.has(table.toLowerCase()) ? `main.${identifier(table)}` : identifier(table)
    return { connection, columns, from: { text, values: [] }, owner: say`表[${table}]` }
  }
  if (!sql.trim()) refuse('SQL语句未填写')
  const { text, values } = bind(sql)
  const from = { text: `(\n${text}\n)`, values }
  const query = { text: `select * from ${from.text}`, values, file }
  await reader.check(query)
  return { connection, columns: await reader.columnsOf(query), from, owner: 'SQL语句的结果' }
}

/** The columns that a node can read or write. */
export async function offeredColumns(meta: EtlMeta, source: Source): Promise<Column[]> {
  if (meta.name === 'tableout' && meta.conncode === ownConnection.code)
    refuse(say`${ownConnection.name}只能读取，不能写入`)
  if (/^(sqlin|tablein|tableout)$/.test(meta.name)) return (await offerOf(meta, source)).columns
  if (meta.name === 'prod') {
    source.reader.connectionNamed(meta.conncode)
    return refuse(say`数据连接中没有存储过程[${typed(String(meta.prodname).slice(0, 100))}]`)
  }
  return refuse(say`节点[${meta.label}]没有可以获取的字段`)
}

/** Whoever has more rows can see and filter them all the same. */
const mostChecked = 1_000_000

/** The rows of an input node, with their values made. `newName` names a query that its own one reads from. */
export async function inputQuery(
  node: EtlNode,
  source: Source,
  newName: () => string,
): Promise<NodeQuery & Pick<DataSet, 'connection' | 'inputs'>> {
  const { meta } = node
  const { reader, bind } = source
  const { connection, from, owner, ...offer } = await offerOf(meta, source)
  const file = reader.fileOf(connection)
  const where = meta.name === 'tablein' && meta.where?.trim() ? bind(meta.where) : undefined
  const rest = `from ${from.text}${where ? `\nwhere ${where.text}` : ''}`
  const values = [...from.values, ...(where?.values ?? [])]

  // The designer's word decides what a field is.
  const types = inOrder(meta.fields).map(({ dbtype }) => typeNamed(dbtype))
  const wanted = selectFields(meta.fields, offer, owner).map((field, at) => ({
    ...field,
    type: types[at] ?? field.type,
  }))
  let note: Words = ''
  async function make(fields: Selected[], rest: string, values: Sql['values']) {
    const { sql } = selectQuery(fields.map(unrounded), rest, values)
    await reader.check({ ...sql, file })
    return makeFields(fields, connection === ownConnection.code, async (tests) => {
      const rows = `from (\n${sql.text}\nlimit ${mostChecked}\n)`
      const [found] = await reader.read({ text: `select ${tests}, count(*) as count ${rows}`, values, file })
      if (fields === wanted && found?.count === mostChecked)
        note = say`数据太多，只检查了前 ${mostChecked} 行中数字和日期的写法`
      return found ?? {}
    })
  }
  const made = await make(wanted, rest, values)

  const conditions = comparedIn(printedQuery(where ?? from), offer.columns)
  const compared = where ? conditions : []
  const columns = new Set(compared.map(({ column }) => identifier(column.name)))
  const read = wanted.filter(({ type, expression }) => type !== 'text' && columns.has(expression))
  const written = read.length ? await make(read, `from ${from.text}`, from.values) : []
  const converted = written.filter(({ isWritten }) => isWritten)
  const warning = say`过滤条件比较的是数据库中的原文，而字段${converted.map(({ name }) => name)}读取时有转换，结果可能不符，请改用“内存过滤”`
  for (const { expression } of read) columns.delete(expression)
  const texts = compared.filter(
    ({ column }) => column.type === 'text' && columns.has(identifier(column.name)),
  )
  const misread = misreadDates(conditions)
  if (texts.length) misread.push(...(await misreadTexts(texts, { ...from, file }, reader)))

  const open = made.filter(({ isOpen }) => isOpen)
  const isComputed = meta.name === 'sqlin' || made.some(({ isMade, digits }) => isMade || digits)
  const base = { isComputed, note, warnings: converted.length ? [warning, ...misread] : misread }
  if (!open.length) return { ...base, ...selectQuery(made, rest, values), connection, inputs: [] }

  const rules = open.map(({ name: fieldname, type }) =>
    type === 'date' || type === 'datetime'
      ? { name: 'dateformat', cols: [{ fieldname, fieldtitle: '', formatstr: datePatterns[type] }] }
      : { name: 'number', fieldname },
  )
  const before: DataSet = {
    ...selectQuery(made.map(unrounded), rest, values),
    node,
    name: identifier(newName()),
    inputs: [],
    connection,
    change: washing({ columns: made, rules, names: [] }),
  }
  const fields = made.map((field) => ({ ...field, expression: identifier(field.name) }))
  return { ...base, ...selectQuery(fields, `from ${before.name}`), inputs: [before] }
}

const unrounded = (field: Selected): Selected => ({ ...field, digits: undefined })
