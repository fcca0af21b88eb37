/*
 * Runs the removal of unnamed uploads against a test server, with the date handed in so that weeks
 * pass at once. Files are stored and given rows directly, then named through saved records, a
 * draft and a comment, or left unnamed. Four runs follow, at days 0, 30, 36 and 66, and the stored
 * files are compared after the last three. The order matters: each run notes what is unnamed at
 * its date, and later runs count from there.
 */
import { randomUUID } from 'node:crypto'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { afterAll, expect, it } from 'vitest'
import { startTestServer } from '../testing'
import { removeOrphans } from './orphans'
import { fileStore } from './store'

const { db, folder, ask, signIn, stop } = startTestServer()
afterAll(stop)

const store = fileStore(join(folder, 'files'))
/**
 * Stores the content only. Without the row that `upload` adds, the file is unknown to the
 * database.
 */
const keep = async () => store.keep(await store.receive(Readable.from(['x'])), 'a.png')
const inDays = (days: number) => new Date(Date.now() + days * 24 * 3600_000)

async function upload(key: string, model = 'order', field = ''): Promise<string> {
  const { id, storedName, size } = await keep()
  db.run(
    `insert into files (id, stored_name, name, size, model, record_key, field, maker, created)
     values (?, ?, 'a.png', ?, ?, ?, ?, 'chenhai', ?)`,
    ...[id, storedName, size, model, key, field],
    new Date().toISOString(),
  )
  return id
}

const keyOf = (id = '') =>
  db.one<{ key: string }>('select record_key as key from files where id = ?', id)?.key

const call = async <Result>(name: string, values: Record<string, string>) =>
  (await ask(name, values, signIn('chenhai'))).json<{ result: Result }>()

it('removes files that nothing has named for weeks, and no others', async () => {
  const keys = Array.from({ length: 5 }, () => randomUUID())
  const [saved = '', drafted = '', inField = '', inRow = '', released = ''] = keys
  const cell = await upload(randomUUID(), 'order', 'cdrawing')
  const draftedCell = await upload(randomUUID(), 'order', 'cdrawing')
  const inComment = await upload(randomUUID())
  const kept = [
    ...[cell, draftedCell, inComment],
    await upload(saved),
    await upload(drafted),
    await upload(inField, 'order', 'caddress'),
    await upload(inRow, 'order', 'cdrawing'),
    await upload('SO-1'),
    await upload(randomUUID(), ''),
  ]
  const lost = [await upload(randomUUID()), await upload(randomUUID(), 'order', 'cdrawing')]
  // One line names its file by id with an extension, the other by the key it is filed under.
  const rows = [`${cell}.png`, inRow].map((cdrawing) => ({ cproduct: 'P0101', cdrawing }))
  const save = async (head: object) => {
    const values = { vo: 'order', head: JSON.stringify(head), body: JSON.stringify({ order_lines: rows }) }
    return (await call<{ KeyID: string }>('sysrun_savevodata', values)).result.KeyID
  }
  await save({ vofileid: saved, caddress: inField })
  const data = JSON.stringify({ vofileid: drafted, order_lines: [{ cdrawing: `${draftedCell}.png` }] })
  await call('sysrun_savetempdata', { formid: 'order', data })
  db.run(
    "insert into comments (target, record_key, writer, content, created) values ('order', 'x', 'lina', ?, '')",
    `<img src="/file/GetAttFile?fileid=${inComment}">`,
  )
  const unknown = await keep()
  // Of a record whose key the log still has, and in a field that gets another file.
  const removed = [await upload(released), await upload(randomUUID(), 'order', 'caddress')]
  const key = await save({ vofileid: released, caddress: keyOf(removed[1]) })
  const late = await upload(randomUUID(), 'order', 'caddress')
  // Cutting the four characters of ".png" leaves the id, so stored names compare directly with
  // what `upload` gives.
  const stored = () => readdirSync(join(folder, 'files/stored')).map((name) => name.slice(0, -4))

  await removeOrphans(db, folder, inDays(0))
  // Deleted only after the first run, so the two files in `removed` count as unnamed from day 30,
  // not from day 0.
  await ask('sysrun_deletevo', { vo: 'order', key }, signIn('admin'))
  await removeOrphans(db, folder, inDays(30))
  expect(stored().sort()).toEqual([...kept, ...lost, ...removed, late, unknown.id].sort())
  // Somebody had the form open all the time.
  await save({ caddress: keyOf(late) })
  // The limit is now day 1. Those in `lost`, noted on day 0, go; `late` was noted then too, but
  // the new record names it again.
  await removeOrphans(db, folder, inDays(36))
  expect(stored().sort()).toEqual([...kept, ...removed, late].sort())
  // The limit is day 31, just past the day 30 on which `removed` was noted.
  await removeOrphans(db, folder, inDays(66))
  expect(stored().sort()).toEqual([...kept, late].sort())
  // The one more is `late`.
  expect(db.all('select id from files')).toHaveLength(kept.length + 1)
})
