/*
 * Runs the file store on a real temporary folder and checks what lies on the disk after each step.
 * Pieces go through `receive` and then `join`, as an upload would send them. The tests share one
 * store and its `incoming` folder, so what one leaves there is still present in the next.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { afterAll, expect, it } from 'vitest'
import { fileStore } from './store'

const folder = mkdtempSync(join(tmpdir(), 'files-'))
const store = fileStore(folder)
afterAll(() => rmSync(folder, { recursive: true }))

const waiting = () => readdirSync(join(folder, 'incoming'))

async function send(upload: string, index: number, count: number, content = `<${index}>`) {
  const received = await store.receive(Readable.from([content]))
  return store.join({ received, upload, index, count })
}

it('joins pieces that arrive at once in any order, for one caller only', async () => {
  // Piece 11 arrives early and 5 last, so a join in order of arrival, or by names sorted as text,
  // would give another content than the expected one.
  const order = [4, 0, 11, 7, 2, 9, 1, 10, 3, 8, 6, 5]
  const [first, second] = await Promise.all([
    Promise.all(order.map((index) => send('a', index, 12))),
    Promise.all(order.map((index) => send('b', index, 12, `[${index}]`))),
  ])
  const wholes = [first, second].map((results) => results.filter((path) => path !== undefined))
  expect(wholes.map((paths) => paths.length)).toEqual([1, 1])
  expect(readFileSync(wholes[0]?.[0] ?? '', 'utf8')).toBe('<0><1><2><3><4><5><6><7><8><9><10><11>')
  expect(readFileSync(wholes[1]?.[0] ?? '', 'utf8')).toBe('[0][1][2][3][4][5][6][7][8][9][10][11]')

  const stored = await store.keep(wholes[0]?.[0] ?? '', '合同 (终稿).v2.PDF')
  // Ten pieces of three characters and two of four make 38 bytes. The extension is the last one of
  // the original name, in lower case.
  expect(stored).toMatchObject({ storedName: `${stored.id}.pdf`, size: 38 })
  expect(readFileSync(store.pathOf(stored.storedName) ?? '', 'utf8')).toMatch(/^<0>/)
  await store.drop(wholes[1]?.[0] ?? '')
  expect(waiting()).toEqual([])
})

it('waits for a missing piece, even when another comes twice', async () => {
  expect(await send('c', 0, 3)).toBeUndefined()
  // This second piece fills the same place as the next one, so two places are taken, not three,
  // and the later content wins.
  expect(await send('c', 2, 3, 'broken')).toBeUndefined()
  expect(await send('c', 2, 3)).toBeUndefined()
  expect(readFileSync((await send('c', 1, 3)) ?? '', 'utf8')).toBe('<0><1><2>')
})

it('leaves nothing of a stream that breaks off, and clears away what nobody finished', async () => {
  // The test before left its joined file in `incoming`. A time 25 hours ahead makes it older than
  // the 24 hours that `sweep` allows.
  await store.sweep(new Date(Date.now() + 25 * 3600_000))
  const broken = Readable.from(
    (function* () {
      yield 'half'
      throw new Error('connection lost')
    })(),
  )
  await expect(store.receive(broken)).rejects.toThrow('connection lost')
  expect(waiting()).toEqual([])
  await send('d', 0, 2)
  await store.sweep(new Date())
  expect(waiting()).toHaveLength(1)
  await store.sweep(new Date(Date.now() + 25 * 3600_000))
  expect(waiting()).toEqual([])
})

it.each(['../platform.db', '', 'a.pdf', '00000000-0000-0000-0000-000000000000/../../x'])(
  'knows no stored file %j',
  (name) => {
    expect(store.pathOf(name)).toBeUndefined()
    expect(store.pathOfReceived(name)).toBeUndefined()
  },
)
