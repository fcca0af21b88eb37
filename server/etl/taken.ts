import { foldCase } from '../../common/fold-case'
import { readDate } from '../../common/read-date'
import { readNumber } from '../../common/read-number'
import { comparisonsIn } from '../company/comparisons'
import { tokensOf } from '../company/parameters'
import type { Sql, SqlValue } from '../core/database'
import { findColumn, identifier, nameIn, type Column } from './columns'
import { areInOrder, hasAmounts, meaningOf, type ColumnOf } from './compared-texts'
import type { DataSet } from './data-set'

/** Rows that a statement reads, and what it calls them. */
export type Named = Pick<DataSet, 'columns' | 'rows'> & { alias?: string }

/** What a statement takes the texts of a column for. */
export interface Taken {
  type: 'number' | 'date'
  /** It asks for words that stand among them. */
  hasWords: boolean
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

/** Gives the columns that a place among a statement's tokens names, also by a name that the statement has given them itself. */
export function columnsIn(
  tokens: readonly string[],
  inputs: readonly Named[],
): (place: number) => ColumnOf[] {
  const nameAt = (place: number) => foldCase(nameIn(tokens[place] ?? ''))
  const owned = (place: number) => tokens[place - 1] === '.'
  function namedAt(place: number): ColumnOf[] {
    const owner = owned(place) && nameAt(place - 2)
    const owners = inputs.filter(({ alias }) => alias !== undefined && foldCase(alias) === owner)
    return (owners.length ? owners : inputs).flatMap((input): ColumnOf[] => {
      const column = findColumn(input, nameIn(tokens[place] ?? ''))
      return column ? [[input, column]] : []
    })
  }
  const renamed = new Map<string, ColumnOf[]>()
  for (const at of tokens.keys()) {
    const [before = '', next = '', behind = ''] = [owned(at) ? at - 3 : at - 1, at + 1, at + 2].map(
      (place) => tokens[place],
    )
    const isNamed = /^as$/i.test(next) || (/^["`[\p{L}_]/u.test(next) && identifier(nameIn(next)) === next)
    if (!isNamed || !/^(select|distinct|,)$/i.test(before)) continue
    const found = namedAt(at)
    if (found.length) renamed.set(foldCase(nameIn(/^as$/i.test(next) ? behind : next)), found)
  }
  return (place) => {
    const found = namedAt(place)
    return found.length ? found : (renamed.get(nameAt(place)) ?? [])
  }
}

/** What a statement counts with: the argument of a sum, of arithmetic, or of a function for dates. */
function countingOf(use: string, type = ''): Taken['type'] | undefined {
  if (/^(date|datetime|julianday|strftime)\(\)$/.test(use)) return 'date'
  const isNumber =
    use === 'cast()'
      ? /^(real|num|dec|int|float|double)/i.test(type)
      : /^([-+*/%]|(abs|avg|round|sum|total)\(\))$/.test(use)
  return isNumber ? 'number' : undefined
}

/**
 * The columns of texts that a statement takes for numbers or dates: it counts with them, compares them with some, or puts them in
 * an order that texts don't have. Codes and texts that it takes apart itself stay as they are written.
 */
export function takenTexts({ text, values }: Sql, inputs: readonly Named[]): Map<Column, Taken> {
  const tokens = tokensOf(text)
  const constants = constantsIn(tokens, values)
  const { conditionOf, useOf } = comparisonsIn(tokens)
  const columnsAt = columnsIn(tokens, inputs)
  const taken = new Map<Column, Taken>()
  const apart = new Set<Column>()

  for (const at of tokens.keys()) {
    const texts = columnsAt(at).filter(([, { type }]) => type === 'text')
    if (!texts.length) continue
    const use = useOf(at)
    const [start, end] = conditionOf(at) ?? [at, at]
    const condition = tokens.slice(start, end)
    const places = condition.map((_, place) => start + place).filter((place) => place !== at)
    const beside = places.flatMap((place) => constants[place] ?? [])
    const others = places.flatMap(columnsAt)
    const counting = start === end || use !== 'sum()' ? countingOf(use, tokens[at + 2]) : undefined
    const isOrder =
      /^(order|(max|min)\(\))$/.test(use) || condition.some((each) => /^([<>]=?|between)$/i.test(each))
    const hasNumber =
      beside.some((each) => typeof each === 'number') || others.some(([, { type }]) => type === 'number')
    const words = beside.map(String).filter(isWord)
    const areNumbers = beside.every((each) => words.includes(String(each)) || readNumber(each) !== undefined)
    const isCompared = areNumbers && (isOrder || start < end)

    for (const column of texts) {
      const type = meaningOf(column, counting)
      if (!type) continue
      if (type === 'date' && takesApart(column, use, condition)) apart.add(column[1])
      const isNumber =
        hasNumber ||
        (isCompared && [column, ...others].some(hasAmounts)) ||
        (isCompared && isOrder && !areInOrder(column, beside))
      const isTaken = counting === type || (type === 'number' ? isNumber : use !== '' || start < end)
      const known = taken.get(column[1])
      if (isTaken || known) taken.set(column[1], { type, hasWords: words.length > 0 || !!known?.hasWords })
    }
  }
  for (const column of apart) taken.delete(column)
  return taken
}

/** Whether a statement looks for the signs between year, month and day, or for their places in the text. */
function takesApart([{ rows = [] }, { name }]: ColumnOf, use: string, condition: readonly string[]): boolean {
  const isPlaced = rows.every((row) => /^(\d{4}\D|$)/.test(String(row[name] ?? '')))
  return (
    /^(instr|length)\(\)$/.test(use) ||
    (/^substr(ing)?\(\)$/.test(use) && !isPlaced) ||
    (condition.some((each) => /^like$/i.test(each)) && condition.some((each) => /^'%.*\//.test(each)))
  )
}
