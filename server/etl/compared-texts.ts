import { isDash, isEmptyText } from '../../common/blank'
import { halfWidth } from '../../common/half-width'
import { isTimeAlone, readDate } from '../../common/read-date'
import { readNumber } from '../../common/read-number'
import { say, typed, type Typed, type Words } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import { kindOf, type Column } from './columns'
import type { DataSet } from './data-set'

/** The rows that a trial shows are enough to tell what a column holds. */
type ColumnOf = readonly [input: Pick<DataSet, 'rows'>, column: Column]

/** What the values of a column meet; without anything they are put in order. */
interface Met {
  isOrder?: boolean
  constants?: readonly string[]
  /** A column of another input, or of the same rows. */
  beside?: ColumnOf
}

const readings = [
  (text: string) => readNumber(text),
  (text: string) => (isTimeAlone(text) ? undefined : readDate(text)?.getTime()),
]

/** A code without what differs as people type it: "B02 ", "b02" and "Ｂ02", or "12" and "0012". */
const codeIn = (text: string) =>
  halfWidth(text)
    .trim()
    .toLowerCase()
    .replace(/^0+(?=\d)/, '')

/** To a database the sum of "1,234.50" and "5" is 6. */
export function summedTexts([{ rows = [] }, { name }]: ColumnOf): Words[] {
  const texts = rows.map((row) => String(row[name] ?? ''))
  const lost = texts.find((text) => readNumber(text) !== undefined && readNumber(text) !== Number(text))
  if (lost === undefined) return []
  return [say`数据库不能合计字段[${typed(name)}]中的“${typed(lost)}”，请改用“表/视图输入”和“内存聚合”`]
}

type Misread = [kind: keyof typeof sayings, one: string, other: string]

const sayings = {
  order: (field: Typed, one: Typed, other: Typed) =>
    say`字段[${field}]按文字比较：“${one}”小于“${other}”。要按数字或日期比较，请在输入节点中修改字段类型，不要先清洗成文本`,
  value: (field: Typed, one: Typed, other: Typed) =>
    say`字段[${field}]按文字比较：“${one}”不等于“${other}”。要按数字或日期比较，请在输入节点中修改字段类型，不要先清洗成文本`,
  code: (field: Typed, one: Typed, other: Typed) =>
    say`字段[${field}]有两种写法：“${one}”不等于“${other}”，请先用“清洗”统一`,
}

/**
 * What the designer reads of numbers and dates that are called texts, and so are compared letter by letter, of codes that
 * were typed in two ways, and of what is missing on both sides.
 */
export function textFaults(column: ColumnOf, { isOrder, constants = [], beside }: Met): Words[] {
  const sides = beside ? [column, beside] : [column]
  const [values = [], others = constants] = sides.map(([{ rows = [] }, { name }]) =>
    rows.map((row) => String(row[name] ?? '')),
  )
  const [, { name }] = sides.find(([, { type }]) => type === 'text') ?? column
  const types = new Set(sides.map(([, each]) => kindOf(each)))
  const isText = types.size > 1 || types.has('text')
  const pair = isText ? misread(values, others, Boolean(isOrder), types.has('number')) : undefined
  const isMissing = beside && beside[0] !== column[0] && values.includes('') && others.includes('')
  return [
    isMissing ? say`字段[${typed(name)}]两边都有空值，空值之间不关联` : '',
    pair ? sayings[pair[0]](typed(name), typed(shortened(pair[1])), typed(shortened(pair[2]))) : '',
  ].filter(Boolean)
}

/** Two texts that stand the other way round than what they mean, or mean the same without being found equal. */
function misread(
  values: readonly string[],
  others: readonly string[],
  isOrder: boolean,
  isNumeric: boolean,
): Misread | undefined {
  const isWritten = (text: string) => !isEmptyText(text) && !isDash(text)
  const texts = [...new Set([...values, ...others])].filter(isWritten).sort()
  // Sheets have words among their amounts and dates.
  const reading = readings.find(
    (read) => texts.filter((text) => read(text) !== undefined).length > texts.length / 2,
  )
  const known = texts.filter((text) => reading?.(text) !== undefined)
  // Codes are texts: "007" is no number, and 100201 belongs to 1002.
  const areCodes =
    known.every((text) => /^\d+$/.test(text)) &&
    (known.some((text) => /^0\d/.test(text)) || known.every((text) => text.length > 3))
  const read = areCodes ? undefined : reading

  const meaningOf = (text: string) => (read ? (read(text) ?? text) : codeIn(text))
  const meanings = new Map(others.filter(isWritten).map((other) => [meaningOf(other), other]))
  const found = new Set(others)
  for (const one of values) {
    const other = isWritten(one) && !found.has(one) ? meanings.get(meaningOf(one)) : undefined
    if (other !== undefined && !(isNumeric && Number(one) === Number(other)))
      return [read ? 'value' : 'code', one, other]
  }
  if (!read || !isOrder) return undefined
  const pairs = texts.slice(1).map((text, at): Misread => ['order', texts[at] ?? text, text])
  // A word has no place among amounts or dates: "待定" comes after all of them.
  return pairs.find(([, one, other]) => !(Number(read(one)) <= Number(read(other))))
}
