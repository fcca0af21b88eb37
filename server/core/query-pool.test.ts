import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { afterAll, expect, test } from 'vitest'
import { databaseFile, openDatabase } from './database'
import { createQueryPool, type QueryLimits } from './query-pool'

const folder = mkdtempSync(join(tmpdir(), 'queries-'))
const schema = 'create table notes (id integer primary key, body text)'
const db = openDatabase(folder, schema)
afterAll(() => {
  db.close()
  rmSync(folder, { recursive: true })
})

const numbers = 'with recursive numbers (n) as (select 1 union all select n + 1 from numbers)'
const endless = `${numbers} select count(*) from numbers`
const read = (text: string, limits?: Partial<QueryLimits>) =>
  db.queries.read({ code: 'a' }, { text, values: [] }, limits)

test.each([
  [endless, { mostTime: 300 }, '用时太长'],
  [`${numbers} select n from notes, numbers`, { mostRows: 500 }, '数据量过大'],
  [`${numbers} select printf('%.9000c', 'x') from notes, numbers`, { mostSize: 900_000 }, '数据量过大'],
  ['select length(randomblob(900000000))', {}, '数据量过大'],
  [`${numbers} select x'41' from notes, numbers`, {}, '二进制'],
  ['delete from notes returning id', {}, 'readonly'],
])('ends %s, and the next query sees what was saved since', async (text, limits, message) => {
  db.run("insert into notes (body) values ('before')")
  await expect(read(text, limits)).rejects.toThrow(message)
  const { id } = db.run("insert into notes (body) values ('after')")
  expect(await read('select max(id) as id from notes')).toEqual([{ id }])
})

test('a text that the database library gives up on ends its query alone', async () => {
  const pool = createQueryPool(databaseFile(folder), 'ignore')
  const ask = (text: string) => pool.read({ code: 'a' }, { text, values: [] })
  await expect(ask("select cast(x'ff' as text)")).rejects.toThrow('无法识别的文字')
  expect(await ask('select 1 as n')).toEqual([{ n: 1 }])
  pool.close()
})

test('a query that was explained before sees what was saved since', async () => {
  const count = 'select count(*) as n from notes'
  const counts = []
  for (let round = 0; round < 3; round++) {
    await read(`explain ${count}`)
    counts.push(...(await read(count)).map(({ n }) => Number(n)))
    db.run("insert into notes (body) values ('more')")
  }
  const [first = 0] = counts
  expect(counts).toEqual([first, first + 1, first + 2])
})

test('the module that changes rows is loaded once', async () => {
  const module = join(folder, 'change.mts')
  writeFileSync(module, 'let used = 0\nexport default () => ({ wash: () => [++used] })')
  const change = { module: pathToFileURL(module).href, settings: null, columns: ['n'] }
  const tables = [{ name: 't', text: 'select 1', values: [], file: databaseFile(folder), change }]
  const ask = () => db.queries.read({ code: 'a' }, { text: 'select n from t', values: [], tables })
  expect([await ask(), await ask()]).toEqual([[{ n: 1 }], [{ n: 2 }]])
})

test('others are answered while one person asks for every runner', async () => {
  const own = openDatabase(folder, schema)
  let ended = 0
  const hostile = Array.from({ length: 20 }, () =>
    own.queries.read({ code: 'hostile' }, { text: endless, values: [] }).catch(() => ended++),
  )
  expect(await own.queries.read({ code: 'other' }, { text: 'select ? as n', values: [1] })).toEqual([
    { n: 1 },
  ])
  expect(ended).toBe(0)
  own.close()
  await Promise.all(hostile)
})

test('a runner in an endless query ends with a server that is killed', async () => {
  const script = `
    const { createQueryPool } = await import(${JSON.stringify(new URL('query-pool.ts', import.meta.url))})
    const pool = createQueryPool(${JSON.stringify(join(folder, 'platform.db'))})
    await pool.read({ code: 'a' }, { text: 'select 1', values: [] })
    pool.read({ code: 'a' }, { text: ${JSON.stringify(endless)}, values: [] })
    setImmediate(() => process.kill(process.pid, 'SIGKILL'))`
  const server = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', script])
  server.stderr.resume()
  // Runners share the server's error stream, which closes with the last of them.
  expect(await once(server, 'close')).toEqual([null, 'SIGKILL'])
})
