// @vitest-environment happy-dom
import '@/lib/test-page'
import { reactive } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { decode, encode } from '@/lib/encoding'
import { alertBox } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { isProduc } from '@/lib/server'
import { store } from '@/lib/store'
import { toasts } from '@/lib/testing'
import { giveUpUnsaved, holdsUnsaved } from '@/lib/unsaved'
import type { FormHost, OpeningParameters, HostOptions } from './host'
import { load } from './load'
import { fakeHost } from './testing'

// A form's `load` runs here against a mocked server: `callOperation` answers by operation name
// from a table that each test hands to `open`, which builds a host from the `load` part and stubs
// for the other methods. A test awaits `load` or `VoucherInit` and then reads the host's state,
// the calls of its stubs and the alerts. The mocks are shared by the whole module, so their calls
// are cleared before each test.
vi.mock('@/lib/messages')
vi.mock('@/lib/server', async (original) => ({ ...(await original<object>()), isProduc: vi.fn() }))
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

/**
 * Replies by operation name. An `Error` as the value is thrown instead of returned.
 */
type Replies = Record<string, unknown>

const grid = (name: string, datasource: string) => ({
  type: 'table',
  key: name,
  name,
  datasource,
  pagesize: 20,
})

/**
 * Builds a host that is ready to load but has not begun to. `given` is spread last, so a test can
 * replace any stub.
 */
function open(replies: Replies, options: Partial<HostOptions> = {}, given: Partial<FormHost> = {}): FormHost {
  // The mock is set anew with each call, so where a test opens two hosts, the replies of the later
  // one answer for both.
  vi.mocked(callOperation).mockImplementation(async (name) => {
    // An operation that the table leaves out answers with an empty object, so a test lists just
    // the replies that matter to it.
    const reply = replies[name] ?? {}
    if (reply instanceof Error) throw reply
    return reply
  })
  const host = fakeHost([load], {
    setPublicFun: async () => undefined,
    setCustomHidden: vi.fn(),
    setBodyDefValue: vi.fn(async () => true),
    setButtonStatus: vi.fn(),
    loadVoucherData: vi.fn(async () => undefined),
    loadListData: vi.fn(),
    hasQueryChanged: () => false,
    loadAjaxData: vi.fn(),
    loadScriptData: vi.fn(async () => undefined),
    loadUserDefData: vi.fn(),
    loadMasterData: vi.fn(),
    remotefilter: {},
    ...given,
  })
  // The merge is shallow: a `query` in `options` replaces the default one whole, which is why the
  // tests that give one repeat `formid`.
  Object.assign(host.options, { query: { formid: 'order' }, go: vi.fn() }, options)
  return host
}

/**
 * The design travels as JSON text within `result`, while `more` lies beside `result` in the reply,
 * as `result1` with the parameters or `goeson` do.
 */
const design = (form: object, list: object[] = [], more: object = {}) => ({
  bsuc: 1,
  result: { formcontrols: JSON.stringify({ form, list }) },
  ...more,
})

const user = { bsuc: 1, result: { opercode: 'chenhai', opername: '陈海' } }

beforeEach(() => {
  // This forgets the calls but keeps the implementations. Without it the tests that count alerts
  // would see those of earlier tests.
  vi.clearAllMocks()
  vi.mocked(isProduc).mockReturnValue(true)
  vi.spyOn(console, 'error').mockReturnValue()
})

/**
 * The items differ in how they begin: `ccode` as an empty text, `iqty` as undefined because its
 * `dbtype` is a number although its `type` is a string, and `tags` and the body `lines` as empty
 * lists.
 */
const orderModel = {
  DataType: 'datamodel',
  DsCode: 'order',
  TargetCode: 'ORD',
  AutoCode: '1',
  Items: {
    ccode: { field: 'ccode', type: 'string' },
    iqty: { field: 'iqty', type: 'string', dbtype: 'number' },
    tags: { field: 'tags', type: 'list' },
  },
  bodyitems: [{ name: 'lines', item: {}, bempty: '0', cdes: '明细' }],
}
/**
 * The code of the set and the name of its body differ: `list('orders')` has the code `ds_orders`
 * and the body `orders`. Grids refer to the body, the filter item `city_ds_orders` to the code.
 */
const list = (name: string, more: object = {}) => ({
  DataType: 'datalist',
  DsCode: 'ds_' + name,
  bodyitems: [{ name, item: {} }],
  ...more,
})

test('a form stands with its record on the way, and its lists follow its own first script', async () => {
  // The first two grids draw the same list, as upper and lower case don't count, and it is loaded
  // once, through `g1`. The third one's list has `NotAutoLoad` and so leaves no step.
  const grids = [grid('g1', 'Orders'), grid('g2', 'orders'), grid('g3', 'later')]
  const steps: string[] = []
  const host = open(
    {
      sysrun_logininfo: user,
      vue_getdesignmodel: design(
        { title: '订单', aftervoucherinit: 'await null; this.steps.push("script")' },
        grids,
        { result1: [{ cparaname: 'kind', cdefvalue: 'a' }] },
      ),
      sysrun_formdata: {
        bsuc: 1,
        result: JSON.stringify([
          orderModel,
          // A form has one record.
          { ...orderModel, DsCode: 'other', TargetCode: 'OTH', bodyitems: [{ name: 'others', item: {} }] },
          list('orders'),
          list('later', { NotAutoLoad: 'true' }),
          { DataType: 'filter', DsCode: 'f', Items: { cname: '', city_ds_orders: '' }, bodyitems: null },
        ]),
        result2: { g1: { width: 3 } },
      },
    },
    { query: { formid: 'order', key: 'k1', kind: 'b', cname: '%E9%99%88' } },
    { loadListData: (name, options) => void steps.push(`${name} ${options?.binit}`) },
  )
  // The two entries part ways: `lock` ends up encoded in `remotefilter.orders_lockwhere`, and
  // `city` in the filter item `city_ds_orders`. They must be there before `load` reads them.
  host.formpara.filter = { g1: { lock: 'a = 1', city: '上海' } }
  // The form's script reaches the array as `this.steps`, so it has to hang on the host. Script and
  // stub push to the same array, which gives their order.
  Object.assign(host, { steps })
  await host.load()

  // The query wins over the default of a parameter, so `kind` is "b" and not "a", and the escaped
  // `cname` arrives decoded. Of the two models the first gives the record: `voucherno` is "ORD",
  // and no `others` appears in `bodys`.
  expect(host).toMatchObject({
    visible: true,
    formloading: false,
    loadFault: '',
    documentTitle: '订单',
    datapara: { kind: 'b' },
    loginInfo: { loginCode: 'chenhai' },
    voucherinfo: { voucherno: 'ORD', bodys: ['lines'], autocode: true },
    data: { ccode: '', iqty: undefined, tags: [], lines: [], orders: [] },
    filterdata: { cname: '陈', city_ds_orders: '上海' },
    griddefconfig: { key_g1: { width: 3 } },
  })
  expect(decode(String(host.remotefilter.orders_lockwhere))).toBe('a = 1')
  expect(host.loadVoucherData).toHaveBeenCalledWith('k1')
  // The script awaits before it pushes. Were the lists not to wait for its promise, "g1 0" would
  // come first.
  expect(steps).toEqual(['script', 'g1 0'])
})

test('a script of a data set finds the form drawn when its answer comes, however busy the page is', async () => {
  // Whatever is put off through the scheduler comes 50 ms late, while the answer of the script
  // below comes with the next timer. A form that became visible only after such a wait would be
  // seen as hidden.
  vi.stubGlobal('scheduler', { postTask: () => new Promise((resolve) => setTimeout(resolve, 50)) })
  const seen: boolean[] = []
  const host = open(
    {
      sysrun_logininfo: user,
      vue_getdesignmodel: design({}),
      sysrun_formdata: {
        bsuc: 1,
        result: JSON.stringify([{ DataType: 'script', DsCode: 'prices', Script: 'return []' }]),
      },
    },
    {},
    { loadScriptData: async () => void setTimeout(() => seen.push(host.visible)) },
  )
  await host.load()
  vi.unstubAllGlobals()
  // The answer comes in a timer that `load` does not await, so it may still be due here.
  await vi.waitFor(() => expect(seen).toEqual([true]))
})

// The same packed text comes once as it is and once with its special characters escaped for an
// address. Both must give the same name.
test.each([(text: string) => text, encodeURIComponent])(
  'packed parameters may be escaped again',
  async (escape) => {
    const sys_para = escape(encode(JSON.stringify({ name: '陈海' })))
    const host = open({ vue_getdesignmodel: design({}) }, { query: { formid: 'order', sys_para } })
    await host.load()
    expect(host.formpara.name).toBe('陈海')
  },
)

// Both designs are suspended by `stopuse` and both replies say `goeson`. Only the one with a
// record key is shown.
test.each([
  ['k1', true],
  ['', false],
])('a suspended form goes on with what was submitted in it: "%s"', async (key, visible) => {
  const host = open(
    { vue_getdesignmodel: design({ stopuse: 1 }, [], { goeson: true }) },
    { query: { formid: 'order', key } },
  )
  await host.load()
  expect(host.visible).toBe(visible)
})

const plain = design({})
// `fault` is a part of the expected `loadFault`. Where `placeholder` is true, the form keeps
// `formloading` and has no `loadFault`, so the user must hear of it in another way.
test.each<[what: string, replies: Replies, fault: string, placeholder: boolean]>([
  ['a refusal', { vue_getdesignmodel: { bsuc: false, msg: '没有表单' } }, '没有表单', false],
  ['no right', { vue_getdesignmodel: { bsuc: 1, result: 'forbidden' } }, '无权限', false],
  ['no design', { vue_getdesignmodel: { bsuc: 1, result: {} } }, 'Form格式不存在', false],
  ['a null for a design', { vue_getdesignmodel: { bsuc: 1, result: null } }, 'Form格式不存在', false],
  [
    'a broken design',
    { vue_getdesignmodel: { result: { formcontrols: '{list' } } },
    'Form[order]格式',
    false,
  ],
  ['a suspended form', { vue_getdesignmodel: design({ stopuse: 1 }) }, '', true],
  [
    'a missing parameter',
    { vue_getdesignmodel: design({}, [], { result1: [{ cparaname: 'kind', ballownull: 'false' }] }) },
    'Form参数[kind]不允许为空',
    false,
  ],
  ['a stranger', { vue_getdesignmodel: design({ checklogin: true }) }, '无权限', false],
  ['no data sets', { vue_getdesignmodel: plain, sysrun_formdata: { bsuc: 0, msg: '出错' } }, '', true],
  ['a lost connection', { vue_getdesignmodel: plain, sysrun_formdata: new Error('断开') }, '断开', false],
])('%s ends the load and says so', async (_, replies, fault, placeholder) => {
  const host = open(replies)
  await host.load()
  expect(host).toMatchObject({ visible: false, formloading: placeholder })
  expect(host.loadFault).toContain(fault)
  // Any text contains the empty one, so for the rows without a fault the line above proves
  // nothing, and this one does.
  expect(Boolean(host.loadFault)).toBe(!placeholder)
  // An alert or a move to another page counts as telling. The rows with a placeholder pass only by
  // one of these.
  const isTold = vi.mocked(alertBox).mock.calls.length + vi.mocked(host.options.go).mock.calls.length > 0
  expect(isTold || host.loadFault !== '').toBe(true)
})

test('a dialog without a right leaves the page around it alone', async () => {
  // The `name` among the options is what sets this apart from the row "no right" above.
  const host = open({ vue_getdesignmodel: { result: 'forbidden' } }, { name: 'order' })
  await host.load()
  expect(host.loadFault).toBe('无权限')
  expect(host.options.go).not.toHaveBeenCalled()
})

test('data sets load by themselves unless they wait; a broken one leaves the others alone', async () => {
  const kinds = ['ajax', 'script', 'userdef', 'datamaster']
  // Each set has its type as its code too, so the expected keys below are those of `kinds`.
  const sets = kinds.map((DataType) => ({
    DataType,
    DsCode: DataType,
    ReturnType: 'object',
    Script: 'return 1',
  }))
  const filter = { type: 'text', field: 'city', isfilter: 1, options: { defaultValue: '上海' } }
  const host = open({
    vue_getdesignmodel: design({}, [filter]),
    sysrun_formdata: {
      result: [
        { DataType: 'datamodel', DsCode: 'broken', bodyitems: 3 },
        { DataType: 'script', DsCode: 'odd', Script: 'return (', AjaxPara: '{a' },
        ...sets,
        { DataType: 'userdef', DsCode: 'waits', NotAutoLoad: 1 },
      ],
    },
  })
  const filters: unknown[] = []
  // The filters are copied at the moment of the call. A reference would show their final state and
  // hide a default that was filled in too late.
  vi.mocked(host.loadUserDefData).mockImplementation(async () => void filters.push({ ...host.filterdata }))
  await host.load()
  // What stands in a filter, filters them.
  expect(filters).toEqual([{ city: '上海' }])
  // `ReturnType` decides what stands there before the rows come: an object for the four kinds, a
  // list for `odd` and `waits`, which have none. The `datamaster` set is kept in `host.data`
  // instead.
  expect(host.remotedata).toEqual({ odd: [], ajax: {}, script: {}, userdef: {}, waits: [] })
  expect(host.data.datamaster).toEqual({})
  expect(host.loadScriptData).toHaveBeenCalledWith('script', {})
  expect(host.loadUserDefData).toHaveBeenCalledTimes(1)
  expect(host).toHaveProperty('script_script')
  // What follows the first colon is cut off, so the test rests on the set and the kind of fault.
  // `odd` is told twice, once for its code and once for its parameters.
  const told = vi.mocked(alertBox).mock.calls.map(([text]) => String(text).split(':')[0])
  expect(told).toEqual(['数据集[broken]定义错误', '数据集[odd]代码错误', '数据集[odd]参数格式错误'])
})

test('a closed form lets everything go', async () => {
  const form = { beforedestroy: 'this.data.gone = 1', pdascan: 'this.data.code = barcode' }
  const replies = { vue_getdesignmodel: design(form, [grid('g1', 'orders')]), sysrun_formdata: {} }
  const below = open(replies)
  await below.load()
  // It is reactive so that a form that watches `isOpen` can notice the dialog closing.
  const dialog = reactive({ visible: true })
  const around = { isOpen: () => dialog.visible, close: () => undefined }
  const host = open(replies, { around }, { parent: below })
  await host.load()
  // Both forms have a `pdascan` script. The scan goes to the one opened last, so "A" lands in
  // `host`.
  window.getScan1?.('A')
  host.vostate = 'edit'
  // Vue runs watchers in a microtask after the change, so the new `vostate` needs this turn before
  // it can count.
  await Promise.resolve()
  // `dispatchEvent` returns false when a listener has called `preventDefault`, so true here means
  // that the browser would ask the user. Without `cancelable` that call would have no effect.
  const unload = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  expect(unload()).toBe(true)
  // Another window that was opened beside it is the newest.
  window.activehost = below
  expect(holdsUnsaved(window)).toBe(true)
  // The main frame has asked before it loads the page again.
  giveUpUnsaved(window)
  expect(unload()).toBe(false)
  // With the mark still set, the next `unload()` would be false on its account and say nothing
  // about the closed dialog.
  delete window.unsavedGivenUp
  // A closed dialog keeps its form, and nobody is asked about that.
  dialog.visible = false
  await Promise.resolve()
  expect([unload(), holdsUnsaved(window)]).toEqual([false, false])
  // The dialog is open again, so that the silence after `leave` cannot come from `isOpen` being
  // false.
  dialog.visible = true

  host.leave()
  window.getScan1?.('B')
  // `host` keeps "A", the scan after its `leave` falls to the form below, and `gone` shows that
  // `beforedestroy` has run.
  expect([host.data.code, below.data.code, host.data.gone]).toEqual(['A', 'B', 1])
  expect(unload()).toBe(false)
  expect(window.activehost).toBe(below)
  below.leave()
  expect(window.getScan1).toBeUndefined()
  expect(toasts()).toEqual([])
})

test('a form that goes while it loads stays silent', async () => {
  const host = open({ vue_getdesignmodel: new Error('断开') })
  // Not awaited, so that `leave` comes while the request is still open. Its error arrives when the
  // form has gone and must leave no fault.
  const loading = host.load()
  host.leave()
  await loading
  expect(host).toMatchObject({ loadFault: '', visible: false })
})

test('a form for users alone opens for whom the messaging platform around it signs on', async () => {
  const asked: string[] = []
  const host = open({}, { query: { formid: 'order', appid: 'cli', code: 'c1' } })
  // This replaces the table given to `open`, because the reply for the design depends on what was
  // asked before: it is refused with `nosession` until `sysrun_getwxinfo` has been called, and
  // then given.
  vi.mocked(callOperation).mockImplementation(async (name) => {
    asked.push(name)
    const isSignedOn = asked.includes('sysrun_getwxinfo')
    if (name === 'vue_getdesignmodel' && !isSignedOn) return { bsuc: false, nosession: true }
    return { vue_getdesignmodel: design({}), sysrun_logininfo: user }[name] ?? { bsuc: true }
  })
  await host.load()
  expect(host).toMatchObject({ visible: true, loadFault: '', loginInfo: { loginCode: 'chenhai' } })
  // Its code counts once.
  expect(asked.filter((name) => name === 'sysrun_getwxinfo')).toHaveLength(1)
})

test('whom WeChat alone knows signs in on the way to a form for users alone', async () => {
  store.set('mobiletype', 'micromessenger')
  // The code stands in the address of the page here, not in the query of the form. `replaceState`
  // changes that address without loading anything.
  history.replaceState(null, '', '?code=C1')
  const host = open(
    {
      vue_getdesignmodel: { bsuc: false, nosession: true },
      sysrun_getcorpid: { bsuc: true, result: { wxcorpid: 'w', ddcorpid: 'd' } },
      sysrun_getwxinfo: { bsuc: true, result: { tologin: '1', openid: 'o1' } },
    },
    { path: '/show?formid=order' },
  )
  await host.load()
  // The form's own path goes along escaped as a whole. Otherwise its `?` and `=` would mix with
  // the parameters of the sign-in page.
  expect(host.options.go).toHaveBeenCalledWith('/wxlogin?openid=o1&url=%2Fshow%3Fformid%3Dorder')
  // The store outlasts the test, and the ones that follow would run as if within WeChat.
  store.set('mobiletype', '')
})

test('a form for users alone in a dialog leaves the page around it to its guest', async () => {
  // The query has the same `appid` and `code` that signed the user on above, but the form has a
  // `name`. So the refusal of the server stands as its fault and no sign-on is tried.
  const host = open(
    { vue_getdesignmodel: { bsuc: false, nosession: true, msg: '没有登录' } },
    { name: 'order', query: { appid: 'cli', code: 'c1' } },
  )
  await host.load()
  expect(host.loadFault).toBe('没有登录')
  expect(vi.mocked(callOperation).mock.calls.map(([name]) => name)).not.toContain('sysrun_getwxinfo')
})

type Shown = [key: string, state: FormHost['vostate']]

// A row gives the opening parameters, what the form shows once it is initialised, and what it
// shows later. Going from browsing to editing "A" is still what was asked for, but with `edit`
// set, falling back to browsing is not.
test.each<[formpara: OpeningParameters, begun: Shown, now: Shown, isAsOpened: boolean]>([
  [{ key: 'A' }, ['A', 'browse'], ['A', 'edit'], true],
  [{ key: 'A' }, ['A', 'browse'], ['B', 'browse'], false],
  [{ key: 'A' }, ['A', 'browse'], ['', 'add'], false],
  // Deleted, or never come.
  [{ key: 'A' }, ['', 'browse'], ['', 'browse'], false],
  [{ key: 'A', edit: 1 }, ['A', 'edit'], ['A', 'browse'], false],
  [{ isnew: 1 }, ['', 'add'], ['', 'add'], true],
  [{ isnew: 1 }, ['', 'add'], ['', 'browse'], false],
  [{ isnew: 1 }, ['', 'add'], ['B', 'browse'], false],
  // Nobody has asked for a record.
  [{}, ['', 'browse'], ['B', 'browse'], true],
])(
  'a form opened for %o begins with %o: whether %o is still that',
  async (formpara, begun, now, isAsOpened) => {
    const show = ([keyid, vostate]: Shown) => {
      host.data.keyid = keyid
      host.vostate = vostate
    }
    const host: FormHost = open({}, {}, { formpara, afterFormInit: () => show(begun) })
    await host.VoucherInit()
    // This lets what waits for the end of the initialisation run while the form still shows
    // `begun`. After `show(now)` it would take the later state for the first.
    await Promise.resolve()
    show(now)
    expect(host.isAsOpened()).toBe(isAsOpened)
  },
)

test('a form whose first script adds the record in a late answer was opened for a new one', async () => {
  const host = open({}, {}, { afterFormInit: vi.fn() })
  await host.VoucherInit()
  // The late answer switches to "add" after `VoucherInit` has ended, and that still counts as what
  // the form was opened for. Without it, a form opened with no parameters that later shows a
  // record is as opened, as in the last row of the table above.
  host.pending.beside(() => (host.vostate = 'add'))
  // `Object.assign` returns the host, so the saved record's state and key are set in one go.
  Object.assign(host, { vostate: 'browse' }).data.keyid = 'A'
  expect(host.isAsOpened()).toBe(false)
})
