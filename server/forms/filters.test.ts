/*
 * Asks a running test server as several signed-in people and compares the answers, to pin down who
 * may see, change and delete filter solutions, named filter values and grid layouts. The tests
 * share one server and its data, so they keep apart by grid keys such as "again" and "left", or
 * delete what they made. Repeated saves name their try in one of two ways, by the fields newid and
 * attempt or by a request header. The last test marks a person as gone, which stays so on the
 * shared server.
 */
import { afterAll, expect, it } from 'vitest'
import { requestHeader } from '../../common/request-names'
import { startTestServer } from '../testing'

const server = startTestServer()
const { ask, signIn } = server
afterAll(server.stop)

const chenhai = signIn('chenhai')
const zhangwei = signIn('zhangwei')
const call = async (name: string, values: Record<string, string>, person = chenhai) =>
  (await ask(name, values, person)).json<{ bsuc: boolean; result: unknown }>()

it('lets owners change their filter solutions and others use those that are shared', async () => {
  // Whatever a test gives in `solution` takes the place of the defaults. The fields in `tries` go
  // beside the data and not into it, where the operation looks for them.
  const save = async (solution: object, person = chenhai, tries = {}) => {
    const data = JSON.stringify({
      name: 'n',
      gridkey: 'g',
      bdefault: '0',
      bpublic: '0',
      items: [],
      ...solution,
    })
    return call('sysrun_savefiltersolution', { data, name: 'n', ...tries }, person)
  }
  // An empty id asks for a new solution, so the answer is the id that the server made up. The
  // steps below work on this one solution.
  const id = (await save({ id: '', name: 'first' }, chenhai, { newid: 'a', attempt: '1' })).result as string
  // Changed and saved again after a lost answer.
  expect((await save({ id: '' }, chenhai, { newid: 'a', attempt: '2' })).result).toBe(id)
  // One entry with the name "n" shows that the second attempt wrote over "first" and added nothing
  // beside it.
  expect((await call('sysrun_getfiltersolution1', { gridkey: 'g' })).result).toEqual([
    { id, cname: 'n', bdefault: '0' },
  ])
  const read = async (person = chenhai) =>
    (await call('sysrun_getfiltersolutionbykey', { key: id }, person)).result as { cdata: string }[]
  // The client sent an empty id, yet the stored record holds the real one, because the save writes
  // it in.
  expect(JSON.parse((await read())[0]?.cdata ?? '')).toMatchObject({ id, gridkey: 'g' })
  expect(await read(zhangwei)).toEqual([])
  expect((await call('sysrun_getfiltersolution1', { gridkey: 'g' }, zhangwei)).result).toEqual([])

  expect((await save({ id, name: 'shared', bpublic: '1', bdefault: '1' })).result).toBe(id)
  expect((await call('sysrun_getfiltersolution1', { gridkey: 'g' })).result).toMatchObject([
    { bdefault: '1' },
  ])
  // The owner has just made it their default with "1". Others get "0" for the same solution.
  expect((await call('sysrun_getfiltersolution1', { gridkey: 'g' }, zhangwei)).result).toEqual([
    { id, cname: 'shared', bdefault: '0' },
  ])
  expect((await call('sysrun_getfiltersolution', { gridkey: 'g' }, zhangwei)).result).toMatchObject([
    { id, cusercode: 'chenhai', data: { name: 'shared' } },
  ])
  // Sharing lets others read, not write. The owner's delete comes last and leaves the grid "g"
  // without solutions.
  expect(await save({ id, name: 'taken' }, zhangwei)).toMatchObject({ bsuc: false })
  expect(await call('sysrun_delfiltersolution', { key: id }, zhangwei)).toMatchObject({ bsuc: false })
  expect(await call('sysrun_delfiltersolution', { key: id })).toMatchObject({ bsuc: true })
})

it('saves a solution as it was once more, although it was something else meanwhile', async () => {
  // Here the request header names the try: "p-1 1" and "p-1 2" are two tries of one save.
  const save = async (name: string, id: string, request: string) => {
    const data = JSON.stringify({ id, name, gridkey: 'again', items: [] })
    const named = { ...chenhai, [requestHeader]: request }
    return (await ask('sysrun_savefiltersolution', { data }, named)).json<{ result: string }>().result
  }
  const id = await save('new', '', 'p-1 1')
  expect(await save('new', '', 'p-1 2')).toBe(id)
  await save('a', id, 'p-2 1')
  await save('b', id, 'p-3 1')
  // The save has an id, so its repeat is carried out anew and the name goes from a to b and back
  // to a. Repeating only the earlier answer would leave b.
  await save('a', id, 'p-2 2')
  expect((await call('sysrun_getfiltersolution1', { gridkey: 'again' })).result).toMatchObject([
    { id, cname: 'a' },
  ])
})

it('keeps named filter values for their person alone', async () => {
  // These operations answer with the bare list, so it is compared with the whole answer and not
  // with a `result`.
  const sets = [{ name: 'mine', data: [{ name: 'city', value: 'Suzhou' }] }]
  await call('saveuserdeffilter', { gridkey: 'g', data: JSON.stringify(sets) })
  expect(await call('getuserdeffilter', { gridkey: 'g' })).toEqual(sets)
  expect(await call('getuserdeffilter', { gridkey: 'g' }, zhangwei)).toEqual([])
})

// Each case breaks one rule: no items, an item that is null, no name, a name of 1001 characters,
// 501 conditions that are fine one by one, and a comparison that is a number. The last two send a
// record where a list belongs, and a list with null in it.
it.each([
  ['sysrun_savefiltersolution', { name: 'n', gridkey: 'g', bpublic: '1' }],
  ['sysrun_savefiltersolution', { name: 'n', gridkey: 'g', items: [null] }],
  ['sysrun_savefiltersolution', { gridkey: 'g', items: [] }],
  ['sysrun_savefiltersolution', { name: 'n'.repeat(1001), gridkey: 'g', items: [] }],
  ['sysrun_savefiltersolution', { name: 'n', gridkey: 'g', items: Array(501).fill({ field: 'a' }) }],
  ['sysrun_savefiltersolution', { name: 'n', gridkey: 'g', items: [{ field: 'a', compare: 7 }] }],
  ['saveuserdeffilter', { name: 'no list' }],
  ['saveuserdefcolumndata', [null]],
])('%s refuses %j, which no client could show', async (name, data) => {
  expect(await call(name, { gridkey: 'g', data: JSON.stringify(data) })).toMatchObject({ bsuc: false })
})

it('keeps a layout for its person alone, until they clear it', async () => {
  const layout = [{ field: 'a', width: 80, displayFormula: 'return 1' }]
  await call('saveuserdefcolumndata', { gridkey: 'g', data: JSON.stringify(layout) })
  expect(await call('getuserdefcolumndata', { gridkey: 'g' }, zhangwei)).toEqual([])
  // Another person clears the same grid first, which must leave the layout of its owner as it was.
  await call('clearuserdefcolumndata', { gridkey: 'g' }, zhangwei)
  expect(await call('getuserdefcolumndata', { gridkey: 'g' })).toEqual(layout)
  await call('clearuserdefcolumndata', { gridkey: 'g' })
  expect(await call('getuserdefcolumndata', { gridkey: 'g' })).toEqual([])
  // Every plain object inherits a property of this name, so a careless lookup by grid key would
  // find a function here instead of nothing.
  expect(await call('getuserdefcolumndata', { gridkey: 'constructor' })).toEqual([])
})

it('lets administrators alone change what somebody shares who has left', async () => {
  const solution = { name: 'old', gridkey: 'left', bpublic: '1', items: [] }
  const save = (id: unknown, person: typeof chenhai) =>
    call('sysrun_savefiltersolution', { data: JSON.stringify({ ...solution, id }) }, person)
  const admin = signIn('admin')
  // She has to sign in and save before the update below marks her as gone.
  const { result: id } = await save('', signIn('lina'))
  expect(await save(id, admin)).toMatchObject({ bsuc: false })
  server.db.run("update people set kind = 'gone' where code = 'lina'")
  expect(await save(id, chenhai)).toMatchObject({ bsuc: false })
  // The administrator is named as the owner before they have saved anything, because they may
  // change it now.
  expect((await call('sysrun_getfiltersolution', { gridkey: 'left' }, admin)).result).toMatchObject([
    { id, cusercode: 'admin' },
  ])
  // This save also makes the administrator its owner, so the delete after it is one of their own
  // solution.
  expect(await save(id, admin)).toMatchObject({ bsuc: true, result: id })
  expect(await call('sysrun_delfiltersolution', { key: String(id) }, admin)).toMatchObject({ bsuc: true })
})
