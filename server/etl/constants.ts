import { isTimeAlone, namesTime, readDate } from '../../common/read-date'
import { readNumber } from '../../common/read-number'
import type { Words } from '../../common/sentence'
import { comparisonsIn } from '../company/comparisons'
import { mapTokens, tokensOf } from '../company/parameters'
import type { Sql, SqlValue } from '../core/database'
import { timeOf } from '../core/dates'
import { findColumn, kindOf, nameIn, type Column } from './columns'
import { summedTexts, textFaults } from './compared-texts'
import type { DataSet } from './data-set'

/** To a database "2025-12-31" comes before "2025/7/1", and every number before "1,000". */
function valueBeside({ type }: Column, constant: SqlValue): SqlValue {
  const text = String(constant ?? '')
  if (type === 'number') return typeof constant === 'string' ? (readNumber(text) ?? text) : constant
  const date = type === 'text' || isTimeAlone(text) ? undefined : readDate(text)
  if (!date) return constant
  const written = timeOf(date)
  const isDay = written.endsWith(' 00:00:00') && (type === 'date' || !namesTime(text))
  const value = isDay ? written.slice(0, 10) : written
  return value.startsWith(text) ? constant : value
}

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
  const { conditionOf } = comparisonsIn(tokens)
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
      beside.push(String(constant))
      read[place] = valueBeside(column, constant)
      const sign = [place - 1, place + 1].find((each) => /^(==?|<>|!=)$/.test(tokens[each] ?? ''))
      if (constant === '' && areMade && column.type !== 'text' && sign !== undefined)
        pieces.set(place, 'null').set(sign, tokens[sign]?.startsWith('=') ? 'is' : 'is not')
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
