import { foldCase } from '../../common/fold-case'
import type { PublicFunction } from '../../common/wire/frame'

/** The words of a text, in small letters: names of fields, data sets and functions are among them. */
export const wordsOf = (text: string): string[] =>
  (foldCase(text).match(/[\p{L}\p{N}_$]+/gu) ?? []).flatMap((word) =>
    word.includes('$') ? [word, ...word.split('$')] : word,
  )

/** The words, and those of the company's functions that are among them. */
export function withFunctions(
  functions: readonly PublicFunction[],
  named: Iterable<string>,
): ReadonlySet<string> {
  const words = new Set(named)
  const inside = new Map(functions.map(({ cfunname, cbody }) => [foldCase(cfunname), cbody]))
  // Functions call others: what is found on the way is looked up too.
  for (const word of words) for (const other of wordsOf(inside.get(word) ?? '')) words.add(other)
  return words
}
