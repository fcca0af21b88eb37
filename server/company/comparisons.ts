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

/** Words that tell whether an expression gives a number, the surest first. */
const signs: [word: RegExp, isNumber: boolean][] = [
  [/^([-+*/%]|(abs|avg|ceil|count|floor|instr|julianday|length|rank|round|row_number|sum|total)\(\))$/, true],
  [
    /^(\|\||(date|datetime|format|[lr]?trim|lower|printf|replace|strftime|substr|substring|time|upper)\(\))$/,
    false,
  ],
  [/^\d/, true],
  [/^'/, false],
  [choosing, true],
]

const unquoted = (name: string) => name.replace(/^["`[](.+).$/s, '$1')

/** Tells of places among a statement's tokens what a value there meets. */
export function comparisonsIn(tokens: string[]) {
  const words = wordsOf(tokens)
  const word = (at: number) => words[at] ?? ';'
  const partners = bracketPairs(words)

  /** The next of the wanted words in a direction, past whatever stands in brackets. */
  function next(at: number, step: 1 | -1, ...wanted: RegExp[]): number {
    for (at += step; words[at] !== undefined; at += step) {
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
      const others = [...words.slice(start, first), ...words.slice(last + 1, end)]
      const open = others.some((each) => comparison.test(each)) ? -1 : next(start, -1, opening)
      if (open < 0 || word(open + 1) === 'select') return { start, end, others, isItself }
      const isCall = word(open - 1).endsWith('()')
      isItself &&= !isCall || choosing.test(word(open - 1))
      ;[first, last] = [isCall ? open - 1 : open, partners.get(open) ?? end]
    }
  }

  const isNumber = (expression: string[]): boolean =>
    expression.some(isNumberName) || !!signs.find(([sign]) => expression.some((each) => sign.test(each)))?.[1]

  const known = new Map<string, boolean>()
  const named = [...words.keys()].filter((at) => /^(as|\))$/.test(word(at - 1)) && word(at) !== 'as')
  /** Whether the statement gives the name to a computed number. */
  function isNumberName(name: string): boolean {
    // Some names stand for themselves.
    if (!known.has(name)) {
      known.set(name, false)
      known.set(
        name,
        named.some((at) => unquoted(word(at)) === unquoted(name) && isNumber(words.slice(startOf(at), at))),
      )
    }
    return known.get(name) ?? false
  }

  function meetsNumber(place: number): boolean {
    const { others, isItself } = conditionAround(place)
    return isItself && isNumber(others)
  }

  return {
    /** To a computed number every text is larger, while for columns the database converts texts. */
    meetsNumber: (place: number): boolean =>
      meetsNumber(place) ||
      // What "with p as (select :least as least)" names is compared elsewhere.
      (word(place + 1) === 'as' && words.some((each, at) => each === word(place + 2) && meetsNumber(at))),

    /** Whether the condition writes days with slashes itself, as "replace(day, '-', '/') = :day" does. */
    hasSlashes(place: number): boolean {
      const { start, end } = conditionAround(place)
      return /'\/'(?!,'-')|%Y\//.test(tokens.slice(start, end).join(''))
    },

    /** Whether a day is the last one that is meant, as in "moment <= :day". */
    isLastDay: (place: number): boolean =>
      (/^(<=|>)$/.test(word(place - 1)) && word(place + 1) !== '||') ||
      (/^(<|>=)$/.test(word(place + 1)) && word(place - 1) !== '||'),
  }
}

/** Functions with "()", "" for what a name belongs to, and "x >= a <= b" for "x between a and b". */
function wordsOf(tokens: string[]): string[] {
  let isBetween = false
  return tokens.map((token, at) => {
    const word = token.toLowerCase()
    if (word === 'between' || (word === 'and' && isBetween)) {
      isBetween = !isBetween
      return isBetween ? word : '<='
    }
    if (tokens[at + 1] === '.') return ''
    const isCall = tokens[at + 1] === '(' && /^[\p{L}_]/u.test(word)
    return isCall && !divider.test(word) && !comparison.test(word) ? `${word}()` : word
  })
}

/** From each bracket to the other one, and from "case" to "end". */
function bracketPairs(words: string[]): Map<number, number> {
  const partners = new Map<number, number>()
  const open: number[] = []
  words.forEach((word, at) => {
    if (opening.test(word)) open.push(at)
    const last = open.at(-1)
    if (last === undefined || words[last] !== { ')': '(', end: 'case' }[word]) return
    open.pop()
    partners.set(last, at).set(at, last)
  })
  return partners
}
