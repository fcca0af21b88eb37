/*
 * Holds the translation table against the texts in the program's source, then checks what clients
 * get once languages and texts are renewed. The first test reads files alone. The others share one
 * test server with its database, and a clock that the last test moves on. Their order matters: the
 * last one empties the translations, from which the one before it needs the entry for 保存.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { afterAll, expect, it } from 'vitest'
import { openExisting } from '../core/database'
import { startTestServer } from '../testing'
import { renewTranslations } from './renew'

interface Language {
  name: string
  texts: Record<string, string>
}

/** Texts that are looked up as they stand in the code, and sentences with parts. */
const written = [
  /\b(?:getLang|refuse|refuseUnknown|new Refused|alertBox|confirm|confirmRisk|(?:toast|notice)\.\w+)\(\s*(['"])(?<text>.+?)\1(?:, '(?<context>\w+)')?/g,
  /\bsay`(?<text>(?:[^`$]|\$\{(?:[^{}`]|`[^`]*`|\{[^{}]*\})*\})*)`/g,
]

/**
 * Gives each text as the key under which it is looked up. A context is added after "@", and the
 * parts of a sentence become numbers: say`${a} of ${b}` gives "{0} of {1}".
 */
function textsIn(code: string): string[] {
  return written.flatMap((pattern) =>
    [...code.matchAll(pattern)].map(({ groups: { text = '', context } = {} }) => {
      // Counts anew for each text, so that the first part is {0} in every key.
      let parts = 0
      const key = text.replace(/\$\{(?:[^{}`]|`[^`]*`|\{[^{}]*\})*\}/g, () => `{${parts++}}`)
      return context ? `${key}@${context}` : key
    }),
  )
}

/**
 * Texts without Chinese characters need no entry, so the search may find them without harm.
 */
const isChinese = /\p{Script=Han}/u

it('translates every text that people read in the clients', () => {
  const table = readFileSync('server/company/standard/company/translations.json', 'utf8')
  // These paths are relative: the tests have to run from the root of the repository.
  const texts = ['common', 'web', 'shell', 'server'].flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' })
      .filter((path) => /(?<!\.test)\.(ts|vue)$/.test(path))
      .flatMap((path) => textsIn(readFileSync(`${folder}/${path}`, 'utf8'))),
  )
  // Should the patterns or folders stop matching the code, nothing would be missing and the test
  // would pass for no reason.
  expect(texts.length).toBeGreaterThan(500)
  for (const { name, texts: known } of JSON.parse(table) as Language[]) {
    // An empty translation counts as missing, too.
    const missing = [...new Set(texts)].filter((text) => isChinese.test(text) && !known[text])
    expect({ name, missing }).toEqual({ name, missing: [] })
  }
})

let now = new Date()
const { app, ask, db, folder, stop } = startTestServer({}, { clock: () => now })
afterAll(stop)

it('offers the languages that the files name now, as they name them', async () => {
  const offer = async (...languages: [lang: string, name: string][]) => {
    // Each call hands over the whole list. The second one leaves out clang2, so its row is deleted
    // and the answer may name clang1 alone.
    renewTranslations(
      db,
      languages.map(([lang, name]) => ({ lang, name, texts: {} })),
    )
    const { result3 } = (await ask('sysrun_date', {})).json<{ result3: { langset: object[] } }>()
    return result3.langset[0]
  }
  await offer(['clang1', 'Englisch'], ['clang2', 'Deutsch'])
  expect(await offer(['clang1', 'English'])).toEqual({
    clangdef1: 'English',
    cversion: expect.any(String) as string,
  })
})

it('gives browsers the table again once it has changed, with the version that is asked for first', async () => {
  const table = (headers = {}) => app.inject({ url: '/plat/sysrun_date', headers })
  const version = async () => (await ask('sysrun_getlangver', {})).json<{ result: string }>().result
  const { etag } = (await table()).headers
  expect(await table({ 'if-none-match': etag })).toMatchObject({ statusCode: 304, body: '' })

  const before = await version()
  // The change comes over a connection of its own, so the server has to notice it without having
  // written it.
  const administrator = openExisting(folder)
  administrator.run("update translations set translation = 'Keep' where source = '保存'")
  administrator.close()
  const changed = await table({ 'if-none-match': etag })
  const { result3 } = changed.json<{ result3: { langset: object[]; langinfo: object[] } }>()
  expect(result3.langinfo).toContainEqual({ cdes: '保存', clang1: 'Keep' })
  expect(result3.langset).toMatchObject([{ cversion: await version() }])
  expect(await version()).not.toBe(before)
})

it('renews the texts of the program and leaves those of the company alone', async () => {
  const start = (texts: Record<string, string>) =>
    renewTranslations(db, [{ lang: 'clang1', name: 'English', texts }])
  // Writes as the company does: `given` stays as it was, and the next renewal sees by the
  // difference that the text is no longer the program's.
  const write = (source: string, translation: string) =>
    db.run(
      `insert into translations (source, lang, translation) values (?, 'clang1', ?)
       on conflict do update set translation = excluded.translation`,
      source,
      translation,
    )
  const stored = () => {
    const rows = db.all("select source, translation from translations where lang = 'clang1' order by source")
    return Object.fromEntries(rows.map(({ source, translation }) => [source, translation]))
  }
  const version = async () => {
    // An hour passes before each question, so two equal versions show that time alone doesn't
    // change them.
    now = new Date(now.getTime() + 3600_000)
    return (await ask('sysrun_getlangver', {})).json<{ result: string }>().result
  }

  db.run('delete from translations')
  // From before the database knew which texts the program had written.
  write('a', 'old a')
  write('b', 'Our b')
  start({ a: 'old a', b: 'old b', c: 'old c', d: 'old d' })
  write('c', 'Our c')
  write('e', 'Our e')
  write('d', '')
  const before = await version()
  start({ a: 'new a', b: 'new b', c: 'new c', d: 'new d', f: 'new f' })
  // "a" was the same as in the files at the first renewal, so it counted as theirs and follows
  // them. "b" differed then, "c" and "d" were changed after it, and an emptied text is a change as
  // well. "e" was never in the files, and a renewal deletes no texts.
  expect(stored()).toEqual({ a: 'new a', b: 'Our b', c: 'Our c', d: '', e: 'Our e', f: 'new f' })

  const renewed = await version()
  expect(renewed).not.toBe(before)
  expect(await version()).toBe(renewed)
  write('e', 'Our other e')
  expect(await version()).not.toBe(renewed)
})
