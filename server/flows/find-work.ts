import { hasWords, searchable, searchWords, typedWords } from '../../common/search-words'
import { Sentence, type Words } from '../../common/sentence'
import { companyOf } from '../company/company'
import type { Db } from '../core/database'
import { translationsOf } from '../core/translations'

/** Tells whether texts have all the words that somebody looks for, in one of the languages in which people read them. */
export function workFinder(db: Db, sought: string): (texts: readonly Words[]) => boolean {
  const words = searchWords(sought)
  const languages = db.all<{ lang: string }>('select lang from languages')
  const known = new Map<string, ReadonlyMap<string, string> | undefined>()
  const translate = (text: string, lang: string) => {
    if (!known.has(text)) known.set(text, translationsOf(db, [text]).get(text))
    return known.get(text)?.get(lang) || text
  }
  return (texts) =>
    hasWords(texts.join(' '), words) ||
    languages.some(({ lang }) => {
      const read = (text: Words) => (text instanceof Sentence ? text.in((own) => translate(own, lang)) : text)
      return hasWords(texts.map(read).join(' '), words)
    })
}

/** The same as a condition on a text of the database, which names the data model `model` in Chinese. */
export function wordsCondition(
  db: Db,
  sought: string,
  { text, model }: { text: string; model: string },
): { text: string; values: string[] } {
  const words = typedWords(sought)
  const models = words.length ? [...companyOf(db).models.values()] : []
  const translations = translationsOf(
    db,
    models.map(({ title }) => title),
  )
  const called = (word: string) =>
    models.filter(({ title }) =>
      [...(translations.get(title)?.values() ?? [])].some((name) => hasWords(name, [searchable(word)])),
    )
  return {
    text: words
      .map(
        () =>
          ` and (instr(replace(lower(${text}), ',', ''), lower(?)) > 0 or ${model} in (select value from json_each(?)))`,
      )
      .join(''),
    values: words.flatMap((word) => [word, JSON.stringify(called(word).map(({ code }) => code))]),
  }
}
