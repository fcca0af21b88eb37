import type { Db } from './database'

/** What these texts are called in other languages, by text and language. */
export function translationsOf(db: Db, texts: readonly string[]): Map<string, Map<string, string>> {
  const found = new Map(texts.map((text) => [text, new Map<string, string>()]))
  for (const { source, lang, translation } of db.all<{ source: string; lang: string; translation: string }>(
    'select source, lang, translation from translations where source in (select value from json_each(?))',
    JSON.stringify(texts),
  )) {
    found.get(source)?.set(lang, translation)
  }
  return found
}
