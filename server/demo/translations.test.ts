/*
 * Finds the texts that the code of both clients passes to `getLang` as plain strings and requires
 * a translation of each in every language of the table.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { expect, it } from 'vitest'

interface Language {
  name: string
  texts: Record<string, string>
}

it('translates every fixed text that the clients look up', () => {
  const table = readFileSync('server/demo/company/translations.json', 'utf8')
  const texts = ['web', 'shell'].flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' })
      .filter((path) => /(?<!\.test)\.(ts|vue)$/.test(path))
      .flatMap((path) => [
        ...readFileSync(`${folder}/${path}`, 'utf8').matchAll(/\bgetLang\(\s*(['"])(.+?)\1/g),
      ])
      .map(([, , text = '']) => text),
  )
  // Guards against a pattern or folder that yields nothing, with which the check below would pass
  // without testing a text.
  expect(texts.length).toBeGreaterThan(500)
  for (const { name, texts: known } of JSON.parse(table) as Language[])
    expect({ name, missing: texts.filter((text) => !known[text]) }).toEqual({ name, missing: [] })
})
