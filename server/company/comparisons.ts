/**
 * Callers send every value as a text. The database converts it for a column, but to a computed number such as a sum
 * every text is larger. The words beside a parameter tell which of the two it meets.
 */

const comparison = /^[<>=!]$/
const arithmetic = /^[-+*/%]$/
const textFunction =
  /^(substr|substring|[lr]?trim|upper|lower|replace|printf|format|strftime|date|time|datetime|group_concat)$/
/** Each gives back one of the values that it gets. */
const choosingFunction = /^(coalesce|ifnull|nullif|iif|min|max)$/
/** Behind these a bracket begins an expression, not what a function gets. */
const keyword = /^(and|or|not|where|having|on|when|then|else|between)$/

/** Tells for a place among a statement's tokens whether it is compared with what may be a computed number. */
export function numberComparisons(tokens: string[]): (place: number) => boolean {
  const words = tokens.map((token) => token.toLowerCase().replace(/^["`[](.*).$/s, '$1'))
  const word = (at: number) => words[at] ?? ''
  const { partners, around } = bracketPairs(words)
  /** The other bracket of a pair. */
  const partner = (at: number) => partners.get(at) ?? NaN

  /** The operand that ends here: whether it is computed, or else the name that it ends with. */
  function operand(end: number): boolean | string {
    const last = word(end)
    let start = last === ')' ? partner(end) - 1 : end
    while (word(start - 1) === '.') start -= 2
    if (arithmetic.test(word(start - 1))) return true
    if (word(start - 1) === '|') return false
    if (last === ')') return !textFunction.test(word(start)) && word(end - 1) !== 'text'
    return /^(\d|end$)/.test(last) || last
  }

  /** The names that the statement gives to what is computed, also by way of other names. */
  function namesOfComputed(): Set<string> {
    const found = new Set<string>()
    const others = new Map<string, Set<string>>()
    words.forEach((name, at) => {
      if (!/^(as|\))$/.test(word(at - 1))) return
      const meant = operand(word(at - 1) === 'as' ? at - 2 : at - 1)
      if (meant === true) found.add(name)
      else if (meant) others.set(meant, (others.get(meant) ?? new Set()).add(name))
    })
    // Names that are added on the way are followed too.
    for (const name of found) others.get(name)?.forEach((other) => found.add(other))
    return found
  }

  let computed: Set<string> | undefined
  function isComputed(end: number): boolean {
    const meant = operand(end)
    return typeof meant === 'string' ? (computed ??= namesOfComputed()).has(meant) : meant
  }

  /** Whether the expression between two places is compared with a computed number, by itself or as what one around it gives. */
  function meetsNumber(start: number, end: number): boolean {
    let before = start - 1
    // The first limit may stand in brackets.
    const first = word(before - 1) === ')' ? partner(before - 1) : before - 1
    if (word(before) === 'and' && word(first - 1) === 'between') before = first - 1
    if (word(before) === 'between') return isComputed(before - (word(before - 1) === 'not' ? 2 : 1))
    while (comparison.test(word(before))) before--
    if (before < start - 1) return isComputed(before)

    let after = end + 1
    while (comparison.test(word(after))) after++
    if (after === end + 1) return givesOn(start, end)
    while (word(after + 1) === '.') after += 2
    if (word(after) !== '(' && word(after + 1) === '(') after++
    if (/^(\(|case)$/.test(word(after))) after = partner(after)
    return arithmetic.test(word(after + 1)) || isComputed(after)
  }

  /** The same for what stands alone in brackets, in a list, in a branch, or in a function that gives back what it gets. */
  function givesOn(start: number, end: number): boolean {
    const open = around[start] ?? NaN
    const sides = `${word(start - 1)} ${word(end + 1)}`
    if (/^(then|else) (when|else|end)$/.test(sides)) return meetsNumber(open, partner(open))
    if (!/^[(,] [,)]$/.test(sides)) return false
    const name = word(open - 1)
    if (name === 'in') return isComputed(open - (word(open - 2) === 'not' ? 3 : 2))
    if (choosingFunction.test(name)) return meetsNumber(open - 1, partner(open))
    return (keyword.test(name) || !/^[\p{L}_]/u.test(name)) && meetsNumber(open, partner(open))
  }

  return (place) => meetsNumber(place, place)
}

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
