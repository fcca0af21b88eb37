/*
 * Turns the settings of one node into a NodeQuery: SQL over the data set that enters, its
 * resulting columns, and what the designer should be told. The builders reached through
 * fromOneInput take a single input, while unionQuery takes several and stands apart. Settings that
 * can't give a query are refused at once; doubtful ones become warnings. Some warnings and checks
 * depend on the trial rows that the input carries, whereas a check is SQL of its own that asks all
 * rows. Column marks such as isTotal and repeated pass from node to node, so that a later filter
 * or sum can judge by them.
 */
import type { Condition } from '../../common/condition/parse'
import { printComparison, printField } from '../../common/condition/print'
import { constantsOf, mapTests, testsOf, type Test } from '../../common/condition/tests'
import { settingFaults } from '../../common/etl/field-checks'
import type { EtlMeta, FieldRecord, FilterRow } from '../../common/etl/process'
import { inOrder } from '../../common/etl/sources'
import { overwrittenFields } from '../../common/etl/wash'
import { foldCase } from '../../common/fold-case'
import { readNumber } from '../../common/read-number'
import { say, typed, type Words } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import { mapTokens } from '../company/parameters'
import { noValue, readCondition, whereOf, type Fields } from '../company/where'
import type { SqlValue } from '../core/database'
import { refuse } from '../core/refusal'
import { filled, quotedParameters } from '../rights/limits'
import { columnOf, findColumn, identifier } from './columns'
import { textFaults } from './compared-texts'
import { fileHolding, literal, wholeQuery, type DataSet } from './data-set'
import type { Source } from './inputs'
import type { ParameterValues } from './parameters'
import type { Reader } from './reader'
import {
  checkNames,
  counting,
  plain,
  selectFields,
  selectQuery,
  type Check,
  type NodeQuery,
  type Selected,
} from './select'
import { commonType, roundedSql, valueAs } from './values'
import washer, { washing } from './wash'

const theInput = '前置节点'

/**
 * The columns go on with all their marks. The values are empty, so a caller whose rest holds
 * placeholders has to put in its own, as filterQuery does.
 */
const all = (input: DataSet, rest = ''): NodeQuery => ({
  columns: input.columns,
  sql: { text: `select *\nfrom ${input.name}${rest && `\n${rest}`}`, values: [] },
})

/** What a filter asks for that the company's own records, from which its rows come, call otherwise. */
function strangeConstants(input: DataSet, condition: Condition, reader: Reader): Words[] {
  const connection = fileHolding(input)
  if (connection === undefined) return []
  // The texts in earlier nodes are told there.
  const rows = mapTokens(wholeQuery(input).text, (token) => (token.startsWith("'") ? '?' : token))
  return testsOf(condition).flatMap((test) => {
    const isPart = test.kind === 'compare' && test.comparison === 'like'
    // Only constants that a value must equal or contain are looked up. The limit of a range need
    // not occur among the records.
    const isOrder = test.kind === 'between' || (test.kind === 'compare' && /^[<>]=?$/.test(test.comparison))
    const column = findColumn(input, test.field)
    if (!column || isOrder) return []
    const texts = constantsOf(test).map(literal).join(', ')
    // Only the constants matter here, not the sense of the test, so a "!=" is also asked as "in".
    const where = `${identifier(column.name)} ${isPart ? `like ${texts}` : `in (${texts})`}`
    return reader.strangeValues(connection, `select * from (${rows}) where ${where}`)
  })
}

/** Whoever leaves out all lines of 0 doesn't want those without an amount, and where nothing was added up the total is 0. */
function ofAmounts(test: Test, input: DataSet): Condition {
  // An unknown field leaves type and isTotal undefined, and the test then comes back unchanged.
  const { type, isTotal } = findColumn(input, test.field) ?? {}
  const { field } = test
  // sumQuery gives totals a 0 where there is nothing to add, so a total "is null" would find no
  // row. It is asked as "= 0" instead.
  if (isTotal && type === 'number' && test.kind === 'null')
    return { kind: 'compare', field, comparison: '=', value: '0' }
  const isGiven = test.kind === 'compare' && test.comparison === '!=' && readNumber(test.value) === 0
  if (!isGiven || type !== 'number') return test
  // With amounts 5, 0 and null, "!= 0" becomes "!= 0 and not null", and only the 5 stays.
  return { kind: 'and', parts: [test, { kind: 'not', part: { kind: 'null', field } }] }
}

/** Tells of rows that are left out for a missing number, though they would stay with a 0, if a trial shows such a number. */
function blanksLeftOut(condition: Condition, input: DataSet, fields: Fields): Check[] {
  const { rows = [] } = input
  const names = new Set<string>()
  // The callback also collects the names, so they can be looked at only after mapTests has run.
  const withBlanks = mapTests(condition, (test) => {
    const column = findColumn(input, test.field)
    if (test.kind !== 'compare' || column?.type !== 'number') return test
    // A constant that is no number becomes NaN, with which every comparison below is false, so its
    // test is left alone.
    const limit = readNumber(test.value) ?? NaN
    // Whether a 0 would meet the test: "< 100" gives 100 > 0, which is true, and "= 5" gives
    // false. Comparisons not listed give undefined and count as no.
    const has0 = { '=': limit === 0, '<': limit > 0, '<=': limit >= 0 }[String(test.comparison)]
    if (!has0 || !rows.some((row) => row[column.name] === null)) return test
    names.add(column.name)
    return { kind: 'or', parts: [test, { kind: 'null', field: test.field }] }
  })
  if (!names.size) return []
  // Counts the rows that pass when blanks are let in but fail the condition as written. For
  // "amount < 100" a row with null is counted, one with 50 or 200 is not.
  const { text, values } = whereOf([withBlanks, { kind: 'not', part: condition }], fields)
  const tell = (count: number) =>
    say`有 ${count} 行因为字段[${[...names]}]为空而没有留下。空值要算作 0 时，请先用清洗规则“Null值转换”填入 0`
  return [counting(`(select count(*) from ${input.name} where ${text})`, tell, values)]
}

function filterQuery(meta: EtlMeta, input: DataSet, { fill, named, reader }: Source): NodeQuery {
  const { filtertype, filterlist = [], deffilter = '' } = meta
  const isFree = filtertype === 'userdef'
  const [fault] = settingFaults(meta)
  if (fault) refuse(fault.text)
  const rows = filterlist.map((row, at) => conditionText(row, at === filterlist.length - 1, fill))
  // The guide's rows have their parameters filled in before the text is parsed. A free condition
  // is parsed with its parameters quoted and filled afterwards, so there a value enters as a
  // constant and not as text to be parsed.
  const condition = readCondition(isFree ? quotedParameters(named(deffilter)) : rows.join(' '))
  // In small letters a field is found however the condition writes it.
  const fields = new Map(
    input.columns.map((column) => [foldCase(column.name), { ...column, title: column.name }]),
  )
  const wanted = condition && isFree ? filled(condition, fill) : condition
  // Only the SQL gets the tests that ofAmounts has changed. The warnings and checks below work on
  // the condition as the designer wrote it.
  const where = whereOf([wanted && mapTests(wanted, (test) => ofAmounts(test, input))], fields)
  const { columns, sql } = all(input, `where ${where.text}`)
  const warnings = (wanted ? testsOf(wanted) : []).flatMap((test) => {
    const column = findColumn(input, test.field)
    const comparison = test.kind === 'compare' ? test.comparison : ''
    if (!column || comparison === 'like') return []
    const isOrder = test.kind === 'between' || /^[<>]=?$/.test(comparison)
    const constants = constantsOf(test)
    // An order against an empty constant, such as a parameter without a value, has no limit to
    // compare with, and the designer is told so.
    const isOpen = isOrder && constants.includes('')
    // For these two the constant is the first value of the upper side: ">= 5" starts with 5 and "<
    // 5" ends just before it.
    const isBeginning = comparison === '>=' || comparison === '<'
    return [
      ...(isOpen ? [noValue(column.name)] : []),
      ...textFaults([input, column], { isOrder, isBeginning, constants }),
    ]
  })
  if (!wanted) return { columns, sql, warnings }
  warnings.push(...strangeConstants(input, wanted, reader))
  const checks = blanksLeftOut(wanted, input, fields)
  return { columns, sql: { ...sql, values: where.values }, warnings, checks }
}

/**
 * The asterisk is the place of the value: "ab" under likeleft is meant as "ab%", a text that
 * begins with it.
 */
const templates: Record<string, string> = {
  likeleft: "like N'*%'",
  likeright: "like N'%*'",
  like: "like N'%*%'",
}

/** A row of the guide; without a value it asks whether the field has one. */
function conditionText(
  { fieldname, left, compare, value, right, linkkey }: FilterRow,
  isLast: boolean,
  fill: ParameterValues['fill'],
): string {
  const wanted = fill(value)
  // Judged after filling, so a parameter with an empty value also asks for absence. Other
  // comparisons keep their empty constant, of which filterQuery warns.
  const isAbsence = wanted.trim() === '' && (compare === '=' || compare === '<>')
  const absence = compare === '=' ? 'is null' : 'is not null'
  const test = isAbsence ? absence : printComparison(templates[compare] ?? `${compare} N'*'`, wanted)
  // The last row drops its link because nothing follows it. Other rows without one are joined by
  // "and", and empty brackets disappear in the filter.
  return [left, printField(fieldname, false), test, right, !isLast && (linkkey || 'and')]
    .filter(Boolean)
    .join(' ')
}

function sortQuery({ sortfields }: EtlMeta, input: DataSet): NodeQuery {
  // The direction goes into the SQL as it is written, so only these two words may pass. A field
  // with any other is not sorted by.
  const sorted = inOrder(sortfields)
    .filter(({ sorttype }) => sorttype === 'asc' || sorttype === 'desc')
    .map(({ fieldname, sorttype }) => ({ column: columnOf(input, fieldname, theInput), sorttype }))
  const order = sorted.map(({ column, sorttype }) => `${identifier(column.name)} ${sorttype}`)
  return {
    ...all(input, order.length ? `order by ${order.join(', ')}` : ''),
    warnings: sorted.flatMap(({ column }) => textFaults([input, column], { isOrder: true })),
  }
}

const sums = new Set(['sum', 'min', 'max', 'avg', 'count'])

function sumQuery({ fields }: EtlMeta, input: DataSet): NodeQuery {
  if (!fields?.length) refuse('聚合字段列表为空')
  const groups: string[] = []
  const warnings: Words[] = []
  // This pass also fills groups and warnings, so the grouping can be built only after it.
  const selected = inOrder(fields).map((field): Selected => {
    const column = columnOf(input, field.orifieldname || field.fieldname, theInput)
    const name = field.fieldname || column.name
    const { expression } = plain(column)
    if (field.bgroup === '1') {
      // Grouping compares the values of a column with each other, hence the column beside itself.
      warnings.push(...textFaults([input, column], { beside: [input, column] }))
      groups.push(expression)
      return { ...column, name, expression }
    }
    // A row that a join repeats is added again in a sum and weighs more in an average, but leaves
    // min and max as they are.
    if (
      /^(sum|avg)$/.test(String(field.sumtype)) &&
      column.repeated !== undefined &&
      isRepeated(input, column.repeated)
    )
      warnings.push(
        say`字段[${typed(column.name)}]重复计算：关联使表[${typed(column.repeated)}]的同一行出现多次。请先聚合另一个表，再关联`,
      )
    if (/^(min|max)$/.test(String(field.sumtype)))
      warnings.push(...textFaults([input, column], { isOrder: true }))
    // The function's name enters the SQL as written. typeOfSum below refuses any that is not in
    // sums, before the text is used.
    const sum = `${field.sumtype}(${expression})`
    // As many places as the sums of lists have: accounts that balance give 0.
    const rounded = { sum: `ifnull(round(${sum}, 6), 0)`, avg: roundedSql(sum, 6) }[String(field.sumtype)]
    // These two are never null, on which ofAmounts relies. An average can be null and is not
    // marked.
    const isTotal = /^(sum|count)$/.test(String(field.sumtype))
    return { name, type: typeOfSum(field, column.type), expression: rounded ?? sum, isTotal }
  })
  // Without groups the statement gives one row for the whole input, even for an empty one, where a
  // sum is 0.
  const grouping = groups.length ? `\ngroup by ${groups.join(', ')}` : ''
  return { ...selectQuery(selected, `from ${input.name}${grouping}`), warnings, checks: totalsIn(input) }
}

/** Sheets have totals among their rows: "合计", "本月合计". */
function totalsIn({ name, columns }: DataSet): Check[] {
  const texts = columns.filter(({ type }) => type === 'text').map((column) => identifier(column.name))
  // Without a text column the condition below would be empty, which is no valid SQL.
  if (!texts.length) return []
  // Spaces are taken out first, so "合 计" is found as well. The text must end with the word: "本月合计"
  // matches, "合计金额" does not.
  const areTotals = texts.map((text) => `replace(${text}, ' ', '') glob '*[合总小共累]计'`).join(' or ')
  const tell = (count: number) => say`有 ${count} 行本身是合计，会重复计算。请先过滤掉这些行`
  return [counting(`(select count(*) from ${name} where ${areTotals})`, tell)]
}

/** Whether rows that a join has repeated are still there: a filter may have left one of each. */
function isRepeated({ columns, rows = [] }: DataSet, repeated: string): boolean {
  const own = columns.filter((column) => column.repeated === repeated)
  // Compares the trial rows by the columns of the repeated table alone. Rows A, A, B give 2
  // different keys for 3 rows, so some are repeated; without rows the answer is no.
  return new Set(rows.map((row) => own.map(({ name }) => row[name]).join('\n'))).size < rows.length
}

function typeOfSum({ fieldname, sumtype = '' }: FieldRecord, type: Selected['type']): Selected['type'] {
  if (!sums.has(sumtype)) refuse(say`字段[${fieldname}]非分组字段，需要指定聚合方式`)
  if (sumtype === 'sum' && type !== 'number') refuse(say`字段[${fieldname}]非数字类型，不能使用合计`)
  if (sumtype === 'avg' && type !== 'number') refuse(say`字段[${fieldname}]非数字类型，不能使用平均值`)
  // The smallest or largest date is still a date, while counting texts gives a number.
  return sumtype === 'min' || sumtype === 'max' ? type : 'number'
}

/** The first input gives the fields; those of the others answer to them by their place. */
export function unionQuery({ fields: chosen, uniontype }: EtlMeta, inputs: DataSet[]): NodeQuery {
  const [first] = inputs
  if (!first || inputs.length < 2) return refuse('请选择至少2个输入节点')
  const other = inputs.find(({ columns }) => columns.length !== first.columns.length)
  if (other) refuse(say`节点[${other.node.meta.desc}]与节点[${first.node.meta.desc}]列数量不一致`)
  // A chosen field may have a new name, so its place in the first input is found by its
  // expression, which still has the old one.
  const wanted = selectFields(chosen, first, theInput).map(({ name, expression }) => ({
    name,
    place: first.columns.findIndex((column) => plain(column).expression === expression),
  }))
  const columnAt = (place: number) => {
    const united = inputs.flatMap(({ columns }) => columns[place] ?? [])
    // A place has one type for all inputs, and is a total only if it is one in each of them.
    return {
      type: commonType(united.map(({ type }) => type)),
      isTotal: united.every(({ isTotal }) => isTotal),
    }
  }
  // Nothing chosen keeps every row.
  const joint = uniontype === 'union' ? 'union' : 'union all'
  const queries = inputs.map(({ name: from, columns }) => {
    // Each input is read at the same places, under the first one's names, with its values brought
    // to the common type. SQL unites columns by place and not by name.
    const fields = wanted.flatMap(({ name, place }) => {
      const [column, made] = [columns[place], columnAt(place)]
      return column
        ? { name, ...made, expression: valueAs(identifier(column.name), column.type, made.type) }
        : []
    })
    return selectQuery(fields, `from ${from}`)
  })
  const places = new Map(first.columns.map(({ name }, place) => [foldCase(name), place]))
  const warnings = inputs.flatMap(({ node, columns }) => {
    // A name that the first input lacks counts as in its place. Behind "a, b" an input "b, a" is
    // told of, but "c, b" is not.
    const moved = columns.filter(({ name }, place) => (places.get(foldCase(name)) ?? place) !== place)
    return moved.length
      ? say`字段按顺序合并，节点[${node.meta.desc}]的字段${moved.map(({ name }) => name)}与第一个输入节点的同名字段顺序不同`
      : []
  })
  const text = queries.map(({ sql }) => sql.text).join(`\n${joint}\n`)
  const columns = queries[0]?.columns ?? []
  // The rows of all inputs less those of the union are the ones lost: 3 + 4 entering and 5 left
  // make 2.
  const entering = inputs.map(({ name }) => `(select count(*) from ${name})`).join(' + ')
  const tell = (count: number) => say`去重去掉了 ${count} 行相同的数据。要全部保留，请选择“不去重”`
  // Two sales can be alike in all fields: a union that takes out equal rows loses one of them.
  const mayLose = joint === 'union' && columns.some(({ type }) => type === 'number')
  const checks = mayLose ? [counting(`${entering} - (select count(*) from (\n${text}\n))`, tell)] : []
  return { columns, sql: { text, values: [] }, warnings, checks }
}

function resultQuery({ fields }: EtlMeta, input: DataSet): NodeQuery {
  return selectQuery(selectFields(fields, input, theInput), `from ${input.name}`)
}

/** What an output would write, under the names that it writes. */
function outputQuery({ name, addtype = '', fields = [] }: EtlMeta, input: DataSet): NodeQuery {
  // The names turn round here: fieldname is the field that is read, and tofieldname, if given, the
  // one written. selectFields expects the source in orifieldname.
  const written = fields.map((field) => ({
    ...field,
    orifieldname: field.fieldname,
    fieldname: field.tofieldname || field.fieldname,
  }))
  const query = selectQuery(selectFields(written, input, theInput), `from ${input.name}`)
  const keys = written.filter(({ bkey }) => bkey === '1').map(({ fieldname }) => identifier(fieldname))
  // Without keys the statement below would have an empty "group by", so the check is made only
  // when there are some.
  const isUpdate = name === 'tableout' && /^(normal|update)$/.test(addtype) && keys.length > 0
  const areKnown = keys.map((key) => `${key} is not null`).join(' and ')
  // One key that occurs twice is enough as an example. Rows with a null in their key are left out
  // of the comparison.
  const text = `select ${keys.join(', ')} from (\n${query.sql.text}\n) where ${areKnown} group by ${keys.join(', ')} having count(*) > 1 limit 1`
  const tell = (found: SqlValue[]) =>
    say`有多行的主键都是“${typed(shortened(found.join(', ')))}”，写入时会互相覆盖，只留下一行`
  return {
    ...query,
    note: '测试不写入数据，只显示将要写入的行',
    checks: isUpdate ? [{ sql: { ...query.sql, text }, tell }] : [],
  }
}

function checkQuery(_: EtlMeta, input: DataSet): NodeQuery {
  return { ...all(input), note: '“校验”没有可以设置的规则，所有的行原样通过' }
}

const numberColumn = '序号'

function numberQuery(_: EtlMeta, input: DataSet): NodeQuery {
  // An existing column of this name has to go first, since selectQuery refuses two columns called
  // alike.
  const others = input.columns.filter(({ name }) => name !== numberColumn)
  const number = { name: numberColumn, type: 'number' as const, expression: 'row_number() over ()' }
  return {
    ...selectQuery([...others.map(plain), number], `from ${input.name}`),
    warnings: others.length < input.columns.length ? [say`节点“序号”覆盖了已有的字段：${numberColumn}`] : [],
  }
}

/** The rows that enter, and what becomes of them. */
function washQuery({ washitems = [], fields }: EtlMeta, input: DataSet): NodeQuery {
  const settings = {
    columns: input.columns,
    rules: washitems.map(({ rulename, data }) => ({ ...data, des: rulename || data.des || '' })),
    names: inOrder(fields).map(({ fieldname }) => fieldname),
  }
  // These are the columns after washing, whereas the SQL below still delivers those of the input.
  // The change turns the one into the other.
  const { columns } = washer(settings)
  const fieldsori = input.columns.map(({ name }) => ({ fieldname: name }))
  const warnings = washitems.flatMap((item): Words[] => {
    const lost = overwrittenFields({ washitems, fieldsori }, item)
    return lost.length ? [say`清洗规则“${item.rulename}”覆盖了已有的字段：${lost}`] : []
  })
  // Other rules may write the fields anew before they are compared.
  const others = washitems.findIndex(({ data }) => data.name !== 'colcompare')
  // Takes the comparisons that stand before the first rule of another kind, or all rules when
  // there is none, which findIndex tells by -1.
  for (const { data } of washitems.slice(0, others < 0 ? undefined : others)) {
    const [one, other] = [data.fieldname, data.fieldname1].map((name) => findColumn(input, String(name)))
    // Beside a number a text is read as one.
    if (one && other && one.type !== 'number' && other.type !== 'number')
      warnings.push(...textFaults([input, one], { beside: [input, other] }))
  }
  // selectQuery checks the names of the input only, so those that the rules produce are checked
  // here.
  checkNames(columns)
  const { sql } = selectQuery(input.columns.map(plain), `from ${input.name}`)
  return {
    columns,
    sql,
    change: washing(settings),
    note: '以下是清洗之前的数据，清洗规则不是查询语句',
    warnings,
  }
}

/**
 * Finds the builder by the kind of node. Only the filter needs the source, for its parameters and
 * the reader; the others leave that argument out.
 */
export const fromOneInput: Record<string, (meta: EtlMeta, input: DataSet, source: Source) => NodeQuery> = {
  filter: filterQuery,
  sort: sortQuery,
  sort1: sortQuery,
  sum: sumQuery,
  sum1: sumQuery,
  wash: washQuery,
  check: checkQuery,
  no: numberQuery,
  dataout: resultQuery,
  tableout: outputQuery,
  excelout: outputQuery,
  csvout: outputQuery,
}
