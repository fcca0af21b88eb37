import { readSentence, say, Sentence, shortWords, typed, type Part, type Words } from '../../common/sentence'
import { shortened } from '../../common/shortened'

/**
 * What tables keep in a column `said`, beside finished texts: the pieces of those that are sentences. Nobody knows who will
 * read them, and in which language. Rows of earlier versions have none.
 */
export function piecesOf(...texts: Words[]): string {
  const sentences = texts.filter((text) => text instanceof Sentence)
  return sentences.length ? JSON.stringify(sentences) : ''
}

/** Takes the pieces out of rows that were read with them. They go into the reply beside its result, as `said`. */
export function takeSaid(rows: readonly object[], column = 'said'): unknown[] | undefined {
  const pieces = new Set<string>()
  for (const row of rows as Record<string, unknown>[]) {
    if (typeof row[column] === 'string') pieces.add(row[column])
    delete row[column]
  }
  const said = [...pieces].flatMap(readPieces)
  return said.length ? said : undefined
}

/** A stored text of at most so many characters, with the pieces that were stored beside it: they still make the text. */
export function shortSaid(text: string, said: string, most: number): { text: string; said: string } {
  if (text.length <= most) return { text, said }
  const sentences = sentencesIn(said)
  const own = sentences.find((sentence) => String(sentence) === text)
  const short = shortWords(own ?? text, most)
  return {
    text: String(short),
    said: piecesOf(...sentences.map((sentence) => (sentence === own ? short : sentence))),
  }
}

/** A stored text for a sentence of its own, in pieces where it was stored with them. */
export const wordsOf = (text: string, said: string): Words =>
  sentencesIn(said).find((sentence) => String(sentence) === text) ?? text

/** Several sentences as one; without any, the empty text. */
export const oneAfterAnother = (sentences: readonly Words[]): Words =>
  sentences.reduce((before, next) => (before ? say`${before}；${next}` : next), '')

/** What whoever asked has to know although all was done, for the reply beside its result. */
export const noticeOf = (said: Words) => ({ notice: String(said), said })

/** Says something of names: of a few, and how many they are. */
export function sayOf(all: readonly string[], sentence: (names: Part) => Sentence): Sentence[] {
  const names = [...new Set(all)]
  const first = names.slice(0, 5).map((name) => typed(shortened(name)))
  const more = names.length > first.length ? [typed(`… (${names.length})`)] : []
  return names.length ? [sentence([...first, ...more])] : []
}

const sentencesIn = (said: string): Sentence[] =>
  readPieces(said).flatMap((piece) => readSentence(piece) ?? [])

function readPieces(stored: string): unknown[] {
  try {
    return JSON.parse(stored || '[]') as unknown[]
  } catch {
    // A page with very many long texts has only the beginnings of some.
    return []
  }
}
