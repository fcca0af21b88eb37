/*
 * Turns the settings of a join into a query over the data sets of the inputs. joinQuery builds the
 * "from" clause itself, one join per entry and each compared with the main table, while
 * ownJoinQuery puts the designer's own text over the inputs and has the reader check it. Where the
 * fields come from the inputs, both name them through selectJoined and differ only in how they
 * refer to a column.
 */
import type { EtlMeta, JoinEntry } from '../../common/etl/process'
import { inOrder } from '../../common/etl/sources'
import { say, typed, type Words } from '../../common/sentence'
import { tokensOf } from '../company/parameters'
import type { Sql } from '../core/database'
import { quoteName } from '../core/quote-name'
import { refuse } from '../core/refusal'
import { columnOf, findColumn, identifier, type Column } from './columns'
import { textFaults } from './compared-texts'
import type { DataSet } from './data-set'
import type { Source } from './inputs'
import { selectFields, selectQuery, type NodeQuery, type Selected } from './select'
import { overTables } from './statement'
import { comparedWith, madeValue } from './values'

/**
 * The name of a data set is an identifier already, so only the column's name is made into one
 * here.
 */
const referTo = ({ name }: DataSet, column: Column): string => `${name}.${identifier(column.name)}`

/** The inputs by the names that the join's settings have for them. */
type Inputs = ReadonlyMap<string, DataSet>

const joints = new Map(Object.entries({ left: 'left join', right: 'right join', inner: 'join' }))

/**
 * Entries without a table name are skipped. joinOf adds to warnings and repeated as it goes, so
 * all joins have to be built before selectJoined reads repeated.
 */
export function joinQuery(meta: EtlMeta, inputs: Inputs): NodeQuery {
  const main = inputNamed(inputs, meta.maintable)
  const entries = (meta.linklist ?? []).filter(({ tablename }) => tablename)
  const warnings: Words[] = []
  const repeated = new Set<DataSet>()
  const joined = entries.map((entry) => joinOf(entry, main, inputs, warnings, repeated))
  // Such an input would have its columns in the select list but no table behind "from".
  const missing = [...inputs.keys()].find(
    (alias) => inputs.get(alias) !== main && !entries.some(({ tablename }) => tablename === alias),
  )
  if (missing) refuse(say`表[${missing}]未设置关联，请在关联设置中刷新字段`)
  const from = [main.name, ...joined].join('\n')
  return { ...selectQuery(selectJoined(meta, inputs, referTo, repeated), `from ${from}`), warnings }
}

/** Whether rows of a join's input meet several rows of another one, as far as a trial shows them. */
function meetSeveral(own: DataSet, names: string[], other: DataSet, otherNames: string[]): boolean {
  // A null equals nothing in a join, so rows with one in their key are dropped. Without rows from
  // a trial there are no keys, and the answer is false.
  const keysOf = ({ rows = [] }: DataSet, names: string[]) =>
    rows
      .map((row) => names.map((name) => row[name]))
      .filter((values) => !values.includes(null))
      .map(String)
  const known = new Set(keysOf(own, names))
  // With keys 1 and 2 in own and 1, 1 and 3 in other, met is 1, 1: one distinct key in two rows,
  // so a row of own comes out twice.
  const met = keysOf(other, otherNames).filter((key) => known.has(key))
  return new Set(met).size < met.length
}

/**
 * Returns the text of one join and adds to the warnings and repeated of its caller. The left side
 * of a condition is a column of the main table, not of an input joined before.
 */
function joinOf(
  { tablename, linktype = '', linkfield }: JoinEntry,
  main: DataSet,
  inputs: Inputs,
  warnings: Words[],
  repeated: Set<DataSet>,
): string {
  const input = inputNamed(inputs, tablename)
  if (input === main) refuse(say`表[${tablename}]是主表，不能再次关联`)
  // Joins in memory have no choice: every row of the main table stays.
  const joint = joints.get(linktype || 'left') ?? refuse(say`表${tablename}未选择关联方式`)
  // A set, because two pairs may compare the same right field in the same way, and its computed
  // column must be there once.
  const made = new Set<string>()
  const pairs = linkfield.map(({ leftfield, rightfield }) => ({
    left: columnOf(main, leftfield, '主表'),
    right: columnOf(input, rightfield, say`表[${tablename}]`),
  }))
  const [names, others] = [pairs.map(({ left }) => left.name), pairs.map(({ right }) => right.name)]
  // An order that meets two payments appears in two rows, so sums over the main table's fields
  // would count it twice. The next line asks the same about the input.
  if (meetSeveral(main, names, input, others)) repeated.add(main)
  if (meetSeveral(input, others, main, names)) repeated.add(input)
  const conditions = pairs.map(({ left, right }) => {
    warnings.push(...textFaults([main, left], { beside: [input, right] }))
    // Being computed, it leaves open how the database compares: the other side's column decides that, and can have an index.
    const side = `+${comparedWith(referTo(main, left), left.type, right.type)}`
    const own = identifier(right.name)
    const beside = comparedWith(own, right.type, left.type)
    // When the types need no conversion the input is joined as it stands. Otherwise the converted
    // value becomes a column of a derived table, which is why own has no table name before it.
    if (beside === own) return `${side} = ${referTo(input, right)}`
    // No field has quotes in its name.
    const name = quoteName(`"${right.name}"`)
    made.add(`, ${beside} as ${name}`)
    return `${side} = ${input.name}.${name}`
  })
  // With a limit the database makes these rows once, and an index for what is compared.
  const rows = made.size
    ? `(\nselect *${[...made].join('')}\nfrom ${input.name}\nlimit -1\n) as ${input.name}`
    : input.name
  // The derived table has the input's own name, so references in the conditions and in the select
  // list hold in both cases.
  return `${joint} ${rows} on ${conditions.join(' and ')}`
}

function inputNamed(inputs: Inputs, alias = ''): DataSet {
  return inputs.get(alias) ?? refuse(say`没有别名为[${typed(alias.slice(0, 100))}]的输入节点，请重新设置关联`)
}

/** The join's fields come from "alias.field"; without a list it has all, as "alias_field". */
function selectJoined(
  { fields }: EtlMeta,
  inputs: Inputs,
  refer: (input: DataSet, column: Column, alias: string) => string,
  repeated?: ReadonlySet<DataSet>,
): Selected[] {
  const columns = [...inputs].flatMap(([alias, input]) =>
    input.columns.map((column) => {
      // A row without a partner has null in the other side's columns. Totals that are numbers show
      // 0 there, other columns stay null.
      const value = refer(input, column, alias)
      return {
        ...column,
        name: `${alias}.${column.name}`,
        fieldname: `${alias}_${column.name}`,
        expression: column.isTotal && column.type === 'number' ? `ifnull(${value}, 0)` : value,
        repeated: repeated?.has(input) ? alias : column.repeated,
      }
    }),
  )
  const all = columns.map(({ name, fieldname }) => ({ orifieldname: name, fieldname }))
  return selectFields(fields?.length ? fields : all, { columns }, '前置节点')
}

function computed(column: Column): Selected {
  const name = identifier(column.name)
  return { ...column, expression: madeValue(name, column.type, column.type === 'text' ? 'null' : name) }
}

/** What the designer wrote: how the inputs are joined, as it stands behind "from", or a whole query over them. */
export async function ownJoinQuery(
  meta: EtlMeta,
  inputs: Inputs,
  connection: string,
  { reader, bind }: Source,
  whole: (sql: Sql) => Sql,
): Promise<NodeQuery> {
  const file = reader.fileOf(connection)
  const tables = [...inputs].map(([alias, { name, columns, rows = [] }]) => {
    // Each input becomes a query in brackets that stands by itself, with its own values beside it.
    const { text, values } = whole({ text: `select * from ${name}`, values: [] })
    return { name: alias, from: { text: `(\n${text}\n)`, values }, columns, rows, madeName: name }
  })
  const made = await overTables(bind(meta.deflink ?? ''), tables, reader, file)
  // The first word decides: "select" or "with" begins a whole query, while "a join b on a.id =
  // b.id" is what stands behind "from" and still needs a select list.
  const isQuery = /^(select|with)$/i.test(tokensOf(made.text)[0] ?? '')
  // The designer's text knows the inputs by their aliases, not by the names of their data sets.
  const refer = (_: DataSet, { name }: Column, alias: string) => `${identifier(alias)}.${identifier(name)}`
  const named = new Map(
    [...inputs].map(([alias, input]) => [alias, { ...input, columns: made.columns.get(alias) ?? [] }]),
  )
  const joined = isQuery ? undefined : selectQuery(selectJoined(meta, named, refer), `from ${made.text}`)
  const rows = made.over(joined?.sql.text ?? made.text)
  const from = `from ${rows.text}`
  const sql = { text: `select *\n${from}`, values: rows.values }
  const { warnings } = made
  const query = { ...whole(sql), file }
  // Both forms are checked before anything is returned. A join's columns are known from its
  // tables, while those of a whole query have to be looked up in its result.
  await reader.check(query)
  if (joined) return { ...joined, sql, warnings }

  const result = await reader.lookAt(query)
  // A field is sought by its new name first, then by its original one. Either way it leaves under
  // the new name, and without a list the result's columns all stay.
  const fields = inOrder(meta.fields).map(({ fieldname, orifieldname = '' }): Selected => {
    const column =
      findColumn(result, fieldname) ??
      findColumn(result, orifieldname) ??
      refuse(
        say`自定义关联语句的结果中没有字段[${typed(fieldname.slice(0, 100))}]，请用 as 命名，或从字段中删除`,
      )
    return { ...computed(column), name: fieldname }
  })
  return {
    ...selectQuery(fields.length ? fields : result.columns.map(computed), from, rows.values),
    warnings,
  }
}
