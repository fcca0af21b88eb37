/**
 * Callers send every value as a text. The database converts it for a column, but to a computed number such as a sum
 * every text is larger. The words beside a parameter tell which of the two it meets.
 */

const comparison = /^[<>=!]$/
const arithmetic = /^[-+*/%]$/
const textFunction =
  /^(substr|substring|[lr]?trim|upper|lower|replace|printf|format|strftime|date|time|datetime|group_concat)$/

/** Tells for a place among a statement's tokens whether it is compared with what may be a computed number. */
export function numberComparisons(tokens: string[]): (place: number) => boolean {
  const words = tokens.map((token) => token.toLowerCase().replace(/^["`[](.*).$/s, '$1'))
  const word = (at: number) => words[at] ?? ''
  const partners = bracketPairs(words)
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

  return (place) => {
    let before = place - 1
    if (word(before) === 'and' && word(before - 2) === 'between') before -= 2
    if (word(before) === 'between') return isComputed(before - (word(before - 1) === 'not' ? 2 : 1))
    while (comparison.test(word(before))) before--
    if (before < place - 1) return isComputed(before)

    let after = place + 1
    while (comparison.test(word(after))) after++
    if (after === place + 1) return false
    while (word(after + 1) === '.') after += 2
    if (word(after) !== '(' && word(after + 1) === '(') after++
    if (word(after) === '(') after = partner(after)
    return arithmetic.test(word(after + 1)) || isComputed(after)
  }
}

/** From each bracket to the other one. */
function bracketPairs(words: string[]): Map<number, number> {
  const pairs = new Map<number, number>()
  const open: number[] = []
  words.forEach((word, at) => {
    if (word === '(') open.push(at)
    const start = word === ')' ? open.pop() : undefined
    if (start !== undefined) pairs.set(start, at).set(at, start)
  })
  return pairs
}
