import dayjs from 'dayjs'
import { ConditionFault, parseCondition, type Comparison, type Condition } from '../../common/condition/parse'
import { withoutBrackets } from '../../common/condition/print'
import { foldCase } from '../../common/fold-case'
import { isTimeAlone, readDate, unitIn, type TimeUnit } from '../../common/read-date'
import { readNumber } from '../../common/read-number'
import { writtenAlike } from '../../common/rounding'
import { say, typed, type Words } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import { knownCodes, valuesIn, type KnownCodes } from '../../common/values-in'
import type { Sql, SqlValue } from '../core/database'
import { timeOf } from '../core/dates'
import { refuse } from '../core/operation'
import { quoteName } from '../core/quote-name'
import { decimalsOf, isNumber, type ModelField } from './model'
import { caseless, fitting } from './patterns'

export type Fields = ReadonlyMap<string, ModelField>

/** Room for 10,000 keys. A condition is read in one go, while everybody else waits. */
const mostTokens = 21_000

/** Reads a condition that a client sent. */
export function readCondition(text: string): Condition | undefined {
  try {
    return parseCondition(text, mostTokens)
  } catch (error) {
    if (error instanceof ConditionFault) return refuse(error.reason)
    throw error
  }
}

/** The field of a name, which people write in any case. */
export function findField(fields: Fields, name: string): ModelField | undefined {
  return fields.get(name) ?? fields.get(foldCase(name))
}

export function knownField(fields: Fields, name: string): ModelField {
  return findField(fields, name) ?? refuse(say`没有字段[${name.slice(0, 100)}]`)
}

export const columnOf = ({ name }: Pick<ModelField, 'name'>): string => quoteName(name)

/** Statements nested deeper than this are refused by the database. */
export const mostComparisons = 500

/** A condition as SQL: only known columns, every value bound. Nothing asked for gives all rows. */
export function whereOf(conditions: (Condition | undefined)[], fields: Fields): Sql {
  const values: SqlValue[] = []
  let comparisons = 0
  const bind = (value: SqlValue): string => {
    values.push(value)
    return '?'
  }
  const take = (test: Sql): string => {
    values.push(...test.values)
    return test.text
  }

  function sqlOf(condition: Condition): string {
    if (++comparisons > mostComparisons) refuse('条件太多')
    switch (condition.kind) {
      case 'nothing':
        return '0'
      case 'not':
        // A missing number is none of those that are asked for.
        return `${sqlOf(condition.part)} is not true`
      case 'and':
      case 'or':
        return `(${condition.parts.map(sqlOf).join(` ${condition.kind} `)})`
      default:
        return `(${testOf(condition, knownField(fields, condition.field))})`
    }
  }

  function testOf(
    condition: Exclude<Condition, { parts: unknown } | { part: unknown } | { kind: 'nothing' }>,
    field: ModelField,
  ): string {
    const column = columnOf(field)
    switch (condition.kind) {
      case 'null':
        return absent(field)
      case 'between':
        return `${column} between ${bind(rangeOf(field, condition.from)[0])} and ${bind(rangeOf(field, condition.to)[1])}`
      case 'in': {
        const values = condition.values.filter((value) => value !== '')
        if (values.length === condition.values.length) return among(field, values)
        return values.length ? `${absent(field)} or ${among(field, values)}` : absent(field)
      }
      case 'compare':
        return compare(field, condition.comparison, condition.value)
    }
  }

  function among(field: ModelField, values: string[]): string {
    const [value = '', ...more] = values
    if (field.type === 'list') return take(sharingOf(field, values))
    if (!more.length) return compare(field, '=', value)
    const column = columnOf(field)
    // Whole numbers may be thousands of keys.
    const isWhole = isNumber(field) && !decimalsOf(field)
    const ranges = isWhole ? [] : values.map((each) => rangeOf(field, each))
    if (ranges.some(([from, to]) => from !== to))
      return `exists (select 1 from (
        select value ->> 0 as _from, value ->> 1 as _to from json_each(${bind(JSON.stringify(ranges))})
      ) where ${column} between _from and _to)`
    const constants = values.map((each) => constantOf(field, each))
    return `${column} in (select value from json_each(${bind(JSON.stringify(constants))}))`
  }

  function compare(field: ModelField, comparison: Comparison, value: string): string {
    const column = columnOf(field)
    if (comparison === 'like') return take(likeOf(field, value))
    if ((holdsText(field) ? value : value.trim()) === '') {
      if (comparison === '=') return absent(field)
      if (comparison === '!=') return `not (${absent(field)})`
      if (!holdsText(field)) return refuse(noValue(field.title))
    }
    if (field.type === 'list' && /^!?=$/.test(comparison) && !value.includes(',')) {
      const chosen = sharingTest(column, bind(value))
      return comparison === '=' ? chosen : `${chosen} is not true`
    }
    const [from, to] = rangeOf(field, value)
    const end = (value: SqlValue) =>
      isNumber(field) && typeof value === 'string' ? `cast(${bind(value)} as integer)` : bind(value)
    if (comparison === '=' || comparison === '!=') {
      const test = from === to ? `${column} = ${end(from)}` : `${column} between ${end(from)} and ${end(to)}`
      return comparison === '=' ? test : `(${test}) is not true`
    }
    // A missing date is the empty text, which comes before every day.
    const present = isDate(field) && comparison.startsWith('<') ? `${column} > '' and ` : ''
    return `${present}${column} ${comparison} ${end(comparison === '<' || comparison === '>=' ? from : to)}`
  }

  const parts = conditions.filter((condition) => condition !== undefined).map(sqlOf)
  return { text: parts.join(' and ') || '1', values }
}

export const isDate = ({ type }: Pick<ModelField, 'type'>): boolean => type === 'date' || type === 'datetime'
export const holdsText = ({ type }: ModelField): boolean => type === 'text' || type === 'list'

function absent(field: ModelField): string {
  const column = columnOf(field)
  return holdsText(field) || isDate(field) ? `${column} is null or ${column} = ''` : `${column} is null`
}

/** The least and the greatest value that a constant stands for: a day holds all its times, 435 what is shown like it. */
function rangeOf(field: ModelField, value: string): [SqlValue, SqlValue] {
  if (isDate(field)) return timesOf(field, value.trim())
  const constant = constantOf(field, value)
  return typeof constant === 'number' ? writtenAlike(constant, decimalsOf(field)) : [constant, constant]
}

function constantOf(field: ModelField, value: string): SqlValue {
  if (holdsText(field)) return value
  if (isDate(field)) return timesOf(field, value.trim())[0]
  // The database reads all digits of a number that is too long for us.
  if (/^-?[1-9]\d{15,18}$/.test(value.trim())) return value.trim()
  const plain = { true: 1, false: 0 }[value.trim().toLowerCase()] ?? Number(value.trim() || NaN)
  const number = Number.isFinite(plain) ? plain : readNumber(value)
  return number === undefined ? refuse(notNumber(field.title, value)) : number
}

export const noValue = (title: string): Words => say`字段[${title}]的条件没有值`
export const notNumber = (title: string, value: string): Words =>
  say`字段[${title}]的条件“${typed(shortened(value))}”不是数字`
export const notDate = (title: string, value: string): Words =>
  say`字段[${title}]的条件“${typed(shortened(value))}”不是日期`

/** How months and years are written without another sign. Among dates such numbers may be anything. */
const wholePatterns = [
  [/^\s*(?:19|20)\d\d(?:0[1-9]|1[0-2])\s*$/, 'yyyyMM'],
  [/^\s*(?:19|20)\d\d年?\s*$/, 'yyyy'],
] as const

/**
 * The first and the last moment of what a text names, and how long that is: "2026年12月1日" is a day, "202612" a month, and
 * "2026" a year.
 */
export function momentsIn(text: string): [first: string, last: string, unit: TimeUnit] | undefined {
  const pattern = wholePatterns.find(([written]) => written.test(text))?.[1]
  const start = isTimeAlone(text) ? undefined : readDate(text, pattern)
  const unit = unitIn(text, pattern)
  return start && [timeOf(start), timeOf(dayjs(start).endOf(unit).toDate()), unit]
}

const lengths: Record<TimeUnit, number> = {
  year: 4,
  month: 7,
  week: 10,
  day: 10,
  hour: 13,
  minute: 16,
  second: 19,
}

/** How all moments begin that a text names, as they are stored: "2026/5" as "2026-05". */
export function beginningIn(text: string): string | undefined {
  const [first, , unit = 'day'] = momentsIn(text) ?? []
  return first?.slice(0, lengths[unit])
}

function timesOf({ title, type }: ModelField, value: string): [string, string] {
  const [first, last] = momentsIn(value) ?? refuse(notDate(title, value))
  return type === 'date' ? [first.slice(0, 10), last.slice(0, 10)] : [first, last]
}

/** A pattern for dates as they are stored, however it writes them. */
export const datePattern = (pattern: string): string =>
  pattern.replace(/\d{4}[^%]*/, (text) => beginningIn(text) ?? text).replaceAll('/', '-')

/** Only "%" stands for other characters, and in brackets for itself. */
function likePattern(field: ModelField, value: string): string {
  const pattern = value.replace(/\[([[%_])\]|[\\_]/g, (found, letter?: string) => '\\' + (letter ?? found))
  return isDate(field) ? datePattern(pattern) : pattern
}

/** A number as people write it: the database would add ".0", shorten long ones, and write a missing one as "0". */
export function numberText(value: string): string {
  const whole = `cast(${value} as integer)`
  return `iif(${value} = ${whole}, cast(${whole} as text), iif(${value} is null, null, printf('%.15g', ${value})))`
}

/**
 * Where a number fits a pattern as cells write it, with all its decimals: "1,137.30". Without commas the number itself may
 * fit, too. Columns have two decimals where the model leaves that open.
 */
export function fittingNumber(field: ModelField, pattern: string): Sql {
  const decimals = decimalsOf(field)
  const column = columnOf(field)
  const isGrouped = pattern.includes(',')
  const written = `printf('%${isGrouped ? ',' : ''}.${decimals ?? 2}f', ${column})`
  const shown = fitting(`iif(coalesce(${column}, '') = '', null, ${written})`, pattern)
  // Whatever a number has inside of it, its cell has too.
  if (isGrouped || (decimals !== undefined && /^%.*%$/s.test(pattern))) return shown
  const plain = fitting(numberText(column), pattern)
  return { text: `(${plain.text} or ${shown.text})`, values: [...plain.values, ...shown.values] }
}

function likeOf(field: ModelField, value: string): Sql {
  const pattern = likePattern(field, value)
  const codes = codesIn(field, value)
  if (codes.length) return sharingOf(field, codes)
  return isNumber(field) ? fittingNumber(field, pattern) : fitting(columnOf(field), pattern)
}

/** The choice that a pattern holds as a whole: "r" is no part of "rr" where several are stored. */
function codesIn({ type, choices = [] }: ModelField, value: string): string[] {
  const [, part] = /^%(.+)%$/s.exec(value) ?? []
  if (type !== 'list' || part === undefined) return []
  const asked = caseless(withoutBrackets(part))
  return choices.map(({ code }) => code).filter((code) => caseless(code) === asked)
}

const sharingTest = (held: string, text: string) =>
  `(instr(',' || ${held} || ',', ',' || ${text} || ',') > 0)`

/** Stands for the commas within codes. */
export const innerComma = '\uE000'

/** A comma before a blank belongs to the name itself, as in "Acme, Inc.". */
const ownCommas = (text: string) => text.replaceAll(', ', `${innerComma} `)

/**
 * A column of several values in which "," stands only between them, also where codes hold commas. It looks for one code
 * after the other: the database takes no expression that is as deep as a list of names is long.
 */
export function separated(column: string, { withCommas }: KnownCodes): Sql {
  const held = `replace(${column}, ', ', '${innerComma} ')`
  const codes = withCommas.map(ownCommas).filter((code) => code.includes(','))
  if (!codes.length) return { text: held, values: [] }
  // Each value gets commas of its own, since neighbours can't share one.
  const wanted = JSON.stringify(codes.map((code) => `,${code.replaceAll(',', ',,')},`))
  const firstIn = (text: string) => `(select value from json_each(?) where instr(${text}, value) limit 1)`
  const doubled = `replace(',' || ${held} || ',', ',', ',,')`
  const marked = `replace(_text, _code, replace(_code, ',,', '${innerComma}'))`
  return {
    text: `iif(instr(${held}, ','), (
      with recursive _marked(_text, _code) as (
        select _own, ${firstIn('_own')} from (select ${doubled} as _own)
        union all
        select ${marked}, ${firstIn(marked)} from _marked where _code is not null
      )
      select trim(replace(_text, ',,', ','), ',') from _marked where _code is null
    ), ${held})`,
    values: [wanted, wanted],
  }
}

export const codesOf = ({ choices = [] }: ModelField): KnownCodes =>
  knownCodes(choices.map(({ code }) => code))

/** Rows whose field has one of these texts among its own, which are joined by ",", as they are `held`. */
export function sharingOf(field: ModelField, texts: string[], held = columnOf(field)): Sql {
  const codes = codesOf(field)
  const own = separated(held, codes)
  const asked = texts.map((text) =>
    valuesIn(text, codes)
      .map((value) => value.replaceAll(',', innerComma))
      .join(),
  )
  // The columns of "json_each" would hide fields called "key", "value" or "type".
  return {
    text: `exists (select 1 from (select value as _chosen from json_each(?)) where ${sharingTest(own.text, '_chosen')})`,
    values: [JSON.stringify(asked), ...own.values],
  }
}
