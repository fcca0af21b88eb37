import { addTo } from '../../common/add-to'
import { refuse } from '../core/refusal'
import { exactArithmetic, type Sheets } from './exact-arithmetic'
import { isNumber as holdsNumber, type ModelField } from './model'

/**
 * Callers send every value as a text, and days with slashes. The words of the condition that a value stands in tell
 * whether it has to be something else there.
 */

const comparison = /^([<>]=?|<>|!=|==?|is|in|like|glob|between)$/
/** Conditions, columns and arguments end at these. */
const divider =
  /^([,;]|select|distinct|from|join|where|on|having|and|or|when|then|else|group|order|by|limit|offset|union)$/
const opening = /^(\(|case)$/
const closing = /^(\)|end)$/
/** Each gives back one of the values that it gets. */
const choosing = /^(case|(coalesce|ifnull|iif|max|min|nullif)\(\))$/
/** Each gives a text as it is, but for some signs. */
const cleaning = /^(replace|[lr]?trim)\(\)$/
/** Each gives an amount with decimals for one that has some. */
const keeping = 'abs|avg|cast|coalesce|ifnull|iif|[lr]?trim|max|min|nullif|replace|round|sum|total'
const keepingDecimals = new RegExp(`^(case|(${keeping}|lag|lead)\\(\\))$`)
/** The first row has none before it, which doesn't count as 0. */
const keepingBlanks = new RegExp(`^(case|(${keeping})\\(\\))$`)
/** What gives a text of figures: "strftime('%m', day)", "substr(code, 1, 4)". */
const figures = /^(format|printf|replace|strftime|substr(ing)?|[lr]?trim)\(\)\($/

/** In quotes a parameter stands for itself, too. */
const text = /^'(?![:@{][^{}']+\}?'$)/

/** Words that tell whether an expression gives a number, the surest first. */
const signs: [word: RegExp, isNumber: boolean][] = [
  [/^([-+*/%]|(abs|avg|ceil|count|floor|instr|julianday|length|rank|round|row_number|sum|total)\(\))$/, true],
  [
    /^(\|\||(date|datetime|format|[lr]?trim|lower|printf|replace|strftime|substr|substring|time|upper)\(\))$/,
    false,
  ],
  [/^\d/, true],
  [text, false],
]

/** How many words are looked at for all values together: each may stand among thousands, and everybody waits meanwhile. */
const mostSteps = 1_000_000

/** An expression without what it asks to choose between its values: "case when amount > 5 then …", "iif(amount > 5, …)". */
function withoutQuestions(expression: string[]): string[] {
  /** For each open bracket and "case", whether a question stands there. */
  const open: boolean[] = []
  return expression.filter((word, at) => {
    if (/^(end|\))$/.test(word)) open.pop()
    if (/^(then|else)$/.test(word) || (word === ',' && open.length)) open[open.length - 1] = false
    const isAsked = open.includes(true)
    if (word === 'when') open[open.length - 1] = true
    if (word === 'case') open.push(true)
    if (word === '(') open.push(expression[at - 1] === 'iif()')
    return !isAsked
  })
}

/** The words that tell what an expression gives: arguments do where a function gives one of them back. */
function givingWords(written: string[], telling = choosing): string[] {
  const expression = withoutQuestions(written)
  /** How many brackets are open within the call whose arguments tell nothing. */
  let hidden = 0
  return expression.filter((word, at) => {
    const isHidden = hidden > 0
    const call = expression[at - 1] ?? ''
    if (word === '(' && (isHidden || (call.endsWith('()') && !telling.test(call)))) hidden++
    if (word === ')' && isHidden) hidden--
    return !isHidden
  })
}

const isName = (word: string) =>
  /^[\p{L}_"`[]/u.test(word) &&
  ![/^as$/, comparison, divider, opening, closing].some((other) => other.test(word))

const unquoted = (name: string) => name.replace(/^["`[](.+).$/s, '$1')

/** What a data job knows of its tables. */
interface SheetColumns extends Omit<Sheets, 'isNumber' | 'isDay' | 'areFigures'>, Days {
  numbers: readonly string[]
}

/** The columns that hold days, and whether a constant is one. */
interface Days {
  days: readonly string[]
  isWrittenDay(place: number): boolean
}

/**
 * Tells of places among a statement's tokens what a value there meets. The fields are those of the records that it reads, and
 * other databases have `amounts`.
 */
export function comparisonsIn(tokens: string[], fields: ModelField[] = [], amounts: readonly string[] = []) {
  const words = wordsOf(tokens)
  const word = (at: number) => words[at] ?? ';'
  const { partners, around } = bracketsIn(words)
  // Who asks for whole numbers gets them.
  for (const [at, each] of words.entries())
    if (each === 'cast()' && /^(big)?int/.test(word((partners.get(at + 1) ?? 0) - 1))) words[at] = 'integer()'

  let steps = 0
  function look(count = 1): void {
    steps += count
    if (steps > mostSteps) refuse('查询语句中的参数太多')
  }

  /** The next of the wanted words in a direction, past whatever stands in brackets. */
  function next(at: number, step: 1 | -1, ...wanted: RegExp[]): number {
    for (at += step; words[at] !== undefined; at += step) {
      look()
      if (wanted.some((each) => each.test(word(at)))) break
      at = partners.get(at) ?? at
    }
    return at
  }
  const startOf = (at: number) => next(at, -1, opening, divider) + 1

  /** The condition or column around a value, and whether the value itself is compared there, not what is made of it. */
  function conditionAround(place: number) {
    let [first, last, isItself] = [place, place, true]
    for (;;) {
      const [start, end] = [startOf(first), next(last, 1, closing, divider)]
      const [before, after] = [words.slice(start, first), words.slice(last + 1, end)]
      const others = [...before, ...after]
      isItself &&= before.at(-1) !== '||' && after[0] !== '||'
      const isCompared = next(start - 1, 1, comparison, closing, divider) < end
      const open = isCompared ? -1 : (around[start] ?? -1)
      // A "select" may give the value alone, or among other columns.
      const isColumn =
        word(open + 1) === 'select' && (start > open + 2 || !!others.length || word(end) === ',')
      if (open < 0 || isColumn) return { start, end, before, after, others, isItself, isCompared }
      const isCall = word(open - 1).endsWith('()')
      isItself &&= !isCall || choosing.test(word(open - 1))
      ;[first, last] = [isCall ? open - 1 : open, partners.get(open) ?? end]
    }
  }

  const within =
    (test: (expression: string[]) => boolean, read = words) =>
    (start: number, end: number) => {
      look(end - start)
      return test(read.slice(start, end))
    }

  /** Where a value is compared: elsewhere if it gets a name, as in "with p as (select :day as day)". */
  function usesOf(place: number): number[] {
    const { before, after } = conditionAround(place)
    if (before.length || after[0] !== 'as') return [place]
    look(words.length)
    const uses = [...words.keys()].filter((at) => word(at) === after[1] && word(at - 1) !== 'as')
    return uses.length ? uses : [place]
  }

  const fieldsIn = (expression: string[]) =>
    fields.filter(({ name }) => expression.some((each) => unquoted(each) === name))

  function isNumber(expression: string[]): boolean {
    const giving = givingWords(expression)
    if (giving.some(isNumberName)) return true
    const sign = signs.find(([sign]) => giving.some((each) => sign.test(each)))
    if (sign) return sign[1]
    const read = fieldsIn(expression)
    return read.length ? read.every(holdsNumber) : giving.some((each) => choosing.test(each))
  }

  /**
   * What is made of a value, past all that gives it back: "sum()" of "sum(ifnull(price, 0))", "*" of "price * 2", "order". A text
   * may be cleaned before: "+" of "replace(price, ',', '') + 0".
   */
  function useOf(place: number, isCleaned = false): string {
    let [first, last] = [word(place - 1) === '.' ? place - 2 : place, place]
    for (;;) {
      const sign = [word(first - 1), word(last + 1)].find((each) => /^[-+*/%]$/.test(each))
      if (sign) return sign
      const start = next(first, -1, opening, /^(by|select|from|where|on|having|and|or|when|then|else)$/)
      if (word(start) === 'by') return word(start - 1)
      const isBranch = /^(then|else)$/.test(word(start))
      const open = isBranch ? next(start, -1, opening) : start
      const call = word(open) === '(' ? word(open - 1) : ''
      const isCall = call.endsWith('()')
      const givesBack = choosing.test(call) ? !/^(max|min)/.test(call) : isCleaned && cleaning.test(call)
      if (isCall && !givesBack) return call
      if (word(open) !== (isBranch ? 'case' : '(')) return ''
      ;[first, last] = [isCall ? open - 1 : open, partners.get(open) ?? last]
    }
  }

  /** Where expressions get their names, with or without "as". */
  const named = new Map<string, number[]>()
  for (const at of words.keys()) {
    const last = word(at - 1)
    const isEnd = /^(as|\)|end)$/.test(last) || (isName(last) && !last.endsWith('()'))
    if (isEnd && isName(word(at))) addTo(named, unquoted(word(at)), at)
  }
  const placesNaming = (name: string) => named.get(unquoted(name)) ?? []
  /** Whether the statement gives a name to such an expression. */
  function namesSuch(isSuch: (expression: string[]) => boolean, read = words): (name: string) => boolean {
    const known = new Map<string, boolean>()
    return (name) => {
      // Some names stand for themselves.
      if (!known.has(name)) {
        known.set(name, false)
        known.set(
          name,
          placesNaming(name).some((at) => isSuch(read.slice(startOf(at), at))),
        )
      }
      return known.get(name) ?? false
    }
  }
  const isNumberName = namesSuch(isNumber)
  const isAmountName = namesSuch(isAmount)
  const areFiguresNamed = namesSuch(areFigures)
  /** Whether an expression gives a text that may be meant as a number. */
  function areFigures(expression: string[]): boolean {
    const own = expression.filter((each) => !/^\.?$/.test(each))
    return own[1] ? figures.test(givingWords(own, /^$/).join('')) : areFiguresNamed(own[0] ?? '')
  }

  const numbers = fields.filter(({ type }) => type === 'number').map(({ name }) => name)
  const hasDecimals = givesSome([...numbers, ...amounts])
  /** Tells whether an expression is made of some columns, as an amount of amounts that may have decimals. */
  function givesSome(columns: readonly string[], telling = keepingDecimals) {
    const names = new Set(columns.map((name) => name.toLowerCase()))
    const isNamed = namesSuch(gives)
    function gives(expression: string[]): boolean {
      return givingWords(expression, telling).some(
        (each) => isName(each) && !each.endsWith('()') && (names.has(unquoted(each)) || isNamed(each)),
      )
    }
    return gives
  }

  /** Tells whether expressions and names give a day, as a day and a number of days do, and the difference of two does not. */
  function givingDays({ days, isWrittenDay }: Days) {
    const names = new Set(days.map((name) => name.toLowerCase()))
    const read = words.map((each, at) => (isWrittenDay(at) ? 'date()' : each))
    const isNamed = namesSuch(gives, read)
    const isDay = (each: string) =>
      /^date(time)?\(\)$/.test(each) || (isName(each) && (names.has(unquoted(each)) || isNamed(each)))
    function gives(expression: string[]): boolean {
      const giving = givenIn(givingWords(expression))
      const isSubtracted = giving.includes('-') && giving.slice(giving.indexOf('-')).some(isDay)
      return !isSubtracted && giving.some(isDay) && !giving.some((each) => comparison.test(each))
    }
    return { isNamed, isDay: within(gives, read) }
  }

  /** What a query between brackets gives stands before its "from". */
  const givenIn = (expression: string[]) =>
    expression.slice(0, expression.includes('from') ? expression.indexOf('from') : undefined)

  /** Whether an expression gives what is computed of amounts, and never a text. */
  function isAmount(expression: string[]): boolean {
    const own = givenIn(givingWords(expression))
    if (own.some((each) => /^(\|\||case|iif\(\))$/.test(each) || text.test(each))) return false
    // The year or number before leaves no trace, and an index finds its record.
    return own.some((each, at) =>
      /^[-+*/%]$/.test(each)
        ? !/^[-+]\d+$/.test(each + (own[at + 1] ?? '')) &&
          /^(?!select$|distinct$)[\p{L}\p{N}_"`\])?]/u.test(own[at - 1] ?? '')
        : /^(abs|avg|sum|total)\(\)$/.test(each) || isAmountName(each),
    )
  }

  function meetsNumber(place: number): boolean {
    const { others, isItself } = conditionAround(place)
    return isItself && !others.some((each) => /^(like|glob)$/.test(each)) && isNumber(others)
  }

  /** Whether all times of a day are meant, as in "moment <= :day". Where there may be none, `:day = ''` asks for that. */
  function meetsEnd(place: number): boolean {
    const { before, after, isItself } = conditionAround(place)
    const isLast = / (<=|>)[ .]*$/.test(before.join(' ')) || /^(<|>=) /.test(after.join(' '))
    return isItself && (isLast || /^(=|<>|!=) ''$/.test(after.join(' ')))
  }

  /** As "replace(day, '-', '/')" does. */
  const writesSlashes = (start: number, end: number) =>
    /'\/'(?!,'-')|%Y\//.test(tokens.slice(start, end).join(''))
  /** Whether a name stands for that. Columns go before names of the statement. */
  function namesSlashes(name: string): boolean {
    const places = placesNaming(name)
    look(places.length)
    return fields.every((field) => field.name !== name) && places.some((at) => writesSlashes(startOf(at), at))
  }

  /** Whether a condition writes days with slashes itself, or reads only texts, which are stored as they were sent. */
  function meetsSlashes(place: number): boolean {
    const { start, end, others } = conditionAround(place)
    if (writesSlashes(start, end) || others.some((each) => namesSlashes(unquoted(each)))) return true
    if (others.some((each) => /^(date|datetime|replace|strftime)\(\)$/.test(each))) return false
    const read = fieldsIn(others)
    return read.length > 0 && read.every(({ type }) => type === 'text')
  }

  /** Whether a value is the whole right side of an "=" or "<>", or stands by itself in the list of an "in". */
  function takesSeveral(place: number): boolean {
    const [before, after] = [word(place - 1), word(place + 1)]
    if (/^(==?|!=|<>)$/.test(before)) return closing.test(after) || divider.test(after)
    return /^[(,]$/.test(before) && /^[),]$/.test(after) && word((around[place] ?? 0) - 1) === 'in'
  }

  /** The column that a value is compared with as it is, unless the statement gives its name to something else. */
  function columnBeside(place: number): { name: string; isPart: boolean } | undefined {
    const { others, isItself } = conditionAround(place)
    // Without what the column belongs to.
    const text = others.filter((each) => !/^[.()]?$/.test(each)).join(' ')
    const [, first = '', , last = first] = /^(\S+ )?(?:not )?([!=]?=|<>|in|like)(?: (\S+))?$/.exec(text) ?? []
    const name = last.trim()
    return isItself && isName(name) && !placesNaming(name).length
      ? { name: unquoted(name), isPart: / like$/.test(text) }
      : undefined
  }

  return {
    columnBeside,
    /** Whether a name of the statement stands for a computed number, for who has no rows to see it by. */
    givesNumber: namesSuch((expression) => isAmount(expression) || expression[0] === 'count()'),
    /** Whether a name stands for a computed day. */
    givesDay: (name: string, days: Days) => givingDays(days).isNamed(name),
    useOf,
    /** The function that takes a value as it stands, and where its arguments are. */
    callAround(place: number): { call: string; start: number; end: number } {
      const open = next(place, -1, opening)
      return { call: word(open - 1), start: open + 1, end: partners.get(open) ?? open }
    },
    /** Where the condition or column begins that a place belongs to. */
    startAround: (place: number): number => conditionAround(place).start,
    /** Where the condition begins and ends that compares a column, or the day of one, with something. */
    conditionOf(place: number): [start: number, end: number] | undefined {
      const first = startOf(place)
      const isDay = /^date(time)?\(\)$/.test(word(first - 2))
      const { start, end, isItself, isCompared } = conditionAround(isDay ? first - 2 : place)
      return isItself && isCompared ? [start, end] : undefined
    },
    takesSeveral,
    /** Makes the pieces of a statement compute as on paper, but for comparisons with a value that is no number. */
    exactPieces: (
      written: (start: number, end: number) => string,
      isNoNumber?: (place: number) => boolean,
      sheets?: SheetColumns,
    ) => {
      return exactArithmetic({
        words,
        written,
        next,
        isAmount: within(isAmount),
        hasDecimals: within(sheets ? givesSome(sheets.numbers) : hasDecimals),
        isText: within((expression) => givingWords(expression).some((each) => text.test(each))),
        isNoNumber,
        sheets: sheets && {
          ...sheets,
          isNumber: within(givesSome(sheets.numbers, keepingBlanks)),
          isDay: givingDays(sheets).isDay,
          areFigures: within(areFigures),
        },
      })
    },
    /** To a computed number every text is larger, while for columns the database converts texts. */
    meetsNumber: (place: number): boolean => meetsNumber(place) || usesOf(place).some(meetsNumber),
    hasSlashes: (place: number): boolean => usesOf(place).some(meetsSlashes),
    isLastDay: (place: number): boolean => usesOf(place).every(meetsEnd),
  }
}

/** Functions with "()", "" for what a name belongs to, and "x >= a <= b" for "x between a and b". */
function wordsOf(tokens: string[]): string[] {
  let depth = 0
  /** How deep those stand that wait for their "and": a query between them may have others. */
  const betweens: number[] = []
  return tokens.map((token, at) => {
    const word = token.toLowerCase()
    if (opening.test(word)) depth++
    if (closing.test(word)) depth--
    if (word === 'between') betweens.push(depth)
    if (word === 'and' && betweens.at(-1) === depth) {
      betweens.pop()
      return '<='
    }
    if (tokens[at + 1] === '.') return ''
    const isCall = tokens[at + 1] === '(' && /^(?!(not|case)$)[\p{L}_]/u.test(word)
    return isCall && !divider.test(word) && !comparison.test(word) ? `${word}()` : word
  })
}

/** From each bracket to the other one, and from "case" to "end"; and for each word the one that it stands behind, or -1. */
function bracketsIn(words: string[]) {
  const partners = new Map<number, number>()
  const open: number[] = []
  const around = words.map((word, at) => {
    const last = open.at(-1) ?? -1
    if (opening.test(word)) open.push(at)
    else if (words[last] === { ')': '(', end: 'case' }[word] && last >= 0) {
      open.pop()
      partners.set(last, at).set(at, last)
    }
    return last
  })
  return { partners, around }
}
