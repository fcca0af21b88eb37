import { onceFor } from '../../common/read-once'
import { hasWords, searchWords } from '../../common/search-words'
import { Sentence, type Words } from '../../common/sentence'
import type { Db } from '../core/database'
import { yieldToOthers } from '../core/pace'
import { translationsOf } from '../core/translations'

/** Tells whether texts have all the words that somebody looks for, in one of the languages in which people read them. */
export function workFinder(db: Db, sought: string): (texts: readonly Words[]) => boolean {
  const words = searchWords(sought)
  const languages = db.list('select lang from languages')
  const wordsFor = onceFor((text: string) => translationsOf(db, [text]).get(text))
  return (texts) =>
    hasWords(texts.join(' '), words) ||
    languages.some((lang) => {
      const read = (text: Words) =>
        text instanceof Sentence ? text.in((own) => wordsFor(own)?.get(lang) || own) : text
      return hasWords(texts.map(read).join(' '), words)
    })
}

/** The same for a list that may be long: `rowsBehind` reads some rows behind the last one, at first those of the beginning. */
export async function* findRows<Row>(
  db: Db,
  sought: string,
  rowsBehind: (last: Row | undefined) => Row[] | Promise<Row[]>,
  textsOf: (row: Row) => Words[],
): AsyncGenerator<Row> {
  const isFound = workFinder(db, sought)
  for (let rows = await rowsBehind(undefined); rows.length; rows = await rowsBehind(rows.at(-1))) {
    for (const row of rows) {
      if (isFound(textsOf(row))) yield row
      await yieldToOthers()
    }
  }
}

/** How many rows to read at once: what people write may be long. */
export const rowsAtOnce = 200
