import { readDate } from '../../common/read-date'
import { readNumber } from '../../common/read-number'
import type { Words } from '../../common/sentence'
import { comparisonsIn } from '../company/comparisons'
import { mapTokens, tokensOf, writtenIn } from '../company/parameters'
import { beginningIn, datePattern, momentsIn, notDate, notNumber, noValue } from '../company/where'
import type { Sql, SqlValue } from '../core/database'
import { findColumn, kindOf, nameIn, type Column } from './columns'
import { textFaults, uncounted } from './compared-texts'
import { literal, type DataSet } from './data-set'
import { isGiven, isMissing } from './values'

/** Words stand among numbers and dates for a missing one, such as '待定'. */
const isWord = (text: string) => text !== '' && readNumber(text) === undefined && readDate(text) === undefined

/** A comparison with "{1}" for its constants, of which there may be several in the list of an "in". */
const equality = /^((?:not )*)(.+?) (==?|<>|!=|(?:not )?in) (\{\d+\}|\( \{\d+\}(?: , \{\d+\})* \))$/i
const reversed = /^((?:not )*)(\{\d+\}) (==?|<>|!=) (.+)$/i

/** What a database makes of a column before it counts with it. */
function countingOf(use: string, type = ''): 'sum' | 'number' | 'date' | undefined {
  if (/^(sum|avg|total)\(\)$/.test(use)) return 'sum'
  if (/^(date|datetime|julianday|strftime)\(\)$/.test(use)) return 'date'
  const isNumber =
    use === 'cast()'
      ? /^(real|num|dec|int|float|double)/i.test(type)
      : /^([-+*/%]|(abs|round)\(\))$/.test(use)
  return isNumber ? 'number' : undefined
}

/** What makes the beginning of a day, as it is stored: "strftime('%Y-%m', d)" or "substr(d, 1, 7)". */
const beginning = /^(strftime \( '%Y-%m\S* ,|substr(ing)? \( [^,(|]+ , 1 ,)/i

const storedBeginning = /^\d{4}-(1|\d\d-[123])%?$/

/** As they are stored. "~" comes after all times of a day, however they are written. */
function timesIn(text: string): [first: string, last: string] | undefined {
  const moments = momentsIn(text)
  return moments && [moments[0].replace(' 00:00:00', ''), moments[1].replace(' 23:59:59', '~')]
}

/**
 * A designer's SQL, with its constants as the columns have their values beside which they stand. The empty text is nothing, as
 * what is missing. Numbers and dates may have been made of all that is written.
 */
export function readConstants(
  { text, values }: Sql,
  inputs: readonly (Pick<DataSet, 'columns' | 'rows'> & { alias?: string })[],
  areMade = false,
): Sql & { warnings: Words[] } {
  const tokens = tokensOf(text)
  /** Nothing where inputs have different things under one name. */
  const columnNamed = (name: string, owner?: string) => {
    const owners = inputs.filter(({ alias }) => alias !== undefined && alias === owner)
    const found = (owners.length ? owners : inputs).flatMap((input) => {
      const column = findColumn(input, name)
      return column ? [[input, column] as const] : []
    })
    return new Set(found.map(([, each]) => kindOf(each))).size === 1 ? found[0] : undefined
  }
  const left = [...values]
  const constants = tokens.map((token) => {
    if (token === '?') return left.shift()
    if (token.startsWith("'")) return token.slice(1, -1).replaceAll("''", "'")
    return /^\d+(\.\d+)?$/.test(token) ? Number(token) : undefined
  })
  const read = [...constants]
  const pieces = new Map<number, string>()
  const words = tokens.map((token, place) => (constants[place] === undefined ? token : `{${place}}`))
  const amounts = inputs.flatMap(({ columns }) => columns.filter((column) => column.hasAmounts))
  const { conditionOf, exactPieces, isLastDay, meetsNumber, useOf } = comparisonsIn(
    tokens,
    [],
    amounts.map(({ name }) => name),
  )
  const others = new Set(constants.keys())
  /** Who asks whether a parameter has a value knows that it may have none. */
  const isOptional = /\? ([=!]?=|<>) ''/.test(tokens.join(' '))

  /** A filter refuses such an end. To a database all texts come after all numbers, and "2026年" after all days. */
  function endFaults({ name, type }: Column, place: number): Words[] {
    const end = constants[place]
    if (typeof end !== 'string' || !isEnd(place)) return []
    if (!end.trim()) return tokens[place] === '?' && !isOptional ? [noValue(name)] : []
    if (type === 'number') return readNumber(end) === undefined ? [notNumber(name, end)] : []
    return type === 'text' || momentsIn(end) ? [] : [notDate(name, end)]
  }

  /** Whether values are asked for up to a constant, or from it on. */
  function isEnd(place: number): boolean {
    const [first, , before = '', , after = ''] = [-3, -2, -1, 0, 1].map((step) => tokens[place + step])
    const isSecond = /^and$/i.test(before) && /^between$/i.test(first ?? '')
    return after !== '||' && (isSecond || /^([<>]=?|between)$/i.test(before) || /^[<>]=?$/.test(after))
  }

  /** Whoever asks for days by "=" or "in" means all their times, and by the empty text what is missing. */
  function testEach(column: Column, start: number, end: number, equal: readonly string[]): void {
    const testOf = (place: number): string => {
      const times = kindOf(column) === 'date' && timesIn(String(constants[place]))
      if (times) return `between '${times[0]}' and '${times[1]}'`
      return constants[place] === '' ? isMissing : `= ${literal(read[place])}`
    }
    const [, before = '', own = '', sign = '', others = ''] = equal
    const tests = Array.from(others.matchAll(/\d+/g), ([place]) => testOf(Number(place)))
    if (tests.every((test) => test.startsWith('='))) return
    const left = own.replace(/\{(\d+)\}/g, (_, place: string) => literal(constants[Number(place)]))
    for (let place = start; place < end; place++) pieces.set(place, '')
    const not = /^(in|==?)$/i.test(sign) ? '' : 'not '
    pieces.set(start, `${before}${not}(${tests.map((test) => `${left} ${test}`).join(' or ')})`)
  }

  const columnAt = (place: number) =>
    columnNamed(nameIn(tokens[place] ?? ''), tokens[place - 1] === '.' ? nameIn(tokens[place - 2] ?? '') : '')

  /** Whether a column is compared with one of days by "=", and with nothing else. */
  function meetsDays(place: number, start: number, end: number): boolean {
    const condition = tokens.slice(start, end)
    const sign = start + condition.findIndex((token) => /^==?$/.test(token))
    if (sign <= start || condition.filter((token) => token !== '.').length > 5) return false
    return columnAt(place < sign ? end - 1 : sign - 1)?.[1].type === 'date'
  }

  const warnings = tokens.flatMap((token, at) => {
    const found = columnAt(at)
    if (!found) return []
    const first = tokens[at - 1] === '.' ? at - 2 : at
    const [, column] = found
    // Programs write '' and null for a missing text.
    const [question = ''] =
      /^(is (not )?null|isnull|not ?null)\b/i.exec(tokens.slice(at + 1, at + 4).join(' ')) ?? []
    if (question && kindOf(column) !== 'date')
      question.split(' ').forEach((_, place) => {
        pieces.set(at + 1 + place, place ? '' : /not/i.test(question) ? isGiven : isMissing)
      })
    const use = useOf(at)
    // Numbers and dates may have been made of what was written.
    const way = areMade && column.type !== 'text' ? undefined : countingOf(use, tokens[at + 2])
    if (way === 'sum' && !conditionOf(at)) return uncounted(found, way)
    const unread = way && way !== 'sum' ? uncounted(found, way) : []
    const calls = kindOf(column) === 'date' ? [first - 4, first - 2] : []
    const call = calls.find((place) => beginning.test(tokens.slice(place, place + 8).join(' ')))
    const [start, end] = conditionOf(call ?? at) ?? [at, at]
    if (column.type === 'datetime' && meetsDays(at, start, end)) {
      pieces.set(first, first === at ? `date(${token})` : `date(${tokens[first]}`)
      if (first < at) pieces.set(at, `${token})`)
    }
    const beside: string[] = []
    for (let place = start; place < end; place++) {
      const constant = constants[place]
      if (constant === undefined) continue
      others.delete(place)
      const text = String(constant)
      beside.push(text)
      unread.push(...endFaults(column, place))
      const isPart = [place - 1, place + 1].some((each) => /^(like|glob|\|\|)$/i.test(tokens[each] ?? ''))
      if (column.type === 'number' && !isPart) read[place] = readNumber(constant) ?? constant
      if (kindOf(column) !== 'date') continue
      // What a designer writes as the beginning of stored days: "2026-1%" is the last quarter.
      if (tokens[place] !== '?' && (isPart || call !== undefined) && storedBeginning.test(text)) continue
      if (/%/.test(text)) read[place] = datePattern(text)
      const [first, last] = timesIn(text) ?? []
      if (first === undefined) continue
      read[place] = isPart || call !== undefined ? beginningIn(text) : isLastDay(place) ? last : first
    }
    const equal = equality.exec(words.slice(start, end).join(' ').replace(reversed, '$1$4 $3 $2'))
    if (equal && call === undefined) testEach(column, start, end, equal)
    const condition = tokens.slice(start, end)
    const isOrder =
      /^(order|(max|min)\(\))$/.test(use) || condition.some((each) => /^([<>]=?|between)$/i.test(each))
    const isTold = !way && (equal || !beside.some(isWord))
    const isBeginning = condition.includes('>=') || condition.includes('<')
    return isTold ? [...unread, ...textFaults(found, { isOrder, isBeginning, constants: beside })] : unread
  })
  // Sums and counts are numbers, whatever they are called.
  for (const place of others) {
    const constant = constants[place]
    if (constant === undefined || !meetsNumber(place)) continue
    read[place] = readNumber(constant) ?? constant
    const [start, end] = conditionOf(place) ?? [place, place]
    const names = tokens.slice(start, end).filter((token) => /^[\p{L}_"`[]/u.test(token))
    const name = names.find((each) => columnNamed(each)) ?? names[0] ?? ''
    warnings.push(...endFaults({ name: nameIn(name), type: 'number' }, place))
  }
  const bound: SqlValue[] = []
  const exactly = exactPieces(writtenIn(text))
  const written = mapTokens(text, (token, place) => {
    const value = read[place]
    const isBound = !pieces.has(place) && value !== undefined && (token === '?' || value !== constants[place])
    if (isBound) bound.push(value)
    return exactly(place, isBound ? '?' : (pieces.get(place) ?? token))
  })
  return { text: written, values: bound, warnings }
}
