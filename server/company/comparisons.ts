/**
 * Callers send every value as a text, and days in the writing of the pages. The words around a parameter tell what its
 * value is compared with.
 */

/** What a value meets. Places are those of the statement's tokens. */
export interface Meeting {
  /** The expression on the other side; without one, a function that takes days as the database writes them. */
  other?: { start: number; end: number }
  /** What the other side computes. Without it, it is a column, for which the database converts texts by itself. */
  outcome?: Outcome
  /** Whether the value itself is compared, not what the statement makes of it. */
  isWhole: boolean
}

type Outcome = 'number' | 'unknown'

const comparison = /^(<|>|<=|>=|<>|!=|==?|like)$/
const arithmetic = /^[-+*/%]$/
const joining = /^([-+*/%&|]|\|\||<<|>>|->>?)$/
const sign = /^[-+~]$/
const numberFunction = /^(count|sum|total|avg|round|abs|length)$/
const dayFunction = /^(date|time|datetime|julianday|unixepoch|strftime|timediff)$/
/** Each gives back one of the values that it gets. */
const choosingFunction = /^(coalesce|ifnull|nullif|iif|min|max)$/
const query = /^(select|with|values)$/
/** What may follow a function's brackets, or a text. */
const addition = /^(over|filter|collate)$/
/** Words that are no value. Behind them a bracket begins an expression, not what a function gets. */
const keyword = new RegExp(
  `${query.source}|${addition.source}|^(and|or|not|where|having|on|when|then|else|between|in|is|isnull|notnull|like|glob|escape|case|distinct|all|from|join|by|limit|offset|as)$`,
)

/** Tells for a place among a statement's tokens what its value meets. */
export function meetings(tokens: string[]): (place: number) => Meeting | undefined {
  const words = tokens.map((token) => token.toLowerCase())
  const word = (at: number) => words[at] ?? ''
  const { partners, around } = bracketPairs(words)
  /** The other bracket of a pair. */
  const partner = (at: number) => partners.get(at) ?? NaN

  const isName = (at: number) => /^[\p{L}_"`[]/u.test(word(at)) && !keyword.test(word(at))
  const isValue = (at: number) => isName(at) || /^[\p{N}':@{)]/u.test(word(at))

  /** Where the value that ends here begins, without signs and what it is joined with. */
  function beginning(end: number): number {
    let start = /^(\)|end)$/.test(word(end)) ? partner(end) : isValue(end) ? end : NaN
    if (word(start) === '(' && isName(start - 1)) start--
    while (word(start - 1) === '.' && isValue(start - 2)) start -= 2
    if (addition.test(word(start - 1))) return beginning(start - 2)
    return word(start - 1) === 'in' ? NaN : start
  }

  /** Where the whole expression that ends here begins. */
  function startOf(end: number): number {
    let start = beginning(end)
    while (sign.test(word(start - 1)) && !isValue(start - 2)) start--
    return joining.test(word(start - 1)) ? startOf(start - 2) : start
  }

  /** Where the whole expression that begins here ends. */
  function endOf(start: number): number {
    if (sign.test(word(start))) return endOf(start + 1)
    let end = /^(\(|case)$/.test(word(start)) ? partner(start) : isValue(start) ? start : NaN
    while (word(end + 1) === '.') end += 2
    if (isName(end) && word(end + 1) === '(') end = partner(end + 1)
    while (addition.test(word(end + 1))) end = word(end + 2) === '(' ? partner(end + 2) : end + 2
    return joining.test(word(end + 1)) ? endOf(end + 2) : end
  }

  /** What the expression that ends here computes, or else the name that it ends with. */
  function computedOr(end: number): { outcome: Outcome } | { name: string } {
    const last = word(end)
    const start = beginning(end)
    const first = word(start) === '(' && word(start + 1) === 'select' ? start + 2 : start
    const isNumber =
      /^\d/.test(last) ||
      arithmetic.test(word(start - 1)) ||
      (numberFunction.test(word(first)) && word(first + 1) === '(')
    if (isNumber) return { outcome: 'number' }
    const isComputed = /^(\)|end)$/.test(last) || joining.test(word(start - 1))
    return isComputed ? { outcome: 'unknown' } : { name: unquoted(last) }
  }

  /** The names that the statement gives to what it computes, also by way of other names. */
  function namesOfComputed(): Map<string, Outcome> {
    const found = new Map<string, Outcome>()
    const others = new Map<string, Set<string>>()
    words.forEach((given, at) => {
      if (!/^(as|\))$/.test(word(at - 1))) return
      const name = unquoted(given)
      const meant = computedOr(word(at - 1) === 'as' ? at - 2 : at - 1)
      if ('outcome' in meant) found.set(name, found.has(name) ? 'unknown' : meant.outcome)
      else others.set(meant.name, (others.get(meant.name) ?? new Set()).add(name))
    })
    // Names that are added on the way are followed too.
    for (const [name, outcome] of found)
      for (const other of others.get(name) ?? []) if (!found.has(other)) found.set(other, outcome)
    return found
  }

  let computed: Map<string, Outcome> | undefined
  function outcomeOf(end: number): Outcome | undefined {
    const meant = computedOr(end)
    return 'outcome' in meant ? meant.outcome : (computed ??= namesOfComputed()).get(meant.name)
  }

  /** The end of what stands before a comparison, which may begin with "not". */
  const subject = (at: number) => at - (word(at - 1) === 'not' ? 2 : 1)

  /** What an expression meets, by itself or as a part of what is around it. */
  function met(from: number, to: number, wasWhole: boolean): Meeting | undefined {
    const [start, end] = [startOf(to), endOf(from)]
    const isWhole = wasWhole && start === from && end === to
    const [last, next] = [word(start - 1), word(end + 1)]
    const meeting = (first: number, final: number, usual?: Outcome): Meeting | undefined => {
      const outcome = isWhole ? (outcomeOf(final) ?? usual) : undefined
      return first <= final
        ? { other: { start: first, end: final }, isWhole, ...(outcome && { outcome }) }
        : undefined
    }
    const before = (at: number) => meeting(startOf(at), at)
    const after = (at: number) => meeting(at, endOf(at))

    if (comparison.test(last)) return before(subject(start - 1))
    if (comparison.test(next)) return after(end + 2)
    const between = last === 'and' ? startOf(start - 2) - 1 : start - 1
    if (word(between) === 'between') return before(subject(between))
    const verb = end + (next === 'not' ? 2 : 1)
    if (word(verb) === 'between') return after(verb + 1)
    if (word(verb) === 'in') {
      // A query in brackets stands for its first row. For columns in a list the database converts nothing.
      const first = query.test(word(verb + 2)) ? verb + 1 : verb + 2
      return meeting(first, endOf(first), 'unknown')
    }

    const open = around[start] ?? NaN
    const close = partner(open)
    if (/^(then|else) (when|else|end)$/.test(`${last} ${next}`)) return met(open, close, isWhole)
    if (!/^[(,] [,)]$/.test(`${last} ${next}`) || query.test(word(open + 1))) return undefined
    const name = word(open - 1)
    if (name === 'in') return before(subject(open - 1))
    if (!isName(open - 1)) return last === '(' && next === ')' ? met(open, close, isWhole) : undefined
    if (dayFunction.test(name)) return { isWhole }
    // Whoever replaces signs knows how the value is written.
    return name === 'replace' ? undefined : met(open - 1, close, isWhole && choosingFunction.test(name))
  }

  return (place) => met(place, place, true)
}

const unquoted = (name: string) => name.replace(/^["`[](.*).$/s, '$1')

/** From each bracket to the other one, and from "case" to "end"; and for each word the last one that is open there. */
function bracketPairs(words: string[]): { partners: Map<number, number>; around: (number | undefined)[] } {
  const partners = new Map<number, number>()
  const open: number[] = []
  const around = words.map((word, at) => {
    const last = open.at(-1)
    if (word === '(' || word === 'case') open.push(at)
    const opening = { ')': '(', end: 'case' }[word]
    if (last !== undefined && opening && words[last] === opening) {
      open.pop()
      partners.set(last, at).set(at, last)
    }
    return last
  })
  return { partners, around }
}
