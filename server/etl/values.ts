import type { FieldRecord } from '../../common/etl/process'
import { mostDigits } from '../../common/read-number'
import { numberText } from '../company/where'
import type { Row } from '../core/database'
import { identifier, type Column } from './columns'
import type { Selected } from './select'

type Type = Column['type']

/** What a type is called by a database, in a field list, or by designers. */
export function typeNamed(type: FieldRecord['dbtype'] | null): Type | undefined {
  if (!type) return undefined
  if (/date|timestamp|日期/i.test(type)) return 'date'
  return /int|num|dec|real|floa|doub|money|bool|数/i.test(type) ? 'number' : 'text'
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

/** What makes the value of a column, where people have not written it in ways of their own, and tests for other values. */
type Making = [value: string, isOther: string]

const dated =
  (read: 'date' | 'datetime') =>
  (column: string): Making => [
    `iif(${isText(column)}, ${read}(${column}), ${column})`,
    `${isText(column)} and ${column} is not ${read}(${column})`,
  ]

/** A value is a number or nothing, a day or a moment or nothing, or a text. */
const makings: Record<Type, (column: string, isOwn: boolean) => Making> = {
  number: (column) => [
    `iif(${isText(column)}, cast(nullif(trim(${column}), '') as numeric), ${exactSql(column)})`,
    `${isText(column)} or ${column} <> ${exactSql(column)}`,
  ],
  date: dated('date'),
  datetime: dated('datetime'),
  text(column, isOwn) {
    const text = `iif(${isNumber(column)}, ${numberText(column)}, ${column})`
    // The company's own tables have the empty text where nothing was entered.
    return isOwn ? [`nullif(${text}, '')`, `${isNumber(column)} or ${column} = ''`] : [text, isNumber(column)]
  },
}

/** What the database doesn't read as people do: it makes 1 of "1,234.50", and "2026/3/4" is no date to it. */
const isOpenNumber = (column: string) =>
  `${isText(column)} and trim(${column}) <> '' and
    (${column} <> cast(${column} as numeric) or abs(cast(${column} as numeric)) >= 1e${mostDigits})`

const isOpenDate = (column: string) =>
  `iif(${isText(column)}, trim(${column}) <> '' and
    (${column} < '1' or (${column} in (date(${column}), datetime(${column}))) is not true), ${isNumber(column)})`

const namesTime = (column: string) =>
  `${column} glob '*[:时点]*' or ${column} glob '${'[0-9]'.repeat(12)}*' or (typeof(${column}) = 'real' and ${column} <> round(${column}))`

/**
 * Looks at all rows of a query, and gives its fields with what makes their values. Where nothing unusual is found a field
 * stays the plain column, which can have an index. Open ones have to be read as people have written them. All dates of a column have their time as soon as one of them has.
 */
export async function makeFields(
  fields: readonly Selected[],
  isOwn: boolean,
  look: (tests: string) => Promise<Row>,
): Promise<(Selected & Record<'isOpen' | 'isMade', boolean>)[]> {
  const tests = fields.flatMap(({ name, type }, at) => {
    const column = identifier(name)
    const isOther = (as: Type) => `max(${makings[as](column, isOwn)[1]}) as ${as}${at}`
    if (type === 'text') return [isOther(type)]
    if (type === 'number') return [isOther(type), `max(${isOpenNumber(column)}) as open${at}`]
    const open = `max(${isOpenDate(column)}) as open${at}`
    return [isOther('date'), isOther('datetime'), open, `max(${namesTime(column)}) as time${at}`]
  })
  const found = await look(tests.join(', '))
  return fields.map((field, at) => {
    const type = /^date/.test(field.type) ? (found[`time${at}`] ? 'datetime' : 'date') : field.type
    const isOpen = Boolean(found[`open${at}`])
    const isMade = !isOpen && Boolean(found[`${type}${at}`])
    const expression = isMade ? makings[type](field.expression, isOwn)[0] : field.expression
    return { ...field, type, isOpen, isMade, expression }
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

/** The number that a text has been written for. */
export const numberIn = (text: string): string =>
  `iif(${text} = cast(${text} as numeric), cast(${text} as numeric), null)`

/**
 * One side of a join, as the other side has such a value. What is missing on both sides has nothing in common. Being
 * computed, it leaves open how the database compares: the other side's column decides that, and can have an index.
 */
export function comparedWith(side: string, type: Type, other: Type): string {
  if (type === 'datetime' && other === 'date') return `replace(${side}, ' 00:00:00', '')`
  if (type === 'text') return other === 'number' ? numberIn(side) : `nullif(${side}, '')`
  return type === 'date' && other === 'datetime' ? valueAs(side, type, other) : `+${side}`
}
