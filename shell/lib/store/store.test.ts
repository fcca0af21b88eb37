// @vitest-environment happy-dom
import { createRequire } from 'node:module'
import { beforeEach, expect, test, vi } from 'vitest'
import { device } from '@shell/device'
import { store, stored } from '../storage'
import { clearTable, getDataInfo, saveDataInfo, sqllist, useStore, type Table } from '.'

/**
 * Mock factories are moved above the imports, so what they use has to be hoisted as well.
 */
const files = vi.hoisted(() => new Map<string, Uint8Array>())
vi.mock('@shell/device/browser/byte-store', () => ({
  readFile: async (name: string) => files.get(name),
  writeFile: async (name: string, bytes: Uint8Array) => void files.set(name, bytes),
}))
// Node has no bundler to resolve a `?url` import, so the mock gives the path of the wasm file on
// disk.
vi.mock('sql.js/dist/sql-wasm-browser.wasm?url', () => ({
  default: createRequire(import.meta.url).resolve('sql.js/dist/sql-wasm.wasm'),
}))
// The brackets show that a value went through `encode`. Empty text stays empty.
vi.mock('../encoding', () => ({ encode: (text: string) => text && `<${text}>` }))

const rows = async (table: Table) => {
  const { data } = await getDataInfo(table)
  return data
}

beforeEach(() => {
  files.clear()
  localStorage.clear()
  // `saveDataInfo` writes `baseurl()` into the row, and the second test expects this address
  // there.
  store('hosturl', 'http://erp/')
})

test('one user is remembered, and the password lies apart from the database', async () => {
  // Reading doesn't create `userInfo`, so before the first save the select fails.
  expect(await getDataInfo('userInfo')).toMatchObject({ bsuc: false })
  await saveDataInfo('userInfo', { usercode: 'li', password: 'first' })
  await saveDataInfo('userInfo', { usercode: `o'"hara`, password: `it's` })
  // One row is left, but its number is 2: the first was deleted and its number isn't used again.
  // The quotes in the name come back whole because values are bound.
  expect(await rows('userInfo')).toMatchObject([{ list: 2, name: `o'"hara`, dentity: `<it's>` }])
  for (const bytes of files.values()) expect(new TextDecoder().decode(bytes)).not.toContain(`it's`)
  await clearTable('userInfo')
  expect(await rows('userInfo')).toEqual([])
  expect(stored('dentity')).toBe('')
})

test('a save that fails keeps what was there', async () => {
  expect(await rows('urlInfo')).toEqual([])
  await saveDataInfo('urlInfo', { remind: '1' })
  const { execute } = device.database
  const failing = vi.spyOn(device.database, 'execute').mockImplementation(async (file, sql, values) => {
    // By now the delete has run in the same transaction, so the old row survives only if that is
    // undone.
    if (sql.startsWith('insert')) throw new Error('disk full')
    return execute(file, sql, values)
  })
  expect(await saveDataInfo('urlInfo', { remind: '0' })).toEqual({
    bsuc: false,
    data: new Error('disk full'),
  })
  failing.mockRestore()
  expect(await rows('urlInfo')).toMatchObject([{ url: 'http://erp/', remind: '1' }])
})

test('favourites: uses at the same time wait for each other, the newest come first', async () => {
  const add = (id: string) =>
    useStore(async () => {
      await sqllist.myfunInfoSQL()
      return sqllist.addFunInformation({ id, name: id })
    })
  // All three start at once on the same file, and `inTurn` keeps one from closing it under
  // another.
  await Promise.all(['a', 'b', 'c'].map(add))
  await clearTable('userFun', { id: 'b' })
  expect(await rows('userFun')).toMatchObject([{ id: 'c' }, { id: 'a' }])
})

test('names that are no table or column never reach a statement', async () => {
  await saveDataInfo('urlInfo', { remind: '1' })
  const injected = 'urlInfo" where 1=1; --' as Table
  expect(await clearTable(injected)).toMatchObject({ bsuc: false })
  // The value doesn't matter here: the column name is refused before anything runs.
  expect(await clearTable('urlInfo', { '1=1 or "id"': '' })).toMatchObject({ bsuc: false })
  expect(await rows('urlInfo')).toHaveLength(1)
})
