/*
 * Turns a node of a rule flow into a check: a function that takes the key of a stored record and
 * returns the messages for what that record breaks. Reading a node resolves its names and refuses
 * what makes no sense, so a fault shows before there is a record to check. Nodes of queries and
 * look-ups give one message if a rule finds nothing. Nodes of parameters first turn those into SQL
 * values, in order, then build one statement per rule from its conditions and conclusions. Doubts
 * that stop nothing go to `tell`, if the caller passes it.
 */
import { isEmptyText } from '../../common/blank'
import { findComparison } from '../../common/condition/comparisons'
import { mapTests } from '../../common/condition/tests'
import { bracketsMatch, conditionOfRows, type ConditionRow } from '../../common/flow/conditions'
import type { QueryRule, RecordRule, RuleLine, RuleNode, RuleParameter } from '../../common/flow/rules'
import { readNumber } from '../../common/read-number'
import { say, typed, type Words } from '../../common/sentence'
import { companyOf } from '../company/company'
import { findPlace, knownPlace, valuesAt, type FieldPlace } from '../company/field-places'
import { bodyTableOf, isNumber, tableOf, type DataModel, type ModelField } from '../company/model'
import { recordFields } from '../company/tables'
import { columnOf, whereOf, type Fields } from '../company/where'
import type { Db, Sql, SqlValue } from '../core/database'
import { readDay } from '../core/dates'
import { guest, refuse } from '../core/operation'
import { valuesOfModel, type HeldValues, type ValuesOf } from '../form-words/held-values'
import { vainTest } from '../form-words/never-held'
import { storedTest } from '../form-words/stored-constant'
import { readExpression, tooComplex, type Named } from './expression'
import { findsRow, queryOf } from './queries'
import { isTotal } from './totals'

const sameForAll = say`没有一行条件与本单据的字段比较，所有单据的结果都相同`

/** What the record of a key breaks, in the designer's words. */
export type Check = (key: string) => Words[]

/**
 * Reads the nodes of a model's rules. What can't be run here is refused, with the reason; what runs, and hardly as it was
 * meant, is told.
 */
export function nodeReader(
  db: Db,
  model: DataModel,
  tell?: (doubt: Words) => void,
): (node: RuleNode) => Check {
  const valuesOf = valuesOfModel({ db, user: guest }, model)
  return ({ meta: { prop, name = '', title = name, data = {} } }) => {
    const { params = [], rules = [] } = data
    if (prop === 'start' || prop === 'end') return () => []
    if (prop === 'sqlvalidate') {
      const tests = rules.map((rule) => {
        if (rule.linktype !== 'sql') return lookupOf(db, model, { ...rule, title }, tell)
        const { sql = '' } = rule
        if (isTotal(sql))
          tell?.(say`查询语句中的 count、max 等总会查到一行，不会拦住任何单据，请在 having 后写明条件`)
        else if (!sql.includes('{')) tell?.(sameForAll)
        return queryOf(db, model, { title, sql })
      })
      const broken = say`不符合业务规则“${typed(title)}”`
      // The node has one message however many of its rules find nothing, and `every` stops at the
      // first that does. A node without rules breaks nothing.
      return (key) => (tests.every((finds) => finds(key)) ? [] : [broken])
    }
    if (prop !== 'vovalidate') return refuse('本服务器只运行校验，不运行这类节点')
    const parameters = new Map<string, Parameter>()
    // `parameters` is still empty here and fills up in the loop below, so each parameter sees
    // those above it and none that follow.
    const known = { model, valuesOf, parameters }
    params.forEach((param, index) => {
      const { paraname = '' } = param
      if (parameters.has(paraname)) tell?.(say`有多个参数[${typed(paraname)}]，只有最后一个起作用`)
      // The column name comes from the position, as the designer's name may hold any sign. With
      // two parameters of one name the map keeps the later, but an expression between them has
      // already read the earlier.
      parameters.set(paraname, parameterOf(param, `v${index}`, known))
    })
    const fields = fieldsOf(parameters)
    const checks = rules.map((rule) => checkOf(db, model, rule, { parameters, fields, title, tell }))
    // Unlike the queries above, all rules run and all their messages are gathered.
    return (key) => checks.flatMap((check) => check(key))
  }
}

interface Parameter {
  /** Under the name that it has beside the others. */
  field: ModelField
  /**
   * The text goes into the select list of `checkOf`, where the record's row is called `head`; the
   * values are bound there.
   */
  value: Sql
  /**
   * Set for fields of the head only. It lets a test name a choice as people read it, and lets the
   * designer be told of a value that never occurs.
   */
  held?: HeldValues | undefined
}

const aggregates: Partial<Record<string, (column: string) => string>> = {
  // Without the traces of binary arithmetic.
  sum: (column) => `round(total(${column}), 8)`,
  // Without lines `avg` gives null, where `total` above gives 0.
  avg: (column) => `round(avg(${column}), 8)`,
  // Missing dates and texts come before all others.
  max: (column) => `max(${column})`,
  // An empty text would be the least of all; as null it is skipped. If every line is empty, the
  // result is null.
  min: (column) => `min(nullif(${column}, ''))`,
}

interface Known {
  model: DataModel
  valuesOf: ValuesOf
  /** Those above it, which an expression can name. */
  parameters: ReadonlyMap<string, Parameter>
}

/**
 * Makes one SQL value of a parameter, by its type: none for a fixed value, an expression, a field
 * of the head, or else an aggregate over the lines of a body. `name` is the column it gets in the
 * statement; messages show the designer's own name.
 */
function parameterOf(param: RuleParameter, name: string, { model, valuesOf, parameters }: Known): Parameter {
  const { paraname = '', paratype = '', paravalue = '', tabtext = '', field: source = '' } = param
  if (!paraname.trim()) refuse('有参数没有名称')
  const title = say`参数[${typed(paraname)}]`
  const under = (field: Omit<ModelField, 'name' | 'title'>) => ({ ...field, name, title: paraname })
  if (!paratype) return fixedValue(param, title, under)
  if (paratype === 'expression') {
    const { type, ...value } = readExpression(...expressionOf(paravalue, model, parameters))
    return { field: under({ type }), value }
  }
  if (paratype === 'head') {
    const field = recordFields(model).get(source) ?? refuse(say`${title}没有选择表头字段`)
    const value = { text: `head.${columnOf(field)}`, values: [] }
    return { field: under(field), value, held: valuesOf('', source) }
  }
  // The designer's row holds the title of the body but the name of the field.
  const body = model.bodies?.find((each) => each.title === tabtext)
  const field = body?.fields.find((each) => each.name === source)
  const aggregate = aggregates[paratype]
  if (!body || !field || !aggregate) return refuse(say`${title}没有选择表体字段`)
  // Sums and averages are plain numbers. A maximum or minimum keeps the type of its field, so the
  // latest date still compares as a date.
  const isComputed = ['sum', 'avg'].includes(paratype)
  if (isComputed && !isNumber(field)) refuse(say`${title}的字段不是数字`)
  // Reads the lines of the one record that the outer statement calls `head`.
  const text = `(select ${aggregate(columnOf(field))} from ${bodyTableOf(body)} where headid = head.keyid)`
  return { field: under(isComputed ? { type: 'number' } : field), value: { text, values: [] } }
}

/** The script, and what it can name. The editor writes the record's fields with its title, which may hold any sign. */
function expressionOf(
  script: string,
  model: DataModel,
  parameters: ReadonlyMap<string, Parameter>,
): [string, Named] {
  const fields = Array.from(recordFields(model).values(), (field) => {
    const value: Sql = { text: `head.${columnOf(field)}`, values: [] }
    return [`head.${field.name}`, { field, value }] as const
  })
  const above = Array.from(parameters, ([name, parameter]) => [`params.${name}`, parameter] as const)
  // For a model titled 销售订单, `销售订单.idiscount / 2` becomes `head.idiscount / 2`. As a script may
  // also write `head.` itself, both spellings work.
  return [script.replaceAll(`${model.title}.`, 'head.'), new Map([...fields, ...above])]
}

function fixedValue(
  { dbtype, paravalue = '' }: RuleParameter,
  title: Words,
  under: (field: Pick<ModelField, 'type'>) => ModelField,
): Parameter {
  // Whatever is neither a number nor a date counts as text, which is never refused. A number may
  // be typed with separators: "1,000" gives 1000.
  const [type, value]: [ModelField['type'], SqlValue | undefined] =
    dbtype === 'number'
      ? ['number', readNumber(paravalue)]
      : dbtype === 'date'
        ? ['date', readDay(paravalue.trim())]
        : ['text', paravalue]
  if (value === undefined)
    return refuse(say`${title}的值“${typed(paravalue)}”不是${type === 'date' ? '日期' : '数字'}`)
  return { field: under({ type }), value: { text: '?', values: [value] } }
}

/** A designer's row that nobody has touched says nothing. */
const isWritten = ({ field, value }: RuleLine) => Boolean(field || value)

/** The line as conditions read it. Rows begin with a bare "=". */
function readLine(line: RuleLine): ConditionRow {
  const { field = '', compare = '', value = '' } = line
  if (!field) refuse(say`“${typed(value)}”前没有选择参数`)
  const template = compare === '=' ? "='*'" : compare
  const { comparison } = findComparison(template) ?? refuse(say`比较方式[${compare}]无法识别`)
  // Only "=" and "!=" make sense without a value: they ask whether the field is empty.
  if (!value.trim() && !/^!?=$/.test(comparison)) refuse(say`[${typed(field)}]没有填写要比较的值`)
  return { ...line, compare: template }
}

/** A missing number counts as 0, unless somebody asks whether it is there. */
const fieldsOf = (parameters: ReadonlyMap<string, Parameter>): Fields =>
  new Map(
    Array.from(parameters.values()).flatMap(({ field }) => [
      [field.name, field],
      [`${field.name}_0`, isNumber(field) ? { ...field, name: `${field.name}_0` } : field],
    ]),
  )

/** What the rules of a node share. */
interface Rules {
  parameters: ReadonlyMap<string, Parameter>
  fields: Fields
  title: string
  tell: ((doubt: Words) => void) | undefined
}

/** Where the conditions hold, each conclusion must. */
function checkOf(
  db: Db,
  model: DataModel,
  { conditions = [], validates = [] }: RecordRule,
  { parameters, fields, title, tell }: Rules,
): Check {
  // `whereLines` adds the parameters that its tests name, so the statement computes no others, and
  // each of them once.
  const named = new Set<Parameter>()

  function whereLines(lines: readonly RuleLine[], isConclusion: boolean): Sql {
    const rows = lines.filter(isWritten).map(readLine)
    if (!bracketsMatch(rows)) refuse('判断条件左右括号不匹配')
    const condition = conditionOfRows(rows, true)
    const asked =
      condition &&
      mapTests(condition, (test) => {
        // Tests name parameters as the designer does; from here on they carry the column name.
        const parameter = parameters.get(test.field) ?? refuse(say`参数[${typed(test.field)}]不存在`)
        named.add(parameter)
        const { field, held } = parameter
        // Asks the column as it is, not its `_0` twin: there a missing number would be 0 and would
        // pass for one that was entered.
        const isEmpty = test.kind === 'compare' && !test.value.trim()
        if (isEmpty) return { ...test, value: '', field: field.name }
        const vain = tell && vainTest(db, held, field.title, test)
        if (vain) tell(vain)
        // Puts the stored code in place of a choice's name, so that "款到发货" finds `cash`.
        const stored = storedTest(db, held, { ...test, field: `${field.name}_0` })
        // Applies to conclusions alone: a condition on a missing date doesn't hold, so its rule
        // demands nothing. Numbers gain nothing by it, as their `_0` column is never null: an
        // empty discount is 0 and breaks "> 0".
        const isOpen = isConclusion && test.kind === 'compare' && /^[<>]/.test(test.comparison)
        // What is not there is neither too early nor too late.
        return isOpen ? { kind: 'or', parts: [stored, { kind: 'null', field: `${field.name}_0` }] } : stored
      })
    return whereOf([asked], fields)
  }

  const conclusions = validates.filter(isWritten)
  if (!conclusions.length) refuse('没有结论')
  // Each conclusion is read by itself, as its own column with its own message. Brackets can't span
  // two of them.
  const holds = conclusions.map((line) => whereLines([line], true))
  const where = whereLines(conditions, false)
  // Must come after both uses of `whereLines`, which fill the set.
  const read = [...named]
  const columns = read.map(({ field, value }) => `${value.text} as ${field.name}`)
  const present = read.flatMap(({ field }) =>
    isNumber(field) ? `, coalesce(${field.name}, 0) as ${field.name}_0` : [],
  )
  // The innermost select computes the parameters, the middle one adds the `_0` columns, and the
  // outer one tests them. `is true` turns null into 0, so a conclusion that can't be decided
  // counts as broken.
  const sql = `select ${holds.map(({ text }, index) => `(${text}) is true as c${index}`).join(', ')} from (
      select *${present.join('')} from (select ${columns.join(', ')} from ${tableOf(model)} head where keyid = ?)
    ) where ${where.text}`
  // Values are bound by their place in the text: conclusions, parameters, the key, then
  // conditions. Whoever moves a part of the statement must move its values, too.
  const before = [...holds, ...read.map(({ value }) => value)].flatMap(({ values }) => values)
  const messages = conclusions.map(({ errmsg = '' }) =>
    errmsg.trim() ? say`${typed(errmsg)}` : say`不符合业务规则“${typed(title)}”`,
  )
  return (key) => {
    const found = readOrRefuse(() => db.one(sql, ...before, key, ...where.values))
    // No row means that the conditions don't hold or that no record has the key; either way
    // nothing is broken.
    return found ? messages.filter((_, index) => !found[`c${index}`]) : []
  }
}

/** The database takes no statement of any length. */
function readOrRefuse<Found>(read: () => Found): Found {
  try {
    return read()
  } catch (error) {
    // Limits of the database become a message that a designer can act on. Any other error is
    // passed on as it is.
    if (/^(parser stack overflow|too many|.* is too large)/.test((error as Error).message)) refuse(tooComplex)
    throw error
  }
}

/** Whether another model has a record such as this one asks for; one with lines, for each of them. */
function lookupOf(
  db: Db,
  model: DataModel,
  { title, voucherno = '', conditions = [] }: QueryRule & { title: string },
  tell: ((doubt: Words) => void) | undefined,
): (key: string) => boolean {
  const other = companyOf(db).models.get(voucherno) ?? refuse(say`数据模型[${voucherno}]不存在`)
  const lines = conditions.filter(isWritten).map(readLine)
  if (!lines.length) refuse('没有条件')
  const valuesOf = valuesOfModel({ db, user: guest }, other)
  // Both maps use `v` and the position of the line. `sought` holds the field of the other model,
  // for each line; `own` holds the field of this record, for lines whose value names one. In
  // "ccode = ccustomer" the right side is read from the record, in "bactive = 是" it is a constant.
  const sought = new Map<string, FieldPlace>()
  const own = new Map<string, FieldPlace>()
  lines.forEach(({ field = '', value }, index) => {
    sought.set(`v${index}`, knownPlace(other, field))
    const place = findPlace(model, String(value))
    if (place) own.set(`v${index}`, place)
  })
  if (!own.size) tell?.(sameForAll)
  const fields = new Map([...sought].map(([name, { field }]) => [name, { ...field, name }]))
  const records = valuesAt(other, sought)
  const itself = valuesAt(other, sought, 'head.keyid = ?')
  // Gives a row for each different set of values, so a product on three lines is looked up once.
  // The 1 keeps the select list from being empty when no line names a field of the record.
  const asked = `select distinct ${[...own.keys(), '1'].join(', ')} from (${valuesAt(model, own, 'head.keyid = ?')})`

  function finds(key: string, values: Record<string, SqlValue>): boolean {
    // Nobody looks for what the record leaves empty.
    if ([...own.keys()].some((name) => isEmptyText(values[name]))) return true
    const rows = lines.map((line, index) => {
      const name = `v${index}`
      // All lines must hold for the same row of the other model, so every one is joined by "and".
      return { ...line, and: 'and', field: name, value: own.has(name) ? values[name] : line.value }
    })
    const condition = conditionOfRows(rows, true)
    const stored =
      condition &&
      mapTests(condition, (test) => {
        const { field, body } = sought.get(test.field) as FieldPlace
        // The record's own values are stored codes already. Constants are the designer's words and
        // still have to be translated.
        return own.has(test.field) ? test : storedTest(db, valuesOf(body?.name ?? '', field.name), test)
      })
    const where = whereOf([stored], fields)
    const isAmongOthers = findsRow({
      title,
      readsOwn: other === model,
      name: JSON.stringify([records, lines, Object.values(values).map((value) => value !== key && value)]),
      read: () => ({
        text: `select 1 from (${records}) where ${where.text} and record <> ?`,
        values: [...where.values, key],
      }),
    })
    // Within its own model the record may be what is sought. The search above leaves it out, so it
    // is asked for separately.
    if (isAmongOthers || other !== model) return isAmongOthers
    // The key comes first, as its placeholder stands in the inner select, before those of the
    // conditions.
    return db.has(`select 1 from (${itself}) where ${where.text} limit 1`, key, ...where.values)
  }
  // Every row must find its match: with products P0101 and gone, the second fails the record.
  return (key) => db.all(asked, key).every((values) => finds(key, values))
}
