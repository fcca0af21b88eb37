/*
 * Holds the guides against the program: their English names against the translations, and their
 * file names against the folders. Both tests collect every fault before they compare with an empty
 * list, so one run shows all. Paths are relative, so the tests must run from the root of the
 * repository.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

/** Numbers and names in a text have places of their own in its translation. */
const open = (text: string) => text.replace(/\{\d\}(:\{\d\})*|\d+/g, '…')

/**
 * Where both folders translate a text, the demo's wording wins, as it comes later.
 */
const english = new Map(
  ['standard', '../demo'].flatMap((folder) => {
    const file = readFileSync(`server/company/${folder}/company/translations.json`, 'utf8')
    const [{ texts }] = JSON.parse(file) as [{ texts: Record<string, string> }]
    return Object.entries(texts).map((pair) => pair.map(open) as [string, string])
  }),
)
/**
 * A name without a translation joins as an empty text, so its path can't match.
 */
const asOnPages = (path: string) =>
  path
    .split(' → ')
    .map((name) => english.get(open(name)))
    .join(' → ')

const guides = ['README.md', ...readdirSync('docs').map((name) => `docs/${name}`)]

test('guides name what stands on pages in English first, with the Chinese behind it', () => {
  const faults = guides.flatMap((path) => {
    // Fenced blocks come first in the pattern, or their backticks would pass for empty inline
    // code.
    const text = readFileSync(path, 'utf8').replace(/```.*?```|`[^`]*`/gs, '')
    // Only a correct pair vanishes. A wrong one stays whole, and its Chinese is found below, like
    // Chinese without any English.
    const rest = text.replace(
      /"([^"\n]+)" \(([^()]*\p{Script=Han}[^()]*)\)/gu,
      (named, said, chinese: string) => (asOnPages(chinese) === open(said) ? '' : named),
    )
    return [...rest.matchAll(/.{0,40}\p{Script=Han}+.{0,10}/gu)].map(([place]) => `${path}: ${place}`)
  })
  expect(faults).toEqual([])
})

test('guides to the house name files that are there', () => {
  const files = ['common', 'web', 'shell', 'server', 'e2e', 'scripts', 'docs'].flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((name) => `/${folder}/${name}`),
  )
  // The end of a path is enough: frame/menu finds /server/frame/menu.ts. Folders are listed too,
  // so they may be named.
  const isThere = (name: string) => files.some((file) => file.replace(/\.ts$/, '').endsWith(`/${name}`))
  const houses = ['/ARCHITECTURE.md', ...files.filter((file) => file.endsWith('/README.md'))]
  const lost = houses.flatMap((path) => {
    const named = readFileSync(`.${path}`, 'utf8').matchAll(/`(\w[\w./-]*(?:\/|\.ts|\.vue)[\w./-]*)`/g)
    // The control of the recipe.
    const names = [...named].map(([, name = '']) => name).filter((name) => !name.includes('stars'))
    return names.filter((name) => !isThere(name.replace(/\/$|\.ts$/g, ''))).map((name) => `${path}: ${name}`)
  })
  expect(lost).toEqual([])
})
