import { isDash } from '../../common/blank'
import { readNumber } from '../../common/read-number'
import type { Words } from '../../common/sentence'
import { mapTokens, writtenIn } from '../company/parameters'
import { beginningIn, datePattern, momentsIn, notDate, notNumber, noValue } from '../company/where'
import type { Sql, SqlValue } from '../core/database'
import { kindOf, nameIn, type Column } from './columns'
import { textFaults, type ColumnOf } from './compared-texts'
import { literal } from './data-set'
import { isWrittenDay } from './meaning'
import type { Place, Statement } from './names'
import { takesDays } from './sheets'
import { isGiven, isMissing } from './values'

/** A comparison with "{1}" for its constants, of which there may be several in the list of an "in". */
const equality = /^((?:not )*)(.+?) (==?|<>|!=|(?:not )?in) (\{\d+\}|\( \{\d+\}(?: , \{\d+\})* \))$/i
const reversed = /^((?:not )*)(\{\d+\}) (==?|<>|!=) (.+)$/i

/** What makes the beginning of a day, as it is stored: "strftime('%Y-%m', d)" or "substr(d, 1, 7)". */
const beginning = /^(strftime \( '%Y-%m\S* ,|substr(ing)? \( [^,(|]+ , 1 ,)/i

/** A call that takes signs out of an amount, and what follows on the amount there. */
const cleaning = /^(?:[lr]?trim \)|replace , '[^'\d.]+' , '0?' \)|substr , 2 \)) /i

const storedBeginning = /^\d{4}-(1|\d\d-[123])%?$/

/** As they are stored. "~" comes after all times of a day, however they are written. */
function timesIn(text: string): [first: string, last: string] | undefined {
  const moments = momentsIn(text)
  return moments && [moments[0].replace(' 00:00:00', ''), moments[1].replace(' 23:59:59', '~')]
}

/**
 * A designer's SQL, with its constants as the columns have their values beside which they stand. The empty text is nothing, as
 * what is missing. `made` has what became of the columns.
 */
export function readConstants(
  statement: Statement,
  made: ReadonlyMap<Column, Column>,
): Sql & { warnings: Words[] } {
  const { text, tokens, constants, comparisons, columnsAt: writtenAt, expressionsAt, useAt } = statement
  const read = [...constants]
  const pieces = new Map<number, string>()
  const { conditionOf, isLastDay, meetsNumber } = comparisons
  const columnsAt = (place: number) =>
    writtenAt(place).map(([input, column]): ColumnOf => [input, made.get(column) ?? column])
  const spaced = (start: number, end: number) => tokens.slice(start, end).join(' ')
  const words = tokens.map((token, place) => (constants[place] === undefined ? token : `{${place}}`))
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
    return isSecond || /^([<>]=?|between)$/i.test(before) || /^[<>]=?$/.test(after)
  }

  /** Whoever asks for days by "=" or "in" means all their times, and by the empty text or the dash of a sheet what is missing. */
  function testEach(column: Column, start: number, end: number, equal: readonly string[]): void {
    const testOf = (place: number): string => {
      const times = kindOf(column) === 'date' && timesIn(String(constants[place]))
      if (times) return `between '${times[0]}' and '${times[1]}'`
      const isNothing = constants[place] === '' || (column.type !== 'text' && isDash(constants[place]))
      return isNothing ? isMissing : `= ${literal(read[place])}`
    }
    const [, before = '', own = '', sign = '', others = ''] = equal
    const tests = Array.from(others.matchAll(/\d+/g), ([place]) => testOf(Number(place)))
    if (tests.every((test) => test.startsWith('='))) return
    const left = own.replace(/\{(\d+)\}/g, (_, place: string) => literal(constants[Number(place)]))
    const not = /^(in|==?)$/i.test(sign) ? '' : 'not '
    replace(start, end, `${before}${not}(${tests.map((test) => `${left} ${test}`).join(' or ')})`)
  }

  function replace(start: number, end: number, piece: string): void {
    for (let place = start; place < end; place++) pieces.set(place, '')
    pieces.set(start, piece)
  }

  /** Nothing where inputs have different things under one name. */
  function columnAt(place: number): ColumnOf | undefined {
    const found = columnsAt(place)
    const [first] = found
    return new Set(found.map(([, each]) => kindOf(each))).size === 1 ? first : undefined
  }

  const makesBeginning = (place: number) => beginning.test(spaced(place, place + 8))

  const daysIn = (start: number, end: number): ColumnOf[] =>
    [...tokens.keys()].slice(start, end).flatMap((place) => {
      const column = columnAt(place)
      return column && kindOf(column[1]) === 'date' ? [column] : []
    })

  /** The column of days whose beginnings have a name, as in "substr(day, 1, 7) as month". */
  const beginningNamed = (name: number): ColumnOf | undefined =>
    expressionsAt(name)
      .filter(([start]) => makesBeginning(start))
      .flatMap((expression) => daysIn(...expression))[0]

  /** Whether a parameter is compared with a part of a day: 3 is the month "03", while the code "03" is another one. */
  function isPartOfDay(place: number): boolean {
    const [start, end] = conditionOf(place) ?? [place, place]
    const named = [...tokens.keys()].slice(start, end).flatMap(expressionsAt)
    const isDigit = tokens[place] === '?' && /^\d$/.test(String(constants[place]))
    return isDigit && [[start, end] as const, ...named].some((each) => daysIn(...each).length)
  }

  /** The column with which one is compared by "=", and with nothing else. */
  function columnBeside(place: number, { start, end }: Place): ColumnOf | undefined {
    const sign = start + tokens.slice(start, end).findIndex((token) => /^==?$/.test(token))
    const [first, last] = place < sign ? [sign + 1, end - 1] : [start, sign - 1]
    return sign > start && first === (tokens[last - 1] === '.' ? last - 2 : last) ? columnAt(last) : undefined
  }

  /** The column of a query among whose rows another one is looked for: "code not in (select code from …)". */
  function columnWithin(place: number): ColumnOf | undefined {
    const asked = /^(not )?in \( select (distinct )?(\S+ \. )?\S+ from\b/i.exec(spaced(place + 1, place + 10))
    const within = asked && columnAt(place + asked[0].split(' ').length - 1)
    return within && within[1] !== columnAt(place)?.[1] ? within : undefined
  }

  /** As in "ifnull(paid, '2026/3/31')", or where the earlier of both counts. */
  function standsInForDay(place: number): boolean {
    const { call, start, end } = comparisons.callAround(place)
    return /^(coalesce|ifnull|max|min)\(\)$/.test(call) && daysIn(start, end).length > 0
  }

  /** What a column is read as where it isn't taken as it stands: blanks are missing, and moments on their days. */
  function expressionOf(at: number, own: string, first: number, column: Column, use: Place): string {
    const isAsked = /\b(count|coalesce|ifnull) \(( distinct)?$/i.test(spaced(first - 3, first))
    if (column.type === 'text' && isAsked) return `iif(${own} ${isGiven}, ${own}, null)`
    if (column.type === 'datetime' && columnBeside(at, use)?.[1].type === 'date') return `date(${own})`
    return own
  }

  /** Where what cleans an amount begins and ends, as "replace(amount, ',', '')" and "substr(amount, 2)" do, which has been read already. */
  function cleaningOf(first: number, at: number): [start: number, end: number] {
    const [call = '', open] = tokens.slice(first - 2, first)
    const found = open === '(' && cleaning.exec(`${call} ${spaced(at + 1, at + 6)} `)
    return found ? cleaningOf(first - 2, tokens.indexOf(')', at + 1)) : [first, at]
  }

  /** Has a constant as the values of a column are. */
  function readBeside(column: Column, place: number, { made }: Place, isBeginning: boolean): void {
    const constant = constants[place] ?? ''
    const text = String(constant)
    const isPart = [place - 1, place + 1].some((each) => /^(like|glob|\|\|)$/i.test(tokens[each] ?? ''))
    if (column.type === 'number' && !isPart) read[place] = readNumber(constant) ?? constant
    // No text equals a number, and the item 1.10 is another one than 1.1.
    if (column.type === 'text' && /^\d/.test(tokens[place] ?? '') && conditionOf(place) && !made)
      read[place] = tokens[place]
    if (kindOf(column) !== 'date') return
    // What a designer writes as the beginning of stored days: "2026-1%" is the last quarter.
    if (tokens[place] !== '?' && (isPart || isBeginning) && storedBeginning.test(text)) return
    if (/%/.test(text)) read[place] = datePattern(text)
    const [first, last] = timesIn(text) ?? []
    if (first !== undefined)
      read[place] = isPart || isBeginning ? beginningIn(text) : isLastDay(place) ? last : first
  }

  const warnings = [...tokens.keys()].flatMap((at) => {
    const own = columnAt(at)
    const found = own ?? beginningNamed(at)
    if (!found) return []
    const first = tokens[at - 1] === '.' ? at - 2 : at
    const [, column] = found
    const isDate = kindOf(column) === 'date'
    // Programs write '' and null for a missing text.
    const [question] = /^(is (not )?null|isnull|not ?null)\b/i.exec(spaced(at + 1, at + 4)) ?? []
    if (question && column.type === 'text')
      replace(at + 1, at + 1 + question.split(' ').length, /not/i.test(question) ? isGiven : isMissing)
    const call = own ? [first - 4, first - 2].find((place) => isDate && makesBeginning(place)) : at
    const [start, end] = own && column.type === 'number' ? cleaningOf(first, at) : [first, at]
    const use = useAt(call ?? (start < first ? start : at))
    const name = tokens.slice(first, at + 1).join('')
    const expression = expressionOf(at, name, first, column, use)
    if (expression !== name || start < first) replace(start, end + 1, expression)

    const faults = use.places.flatMap((place) => {
      if (constants[place] === undefined) return []
      others.delete(place)
      readBeside(column, place, use, call !== undefined)
      return endFaults(column, place)
    })
    const equal = equality.exec(words.slice(use.start, use.end).join(' ').replace(reversed, '$1$4 $3 $2'))
    if (equal && call === undefined) testEach(column, use.start, use.end, equal)
    // Told once, from the left side. Each line of a ledger lacks one of its amounts.
    const beside =
      column.type === 'text'
        ? ((at < use.end - 1 ? columnBeside(at, use) : undefined) ?? columnWithin(at))
        : undefined
    return [...faults, ...textFaults(found, use), ...(beside ? textFaults(found, { beside }) : [])]
  })
  // Sums and counts are numbers, whatever they are called.
  for (const place of others) {
    const constant = constants[place]
    const isCounted = tokens[place] === '?' && /^[-+*/%]$/.test(comparisons.useOf(place))
    // "case rate when '13%'" compares what is written.
    const isWritten = /^when$/i.test(tokens[place - 1] ?? '')
    const isCalculated = [place - 1, place + 1].some((each) => /^[-+]$/.test(tokens[each] ?? ''))
    const isDay =
      isWrittenDay(constant) && (isCalculated || takesDays(tokens, place) || standsInForDay(place))
    if (isDay) read[place] = timesIn(constant)?.[0]
    if (constant === undefined || isDay || isWritten || !(isCounted || meetsNumber(place))) continue
    read[place] = readNumber(constant) ?? constant
    const [start, end] = conditionOf(place) ?? [place, place]
    const isName = (each: string, at: number) =>
      /^[\p{L}_"`[]/u.test(each) && !/^[(.]$/.test(tokens[start + at + 1] ?? '')
    const name = nameIn(tokens.slice(start, end).find(isName) ?? '')
    warnings.push(...endFaults({ name, type: 'number' }, place))
  }
  const namesOf = (kind: Column['type']) =>
    [...made.values()].flatMap((column) => (kindOf(column) === kind ? column.name : []))
  const exactly = comparisons.exactPieces(writtenIn(text), undefined, {
    ...statement,
    isRewritten: (place) => pieces.has(place),
    isPartOfDay,
    numbers: namesOf('number'),
    days: namesOf('date'),
  })
  const bound: SqlValue[] = []
  const written = mapTokens(text, (token, place) => {
    const value = read[place]
    const isBound = !pieces.has(place) && value !== undefined && (token === '?' || value !== constants[place])
    if (isBound) bound.push(value)
    return exactly(place, isBound ? '?' : (pieces.get(place) ?? token))
  })
  return { text: written, values: bound, warnings }
}
