import { readSentence, say, Sentence, shortWords, type Words } from '../../common/sentence'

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

/** Several sentences as one. */
export const oneAfterAnother = (sentences: readonly Words[]): Words =>
  sentences.reduce((before, next) => say`${before}；${next}`)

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
