import type { Db } from '../core/database'
import { operation, reply } from '../core/operation'

export const languageOperations = [
  operation('sysrun_getlangver', { right: 'open' }, (_, { db }) => tableVersion(db)),
  operation('sysrun_date', { right: 'open' }, (_, { db, businessDate, settings }) =>
    reply({ result: businessDate, result1: settings.captcha ? '1' : '0', result3: translationTable(db) }),
  ),
]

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

function tableVersion(db: Db): string {
  return db.one<{ version: string | null }>('select max(version) as version from languages')?.version ?? ''
}

function translationTable(db: Db) {
  const languages = db.all<{ lang: string; name: string }>('select lang, name from languages order by lang')
  const names = languages.map(({ lang, name }) => [lang.replace('clang', 'clangdef'), name])
  const texts = new Map<string, Record<string, string>>()
  for (const { source, lang, translation } of db.all<{ source: string; lang: string; translation: string }>(
    'select source, lang, translation from translations order by source',
  )) {
    const row = texts.get(source) ?? { cdes: source }
    row[lang] = translation
    texts.set(source, row)
  }
  return {
    langset: [{ ...Object.fromEntries(names), cversion: tableVersion(db) }],
    langinfo: [...texts.values()],
  }
}
