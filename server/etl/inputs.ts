import type { EtlMeta, EtlNode } from '../../common/etl/process'
import { inOrder } from '../../common/etl/sources'
import { datePatterns } from '../../common/etl/wash-types'
import { foldCase } from '../../common/fold-case'
import { readDate } from '../../common/read-date'
import { readNumber } from '../../common/read-number'
import { say, typed, type Words } from '../../common/sentence'
import { ownConnection } from '../company/connections'
import { tokensOf } from '../company/parameters'
import type { Sql } from '../core/database'
import { refuse, Refused } from '../core/refusal'
import { identifier, nameIn, type Column } from './columns'
import { comparisonsIn, textFaults } from './compared-texts'
import type { DataSet } from './data-set'
import type { ParameterValues } from './parameters'
import type { Reader } from './reader'
import { selectFields, selectQuery, type NodeQuery, type Selected } from './select'
import { ownCondition } from './shaping'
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

  const compared = comparedIn(where?.text ?? '', wanted)
  const written = compared.length ? await make(compared, `from ${from.text}`, from.values) : []
  const converted = written.filter(({ isWritten }) => isWritten)
  const warning = say`过滤条件比较的是数据库中的原文，而字段${converted.map(({ name }) => name)}读取时有转换，结果可能不符，请改用“内存过滤”`

  const stored: DataSet = { node, name: '', columns: offer.columns, sql: from, inputs: [], connection }
  const texts = where ? await misreadTexts(meta.where ?? '', stored, source) : []

  const open = made.filter(({ isOpen }) => isOpen)
  const isComputed = meta.name === 'sqlin' || made.some(({ isMade, digits }) => isMade || digits)
  const base = { isComputed, note, warnings: converted.length ? [warning] : texts }
  if (!open.length) return { ...base, ...selectQuery(made, rest, values), connection, inputs: [] }

  const rules = open.map(({ name: fieldname, type }) =>
    type === 'date' || type === 'datetime'
      ? { name: 'dateformat', cols: [{ fieldname, fieldtitle: '', formatstr: datePatterns[type] }] }
      : { name: 'number', fieldname },
  )
  const read: DataSet = {
    ...selectQuery(made.map(unrounded), rest, values),
    node,
    name: identifier(newName()),
    inputs: [],
    connection,
    change: washing({ columns: made, rules, names: [] }),
  }
  const fields = made.map((field) => ({ ...field, expression: identifier(field.name) }))
  return { ...base, ...selectQuery(fields, `from ${read.name}`), inputs: [read] }
}

/** The numbers and dates with which a condition of the database compares something. It meets them as they are written there. */
function comparedIn(condition: string, fields: Selected[]): Selected[] {
  const words = tokensOf(condition)
  const names = words.map((word) => foldCase(identifier(nameIn(word))))
  const isCompared = (column: string) =>
    names.some((name, at) => name === foldCase(column) && !isMark(words[at + 2]))
  return fields.filter(({ type, expression }) => type !== 'text' && isCompared(expression))
}

/** What stands among numbers and dates for a missing one, such as '-' or '待定'. */
function isMark(word = ''): boolean {
  const [, text] = /^'(.*)'$/s.exec(word) ?? []
  return text === undefined
    ? /^(not|null)$/i.test(word)
    : readNumber(text) === undefined && readDate(text) === undefined
}

/** Amounts and dates that are texts in the database, which its condition compares letter by letter. Its first rows tell. */
async function misreadTexts(text: string, stored: DataSet, source: Source): Promise<Words[]> {
  const { connection = '', sql } = stored
  const columns = stored.columns.flatMap((column): Column[] =>
    column.type === 'number' ? [] : [{ ...column, type: 'text' }],
  )
  const comparisons = comparisonsIn(understood(text, source), { ...stored, columns })
  const names = new Set(comparisons.map(({ column: [, { name }] }) => identifier(name)))
  if (!names.size) return []
  const beginnings = [...names].map((name) => `substr(${name}, 1, 40) as ${name}`)
  const rows = await source.reader.read({
    text: `select ${beginnings.join(', ')} from ${sql.text} limit 1000`,
    values: sql.values,
    file: source.reader.fileOf(connection),
  })
  return textFaults(comparisons, () => rows)
}

/** The condition, unless it is one that only a database understands. */
function understood(text: string, source: Source) {
  try {
    return ownCondition(text, source)
  } catch (error) {
    if (error instanceof Refused) return undefined
    throw error
  }
}

const unrounded = (field: Selected): Selected => ({ ...field, digits: undefined })
