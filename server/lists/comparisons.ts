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

  /** The other bracket of a pair. */
  function partner(from: number, step: 1 | -1): number {
    let at = from
    for (let depth = 0; at in words; at += step) {
      depth += Number(word(at) === '(') - Number(word(at) === ')')
      if (!depth) break
    }
    return at
  }

  /** Of the operand that ends here. */
  function isComputed(end: number, followed: number[] = []): boolean {
    const last = word(end)
    let start = last === ')' ? partner(end, -1) - 1 : end
    while (word(start - 1) === '.') start -= 2
    if (arithmetic.test(word(start - 1))) return true
    if (word(start - 1) === '|') return false
    if (last === ')') return !textFunction.test(word(start)) && word(end - 1) !== 'text'
    if (/^(\d|end$)/.test(last)) return true
    // A name that the statement gives stands for what it was given to.
    return words.some((other, at) => {
      if (other !== last || followed.includes(at) || !/^(as|\))$/.test(word(at - 1))) return false
      followed.push(at)
      return isComputed(word(at - 1) === 'as' ? at - 2 : at - 1, followed)
    })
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
    if (word(after) === '(') after = partner(after, 1)
    return arithmetic.test(word(after + 1)) || isComputed(after)
  }
}
