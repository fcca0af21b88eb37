import type { FieldRecord } from '../../common/etl/process'
import { mostDigits } from '../../common/read-number'
import { numberText } from '../company/where'
import type { Column } from './columns'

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
const exactSql = (number: string): string =>
  `iif(typeof(${number}) = 'real' and ${number} <> cast(printf('%.12g', ${number}) as real) and round(${number}, 8) = round(${number}, 6), round(${number}, 6), ${number})`

const isText = (column: string) => `typeof(${column}) = 'text'`
const isNumber = (column: string) => `typeof(${column}) in ('integer', 'real')`

const more = "glob '*[^ \t\r\n\u00a0\u3000]*'"
/** What follows on a column that has no value. */
export const isMissing = `${more} is not true`
export const isGiven = `${more} is true`

/**
 * A value is a number or nothing, a day or a moment or nothing, or a text that has more than blanks. Of each type: which
 * values the database has or can read as people do, and what they are. It makes 0 of "¥20", and "2026/3/4" is no date to it.
 */
const makings: Record<Type, (column: string) => [isKnown: string, value: string]> = {
  number(column) {
    const plain = `replace(${column}, ',', '')`
    const number = `cast(${plain} as numeric)`
    const withCommas = `printf('%,d', ${number}) || substr(${plain}, instr(${plain} || '.', '.'))`
    return [
      `iif(${isText(column)}, ${plain} = ${number} and abs(${number}) < 1e${mostDigits} and ${column} in (${plain}, ${withCommas}), ${column} is not null)`,
      `iif(${isText(column)}, ${number}, ${exactSql(column)})`,
    ]
  },
  date: (column) => [`${column} is date(${column})`, column],
  datetime: (column) => [`${column} is datetime(${column})`, column],
  text: (column) => [`${column} ${more}`, `iif(${isNumber(column)}, ${numberText(column)}, ${column})`],
}

/** What makes the value of a column, and of the others what people mean by them, where that is known. */
export function madeValue(column: string, type: Type, meant = 'null'): string {
  const [isKnown, value] = makings[type](column)
  return `iif(${isKnown}, ${value}, ${meant})`
}

/** 0 for what is there as it should be, 1 for what SQL makes of it, and 2 for what has to be read as people have written it. */
export function wayOf(column: string, type: Type): string {
  const [isKnown, value] = makings[type](column)
  // A column for numbers would take a text for its number.
  return `iif(${isKnown}, +${column} is not ${value}, 1 + ifnull(${column} ${more}, -1))`
}

/** A day that is read as people mean it, also where a sheet has given its number as a text. */
export const countedDay = (column: string) =>
  `iif(${column} glob '[2-5]${'[0-9]'.repeat(4)}', ${column} + 0, ${column})`

/** Sheets write a day as "2026/3/31 0:00", too. */
export const namesTime = (column: string) =>
  `(${column} glob '*[:时点]*' and ${column} not glob '* 0:00' and ${column} not glob '* 0:00:00') or ${column} glob '${'[0-9]'.repeat(12)}*' or (typeof(${column}) = 'real' and ${column} <> round(${column}))`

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

/** One side of a join, as the other side has such a value: a moment beside days is on its day, and a text may stand for a number. */
export function comparedWith(side: string, type: Type, other: Type): string {
  if (type === 'datetime' && other === 'date') return `date(${side})`
  return type === 'text' && other === 'number' ? madeValue(side, other) : side
}
