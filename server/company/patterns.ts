import type { Sql } from '../core/database'
import { refuse } from '../core/operation'

/** The database fails on patterns of more bytes than this. */
const longestPattern = 50_000

/** Phones and Chinese keyboards write others than typewriters did. People look for all of them by any. */
const apostrophes = ["'", '’', '‘']

/** The database takes a large and a small letter for the same from A to Z alone, and no apostrophe for another. */
const otherLetters = /(?![A-Za-z])[\p{Changes_When_Casemapped}'’‘]/gu
export const hasOtherLetters = (text: string): boolean => text.search(otherLetters) >= 0

/** A letter with its other cases, first the one that stands for all of them. */
function casesOf(letter: string): string[] {
  if (apostrophes.includes(letter)) return apostrophes
  const large = letter.toUpperCase()
  // Greek has a small letter of its own for the ends of words.
  const cases = [large.toLowerCase(), large, letter, `a${large}`.toLowerCase().slice(1)]
  return [...new Set(cases)].filter((one) => Array.from(one).length === 1)
}

/** A text to compare with others without regard to case. */
export const caseless = (text: string): string =>
  Array.from(text, (letter) => casesOf(letter)[0] ?? letter).join('')

/** The pattern for "glob", which knows no cases but lets us name them all. */
const namingCases = (pattern: string): string =>
  pattern.replace(/\\(.)|%|./gsu, (sign, literal?: string) => {
    if (sign === '%') return '*'
    const letter = literal ?? sign
    const cases = casesOf(letter)
    return cases.length > 1 || /[*?[]/.test(letter) ? `[${cases.join('')}]` : letter
  })

/** Where an expression fits a pattern, in which "%" stands for any text and "\" goes before signs that mean themselves. */
export function fitting(expression: string, pattern: string): Sql {
  const like = `${expression} like ? escape '\\'`
  if (!hasOtherLetters(pattern)) return { text: like, values: [bounded(pattern)] }
  // Five times as fast: few texts have the same letters around those that "like" doesn't know.
  return {
    text: `(${like} and ${expression} glob ?)`,
    values: [pattern.replace(otherLetters, '_'), namingCases(pattern)].map(bounded),
  }
}

const bounded = (pattern: string): string =>
  Buffer.byteLength(pattern) > longestPattern ? refuse('查询内容太长，请只输入其中的一段') : pattern

/** The pattern of all texts that hold this one. */
export const holding = (text: string): string => `%${text.replace(/[\\%_]/g, '\\$&')}%`

/** Where one of the columns holds the text. */
export function holdsIn(columns: readonly string[], text: string): Sql {
  const parts = columns.map((column) => fitting(column, holding(text)))
  return {
    text: `(${parts.map((part) => part.text).join(' or ')})`,
    values: parts.flatMap(({ values }) => values),
  }
}
