// @vitest-environment happy-dom
import '@/lib/test-page'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { decode } from '@/lib/encoding'
import { alertBox } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { toasts } from '@/lib/testing'
import type { HostOptions } from '@/components/host'
import { reloadDataSet } from '@/components/host/load-again'
// What the entry page gives every host.
import '@/components/host/testing'
import { createScreenHost, type ScreenHost } from './screen-host'

vi.mock('@/lib/messages')
// The operations of the server go through this one function, so replacing it is enough to play the
// server; the rest of the module stays real.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

type Asked = Record<string, unknown>
type Answer = (asked: Asked) => unknown

/**
 * What the played server holds for one test. The form and the list become the design, the
 * parameters go along with it, and the sets are the answer to the request for data sets.
 */
interface Served {
  form?: object
  list?: object[]
  parameters?: object[]
  sets?: object[]
  /** By operation. */
  answers?: Record<string, Answer>
}

/**
 * Shared so that the clean-up can leave the screen that a test has opened.
 */
let host: ScreenHost

/**
 * Opens a screen against the played server and returns once it has loaded. The answers have to be
 * in place first, because loading already asks for the design and the data sets.
 */
async function open(
  { form = {}, list = [], parameters = [], sets = [], answers = {} }: Served,
  options?: Partial<HostOptions>,
) {
  const all: Record<string, Answer> = {
    sysrun_logininfo: () => ({ bsuc: 1, result: { opercode: 'chenhai', year: '2024' } }),
    sysrun_getcss: () => '',
    // The design travels as JSON text inside the reply, so undefined members of a widget are lost
    // on the way.
    vue_getdesignmodel: () => ({
      bsuc: 1,
      result: { formcontrols: JSON.stringify({ form, list }) },
      result1: parameters,
    }),
    sysrun_formdata: () => ({ bsuc: 1, result: sets }),
    sysrun_getvolistdata: () => ({ bsuc: true, data: [{ id: 1 }] }),
    // The row carries the code it was asked for, which shows whose data it is.
    sysrun_userdefdata: ({ dscode }) => ({ bsuc: true, result: [{ from: dscode }] }),
    ...answers,
  }
  // An answer that is an Error is thrown, which lets a test play a lost connection by returning
  // one. An operation without an answer gets an empty object.
  vi.mocked(callOperation).mockImplementation(async (name, fields = {}) => {
    const reply = await all[name]?.(fields as Asked)
    if (reply instanceof Error) throw reply
    return reply ?? {}
  })
  // A query among the options replaces this one as a whole, so a test that passes its own has to
  // repeat the formid.
  host = createScreenHost({ query: { formid: 'wall' }, ...options })
  // Set before loading, so that a call made while the screen loads finds this empty function.
  host.setPublicFun = async () => undefined
  await host.load()
}

/**
 * Gives the fields of each call to one operation, oldest first, so that tests can count requests
 * and compare what they carried.
 */
const asked = (operation: string): Asked[] =>
  vi
    .mocked(callOperation)
    .mock.calls.flatMap(([name, fields = {}]) => (name === operation ? [fields as Asked] : []))
const codes = () => asked('sysrun_userdefdata').map(({ dscode }) => dscode)

const userdef = (DsCode: string, more: object = {}) => ({ DataType: 'userdef', DsCode, ...more })
/**
 * One list under several names: scripts may say "Orders" or "orders", and the rows end up in
 * remotedata.orders.
 */
const orders = { DataType: 'datalist', DsCode: 'ds_orders', bodyitems: [{ name: 'Orders', item: {} }] }
const grid = { type: 'table', name: 'g', datasource: 'orders', pagesize: 20, cols: [] }

beforeEach(() => {
  vi.clearAllMocks()
  // The fake clock has to run before a screen is opened, or its refresh timers would belong to the
  // real one.
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockReturnValue()
})
afterEach(() => {
  // The screen is left while the clock is still fake, so that it clears its timers on the clock
  // that holds them.
  host.leave()
  vi.useRealTimers()
})

test('an opener goes before the address, and that before the default', async () => {
  const parameter = (cparaname: string) => ({ cparaname, cdefvalue: '2020' })
  await open(
    {
      parameters: [...['a', 'b', 'c'].map(parameter), { cparaname: 'd', cdefvalue: '@@year' }],
      list: [
        { type: 'checkbox', field: 'off', options: { defaultValue: false } },
        { type: 'checkbox', field: 'on', options: { defaultValue: ['x'] } },
        { type: 'switch', field: 'switch', options: { defaultValue: true } },
        { type: 'text', field: 'year', isfilter: 1, options: { defaultValue: '@@year' } },
        { type: 'text', field: 'a', isfilter: 1, options: { defaultValue: '2019' } },
      ],
    },
    { query: { formid: 'wall', a: '2021', b: '2021' }, formpara: { a: '2022' } },
  )
  // The opener gives a as 2022 over the 2021 of the address, b comes from the address, and c has
  // only its default. The default of d names the year of the sign-in, which is 2024.
  expect(host.datapara).toEqual({ a: '2022', b: '2021', c: '2020', d: '2024' })
  // A checkbox turns its default into "0" or "1", a filled list counting as checked, while a
  // switch keeps the boolean.
  expect(host.data).toMatchObject({ off: '0', on: '1', switch: true })
  // The filter a takes the parameter 2022 instead of its own default 2019.
  expect(host.filterdata).toEqual({ year: '2024', a: '2022' })
})

test('lists have one short load, which keeps its condition and always answers', async () => {
  const steps: unknown[] = []
  let reply: unknown = { bsuc: true, data: [{ id: 1 }] }
  await open(
    {
      form: { afterlistload: 'this.steps?.push(gridname)' },
      list: [grid],
      sets: [orders],
      answers: { sysrun_getvolistdata: () => reply },
    },
    { formpara: { ds_orders_where: "a = 'x'" } },
  )
  // The script of the form pushes to steps only if there are any. They are added after opening, so
  // the first load leaves no trace in them.
  Object.assign(host, { steps })
  // Turns the callback into a promise and notes when it ran, which shows its place after the
  // script of the form.
  const load = (options?: Asked) =>
    new Promise((resolve) =>
      host.loadListData('g', options, (result) => {
        steps.push('caller')
        resolve(result)
      }),
    )
  expect(host.remotedata.orders).toEqual([{ id: 1 }])
  expect(asked('sysrun_getvolistdata')[0]).toMatchObject({
    typeid: 'orders',
    limit: 20,
    start: 0,
    binit: '1',
  })

  expect(await load({ where: 'b = 1' })).toEqual({ bsuc: true })
  expect(await load({})).toEqual({ bsuc: true })
  const [first, second, third] = asked('sysrun_getvolistdata')
  // The condition travels encoded. The opener's holds for the first load, "b = 1" replaces it, and
  // the third load keeps that without being given one.
  expect([first, second, third].map((query) => decode(String(query?.lockwhere)))).toEqual([
    "a = 'x'",
    'b = 1',
    'b = 1',
  ])
  // The third request has no where of its own, just the kept condition. Its limit is 100, while
  // the first load took the 20 of the grid's page size.
  expect([second?.where, third?.where, third?.limit]).toEqual(['b = 1', undefined, 100])

  reply = new TransportError('lost')
  const failing = load()
  // Checked before waiting, while the request is still under way; the grid has to stop showing it
  // even though the load fails.
  expect(host.gridControls[0]?.loading).toBe('1')
  expect(await failing).toMatchObject({ bsuc: false })
  expect(host.gridControls[0]?.loading).toBe('0')
  // No list has this name, yet the callback is still called, so a script that waits for it goes
  // on.
  expect(await new Promise((resolve) => host.loadListData('nobody', {}, resolve))).toBeUndefined()
  // After a good load the script of the form comes before the caller. The failed load reaches the
  // caller alone, and the last one was not wrapped, so it adds nothing.
  expect(steps).toEqual(['g', 'caller', 'g', 'caller', 'caller'])
})

test('what a script has filtered a list by holds for refreshes and headers, and for no other rows', async () => {
  let isAway = false
  await open({
    list: [{ ...grid, autorefresh: true, seconds: 10 }],
    sets: [orders],
    answers: {
      // The row repeats the city of the request, so the data shows which filter was sent.
      sysrun_getvolistdata: ({ city }) =>
        isAway ? new TransportError('lost') : { bsuc: true, data: [{ city }] },
    },
  })
  const load = async (options: Asked) => {
    host.loadListData('g', options)
    // Moving the clock by nothing still lets pending promises finish, and no refresh falls due.
    await vi.advanceTimersByTimeAsync(0)
    return host.remotedata.orders
  }
  await load({ city: 'a' })
  await vi.advanceTimersByTimeAsync(10_000)
  expect(host.remotedata.orders).toEqual([{ city: 'a' }])
  // The first load takes the 20 of the grid's page; the filtered load and the refresh after ten
  // seconds take 100.
  expect(asked('sysrun_getvolistdata').map(({ limit }) => limit)).toEqual([20, 100, 100])
  expect(await load({ ispaging: true, start: 1 })).toEqual([{ city: 'a' }])
  expect(await load({ sort: [{ property: 'city', direction: 'asc' }], start: 1 })).toEqual([{ city: 'a' }])
  isAway = true
  // Without a connection the same filter keeps its rows. The next line asks with another one, for
  // which the old rows would be wrong, so the list is emptied.
  expect(await load({ city: 'a' })).toEqual([{ city: 'a' }])
  expect(await load({ city: 'b' })).toEqual([])
  // This sort fails with the connection, so it must not take hold: the last check still finds the
  // ascending one.
  await load({ sort: [{ property: 'city', direction: 'desc' }], start: 1 })
  isAway = false
  reloadDataSet(host, 'orders')
  await vi.advanceTimersByTimeAsync(0)
  // The filter b was asked for while the server was away, and holds for the next load all the
  // same.
  expect(host.remotedata.orders).toEqual([{ city: 'b' }])
  expect(asked('sysrun_getvolistdata').at(-1)?.sort).toContain('asc')
})

// The names reach the list in three ways: by its own name without a grid, by that name beside a
// grid, and by a second grid on the same rows.
test.each([
  ['Orders', [{ type: 'digital', scflag: true, datasource: 'orders' }]],
  ['Orders', [grid]],
  ['other', [grid, { ...grid, name: 'other' }]],
])('a refresh keeps what a script has filtered a list by under the name %s', async (name, list) => {
  await open({
    list: list.map((one) => ({ ...one, autorefresh: true, seconds: 10 })),
    sets: [orders],
    answers: { sysrun_getvolistdata: ({ city }) => ({ bsuc: true, data: [{ city }] }) },
  })
  const filter: Asked = { city: 'a' }
  host.loadListData(name, filter)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(host.remotedata.orders).toEqual([{ city: 'a' }])
})

test('a ranking goes on having the whole list, whoever loads it', async () => {
  await open({ sets: [orders] })
  // The flag asks for the whole list, which shows below as a limit of 10,000.
  host.drawList('orders', true)
  for (const options of [{ city: 'a' }, { sys_auto: '1' }, { limit: 5 }, { city: 'b' }])
    host.loadListData('orders', options)
  const limits = asked('sysrun_getvolistdata').map(({ city, limit }) => [city, limit])
  // A refresh, marked by sys_auto, keeps city a. The limit of 5 is a new request that drops the
  // city and counts once: with city b the limit is 10,000 again.
  expect(limits).toEqual([
    [undefined, 10_000],
    ['a', 10_000],
    ['a', 10_000],
    [undefined, 5],
    ['b', 10_000],
  ])
})

test.each([true, false])(
  'a ranking has the whole list that a script loads, waiting: %s',
  async (NotAutoLoad) => {
    await open({ sets: [{ ...orders, NotAutoLoad }] })
    host.drawList('orders', NotAutoLoad)
    host.loadListData('orders')
    // Only a ranking drawn with the flag raises the limit of a load by script; without it the
    // usual 100 is asked for.
    expect(asked('sysrun_getvolistdata').at(-1)?.limit).toBe(NotAutoLoad ? 10_000 : 100)
    const filter: Asked = { city: 'a' }
    host.loadListData('Orders', filter)
    // Another one is shown later.
    host.drawList('orders', true)
    // With a ranking that needs everything, the last request has to carry both the full limit and
    // the filter that the script set before.
    expect(asked('sysrun_getvolistdata').at(-1)).toMatchObject({ city: 'a', limit: 10_000 })
  },
)

test.each([
  ['g', [grid]],
  ['orders', [grid]],
  ['orders', []],
])('a script asks %s for its best rows, which stay when the screen refreshes itself', async (name, list) => {
  const digital = { type: 'digital', scflag: true, datasource: 'orders', autorefresh: true, seconds: 10 }
  await open({ list: [...list, digital], sets: [orders] })
  host.loadListData(name, { sort: [{ property: 'amount', direction: 'desc' }], limit: 10 })
  await vi.advanceTimersByTimeAsync(10_000)
  const best = { sort: '[{"property":"amount","direction":"desc"}]', limit: 10 }
  // The last two requests are the one of the script and the refresh ten seconds later. If the
  // refresh lost the sort or the limit, the screen would swap the best ten rows for others.
  expect(asked('sysrun_getvolistdata').slice(-2)).toMatchObject([best, best])
})

test('whatever happens on a screen all day, each list shows what was asked for last', async () => {
  // The fixed seed makes each run take the same steps, so a failure can be repeated.
  let seed = 7
  // The seed stays between 1 and the modulus less one, so the result is always below 1 and an
  // index made from it stays inside its list. The first call gives 7 * 48271 = 337897, divided by
  // the modulus about 0.00016, which picks the first choice.
  const random = () => (seed = (seed * 48271) % 2147483647) / 2147483647
  const pick = <One>(choices: readonly One[]) => choices[Math.floor(random() * choices.length)] as One
  const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)
  const names = { orders: ['g', 'other', 'Orders'], stock: ['stock', 'Stock'] }
  const sets = [orders, { ...orders, DsCode: 'ds_stock', bodyitems: [{ name: 'Stock', item: {} }] }]
  const controls = [grid, { ...grid, name: 'other' }, { type: 'digital', scflag: true, datasource: 'stock' }]

  for (let day = 0; day < 100; day++) {
    let isAway = false
    // Whether the server is away is settled when the request arrives, not when the answer leaves.
    // The varying delays let a later request be answered before an earlier one, and the older
    // answer must not win.
    const answer = async ({ city, sort }: Asked) => {
      const reply = isAway ? new TransportError('lost') : { bsuc: true, data: [{ city, sort }] }
      await new Promise((resolve) => setTimeout(resolve, pick([0, 100, 3000])))
      return reply
    }
    const refresh = { autorefresh: pick([true, false]), seconds: 10 }
    const list = controls.map((control) => ({ ...control, ...refresh }))
    await open({ list, sets, answers: { sysrun_getvolistdata: answer } })
    host.drawList('stock')
    // A simple model of what the lists should show in the end, kept beside the real host by the
    // steps below.
    const wanted: Record<keyof typeof names, Asked> = { orders: {}, stock: {} }
    const steps = {
      filter(source: keyof typeof names) {
        const filter: Asked = pick([{ city: 'a' }, { city: 'b' }, {}])
        // A new filter replaces the old one as a whole, so an empty one removes the city, but the
        // sort stays.
        wanted[source] = { sort: wanted[source].sort, ...filter }
        host.loadListData(pick(names[source]), filter)
      },
      sort() {
        // A sort that fails does not take hold, so the model could not count on it.
        if (isAway) return
        const sort = [{ property: pick(['a', 'b']), direction: 'asc' as const }]
        wanted.orders.sort = JSON.stringify(sort)
        host.loadListData(pick(['g', 'other']), { sort, bsearch: '1', start: 1 })
      },
      // A load without options asks for the same again, which is why the model does not change.
      again: (source: keyof typeof names) => host.loadListData(pick(names[source])),
      turn: () => host.toPage(1, 'g'),
      draw: () => host.drawList('stock', pick([true, false])),
      wait: () => pass(pick([0, 1, 11])),
      async lose() {
        // Answers take at most three seconds, so those under way arrive before the connection
        // changes.
        await pass(3)
        isAway = !isAway
      },
    }
    // A step and a list are drawn each time; the steps that concern one fixed list ignore the
    // second.
    for (let step = 0; step < 12; step++) await pick(Object.values(steps))(pick(['orders', 'stock']))
    await pass(3)
    isAway = false
    // With the server back, a minute is enough for lists that failed to be loaded again, also on
    // days without automatic refresh.
    await pass(60)
    const { orders: sold, stock } = host.remotedata
    // The day is part of both sides so that a failure names it. A missing city or sort is
    // undefined in the model, which toEqual treats as absent.
    expect({ day, orders: sold, stock }).toEqual({ day, orders: [wanted.orders], stock: [wanted.stock] })
    host.leave()
  }
})

test('two grids may show the same list', async () => {
  await open({ list: [grid, { ...grid, name: 'other' }], sets: [orders] })
  // The load has to end for both grids, not only for the one that it was started for.
  expect(host.gridControls.map(({ loading }) => loading)).toEqual(['0', '0'])
})

test('data sets are refreshed for marked widgets and charts, the first of which sets the period', async () => {
  const every = (seconds: unknown) => ({ autorefresh: true, seconds })
  await open({
    list: [
      { type: 'chart-bar', options: { datasource: 'sales' }, ...every(1) },
      { type: 'digital', scflag: true, datasource: 'sales', ...every(10) },
      { type: 'digital', scflag: true, datasource: 'sales', ...every(1) },
      { type: 'marquee', datasource: 'ORDERS', ...every(5) },
      { type: 'digital', datasource: 'unmarked', ...every(1) },
      { type: 'digital', scflag: true, datasource: 'zero', ...every(0) },
      { type: 'digital', scflag: true, datasource: 'master', ...every(1) },
      { ...grid, ...every(1), options: every(1) },
    ],
    sets: [
      orders,
      userdef('sales'),
      userdef('unmarked'),
      userdef('zero'),
      { DataType: 'datamaster', DsCode: 'master' },
    ],
  })
  void host.loadUserDefData('sales', { city: 'a' })
  // Drops the calls made so far but keeps the answers, so the counts below cover the refreshes
  // alone.
  vi.mocked(callOperation).mockClear()
  await vi.advanceTimersByTimeAsync(10_500)
  // One load in 10.5 seconds means that sales goes by the 10 of the first marked widget, not by
  // the 1 of the later one. The unmarked widget, the period of zero and the master data cause no
  // requests.
  expect(codes()).toEqual(['sales'])
  // The refresh repeats the city that was last asked for and marks itself with sys_auto.
  expect(asked('sysrun_userdefdata')[0]?.params).toBe('{"city":"a","sys_auto":"1"}')
  // The marquee sets five seconds for the orders, so they are loaded at 5 and at 10. Its name in
  // capitals finds the list, and the later grid does not shorten the period.
  expect(asked('sysrun_getvolistdata')).toHaveLength(2)

  host.leave()
  vi.mocked(callOperation).mockClear()
  // A minute is longer than the periods that caused requests above, so a timer left behind would
  // show.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(callOperation).not.toHaveBeenCalled()
})

test('while the server is away the screen waits without messages, then everything is fresh again', async () => {
  let isAway = false
  await open({
    list: [
      { type: 'digital', scflag: true, datasource: 'sales', autorefresh: true, seconds: 10 },
      { type: 'digital', scflag: true, datasource: 'daily', autorefresh: true, seconds: 3600 },
      { type: 'water', scflag: true, datasource: 'script', autorefresh: true, seconds: 10 },
    ],
    sets: [
      userdef('sales'),
      userdef('daily'),
      userdef('once', { NotAutoLoad: true }),
      { DataType: 'script', DsCode: 'script', Script: 'return this.loadUserDefDataAnsyc("daily", {})' },
    ],
    answers: {
      sysrun_userdefdata: () => (isAway ? new TransportError('lost') : { bsuc: true, result: [1] }),
    },
  })
  isAway = true
  // This set waits for a script and has no refresh of its own, so only the recovery can bring its
  // data.
  void host.loadUserDefData('once')
  await vi.advanceTimersByTimeAsync(3_600_000)
  const { faults } = host.dataRules
  // The script has failed along with them, because it loads the daily set itself.
  expect([...(faults ?? [])].sort()).toEqual(['daily', 'once', 'sales', 'script'])
  expect([toasts(), vi.mocked(alertBox).mock.calls]).toEqual([[], []])

  isAway = false
  await vi.advanceTimersByTimeAsync(30_000)
  // Thirty seconds are far less than the hour of the daily set, so the recovery does not wait for
  // its period. The set of faults is the one read before, and it has been emptied in place.
  expect([host.remotedata.script, host.remotedata.once, faults?.size]).toEqual([[1], [1], 0])
})

test('a screen whose data sets are refused stands without them', async () => {
  await open({ list: [grid], answers: { sysrun_formdata: () => ({ bsuc: 0, msg: '出错' }) } })
  // The refusal is told in a box, but it is not a fault of loading the screen, which is shown all
  // the same.
  expect([host.visible, host.loadFault]).toEqual([true, ''])
  expect(vi.mocked(alertBox).mock.calls).toEqual([['出错']])
})

test('a refused refresh opens no box, which would stay over a screen on a wall', async () => {
  let isBusy = false
  await open({
    list: [grid, { type: 'digital', scflag: true, datasource: 'sales', autorefresh: true, seconds: 10 }],
    sets: [userdef('sales')],
    answers: { sysrun_userdefdata: () => (isBusy ? { bsuc: false, msg: '库忙' } : { result: [1] }) },
  })
  // Turned on after the screen has opened, so only refreshes are refused and not the first load.
  isBusy = true
  await vi.advanceTimersByTimeAsync(60_000)
  expect(alertBox).not.toHaveBeenCalled()
  // The minute holds six refreshes at ten seconds each, yet a single warning is left.
  expect(toasts()).toEqual([['warning', '加载自定义数据源错误库忙']])
})

test.each([
  ['a page of its own', {}, true],
  ['a dialog', { name: 'wall' }, false],
])('strangers may sign in at %s', async (_place, options, needsUser) => {
  // Named after its operation, so that the shorthand below puts it in the place of the default
  // design.
  const vue_getdesignmodel = () => ({ bsuc: false, msg: '没有登录', nosession: true })
  await open({ answers: { vue_getdesignmodel } }, options)
  // Both keep the message of the server. Only the screen that is a page of its own asks for a
  // user; the one with a name, opened as a dialog, does not.
  expect(host).toMatchObject({ loadFault: '没有登录', loadNeedsUser: needsUser })
})
