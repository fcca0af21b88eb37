/*
 * Starts a test server with two stored forms and checks that what a person keeps for a grid, be it
 * columns, filters or filter solutions, belongs to one form and follows later changes to that
 * form's design. Requests go out as one signed-in person, while rows from before forms counted are
 * put straight into the database. The tests share that database and run in order, so two of them
 * empty grid_layouts first.
 */
import { afterAll, expect, it } from 'vitest'
import { storeFormFile } from '../setup/form-files'
import { startTestServer } from '../testing'
import { assignToForms } from './kept-for-grids'

const server = startTestServer()
afterAll(server.stop)
const { db, ask, signIn } = server
const chenhai = signIn('chenhai')

const grid = (key: string) => ({ type: 'table', name: 'table', key, cols: [] })
/**
 * 'copied' stands in both forms, so its key alone can't tell which is meant, while 'own' can. 'k7'
 * stands in one form too, but a key of k and digits is not resolved to a form.
 */
const forms = { clients: ['own', 'copied', 'k7'], devices: ['copied'] }
for (const [id, keys] of Object.entries(forms))
  storeFormFile(db, id, { title: id, design: { form: {}, list: keys.map(grid) } })

const call = async (name: string, values: Record<string, string>) =>
  (await ask(name, values, chenhai)).json<unknown>()

/** What a person keeps for a grid: how it is stored, and what is read of it. */
const kinds = [
  {
    save: 'saveuserdefcolumndata',
    read: 'getuserdefcolumndata',
    sent: (name: string) => ({ data: JSON.stringify([{ name }]) }),
  },
  {
    save: 'saveuserdeffilter',
    read: 'getuserdeffilter',
    sent: (name: string) => ({ data: JSON.stringify([{ name }]) }),
  },
  {
    save: 'sysrun_savefiltersolution',
    read: 'sysrun_getfiltersolution',
    sent: (name: string, gridkey: string) => ({
      data: JSON.stringify({ name, gridkey, bpublic: '1', items: [] }),
    }),
  },
]

it.each(kinds)('$save keeps it for the grid of one form', async ({ save, read, sent }) => {
  const store = (name: string, place: { gridkey: string; formid?: string }) =>
    call(save, { ...place, ...sent(name, place.gridkey) })
  // Where nothing is kept, match gives null and not an empty list.
  const kept = async (gridkey: string, formid?: string) =>
    JSON.stringify(await call(read, { gridkey, ...(formid && { formid }) })).match(/(?<="name":")\w+/g)

  await store('a', { gridkey: 'copied', formid: 'clients' })
  await store('b', { gridkey: 'copied', formid: 'devices' })
  expect([await kept('copied', 'clients'), await kept('copied', 'devices')]).toEqual([['a'], ['b']])
  // With two candidates the form stays empty, and nothing is stored under that yet.
  expect(await kept('copied')).toBeNull()

  // Clients that know no form mean the only one with such a grid, and else find what they have stored.
  await store('c', { gridkey: 'own' })
  // This gets a row of its own with an empty form, so 'a' and 'b' stay as they are.
  await store('d', { gridkey: 'copied' })
  expect([await kept('own', 'clients'), await kept('own'), await kept('copied')]).toEqual([
    ['c'],
    ['c'],
    ['d'],
  ])
  expect(await kept('copied', 'clients')).toEqual(['a'])
})

it('gives what was kept before to every form where it showed, unless something newer is there', async () => {
  // Rows left by the test above would count as newer and win over the '[1]' inserted below.
  db.run('delete from grid_layouts')
  for (const key of ['own', 'copied', 'k7'])
    db.run("insert into grid_layouts (person, grid, layout) values ('chenhai', ?, '[1]')", key)
  // assignToForms leaves a place that is taken alone, so this outlasts the older '[1]'.
  db.run(
    "insert into grid_layouts (person, form, grid, layout) values ('chenhai', 'devices', 'copied', '[2]')",
  )
  assignToForms(db)
  expect(await call('sysrun_formdata', { formid: 'clients' })).toMatchObject({
    result2: { own: '[1]', copied: '[1]', k7: '[1]' },
  })
  expect(await call('sysrun_formdata', { formid: 'devices' })).toMatchObject({ result2: { copied: '[2]' } })
})

it('a border that is dragged changes nothing that another tab has arranged', async () => {
  const place = { gridkey: 'own', formid: 'clients' }
  const store = (columns: object[], more = {}) =>
    call('saveuserdefcolumndata', { ...place, data: JSON.stringify(columns), ...more })
  const [a, b] = ['a', 7].map((field, sortindex) => ({ field, sortindex, width: 100 }))
  await store([
    { ...a, sortindex: 1 },
    { field: 'added', sortindex: 0 },
  ])
  const dragged = [
    { ...a, width: 150 },
    { ...b, width: 160 },
    { field: 'deleted', useradded: true, width: 170 },
  ]
  // Each call sends the tab's whole outdated layout, but only the named column's width counts: 'a'
  // gets 150 and keeps sortindex 1. Column 7 isn't stored yet, so the first call adds it and the
  // second finds it instead of adding a twin. 'deleted' is useradded and no longer stored, so it
  // doesn't come back.
  for (const resized of ['a', '7', '7', 'deleted']) await store(dragged, { resized })
  expect(await call('getuserdefcolumndata', place)).toEqual([
    { field: 'a', sortindex: 1, width: 150 },
    { field: 'added', sortindex: 0 },
    { field: 7, width: 160 },
  ])
  // The other tab has taken back all that it had changed.
  await store([])
  // The layout is empty now, so 7 is added alone; the 150 sent for 'a' is ignored.
  await store(dragged, { resized: '7' })
  expect(await call('getuserdefcolumndata', place)).toEqual([{ field: 7, width: 160 }])
})

it('a layout follows what a designer changes later, also one that names every column', async () => {
  const formid = 'lines'
  const save = (...cols: object[]) => {
    const list = [{ type: 'table', name: 'table', key: 'g', cols }]
    const sent = { formid, formctl: JSON.stringify({ form: {}, list }), btnstatus: '[]' }
    return server.ask('vue_savedesignmodel', sent, signIn('sheji'))
  }
  const [part, price, note] = ['part', 'price', 'note'].map((field, index) => ({
    key: index + 1,
    field,
    width: 100,
  }))
  await save({ ...part }, { ...price }, { ...note, visible: false })
  const layout = [
    { field: 1, visible: false, width: 100, sortindex: 0 },
    { field: 2, visible: true, width: 150, sortindex: 1 },
    { field: 3, visible: false, width: 100, sortindex: 2 },
  ]
  await call('saveuserdefcolumndata', { gridkey: 'g', formid, data: JSON.stringify(layout) })
  // The part column is found again by its key 1, though its field is now 'piece'. Note was hidden
  // in the layout just as in the former design, so its record is dropped and it becomes visible
  // with the new one.
  await save({ ...note, visible: true }, { ...part, field: 'piece' }, { ...price })
  expect(await call('getuserdefcolumndata', { gridkey: 'g', formid })).toEqual([
    { field: 1, key: 1, visible: false },
    { field: 2, key: 2, width: 150 },
  ])
})

it('a grid that nobody has arranged is said to have no layout, so that its page need not ask', async () => {
  db.run('delete from grid_layouts')
  expect(await call('sysrun_formdata', { formid: 'devices' })).toMatchObject({ result2: { copied: '[]' } })
})
