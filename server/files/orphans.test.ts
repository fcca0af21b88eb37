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

const call = async (name: string, values: Record<string, string>) =>
  (await ask(name, values, signIn('chenhai'))).json<{ bsuc: boolean }>()

it('removes old files that nothing names, and no others', async () => {
  const [saved, drafted, inComment] = [randomUUID(), randomUUID(), randomUUID()]
  const cell = await upload(randomUUID(), 'order', 'cdrawing')
  const draftedCell = await upload(randomUUID(), 'order', 'cdrawing')
  const kept = [
    cell,
    draftedCell,
    await upload(saved),
    await upload(drafted),
    await upload('SO-1'),
    await upload(randomUUID(), ''),
    await upload(inComment),
  ]
  const lost = [await upload(randomUUID()), await upload(randomUUID(), 'order', 'cdrawing')]
  const body = JSON.stringify({ order_lines: [{ cproduct: 'P0101', cdrawing: `${cell}.png` }] })
  const head = JSON.stringify({ vofileid: saved })
  expect(await call('sysrun_savevodata', { vo: 'order', head, body })).toMatchObject({ bsuc: true })
  const data = JSON.stringify({ vofileid: drafted, order_lines: [{ cdrawing: `${draftedCell}.png` }] })
  expect(await call('sysrun_savetempdata', { formid: 'order', data })).toMatchObject({ bsuc: true })
  db.run(
    "insert into comments (target, record_key, writer, content, created) values ('order', 'x', 'lina', ?, '')",
    `<img src="/file/GetAttFile?fileid=${inComment}">`,
  )
  const unknown = await keep()
  const stored = () => readdirSync(join(folder, 'files/stored')).map((name) => name.slice(0, -4))

  await removeOrphans(db, folder, inDays(30))
  expect(stored().sort()).toEqual([...kept, ...lost, unknown.id].sort())
  await removeOrphans(db, folder, inDays(36))
  expect(stored().sort()).toEqual([...kept].sort())
  expect(db.all('select id from files').map(({ id }) => id)).toEqual(expect.arrayContaining(kept))
  expect(db.all('select id from files')).toHaveLength(kept.length)
})
