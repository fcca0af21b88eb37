import type { FieldRecord } from '../../common/etl/process'
import { mostDigits } from '../../common/read-number'
import { numberText } from '../company/where'
import type { Row } from '../core/database'
import { identifier, type Column } from './columns'
import type { Selected } from './select'

type Type = Column['type']

/** What a type is called by a database, or in a field list. */
export function typeNamed(type: FieldRecord['dbtype'] | null): Type | undefined {
  if (!type) return undefined
  if (/datetime|timestamp/i.test(type)) return 'datetime'
  if (/date/i.test(type)) return 'date'
  return /int|num|dec|real|floa|doub|money|bool/i.test(type) ? 'number' : 'text'
}

/** A number with so many decimals. Halves go up as on paper, also those whose binary value lies slightly below. */
export function roundedSql(number: string, digits: number): string {
  const raised = digits ? `${number} * 1.0000000000000004` : `${number} + abs(${number}) * 0.0000000000000004`
  return `iif(${number} = round(${number}, ${digits}), ${number}, round(${raised}, ${digits}))`
}

/** A computed number without the traces of binary arithmetic: 0.1 + 0.2 - 0.3 is 0. */
export const exactSql = (number: string): string =>
  `iif(typeof(${number}) = 'real' and ${number} <> cast(printf('%.12g', ${number}) as real) and round(${number}, 8) = round(${number}, 6), round(${number}, 6), ${number})`

const isText = (column: string) => `typeof(${column}) = 'text'`
const isNumber = (column: string) => `typeof(${column}) in ('integer', 'real')`

interface Making {
  /** The value of a column, where people have not written it in ways of their own. */
  value: string
  /** Whether that is another one than the column has. */
  isOther: string
}

/** A value is a number or nothing, a day or a moment or nothing, or a text. */
const makings: Record<Type, (column: string) => Making> = {
  number: (column) => ({
    value: `iif(${isText(column)}, cast(nullif(trim(${column}), '') as numeric), ${exactSql(column)})`,
    isOther: `${isText(column)} or ${column} <> ${exactSql(column)}`,
  }),
  date: (column) => ({
    value: `iif(${isText(column)}, date(${column}), ${column})`,
    isOther: `${isText(column)} and ${column} is not date(${column})`,
  }),
  datetime: (column) => ({
    value: `iif(${isText(column)}, datetime(${column}), ${column})`,
    isOther: `${isText(column)} and ${column} is not datetime(${column})`,
  }),
  text: (column) => ({
    value: `iif(${isNumber(column)}, ${numberText(column)}, ${column})`,
    isOther: isNumber(column),
  }),
}

/** The company's own tables have the empty text where nothing was entered. */
const ownText = (column: string): Making => ({
  value: `nullif(${makings.text(column).value}, '')`,
  isOther: `${isNumber(column)} or ${column} = ''`,
})

/** What the database doesn't read as people do: it makes 1 of "1,234.50", and "2026/3/4" is no date to it. */
const openNumber = (column: string) =>
  `${isText(column)} and trim(${column}) <> '' and
    (${column} <> cast(${column} as numeric) or abs(cast(${column} as numeric)) >= 1e${mostDigits})`

/** Some count the seconds since 1970, which have ten digits, or the milliseconds. They stay as they are. */
const openDate = (column: string) =>
  `iif(${isText(column)}, trim(${column}) <> '' and
    (${column} < '1' or (${column} in (date(${column}), datetime(${column}))) is not true),
    length(cast(${column} as integer)) not in (10, 13))`

const digit = '[0-9]'
const namesTime = (column: string) =>
  `${column} glob '*[:时点]*' or ${column} glob '${digit.repeat(12)}*' or (typeof(${column}) = 'real' and ${column} <> round(${column}))`

/** A field of an input, with what makes its values. */
export interface MadeField extends Selected {
  /** Some of them have to be read as people have written them. */
  isOpen: boolean
}

/**
 * Looks at all rows of a query, and tells how the values of its fields are made. Where nothing unusual is found a field stays
 * the plain column, which can have an index. All dates of a column have their time as soon as one of them has.
 */
export async function makeFields(
  fields: readonly Selected[],
  isOwn: boolean,
  read: (tests: string) => Promise<Row[]>,
): Promise<MadeField[]> {
  const makingOf = (type: Type) => (isOwn && type === 'text' ? ownText : makings[type])
  const tests = fields.flatMap(({ name, type }, at) => {
    const column = identifier(name)
    const other = `max(${makingOf(type)(column).isOther}) as other${at}`
    if (type === 'text') return [other]
    if (type === 'number') return [other, `max(${openNumber(column)}) as open${at}`]
    return [
      `max(${makings.date(column).isOther}) as other${at}`,
      `max(${makings.datetime(column).isOther}) as moment${at}`,
      `max(${openDate(column)}) as open${at}`,
      `max(${namesTime(column)}) as time${at}`,
    ]
  })
  const [found = {}] = await read(tests.join(', '))
  return fields.map((field, at) => {
    const isDate = field.type === 'date' || field.type === 'datetime'
    const type = isDate ? (found[`time${at}`] ? 'datetime' : 'date') : field.type
    const isOpen = Boolean(found[`open${at}`])
    const isOther = found[`${type === 'datetime' ? 'moment' : 'other'}${at}`]
    const expression = isOther && !isOpen ? makingOf(type)(field.expression).value : field.expression
    return { ...field, type, isOpen, expression }
  })
}

/** The type in which values of several can stand in one column. */
export function commonType([first = 'text', ...others]: readonly Type[]): Type {
  const types = new Set([first, ...others])
  if (types.size === 1) return first
  return types.has('text') || types.has('number') ? 'text' : 'datetime'
}

/** The values of a column beside those of another type: a day is its midnight, and a number the text that people write. */
export function valueAs(expression: string, from: Type, to: Type): string {
  if (from === 'date' && to === 'datetime') return `coalesce(datetime(${expression}), ${expression})`
  return from === 'number' && to === 'text' ? numberText(expression) : expression
}

/** One side of a join, as the other side has such a value. What is missing on both sides has nothing in common. */
export function comparedWith(side: string, type: Type, other: Type): string {
  if (type === 'datetime' && other === 'date') return `replace(${side}, ' 00:00:00', '')`
  const number = `cast(${side} as numeric)`
  if (type === 'text')
    return other === 'number' ? `iif(${side} = ${number}, ${number}, null)` : `nullif(${side}, '')`
  return type === 'number' && other === 'text' ? number : valueAs(side, type, other)
}
