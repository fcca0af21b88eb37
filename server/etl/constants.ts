import { readDate, unitIn } from '../../common/read-date'
import { readNumber } from '../../common/read-number'
import type { Words } from '../../common/sentence'
import { comparisonsIn } from '../company/comparisons'
import { mapTokens, tokensOf } from '../company/parameters'
import { momentsIn } from '../company/where'
import type { Sql, SqlValue } from '../core/database'
import { findColumn, kindOf, nameIn } from './columns'
import { summedTexts, textFaults } from './compared-texts'
import type { DataSet } from './data-set'

/** Words stand among numbers and dates for a missing one, such as '待定'. */
const isWord = (text: string) => text !== '' && readNumber(text) === undefined && readDate(text) === undefined

/**
 * A designer's SQL, with its constants as the columns have their values beside which they stand. Where values have been made of
 * all that is written, no number and no date is the empty text: it is nothing.
 */
export function readConstants(
  { text, values }: Sql,
  inputs: readonly Pick<DataSet, 'columns' | 'rows'>[],
  areMade = false,
): Sql & { warnings: Words[] } {
  const tokens = tokensOf(text)
  /** Nothing where inputs have different things under one name. */
  const columnNamed = (name: string) => {
    const found = inputs.flatMap((input) => {
      const column = findColumn(input, name)
      return column ? [[input, column] as const] : []
    })
    return new Set(found.map(([, each]) => kindOf(each))).size === 1 ? found[0] : undefined
  }
  const left = [...values]
  const constants = tokens.map((token) => {
    if (token === '?') return left.shift()
    if (token.startsWith("'")) return token.slice(1, -1).replaceAll("''", "'")
    return /^\d+$/.test(token) ? Number(token) : undefined
  })
  const read = [...constants]
  const pieces = new Map<number, string>()
  const { conditionOf, isLastDay, takesSeveral } = comparisonsIn(tokens)
  const warnings = tokens.flatMap((token, at) => {
    const found = columnNamed(nameIn(token))
    if (!found) return []
    const first = tokens[at - 1] === '.' ? at - 2 : at
    if (tokens[first - 1] === '(' && /^(sum|avg|total)$/i.test(tokens[first - 2] ?? ''))
      return summedTexts(found)
    const [, column] = found
    const [start, end] = conditionOf(at) ?? [at, at]
    const beside: string[] = []
    for (let place = start; place < end; place++) {
      const constant = constants[place]
      if (constant === undefined) continue
      const text = String(constant)
      beside.push(text)
      const sign = [place - 1, place + 1].find((each) => /^(==?|<>|!=)$/.test(tokens[each] ?? ''))
      const isEqual = tokens[sign ?? -1]?.startsWith('=')
      if (column.type === 'number') read[place] = readNumber(constant) ?? constant
      if (constant === '' && areMade && column.type !== 'text' && sign !== undefined)
        pieces.set(place, 'null').set(sign, isEqual ? ' is ' : ' is not ')
      if (kindOf(column) !== 'date') continue
      const moments = momentsIn(text)
      if (/%/.test(text)) read[place] = text.replaceAll('/', '-')
      if (!moments) continue
      // "~" comes after all times of the day, however they are written.
      const [first, last] = [moments[0].replace(' 00:00:00', ''), moments[1].replace(' 23:59:59', '~')]
      const isPart = [place - 1, place + 1].some((each) => /^(like|\|\|)$/i.test(tokens[each] ?? ''))
      const part = unitIn(text) === 'month' ? first.slice(0, 7) : first
      read[place] = isPart ? part : isLastDay(place) ? last : first
      if (sign === place - 1 && takesSeveral(place))
        pieces.set(place, `'${first}' and '${last}'`).set(sign, isEqual ? ' between ' : ' not between ')
    }
    const isOrder = tokens.slice(start, end).some((each) => /^([<>]=?|between)$/i.test(each))
    return beside.some(isWord) ? [] : textFaults(found, { isOrder, constants: beside })
  })
  const bound: SqlValue[] = []
  const written = mapTokens(text, (token, place) => {
    const [piece, value] = [pieces.get(place), read[place]]
    if (piece !== undefined || value === undefined) return piece ?? token
    if (token !== '?' && value === constants[place]) return token
    bound.push(value)
    return '?'
  })
  return { text: written, values: bound, warnings }
}
