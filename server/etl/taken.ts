import { readDate } from '../../common/read-date'
import { readNumber } from '../../common/read-number'
import { comparisonsIn } from '../company/comparisons'
import { tokensOf } from '../company/parameters'
import type { Sql, SqlValue } from '../core/database'
import type { Column } from './columns'
import { areInOrder, hasAmounts, hasCodes, meaningOf, meetAsNumbers, type ColumnOf } from './compared-texts'
import { columnsIn, type Named } from './names'

/** What a statement takes the texts of a column for. */
export interface Taken {
  type: 'number' | 'date'
  /** It asks for words that stand among them. */
  hasWords: boolean
  /** It counts with them. Numbers that are only compared or put in order may be codes, and "1002.10" is another one than "1002.1". */
  isCounted: boolean
}

/** Words stand among numbers and dates for a missing one, such as '待定'. */
export const isWord = (text: string) =>
  text !== '' && readNumber(text) === undefined && readDate(text) === undefined

/** What the tokens of a statement stand for by themselves. */
export function constantsIn(tokens: readonly string[], values: readonly SqlValue[]) {
  const left = [...values]
  return tokens.map((token) => {
    if (token === '?') return left.shift()
    if (token.startsWith("'")) return token.slice(1, -1).replaceAll("''", "'")
    return /^\d+(\.\d+)?$/.test(token) ? Number(token) : undefined
  })
}

const counting = /^([-+*/%]|(abs|avg|round|sum|total)\(\))$/
const datesAlone = /^(date|datetime|julianday|strftime)\(\)$/
const numberTypes = /^(real|num|dec|int|float|double)/i

/**
 * The columns of texts that a statement takes for numbers or dates: it counts with them, compares them with some, or puts them in
 * an order that texts don't have. Codes and texts that it takes apart itself stay as they are written.
 */
export function takenTexts({ text, values }: Sql, inputs: readonly Named[]) {
  const tokens = tokensOf(text)
  const constants = constantsIn(tokens, values)
  const comparisons = comparisonsIn(tokens)
  const { canOrder, columnsAt, compared, placesIn } = columnsIn(tokens, inputs, comparisons)
  const taken = new Map<Column, Taken>()
  const apart = new Set<Column>()
  /** Where columns are compared or ordered as numbers. */
  const numbers = new Set<number>()
  const isText = ([, { type }]: ColumnOf) => type === 'text'

  function take([, column]: ColumnOf, type: Taken['type'], more: Partial<Taken> = {}): void {
    const { hasWords = false, isCounted = false } = taken.get(column) ?? {}
    taken.set(column, {
      type,
      hasWords: hasWords || !!more.hasWords,
      isCounted: isCounted || !!more.isCounted,
    })
  }

  for (const at of tokens.keys()) {
    const texts = columnsAt(at).filter(isText)
    if (!texts.length) continue
    const use = comparisons.useOf(at)
    const numberUse = comparisons.useOf(at, true)
    const [start, end] = comparisons.conditionOf(at) ?? [at, at]
    const condition = placesIn(start, end).flatMap((place) => tokens[place] ?? [])
    const places = placesIn(start, end).filter((place) => place !== at)
    const beside = places.flatMap((place) => constants[place] ?? [])
    const others = places.flatMap(columnsAt)
    const isEnd = condition.some((each) => /^([<>]=?|between)$/i.test(each))
    const isOrder = isEnd || /^(order|(max|min)\(\))$/.test(use)
    const words = beside.map(String).filter(isWord)
    const isPart = condition.some((each) => /^(like|glob)$/i.test(each))
    const areNumbers = beside.every((each) => words.includes(String(each)) || readNumber(each) !== undefined)
    const hasNumber = beside.some((each) => typeof each === 'number')
    const meetsNumbers = others.some(([, { type }]) => type === 'number')
    const isCounted = counting.test(numberUse) && (start === end || use !== 'sum()')
    const isCast =
      numberUse === 'cast()' &&
      numberTypes.test(tokens[tokens.findIndex((each, place) => place > at && /^as$/i.test(each)) + 1] ?? '')

    for (const column of texts) {
      const type = meaningOf(
        column,
        datesAlone.test(use) ? 'date' : isCounted || hasNumber ? 'number' : undefined,
      )
      if (type === 'date') {
        if (takesApart(column, use, tokens.slice(at + 1, at + 6), condition)) apart.add(column[1])
        else if (use || start < end) take(column, type)
      } else if (type && isCounted) take(column, type, { isCounted })
      else if (type && isCast) take(column, type)
      else if (type && areNumbers && !isPart && (isOrder || start < end)) {
        const isNumber =
          meetsNumbers ||
          [column, ...others].some(hasAmounts) ||
          others.some((other) => meetAsNumbers(column, other)) ||
          (isEnd ? !hasCodes(column, beside) : isOrder && !areInOrder(column, beside)) ||
          (!isOrder && hasNumber)
        if (!isNumber) continue
        take(column, type, { hasWords: words.length > 0 })
        if (use !== 'order' || canOrder(at)) numbers.add(at)
      }
      const known = taken.get(column[1])
      if (known && words.length) take(column, known.type, { hasWords: true })
    }
  }
  for (const columns of compared)
    for (const column of columns.filter(isText)) {
      const type = meaningOf(column)
      const others = columns.filter((each) => each !== column)
      const isNumber = columns.some((each) => each[1].type === 'number' || hasAmounts(each))
      const isMet = type === 'date' || isNumber || others.some((other) => meetAsNumbers(column, other))
      if (type && isMet) take(column, type, { isCounted: true })
    }
  for (const column of apart) taken.delete(column)
  return { taken, numbers }
}

/** Whether a statement looks for the signs between year, month and day, or for their places in the text. */
function takesApart(
  [{ rows = [] }, { name }]: ColumnOf,
  use: string,
  after: readonly string[],
  condition: readonly string[],
): boolean {
  const isPlaced = rows.every((row) => /^(\d{4}\D|$)/.test(String(row[name] ?? '')))
  const rest = after.join('')
  return (
    /^(instr|length)\(\)$/.test(use) ||
    (/^substr(ing)?\(\)$/.test(use) && !(isPlaced && /^,(1,(4|7|10)|6,[25]|9(,2)?)\)/.test(rest))) ||
    // What becomes of "2026/03/01" otherwise than by "replace(day, '/', '-')".
    (/^replace\(\)$/.test(use) && /^,'\/','(?!-')/.test(rest)) ||
    (condition.some((each) => /^like$/i.test(each)) && condition.some((each) => /^'%.*\//.test(each)))
  )
}
