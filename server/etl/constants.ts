import { readNumber } from '../../common/read-number'
import type { Words } from '../../common/sentence'
import { comparisonsIn } from '../company/comparisons'
import { mapTokens, tokensOf, writtenIn } from '../company/parameters'
import { beginningIn, datePattern, momentsIn, notDate, notNumber, noValue } from '../company/where'
import type { Sql, SqlValue } from '../core/database'
import { kindOf, nameIn, type Column } from './columns'
import { meaningOf, textFaults, type ColumnOf } from './compared-texts'
import { literal } from './data-set'
import { columnsIn, type Named } from './names'
import { constantsIn, isWord } from './taken'
import { isGiven, isMissing, madeValue } from './values'

/** A comparison with "{1}" for its constants, of which there may be several in the list of an "in". */
const equality = /^((?:not )*)(.+?) (==?|<>|!=|(?:not )?in) (\{\d+\}|\( \{\d+\}(?: , \{\d+\})* \))$/i
const reversed = /^((?:not )*)(\{\d+\}) (==?|<>|!=) (.+)$/i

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
 * what is missing. Texts are `numbers` where they are compared as such.
 */
export function readConstants(
  { text, values }: Sql,
  inputs: readonly Named[],
  numbers: ReadonlySet<number>,
): Sql & { warnings: Words[] } {
  const tokens = tokensOf(text)
  const constants = constantsIn(tokens, values)
  const read = [...constants]
  const pieces = new Map<number, string>()
  const words = tokens.map((token, place) => (constants[place] === undefined ? token : `{${place}}`))
  const amounts = inputs.flatMap(({ columns }) => columns.filter((column) => column.hasAmounts))
  const comparisons = comparisonsIn(
    tokens,
    [],
    amounts.map(({ name }) => name),
  )
  const { conditionOf, exactPieces, isLastDay, meetsNumber, useOf } = comparisons
  const { columnsAt, expressionsAt, placesIn } = columnsIn(tokens, inputs, comparisons)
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

  /** Nothing where inputs have different things under one name. */
  function columnAt(place: number): ColumnOf | undefined {
    const found = columnsAt(place)
    const [first] = found
    if (first && numbers.has(place)) return [first[0], { ...first[1], type: 'number' }]
    return new Set(found.map(([, each]) => kindOf(each))).size === 1 ? first : undefined
  }

  /** The column of days whose beginnings have a name, as in "substr(day, 1, 7) as month". */
  const beginningNamed = (name: number): ColumnOf | undefined =>
    expressionsAt(name)
      .filter(([start]) => beginning.test(tokens.slice(start, start + 8).join(' ')))
      .flatMap(([start, end]) => [...tokens.keys()].slice(start, end).map(columnAt))
      .find((column) => column && kindOf(column[1]) === 'date')

  /** Whether a column is compared with one of days by "=", and with nothing else. */
  function meetsDays(place: number, start: number, end: number): boolean {
    const condition = tokens.slice(start, end)
    const sign = start + condition.findIndex((token) => /^==?$/.test(token))
    if (sign <= start || condition.filter((token) => token !== '.').length > 5) return false
    return columnAt(place < sign ? end - 1 : sign - 1)?.[1].type === 'date'
  }

  /** Whether a column is added to another one or taken from it, as in "debit - credit", where a ledger has blanks for 0. */
  function isBalanced(first: number, last: number): boolean {
    const isSign = (place: number) => /^[-+]$/.test(tokens[place] ?? '')
    const isOther = (place: number) => columnsAt(place).some(([, { type }]) => type === 'number')
    const isOwned = tokens[last + 3] === '.'
    return (
      (isSign(first - 1) && isOther(first - 2)) || (isSign(last + 1) && isOther(last + (isOwned ? 4 : 2)))
    )
  }

  /** Has another expression in place of a column, which may stand behind what it belongs to. */
  function rewrite(first: number, last: number, expressionOf: (own: string) => string): void {
    for (let place = first; place < last; place++) pieces.set(place, '')
    pieces.set(last, expressionOf(tokens.slice(first, last + 1).join('')))
  }

  const warnings = [...tokens.keys()].flatMap((at) => {
    const own = columnAt(at)
    const found = own ?? beginningNamed(at)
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
    const isAsked = /\b(count|coalesce|ifnull) \(( distinct)?$/i.test(
      tokens.slice(first - 3, first).join(' '),
    )
    if (column.type === 'text' && isAsked) {
      // Among numbers and dates a dash stands for none.
      const isThere = (own: string) =>
        meaningOf(found) ? `trim(${own}, ' -–—－') <> ''` : `${own} ${isGiven}`
      rewrite(first, at, (own) => `iif(${isThere(own)}, ${own}, null)`)
    }
    if (column.type === 'number' && isBalanced(first, at)) rewrite(first, at, (own) => `ifnull(${own}, 0)`)
    const calls = kindOf(column) === 'date' ? [first - 4, first - 2] : []
    const call = own ? calls.find((place) => beginning.test(tokens.slice(place, place + 8).join(' '))) : at
    const [start, end] = conditionOf(call ?? at) ?? [at, at]
    if (column.type === 'datetime' && meetsDays(at, start, end)) rewrite(first, at, (own) => `date(${own})`)
    const faults: Words[] = []
    const beside: string[] = []
    for (const place of placesIn(start, end)) {
      const constant = constants[place]
      if (constant === undefined) continue
      others.delete(place)
      const text = String(constant)
      beside.push(text)
      faults.push(...endFaults(column, place))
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
    const condition = placesIn(start, end).flatMap((place) => tokens[place] ?? [])
    const isOrder =
      /^(order|(max|min)\(\))$/.test(use) || condition.some((each) => /^([<>]=?|between)$/i.test(each))
    // Words that stand among numbers come after all of them.
    if (
      numbers.has(at) &&
      ((isOrder && use !== 'order') || columnsAt(at).some(([, { type }]) => type === 'text'))
    )
      rewrite(first, at, (own) => madeValue(own, 'number'))
    const isBeginning = condition.includes('>=') || condition.includes('<')
    const met = { isOrder, isBeginning, constants: beside }
    return equal || !beside.some(isWord) ? [...faults, ...textFaults(found, met)] : faults
  })
  // Sums and counts are numbers, whatever they are called.
  for (const place of others) {
    const constant = constants[place]
    if (constant === undefined || !meetsNumber(place)) continue
    read[place] = readNumber(constant) ?? constant
    const [start, end] = conditionOf(place) ?? [place, place]
    const places = [...tokens.keys()].slice(start, end)
    const isName = (each: number) => /^[\p{L}_"`[]/u.test(tokens[each] ?? '')
    const named = places.find((each) => columnsAt(each).length) ?? places.find(isName) ?? place
    warnings.push(...endFaults({ name: nameIn(tokens[named] ?? ''), type: 'number' }, place))
  }
  const bound: SqlValue[] = []
  const exactly = exactPieces(writtenIn(text), undefined, (place) => pieces.has(place))
  const written = mapTokens(text, (token, place) => {
    const value = read[place]
    const isBound = !pieces.has(place) && value !== undefined && (token === '?' || value !== constants[place])
    if (isBound) bound.push(value)
    return exactly(place, isBound ? '?' : (pieces.get(place) ?? token))
  })
  return { text: written, values: bound, warnings }
}
