// @vitest-environment happy-dom
import '@/lib/test-page'
import { nextTick } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { decode } from '@/lib/encoding'
import { alertBox, confirm } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { isProduc } from '@/lib/server'
import { provideStatusControl, type StatusControl } from '@/lib/status-control'
import { toasts } from '@/lib/testing'
import type { HostOptions } from '@/components/host'
// What the entry page gives every host.
import '@/components/host/testing'
import { createPortalHost } from './portal-host'

vi.mock('@/lib/messages')
// Replaces just `isProduc`, which answers true before each test, and keeps the rest of the module.
vi.mock('@/lib/server', async (original) => ({ ...(await original<object>()), isProduc: vi.fn() }))
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

type Asked = Record<string, unknown>
/** By operation: the reply, or what makes it of the fields that were sent. */
type Replies = Record<string, unknown>

const user = { bsuc: 1, result: { opercode: 'chenhai', year: '2024' } }
/**
 * The design travels as a JSON string within the reply, while its parameters come beside it in
 * `result1`.
 */
const page = (form: object, list: object[] = [], result1: object[] = []) => ({
  bsuc: 1,
  result: { formcontrols: JSON.stringify({ form, list }) },
  result1,
})
const sets = (...list: object[]) => ({ bsuc: 1, result: list })
/**
 * The set's code gets the prefix `ds_`, and the list in it keeps the bare name. Filters address
 * the code, as `city_ds_Orders` does, whereas grids address the list.
 */
const list = (name: string, more: object = {}) => ({
  DataType: 'datalist',
  DsCode: 'ds_' + name,
  bodyitems: [{ name, item: {} }],
  ...more,
})
const grid = (name: string, datasource: string, options: object = {}) => ({
  type: 'table',
  name,
  datasource,
  pagetype: 'remote',
  pagesize: 20,
  cols: [{ field: 'id' }],
  options,
})
/**
 * Takes the rows as separate arguments, so `rows()` is a successful answer without data.
 */
const rows = (...data: unknown[]) => ({ bsuc: true, data, totalCount: data.length })

/**
 * Hosts that tests have opened, so that each can be left when its test ends.
 */
const made: { leave(): void }[] = []

/**
 * The given replies are spread over the defaults, so a test names just what matters to it. A reply
 * may be an `Error`, which is thrown, a function, which gets the sent fields, or a plain value.
 * Operations without a reply get an empty object.
 */
function open(replies: Replies, options: Partial<HostOptions> = {}) {
  Object.assign(window.globalinfo, { portalstyle: {} })
  const all: Replies = { sysrun_logininfo: user, sysrun_getcss: '', sysrun_formdata: sets(), ...replies }
  vi.mocked(callOperation).mockImplementation(async (name, fields) => {
    const reply = all[name] ?? {}
    if (reply instanceof Error) throw reply
    return typeof reply === 'function' ? await (reply as (asked?: Asked) => unknown)(fields) : reply
  })
  // `options` come last: a test that gives its own `query` replaces the whole default one and has
  // to repeat `formid`.
  const host = createPortalHost({ query: { formid: 'board' }, go: vi.fn(), ...options })
  host.setPublicFun = async () => undefined
  made.push(host)
  return host
}

/**
 * The sent fields in the order of the calls, with an empty object where a call had none.
 */
const asked = (operation: string): Asked[] =>
  vi
    .mocked(callOperation)
    .mock.calls.flatMap(([name, fields = {}]) => (name === operation ? [fields as Asked] : []))

beforeEach(() => {
  vi.clearAllMocks()
  vi.mocked(isProduc).mockReturnValue(true)
  const backButton = { changeHistoryState: async () => {}, addListenerAppBack() {}, popStack() {} }
  provideStatusControl(backButton as Partial<StatusControl> as StatusControl)
  vi.spyOn(console, 'error').mockReturnValue()
})
afterEach(() => {
  // `splice(0)` empties the list as it hands it over, so no host is left twice. Hosts go before
  // the real clock returns, while timers they started on a fake one can still be cleared there.
  for (const host of made.splice(0)) host.leave()
  vi.useRealTimers()
})

test('a page stands with its parameters and defaults, and its lists on the way', async () => {
  // One grid and one table view sit inside a card; the count of 2 in `tableControls` below shows
  // that nested controls are found as well.
  const controls = [
    { type: 'card', name: 'c', cols: [grid('g1', 'Orders'), { ...grid('g2', 'later'), type: 'tableview' }] },
    { type: 'text', field: 'note', options: { defaultValue: '@@year 年' } },
    { type: 'switch', field: 'on', options: { defaultValue: true } },
    { type: 'text', field: 'city_ds_Orders', isfilter: 1, options: { defaultValue: '上海' } },
    { type: 'text', field: 'empty' },
  ]
  // Each parameter has another origin in the end: `year` resolves its macro from the login, `dep`
  // takes the opener's value before its default, and `kind` stands in the address too, which goes
  // before the opener.
  const parameters = [
    { cparaname: 'year', cdefvalue: '@@year' },
    { cparaname: 'dep', cdefvalue: 'x' },
    { cparaname: 'kind', cdefvalue: 'x' },
  ]
  const host = open(
    {
      vue_getdesignmodel: page(
        {
          title: '看板',
          aftervoucherinit: 'this.steps.push("init")',
          afterlistload: 'this.steps.push(gridname)',
        },
        controls,
        parameters,
      ),
      sysrun_formdata: sets(list('Orders'), list('later', { NotAutoLoad: true })),
      sysrun_getvolistdata: () => rows({ id: 1 }),
    },
    {
      query: { formid: 'board', kind: 'address', userinfo: '', code: 'secret', appid: '' },
      formpara: { kind: 'opener', dep: 'opener' },
    },
  )
  const steps: string[] = []
  Object.assign(host, { steps })
  await host.load()
  // The page's own script runs before those for loaded lists. `g2` does not appear because its set
  // has `NotAutoLoad`.
  await vi.waitFor(() => expect(steps).toEqual(['init', 'g1']))

  const datapara = { year: '2024', dep: 'opener', kind: 'address' }
  expect(host).toMatchObject({ visible: true, formloading: false, loadFault: '', bloginsuc: true, datapara })
  // Parameters are copied into the filters, next to the default of the filter control.
  expect(host.filterdata).toEqual({ ...datapara, city_ds_Orders: '上海' })
  // A field without a default is present as null, and the list designed as `Orders` is stored
  // under its name in lower case.
  expect(host.data).toMatchObject({ note: '2024 年', on: true, empty: null, orders: [{ id: 1 }] })
  const queries = asked('sysrun_getvolistdata')
  expect(queries).toHaveLength(1)
  // The suffix `_ds_Orders` picks the data set and is cut off, which leaves `city` as the field
  // that is sent.
  expect(queries[0]).toMatchObject({ typeid: 'orders', start: 0, limit: 20, city: '上海' })
  expect([queries[0]?.listflag, document.title, host.tableControls.length]).toEqual([undefined, '看板', 2])
})

test('tables of a page write times of day and choices as those of forms', async () => {
  // Belongs to the data set, not to the grid: the format for `at` and the single choice for `kind`
  // have to find their way from there into the columns.
  const known = { times: { at: 'HH:mm' }, single: ['kind'] }
  const host = open({
    vue_getdesignmodel: page({}, [{ ...grid('g', 'orders'), cols: [{ field: 'at' }, { field: 'kind' }] }]),
    sysrun_formdata: sets(list('orders', known)),
    sysrun_getvolistdata: () => rows(),
  })
  await host.load()
  expect(host.tableControls[0]?.cols).toMatchObject([{ viewformatter: 'HH:mm' }, { isSingle: true }])
})

test('an address carries no token, and conditions only where they can be read', async () => {
  const formpara = { ds_a_where: "and a = 'opener'" }
  const query = {
    formid: 'board',
    ds_a_where: 'a = 1',
    ds_b_where: "b = 'x' or exists(select 1)",
    ds_c_where: 'c = 1',
    appid: '',
    code: 'kept',
  }
  const grids = ['a', 'b', 'c'].map((name) => grid(name, name))
  const host = open(
    {
      vue_getdesignmodel: page({}, grids),
      sysrun_formdata: sets(list('a'), list('b'), list('c')),
      sysrun_getvolistdata: () => rows(),
    },
    { query, formpara },
  )
  await host.load()
  expect(host.formpara).toMatchObject({ code: 'kept', ds_a_where: "and a = 'opener'" })
  const kept = ['a', 'b', 'c'].map((name) => decode(String(host.remotefilter[name + '_where'] ?? '')))
  // For a the opener's condition goes before that of the address. For b the subquery keeps the
  // condition from being taken over, and for c the plain comparison is kept. Conditions are held
  // encoded, hence the decoding.
  expect(kept).toEqual(["and a = 'opener'", '', 'c = 1'])
})

/**
 * Despite its name, 'true' in `ballownull` makes the parameter compulsory: without a value the
 * page refuses to load.
 */
const required = [{ cparaname: 'dep', ballownull: 'true' }]
// Whatever the reason, loading ends with the page hidden and the fault set. Trying again is
// offered just for the lost connection, since the other replies would be the same a second time.
test.each<[what: string, replies: Replies, fault: string, retry?: boolean]>([
  ['a refused design', { vue_getdesignmodel: { bsuc: false, msg: '没有页面' } }, '没有页面'],
  ['no design', { vue_getdesignmodel: { bsuc: 1, result: {} } }, 'Form格式不存在'],
  ['a broken design', { vue_getdesignmodel: { result: { formcontrols: '{list' } } }, 'Form[board]格式错误'],
  ['a missing parameter', { vue_getdesignmodel: page({}, [], required) }, 'Form参数[dep]不允许为空'],
  ['a suspended page', { vue_getdesignmodel: page({ stopuse: 1 }) }, '该功能暂停使用'],
  ['refused data sets', { vue_getdesignmodel: page({}), sysrun_formdata: { bsuc: 0, msg: '出错' } }, '出错'],
  ['a lost connection', { vue_getdesignmodel: new TransportError('lost') }, '无法连接', true],
])('%s covers the page with the reason', async (_what, replies, fault, retry = false) => {
  const host = open(replies)
  await host.load()
  expect(host).toMatchObject({ visible: false, formloading: false, loadMayRetry: retry })
  expect(host.loadFault).toContain(fault)
})

test('strangers are sent away from a page for people who are signed in', async () => {
  // The login has to fail and the design has to ask for it with `checklogin`; the other tests
  // leave out that flag.
  const host = open({ sysrun_logininfo: { bsuc: 0 }, vue_getdesignmodel: page({ checklogin: 1 }) })
  await host.load()
  expect(host.options.go).toHaveBeenCalledWith('/err')
})

// `one` first yields D11, from D1 and the 1 that `AjaxPara` appends. Then `two` loads it again
// with 2 and reads the result in the same breath, so a script's rows must be in `remotedata`
// before `loadScriptData` returns to its caller.
test('each data set is on its own, and scripts use those before them', async () => {
  const host = open({
    vue_getdesignmodel: page({}, [], [{ cparaname: 'dep', cdefvalue: 'D1' }]),
    sysrun_formdata: sets(
      { DataType: 'script', DsCode: 'odd', Script: 'return 1', AjaxPara: 'nothing.there' },
      { DataType: 'script', DsCode: 'fails', Script: 'throw new Error("no")' },
      { DataType: 'script', DsCode: 'one', Script: 'return [para.dep]', AjaxPara: '{ dep: mypara.dep + 1 }' },
      {
        DataType: 'script',
        DsCode: 'two',
        Script: 'this.loadScriptData("one", { dep: 2 }); return this.remotedata.one',
      },
      { DataType: 'userdef', DsCode: 'Sales' },
      { DataType: 'datamaster', DsCode: 'head' },
      { DataType: 'filter', DsCode: 'f', Items: { city: '上海' } },
    ),
    sysrun_userdefdata: ({ dscode }: Asked) => ({ bsuc: true, result: [{ from: dscode }] }),
  })
  await host.load()
  // Master data go into the fields of `data` instead of `remotedata`, and may arrive after `load`
  // has ended.
  await vi.waitFor(() => expect(host.data.from).toBe('head'))
  expect(host.remotedata).toMatchObject({ odd: [], fails: [], two: [2], Sales: [{ from: 'Sales' }] })
  expect(host.filterdata.city).toBe('上海')
  // Parameters that cannot be evaluated are reported with the code of their set. A script that
  // throws also ends with no rows, but without an alert.
  expect(alertBox).toHaveBeenCalledOnce()
  expect(String(vi.mocked(alertBox).mock.calls)).toContain('数据集[odd]')
})

test('data sets refresh themselves as last asked, tell one fault, and end with the page', async () => {
  vi.useFakeTimers()
  // `seconds` is unknown on purpose, as one widget below passes text that is no number.
  const refresh = (seconds: unknown) => ({ autorefresh: 1, seconds })
  let fails = false
  const host = open({
    vue_getdesignmodel: page({}, [
      { type: 'chart-bar', options: { datasource: 'sales', ...refresh(30) } },
      { type: 'data-card', options: { datasource: 'sales', ...refresh(1) } },
      { type: 'data-card', options: { datasource: 'Orders', ...refresh(5) } },
      { type: 'data-card', options: { datasource: 'never', ...refresh('x') } },
      grid('g', 'orders', refresh(10)),
    ]),
    sysrun_formdata: sets(
      list('orders'),
      { DataType: 'userdef', DsCode: 'sales' },
      { DataType: 'userdef', DsCode: 'never' },
    ),
    sysrun_getvolistdata: () => rows(),
    sysrun_userdefdata: () => (fails ? { bsuc: false, msg: '不行' } : { bsuc: true, result: [] }),
  })
  await host.load()
  void host.loadUserDefData('sales', { city: 'a' })
  // Forgets the requests of loading, so that the counts below are those of timers.
  vi.mocked(callOperation).mockClear()

  await vi.advanceTimersByTimeAsync(10_500)
  // In 10.5 seconds the grid's interval of 10 gives one request; the 5 seconds of the card on the
  // same list add none.
  expect(asked('sysrun_getvolistdata')).toHaveLength(1)
  const sent = asked('sysrun_userdefdata')
  // Two widgets share `sales`, and the shorter interval of 1 second decides: ten requests, not ten
  // and a further one for 30. The set `never` adds nothing, as 'x' is no interval.
  expect(sent).toHaveLength(10)
  expect(sent[9]).toMatchObject({ sys_auto: '1', params: '{"city":"a","sys_auto":"1"}' })
  // Who presses a button is no timer.
  void host.loadUserDefData('sales')
  // Without parameters the last ones are used again, but the mark `sys_auto` of the timer must not
  // stick to them.
  expect(asked('sysrun_userdefdata')[10]?.params).toBe('{"city":"a"}')

  fails = true
  await vi.advanceTimersByTimeAsync(3000)
  // Three failures in a row raise one alert. The success that follows ends the series, so the next
  // failure is told again.
  expect(vi.mocked(alertBox).mock.calls).toEqual([['加载自定义数据源错误不行']])
  fails = false
  await vi.advanceTimersByTimeAsync(1000)
  fails = true
  await vi.advanceTimersByTimeAsync(3000)
  expect(alertBox).toHaveBeenCalledTimes(2)
  // Master data are no query of the page's own.
  await host.loadMasterData('sales', {})
  expect(alertBox).toHaveBeenLastCalledWith('不行')

  // Leaving has to stop the timers: a full minute later there is still no request.
  host.leave()
  vi.mocked(callOperation).mockClear()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(callOperation).not.toHaveBeenCalled()
})

test('requests and scripts refresh themselves as last asked, too', async () => {
  vi.useFakeTimers()
  const card = (datasource: string) => ({
    type: 'data-card',
    options: { datasource, autorefresh: 1, seconds: 10 },
  })
  const set = { DataType: 'script', Script: 'return [para.city]' }
  const host = open({
    vue_getdesignmodel: page({}, [card('plain'), card('own')], [{ cparaname: 'city', cdefvalue: 'all' }]),
    sysrun_formdata: sets({ ...set, DsCode: 'plain' }, { ...set, DsCode: 'own', AjaxPara: '{ city: "a" }' }),
  })
  await host.load()
  const shown = () => [host.remotedata.plain, host.remotedata.own]
  await vi.advanceTimersByTimeAsync(10_000)
  // `plain` runs with the parameters of the page, `own` with what its `AjaxPara` yields.
  expect(shown()).toEqual([['all'], ['a']])
  // Who loads with the parameters of the page is no timer.
  expect(host.datapara).toEqual({ city: 'all' })
  const chosen = { city: 'b' }
  for (const code of ['plain', 'own']) void host.loadScriptData(code, chosen)
  await vi.advanceTimersByTimeAsync(30_000)
  // The timers repeat the chosen parameters three times, and the caller's object has gained no
  // `sys_auto` from it, so it is not written to.
  expect([shown(), chosen]).toEqual([[['b'], ['b']], { city: 'b' }])
})

test('what a page loads by itself is filtered by what stands in its filters, at first and later', async () => {
  vi.useFakeTimers()
  const card = (datasource: string) => ({
    type: 'data-card',
    options: { datasource, autorefresh: 1, seconds: 10 },
  })
  // Both filters default to 'a', but `region` is a parameter as well and gets its value from the
  // address, which goes before the default.
  const filter = (field: string) => ({ type: 'text', field, isfilter: 1, options: { defaultValue: 'a' } })
  const host = open(
    {
      vue_getdesignmodel: page(
        {},
        [...['city', 'region'].map(filter), card('sales'), card('all')],
        [{ cparaname: 'region', ballownull: 'True' }],
      ),
      sysrun_formdata: sets(...['sales', 'all'].map((DsCode) => ({ DataType: 'userdef', DsCode })), {
        DataType: 'datamaster',
        DsCode: 'head',
      }),
      sysrun_userdefdata: { bsuc: true, result: [] },
    },
    { query: { formid: 'board', region: 'address' } },
  )
  // `Object.fromEntries` keeps the last entry for a repeated key, so this gives the latest
  // parameters for each data set.
  const lastAsked = () =>
    Object.fromEntries(
      asked('sysrun_userdefdata').map(({ dscode, params }) => [dscode, JSON.parse(String(params)) as Asked]),
    )
  await host.load()
  const first = { city: 'a', region: 'address' }
  expect(lastAsked()).toEqual({ sales: first, all: first, head: first })

  // Explicit parameters, even an empty object, take a set out of the hands of the filters. `sales`
  // follows the city to 'b', while the timer repeats `all` without any city.
  void host.loadUserDefData('all', {})
  host.filterdata.city = 'b'
  await vi.advanceTimersByTimeAsync(20_000)
  expect(lastAsked()).toMatchObject({ sales: { ...first, city: 'b' }, all: { sys_auto: '1' } })
  expect(lastAsked().all).not.toHaveProperty('city')
})

test('a page in a dialog has what its opener gives, and nothing of the address around it', async () => {
  const parameters = ['region', 'year'].map((cparaname) => ({ cparaname, ballownull: 'True' }))
  const host = open(
    { vue_getdesignmodel: page({}, [], parameters) },
    {
      name: 'inner',
      query: { formid: 'board', region: 'North', year: '2024' },
      formpara: { region: 'South' },
    },
  )
  await host.load()
  // `name` goes before the `formid` of the query, and the opener's South before North. The opener
  // gives no year, and the 2024 of the address is not taken in its place.
  expect([host.formid, host.datapara.region, host.datapara.year ?? '']).toEqual(['inner', 'South', ''])
})

test('what a page asks for by itself is of today, also after midnight; what somebody has set stays', async () => {
  vi.useFakeTimers()
  // Answers to successive login requests. With 15 seconds left of the first day, midnight falls
  // between the refreshes at 10 and at 20 seconds.
  const dates = [
    { sysdate: '2026-12-31', dayleft: '15' },
    { sysdate: '2027-01-01', dayleft: '86400' },
  ]
  const refresh = { autorefresh: 1, seconds: 10 }
  const card = (datasource: string) => ({ type: 'data-card', options: { datasource, ...refresh } })
  // The day is computed from the page's parameters while the city is fixed, so one of the two
  // moves at midnight and the other does not.
  const byDay = { AjaxPara: '{ day: mypara.day, city: "a" }' }
  const today = { cdefvalue: '@@curdate' }
  const filter = (field: string) => ({
    ...{ type: 'date', field, isfilter: 1 },
    options: { defaultValue: '@@curdate' },
  })
  const host = open(
    {
      // Takes the next date at each request, so the new day becomes known only when the page asks
      // for the login again.
      sysrun_logininfo: () => ({ bsuc: 1, result: { ...user.result, ...dates.shift() } }),
      vue_getdesignmodel: page(
        { headChange: 'this.datapara.heard = (this.datapara.heard ?? "") + field + value + ";"' },
        [
          ...['sales', 'chosen', 'script'].map(card),
          // Only its filter makes it load again.
          grid('g', 'orders'),
          ...['day_ds_orders', 'until_ds_orders'].map(filter),
        ],
        ['day', 'address', 'scripted'].map((cparaname) => ({ cparaname, ...today })),
      ),
      sysrun_formdata: sets(
        list('orders'),
        ...['sales', 'chosen'].map((DsCode) => ({ DataType: 'userdef', DsCode })),
        { DataType: 'script', DsCode: 'script', Script: 'return [para.day + para.city]', ...byDay },
        { DataType: 'ajax', DsCode: 'ajax', NotAutoLoad: 1, ...byDay },
      ),
      sysrun_getvolistdata: () => rows(),
      sysrun_userdefdata: { bsuc: true, result: [] },
    },
    { query: { formid: 'board', address: '2026/12/31' } },
  )
  await host.load()
  // The same day, but chosen.
  host.datapara.scripted = '2026/12/31'
  // Equal in value to the default but set by hand; comparing values alone would not tell it from a
  // date that has to move on.
  host.filterdata.until_ds_orders = '2026/12/31'
  void host.loadUserDefData('chosen', { day: '2026/12/31' })
  // Changes one field of the stored parameters, to see that the other is still brought up to date.
  Object.assign(host.ajaxinfo.ajax?.params as object, { city: 'b' })
  const lastAsked = () => {
    const queries = asked('sysrun_userdefdata').map(({ dscode, params }) => [
      dscode,
      JSON.parse(String(params)) as Asked,
    ])
    const { day, until } = asked('sysrun_getvolistdata').at(-1) ?? {}
    return { ...(Object.fromEntries(queries) as Record<string, Asked>), orders: { day, until } }
  }
  // The date from the address and the one a script has set stay on the old day, before and after
  // midnight.
  const set = { address: '2026/12/31', scripted: '2026/12/31' }

  await vi.advanceTimersByTimeAsync(10_000)
  expect(lastAsked()).toMatchObject({ sales: { day: '2026/12/31', ...set }, orders: { day: '2026/12/31' } })
  await vi.advanceTimersByTimeAsync(10_000)
  expect(lastAsked()).toMatchObject({
    sales: { day: '2027/01/01', ...set },
    chosen: { day: '2026/12/31' },
    orders: { day: '2027/01/01', until: '2026/12/31' },
  })
  expect(host.remotedata.script).toEqual(['2027/01/01a'])
  // As if a user had changed the filters, also the one that a parameter fills.
  expect(host.datapara.heard).toBe('day2027/01/01;scripted2027/01/01;day_ds_orders2027/01/01;')
  // Renewal goes field by field: the day moves on, the changed city stays.
  expect(host.ajaxinfo.ajax?.params).toMatchObject({ day: '2027/01/01', city: 'b' })
})

test('what nobody can see asks nothing, and is up to date when somebody can', async () => {
  vi.useFakeTimers()
  const refresh = { autorefresh: 1, seconds: 10 }
  let isDisplayed = false
  const host = open(
    {
      vue_getdesignmodel: page({}, [{ type: 'chart-bar', options: { datasource: 'sales', ...refresh } }]),
      sysrun_formdata: sets({ DataType: 'userdef', DsCode: 'sales' }),
      sysrun_userdefdata: { bsuc: true, result: [] },
    },
    { isDisplayed: () => isDisplayed },
  )
  await host.load()
  await vi.advanceTimersByTimeAsync(60_000)
  // The first load happens even out of sight; it is the five or six refreshes of that minute that
  // are left out.
  expect(asked('sysrun_userdefdata')).toHaveLength(1)
  isDisplayed = true
  // Catching up takes no full interval of 10 seconds: a single second after the page is displayed,
  // the overdue request is out.
  await vi.advanceTimersByTimeAsync(1000)
  expect(asked('sysrun_userdefdata')).toHaveLength(2)
})

test('a page that goes while it loads starts nothing', async () => {
  vi.useFakeTimers()
  const widget = { type: 'chart-bar', options: { datasource: 'sales', autorefresh: 1, seconds: 1 } }
  const host = open({
    vue_getdesignmodel: page({}, [widget]),
    sysrun_formdata: sets({ DataType: 'userdef', DsCode: 'sales' }),
  })
  const loading = host.load()
  // Called without awaiting `load`, so the page goes while its first requests are still open.
  // `load` must nevertheless settle, or the next line would hang.
  host.leave()
  await loading
  await vi.advanceTimersByTimeAsync(5000)
  expect(asked('sysrun_userdefdata')).toEqual([])
})

test('what fails after the page has gone is told to nobody', async () => {
  const failures: (() => void)[] = []
  // Holds the request open and stores how to make it fail, so that the failure can come after
  // `leave`.
  const fail = () => new Promise((_, reject) => failures.push(() => reject(new TransportError('lost'))))
  const host = open({
    vue_getdesignmodel: page({}, [grid('g', 'orders')]),
    sysrun_formdata: sets(list('orders', { NotAutoLoad: 1 }), { DataType: 'userdef', DsCode: 'u' }),
    sysrun_getvolistdata: fail,
    sysrun_userdefdata: fail,
  })
  await host.load()
  // The callback has to come even for a page that is gone, or whoever waits for it would wait for
  // ever; only messages are held back.
  const ended = new Promise((resolve) => host.loadListData1('g', {}, resolve))
  host.leave()
  for (const end of failures) end()
  await ended
  expect([failures.length, toasts(), vi.mocked(alertBox).mock.calls]).toEqual([2, [], []])
})

test('a stale answer counts until a newer one is there, for lists and other data sets alike', async () => {
  const answers: ((value: unknown) => void)[] = []
  const wait = () => new Promise((resolve) => answers.push(resolve))
  const host = open({
    vue_getdesignmodel: page({}, [grid('g', 'orders')]),
    sysrun_formdata: sets(list('orders', { NotAutoLoad: 1 }), {
      DataType: 'userdef',
      DsCode: 'u',
      NotAutoLoad: 1,
    }),
    sysrun_getvolistdata: wait,
    sysrun_userdefdata: wait,
  })
  await host.load()
  for (let load = 0; load < 3; load++) {
    host.loadListData('g', {})
    void host.loadUserDefData('u', {})
  }
  // Each of the three rounds asks for the list first and the query second. The answers for round n
  // are therefore at 2n and 2n + 1.
  await vi.waitFor(() => expect(answers).toHaveLength(6))
  const answer = async (load: number) => {
    answers[2 * load]?.(rows(load))
    answers[2 * load + 1]?.({ bsuc: true, result: [load] })
    // A timer of the real clock runs after all promise callbacks that are due, so the answer has
    // reached the host by then.
    await new Promise((resolve) => setTimeout(resolve))
    return [host.data.orders, host.remotedata.u, host.gridControls[0]?.loading]
  }
  // The answer of round 1 is shown, though round 2 is still open, which keeps `loading` at '1'.
  // That of round 0 comes too late to replace it, and round 2 then ends the loading.
  expect(await answer(1)).toEqual([[1], [1], '1'])
  expect(await answer(0)).toEqual([[1], [1], '1'])
  expect(await answer(2)).toEqual([[2], [2], '0'])
})

test('once the load for a new filter has failed, no answer to the one before passes for its own', async () => {
  const waiting: { give(value: unknown): void; fail(error: Error): void }[] = []
  const wait = () => new Promise((give, fail) => waiting.push({ give, fail }))
  const host = open({
    vue_getdesignmodel: page({}, [grid('g', 'orders')]),
    sysrun_formdata: sets(list('orders', { NotAutoLoad: 1 }), {
      DataType: 'userdef',
      DsCode: 'u',
      NotAutoLoad: 1,
    }),
    sysrun_getvolistdata: wait,
    sysrun_userdefdata: wait,
  })
  await host.load()
  const ask = async (city: string) => {
    host.filterdata.city_ds_orders = city
    host.loadListData('g', {})
    void host.loadUserDefData('u', { city })
    await vi.waitFor(() => expect(waiting).toHaveLength(2))
    // Hands over both requests, list first, and empties the queue, so the next call can wait for
    // exactly two again.
    return waiting.splice(0)
  }
  const come = async (answers: typeof waiting) => {
    answers[0]?.give(rows(1))
    answers[1]?.give({ bsuc: true, result: [1] })
    await new Promise((resolve) => setTimeout(resolve))
    return [host.data.orders, host.remotedata.u]
  }
  const fail = async (answers: typeof waiting) => {
    for (const answer of answers) answer.fail(new TransportError('lost'))
    await new Promise((resolve) => setTimeout(resolve))
    return [host.data.orders, host.remotedata.u]
  }
  expect(await come(await ask('a'))).toEqual([[1], [1]])
  // A failure under the same condition keeps the rows, as they still fit the filter.
  expect(await fail(await ask('a'))).toEqual([[1], [1]])
  const late = await ask('a')
  // The rows on show belong to 'a', so when the load for 'b' fails they have to go. The late
  // answer to 'a' must then not bring them back.
  expect(await fail(await ask('b'))).toEqual([[], []])
  expect(await come(late)).toEqual([[], []])
  expect(await come(await ask('b'))).toEqual([[1], [1]])
})

test('the light load remembers its condition and calls back in every ending', async () => {
  // Consumed in order by the four loads of `g`: two successes, a refusal and a lost connection.
  const replies: unknown[] = [rows(1), rows(2), { bsuc: false, msg: '不行' }, new TransportError('lost')]
  const host = open({
    vue_getdesignmodel: page({}, [grid('g', 'Orders')]),
    sysrun_formdata: sets(list('orders', { NotAutoLoad: 1 })),
    sysrun_getvolistdata: () => {
      const reply = replies.shift()
      if (reply instanceof Error) throw reply
      return reply
    },
  })
  await host.load()
  // Resolves with what the callback receives. A load that did not call back would leave its test
  // hanging.
  const load = (name: string, options?: Asked) =>
    new Promise((resolve) => host.loadListData1(name, options, resolve))
  expect(await load('g', { where: 'a = 1', kind: 'x' })).toEqual({ bsuc: true })
  expect(await load('g')).toEqual({ bsuc: true })
  expect(host.remotedata.orders).toEqual([2])
  const query = asked('sysrun_getvolistdata')[1]
  // This is the second query, made without options, so `kind` and the condition were remembered
  // from the first. The limit of 100 does not come from the grid, whose pages have 20 rows.
  expect(query).toMatchObject({ typeid: 'orders', limit: 100, start: 0, kind: 'x' })
  expect(decode(String(query?.lockwhere))).toBe('a = 1')
  expect(await load('g')).toEqual({ bsuc: false, msg: '不行' })
  expect(await load('g')).toMatchObject({ bsuc: false })
  // A grid that does not exist still calls back, with nothing.
  expect(await load('nobody')).toBeUndefined()
  expect(host.gridControls[0]?.loading).toBe('0')
})

test('forms, portals and drawers of a page keep apart', async () => {
  const host = open({ vue_getdesignmodel: page({}) })
  await host.load()
  const closed = vi.fn()
  const form = (inputval: string, hook = '') =>
    host.showDialog({ id: 'a', name: 'refer', formpara: { inputval }, closed: () => closed(inputval + hook) })
  form('x')
  form('x')
  // Opening with equal parameters keeps the key at 1, so the view is not made anew. Changed
  // parameters raise it to 2, while another hook alone does not.
  expect(host.currentDialog?.key).toBe(1)
  form('y')
  form('y', ' again')
  expect(host.currentDialog?.key).toBe(2)
  host.showPortalDialog({ id: 'a', name: 'other' })
  // Both have the id 'a', but forms and portals are kept in separate lists and do not replace each
  // other.
  expect([host.dialogitems.length, host.dialogportalitems.length]).toEqual([1, 1])

  // The unsaved form is asked about, and the hooks are those of the first time that it was shown.
  const [dialog] = host.dialogitems
  if (!dialog) throw new Error('no dialog')
  // The state 'edit' is what makes leaving ask first. The refused question keeps the dialog open,
  // the accepted one closes it.
  host.dialogViews.set('a', { vostate: 'edit' })
  vi.mocked(confirm).mockResolvedValueOnce(false).mockResolvedValueOnce(true)
  await host.leaveDialog(dialog)
  expect(dialog.visible).toBe(true)
  await host.leaveDialog(dialog)
  await vi.waitFor(() => expect(closed.mock.calls).toEqual([['y']]))
  expect([host.currentPortalDialog?.visible, window.activehost]).toEqual([true, host])

  // A form that is open below another page is the active one again.
  const below = { vostate: 'browse', visible: true }
  host.showDialog({ id: 'a', name: 'refer' })
  host.dialogViews.set('a', below)
  host.showPortalDialog({ id: 'b', name: 'other' })
  host.portalDialogs.closeDialog('b')
  // The active host is settled a tick after the dialog above has closed.
  await nextTick()
  expect(window.activehost).toBe(below)
  host.closeDialog('a')

  host.openDrawer({ id: 'd', name: 'order' })
  host.openDrawer({ id: 'd', name: 'order', type: 'portal' })
  expect(host.curDrawer).toMatchObject({ key: 2 })
  // The second opening raises the key to 2 but does not change the kind: the drawer keeps the type
  // of its first call, which gave none.
  expect(host.curDrawer?.type).toBeUndefined()
  host.openDrawer({ id: 'p', name: 'board', type: 'portal' })
  host.openDrawer({ id: 'p', name: 'board', type: 'portal' })
  // A portal drawer keeps its key while the parameters stay the same; the new `formpara` below
  // raises it to 2.
  expect(host.curDrawer?.key).toBe(1)
  host.openDrawer({ id: 'p', name: 'board', type: 'portal', formpara: { city: 'Rome' } })
  expect(host.curDrawer?.key).toBe(2)
  expect(toasts()).toEqual([])
})
