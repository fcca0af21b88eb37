/*
 * Tests the list of designs and the making of new ones through the operations of one running
 * server. `call` signs a person in and sends an operation, and `list` builds on it for searches.
 * The tests share one company, so they look for codes of their own and what they store stays
 * there. Some rows go straight into the database, where an operation could not set the time or the
 * missing title that a test needs.
 */
import { afterAll, expect, it } from 'vitest'
import { designKinds, type DesignKind, type DesignPage } from '../../common/designs'
import { startTestServer } from '../testing'

const server = startTestServer()
const { db } = server
afterAll(server.stop)

interface Answer {
  bsuc: boolean
  msg: string
  result: DesignPage
}

/**
 * `sheji` is a designer without the right of an administrator, which makes the default caller fit
 * for whatever designers may do.
 */
const call = async (name: string, values: Record<string, string>, person = 'sheji') =>
  (await server.ask(name, values, server.signIn(person))).json<Answer>()
/**
 * `values` comes last, so a test can replace the default order.
 */
const list = async (values: Record<string, string> = {}, person?: string) =>
  (await call('sysrun_getdesigns', { order: 'saved', descending: '1', ...values }, person)).result

it('lists every kind of design, for designers alone', async () => {
  const kindsFor = async (person: string) => Object.keys((await list({}, person)).counts).sort()
  const all = Object.keys(designKinds).sort()
  expect(await kindsFor('admin')).toEqual(all)
  expect(await kindsFor('sheji')).toEqual(all.filter((kind) => kind !== 'frame'))
  // One set of values serves both operations, so the refusal comes from the person and not from a
  // missing field.
  for (const name of ['sysrun_getdesigns', 'sysrun_newdesign']) {
    const sent = { order: 'saved', kind: 'task', code: 'night', title: '夜间' }
    expect(await call(name, sent, 'sunyue')).toMatchObject({ bsuc: false })
  }
})

it('finds a design by name or code, and leaves none out between its pages', async () => {
  // These 120 rows agree in title and time. Their order rests on the code alone, and without that
  // tie-break a row could show up on two pages or on none.
  for (let n = 1; n <= 120; n++) {
    db.run("insert into forms (id, title, saved) values (?, ?, '2026-05-01 08:00:00')", `Visit_${n}`, '拜访')
  }
  // With neither time nor title it sorts behind the other 120 when the newest come first, so it
  // must be the last row of page 3.
  db.run("insert into forms (id) values ('plain_visit')")
  const pages = await Promise.all(['1', '2', '3'].map((page) => list({ search: 'visit', page })))
  const codes = pages.flatMap(({ rows }) => rows.map(({ code }) => code))
  expect(new Set(codes).size).toBe(121)
  expect(pages[0]?.counts).toEqual({ form: 121 })
  expect(pages[2]?.rows.at(-1)).toMatchObject({ code: 'plain_visit', title: '' })
  await call('sysrun_editform', { formid: 'stock_list' })
  expect((await list({ search: 'stock_list' })).rows).toMatchObject([{ holder: '沈若溪' }])
  // The title is found in 120 rows; `plain_visit` has none and drops out.
  expect((await list({ search: '拜访', kind: 'form' })).counts).toEqual({ form: 120 })
  // A small `ü` has to find the capital one, which SQLite's own `lower` and `like` do not manage
  // beyond ASCII.
  db.run("insert into forms (id, title) values ('overview', 'Übersicht')")
  expect((await list({ search: 'übers', kind: 'form' })).rows).toMatchObject([{ code: 'overview' }])
})

it.each<[DesignKind, opening: string, key: string, person?: string]>([
  ['process', 'sysrun_getpro', 'code'],
  ['task', 'sysrun_getproflow', 'code'],
  ['map', 'sysrun_getflowmap', 'flowcode'],
  ['rules', 'sysrun_getruleflow', 'flowcode'],
  ['frame', 'vue_getmainform', 'key', 'admin'],
])(
  'a new %s is in the list at once and can be opened; nobody takes its code again',
  async (kind, opening, key, person) => {
    const code = `new_${kind}`
    const begin = () => call('sysrun_newdesign', { kind, code, title: '季度盘点', model: 'order' }, person)
    // A person is given just for the kind that designers may not make. The default caller tries
    // first and must leave nothing behind, or the next `begin` would find the code taken.
    if (person) {
      const sent = { kind, code, title: '季度盘点' }
      expect((await call('sysrun_newdesign', sent)).msg).toContain('没有使用这项功能的权限')
    }
    expect(await begin()).toMatchObject({ bsuc: true })
    // A frame has no state in the list, so nothing is expected of it there.
    const state = person ? {} : { state: 'undrawn', saver: '沈若溪' }
    const listed = { kind, code, title: '季度盘点', ...state }
    expect((await list({ search: code }, person)).rows).toMatchObject([listed])
    expect(await call(opening, { [key]: code, design: '1' }, person)).toMatchObject({ bsuc: true })
    expect(await begin()).toMatchObject({ bsuc: false })
  },
)

type Making = [what: string, operation: string, name: (name: string) => Record<string, string>]
const begins = (kind: DesignKind): Making => [
  kind,
  'sysrun_newdesign',
  (name) => ({ kind, code: name, title: name, model: 'order' }),
]

it.each<Making>([
  ['copy', 'sysrun_copyform', (newformname) => ({ formid: 'customer', newformname })],
  begins('process'),
  begins('task'),
  begins('map'),
  begins('rules'),
  begins('frame'),
  ['process by its header', 'sysrun_savepro', (name) => ({ code: name, name, stamp: '0' })],
])('a %s is made once, under the name of the last try', async (what, operation, name) => {
  // `newid` stays the same over the tries and `attempt` counts them, which is how the server knows
  // a repeated try from a new design.
  const attempt = (text: string, count: number) =>
    call(operation, { ...name(`once-${what}-${text}`), newid: what, attempt: String(count) }, 'admin')
  // `entries()` counts from 0, so the tries are 1, 2 and 3. The third repeats the name of the
  // second and still has to succeed.
  for (const [count, text] of ['first', 'second', 'second'].entries())
    expect(await attempt(text, count + 1)).toMatchObject({ bsuc: true })
  // Held up on its way.
  await attempt('first', 1)
  // Try 1 arrives after try 3. It must neither bring back the first name nor add a second design.
  const found = await list({ search: `once-${what}-` }, 'admin')
  expect(found.rows.map(({ title }) => title)).toEqual([`once-${what}-second`])
})

it('tells of each approval flow whether it is drawn and published', async () => {
  const stateOf = async () => (await list({ kind: 'approval', search: 'request' })).rows[0]?.state
  expect(await stateOf()).toBe('published')
  await call('editflow', { key: 'request' })
  expect(await stateOf()).toBe('saved')
  db.run("delete from flow_drafts where model = 'request'")
  // With its draft deleted and its published flow moved to another model, the model has nothing
  // left to show, yet it stays in the list.
  db.run("update flows set model = 'gone' where model = 'request'")
  expect(await stateOf()).toBe('undrawn')
})
