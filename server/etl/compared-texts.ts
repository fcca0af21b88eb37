import { halfWidth } from '../../common/half-width'
import { isTimeAlone, namesTime, readDate } from '../../common/read-date'
import { readNumber } from '../../common/read-number'
import { say, typed, type Words } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import { kindOf, type Column } from './columns'
import type { DataSet } from './data-set'
import { areAccounts, areLong, isAccount, isWritten, meaningOf } from './meaning'

/** The rows that a trial shows are enough to tell what a column holds. */
export type ColumnOf = readonly [input: Pick<DataSet, 'rows'>, column: Column]

/** What the values of a column meet, or that they are put in order. */
interface Met {
  isOrder?: boolean
  /** Whether they are asked for from a day on, or before it: texts with a time are in order there. */
  isBeginning?: boolean
  constants?: readonly unknown[]
  /** A column of another input, or of the same rows. One beside itself makes groups. */
  beside?: ColumnOf
}

const textsOf = ([{ rows = [] }, { name }]: ColumnOf) => rows.map((row) => String(row[name] ?? ''))
const quoted = (text: string) => typed(shortened(text))

/** A code without what differs as people type it: "B02 ", "b02", "B 02" and "Ｂ02". */
const codeIn = (text: string) => halfWidth(text).replace(/\s/g, '').toLowerCase()

/**
 * What the designer reads of numbers and dates that are called texts, and so are compared letter by letter, of codes that
 * were typed in two ways, and of what is missing on both sides.
 */
export function textFaults(column: ColumnOf, { isOrder, isBeginning, constants = [], beside }: Met): Words[] {
  const sides = beside ? [column, beside] : [column]
  const [values = [], others = constants.map(String)] = sides.map(textsOf)
  const [, { name }] = sides.find(([, { type }]) => type === 'text') ?? column
  const field = typed(name)
  const isMissing = beside && beside[0] !== column[0] && values.includes('') && others.includes('')
  const told: Words[] = isMissing ? [say`字段[${field}]两边都有空值，空值之间不关联`] : []
  const types = new Set(sides.map(([, each]) => kindOf(each)))
  const isGroup = beside?.[1] === column[1]
  if (types.size === 1 && !types.has('text')) return told

  const texts = [...new Set([...values, ...others])].filter(isWritten).sort()
  const isAsked = isOrder && constants.some((each) => typeof each === 'number')
  // "account < '2'" asks for a class of accounts, and "barcode >= '6902'" for a country.
  const codes = values.filter(isWritten)
  const areCodes = areLong(codes) || areAccounts([...codes, ...others.map((each) => each.padEnd(4, '1'))])
  const isClass = isOrder && !isAsked && !beside && areCodes
  const read = isClass ? undefined : readingOf(texts, isAsked)
  // "2026/12/31 18:30" comes after "2026/12/31".
  const hasDays = [values, others].some((side) => !side.some(namesTime))
  const dayOf = (time?: number) => time && new Date(time).setHours(0, 0, 0, 0)
  const isByDay = read === timeIn && hasDays && !isBeginning
  // Beside another column "0012" may be 12, while groups have both as codes.
  const meaningBy = (zeros: RegExp | string) => (text: string) =>
    read ? ((isByDay ? dayOf(read(text)) : read(text)) ?? text) : codeIn(text).replace(zeros, '')
  const isOther = ([one, other]: Pair) => !types.has('number') || Number(one) !== Number(other)
  const pairs = [
    ...writtenOtherwise(values, others, meaningBy(isGroup ? '' : /^0+(?=\d)/), isGroup),
    // Where "00012346" has met its own kind, "12346" may be left over. The codes "007" and "7" are two.
    ...(beside && !isGroup ? writtenOtherwise(others, values, meaningBy(/^0+(?=\d{4})/)) : []),
  ]
  const pair = pairs.find(isOther)
  if (pair) {
    const [one, other] = [quoted(pair[0]), quoted(pair[1])]
    const fault = read
      ? say`字段[${field}]按文字比较：“${one}”不等于“${other}”。要按数字或日期比较，请在输入节点中修改字段类型，不要先清洗成文本`
      : say`字段[${field}]有两种写法：“${one}”不等于“${other}”，请先用“清洗”统一`
    return [...told, fault]
  }
  if (!read || !isOrder) return told
  // A word has no place among amounts or dates: "待定" comes after all of them.
  const neighbours = texts.slice(1).map((text, at) => [texts[at] ?? text, text] as const)
  const wrong = neighbours.find(([one, other]) => !(Number(read(one)) <= Number(read(other))))
  if (wrong)
    told.push(
      say`字段[${field}]按文字比较：“${quoted(wrong[0])}”小于“${quoted(wrong[1])}”。要按数字或日期比较，请在输入节点中修改字段类型，不要先清洗成文本`,
    )
  return told
}

type Pair = readonly [one: string, other: string]

/** Texts that mean the same as one of some others, but aren't there as they are written. All are there in a group. */
export function writtenOtherwise(
  values: readonly string[],
  others: readonly string[],
  meaningOf: (text: string) => unknown,
  isGroup = false,
): Pair[] {
  const meanings = new Map(others.filter(isWritten).map((other) => [meaningOf(other), other]))
  const found = new Set(isGroup ? [] : others)
  return values.flatMap((one) => {
    const other = isWritten(one) && !found.has(one) ? meanings.get(meaningOf(one)) : undefined
    return other === undefined || other === one ? [] : [[one, other]]
  })
}

/** Ledgers write a month as "202611", too. */
const timeIn = (text: string) =>
  isTimeAlone(text) || isAccount(text)
    ? undefined
    : readDate(text.replace(/^((?:19|20)\d\d)(\d\d)$/, '$1-$2'))?.getTime()

/** How most of some texts are read, as numbers or dates. Sheets have words among them. */
function readingOf(texts: readonly string[], isAsked = false) {
  const days = texts.filter((text) => timeIn(text) !== undefined)
  // "202611" is a number, until it meets "2026-11".
  if (days.length > texts.length / 2 && days.some((text) => readNumber(text) === undefined)) return timeIn
  const use = { isCompared: true, isRanged: true, isCounted: isAsked }
  return meaningOf(texts, use) === 'number' ? readNumber : undefined
}
