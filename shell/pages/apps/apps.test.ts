// @vitest-environment happy-dom
import { createRequire } from 'node:module'
import { expect, test, vi } from 'vitest'
import { store } from '@shell/lib/storage'
import { addFavourite, favouriteIds, removeFavourite } from './favourites'
import { bannerUrl, getUrl } from './menu'

/**
 * Mock factories are lifted above the imports, so the map they close over has to be created just
 * as early.
 */
const files = vi.hoisted(() => new Map<string, Uint8Array>())
vi.mock('@shell/device/browser/byte-store', () => ({
  readFile: async (name: string) => files.get(name),
  writeFile: async (name: string, bytes: Uint8Array) => void files.set(name, bytes),
}))
// Node loads the wasm from a file path, so the bundler's `?url` import is answered with one.
vi.mock('sql.js/dist/sql-wasm-browser.wasm?url', () => ({
  default: createRequire(import.meta.url).resolve('sql.js/dist/sql-wasm.wasm'),
}))
store('hosturl', 'http://erp/')

test.each([
  [getUrl, '/images/a.png', 'http://erp/images/a.png'],
  [getUrl, 'HTTPS://cdn/a.png', 'HTTPS://cdn/a.png'],
  [getUrl, '/a', '/a'],
  [getUrl, '', ''],
  [bannerUrl, '../upload/b1.jpg', 'http://erp/upload/b1.jpg'],
  [bannerUrl, 'upload/b1.jpg', 'http://erp/images/banner.png'],
])('%#. the address of a picture at %s %s', (addressOf, path, address) => {
  expect(addressOf(path)).toBe(address)
})

test('the newest 20 favourites count, each once', async () => {
  // The ids 1 to 21 push 1 out of the newest 20, which leaves 21 down to 2.
  for (let id = 1; id <= 21; id++) await addFavourite(String(id))
  expect(await favouriteIds()).toEqual(Array.from({ length: 20 }, (_, place) => String(21 - place)))
  // Brings back an id that had dropped out. The second call must not list it twice: `addFavourite`
  // clears the row of that id before it inserts.
  await addFavourite('1')
  await addFavourite('1')
  expect((await favouriteIds()).slice(0, 3)).toEqual(['1', '21', '20'])
  await removeFavourite('1')
  expect(await favouriteIds()).not.toContain('1')
})
