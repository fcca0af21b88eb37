import { isDash, isEmptyText } from '../../common/blank'
import { isTimeAlone, readDate } from '../../common/read-date'
import { readNumber } from '../../common/read-number'
import { say, typed, type Words } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import type { Row } from '../core/database'
import type { Column } from './columns'
import type { DataSet } from './data-set'

type ColumnOf<Input> = readonly [input: Input, column: Column]

/** A node puts the values of a column in order, or looks for those that equal others. */
export interface Comparison<Input = DataSet> {
  column: ColumnOf<Input>
  isOrder?: boolean
  constants?: readonly string[]
  /** The column of another input. */
  beside?: ColumnOf<Input>
}

const readings = [
  (text: string) => readNumber(text),
  (text: string) => (isTimeAlone(text) ? undefined : readDate(text)?.getTime()),
]

/**
 * What the designer reads of numbers and dates that are called texts, and so are compared letter by letter. The rows that
 * a trial shows are enough to tell.
 */
export function textFaults<Input>(
  comparisons: readonly Comparison<Input>[],
  rowsOf: (input: Input) => Row[],
): Words[] {
  const valuesOf = ([input, { name }]: ColumnOf<Input>) => rowsOf(input).map((row) => String(row[name] ?? ''))

  return comparisons.flatMap(({ column, isOrder = false, constants = [], beside }) => {
    const sides = beside ? [column, beside] : [column]
    const types = new Set(sides.map(([, { type }]) => (type === 'datetime' ? 'date' : type)))
    if (types.size === 1 && !types.has('text')) return []
    const others = beside ? valuesOf(beside) : constants
    const pair = misread(valuesOf(column), others, isOrder, types.has('number'))
    if (!pair) return []
    const [, { name }] = sides.find(([, { type }]) => type === 'text') ?? column
    const quoted = (text: string) => typed(shortened(text))
    const [field, one, other] = [typed(name), quoted(pair[0]), quoted(pair[1])]
    return isOrder
      ? say`字段[${field}]按文字比较：“${one}”小于“${other}”。要按数字或日期比较，请在输入节点中修改字段类型`
      : say`字段[${field}]按文字比较：“${one}”不等于“${other}”。要按数字或日期比较，请在输入节点中修改字段类型`
  })
}

/** Two texts that stand the other way round than what they mean, or mean the same without being found equal. */
function misread(
  values: readonly string[],
  others: readonly string[],
  isOrder: boolean,
  isNumeric: boolean,
): [string, string] | undefined {
  const isWritten = (text: string) => !isEmptyText(text) && !isDash(text)
  const texts = [...new Set([...values, ...others])].filter(isWritten).sort()
  const read = readings.find((reading) => texts.every((text) => reading(text) !== undefined))
  // Codes are texts: "007" is another one than "7", and 100201 belongs to 1002.
  if (!read || texts.every((text) => /^\d+$/.test(text))) return undefined
  const known = new Map(others.filter(isWritten).map((other) => [read(other), other]))
  const pairs = isOrder
    ? texts.slice(1).map((text, at): [string, string] => [texts[at] ?? text, text])
    : values.filter(isWritten).map((text): [string, string] => [text, known.get(read(text)) ?? text])
  return pairs.find(([one, other]) =>
    isOrder
      ? Number(read(one)) > Number(read(other))
      : one !== other && !(isNumeric && Number(one) === Number(other)),
  )
}
