// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import type { TableDescriptor } from '@common/design'
import { decode, encode } from '@/lib/encoding'
import { alertBox, toast } from '@/lib/messages'
import { transport } from '@/lib/request/transport'
import type { FormHost } from './host'
import { type ListOptions, type ListResult } from './lists'
import { planFirstLists } from './load/first-lists'
import type { GridHandle } from './registries'
import { fakeHost } from './testing'

// Vitest hoists these two calls above the imports, so the lists under test get the mocked messages
// and transport too.
vi.mock('@/lib/messages')
vi.mock('@/lib/request/transport')

/**
 * Each request ends here with its body parsed into plain strings, so a test can set the answer and
 * read what was asked. Numbers therefore arrive as text, such as '50'.
 */
const reply = vi.fn<(fields: Record<string, string>) => unknown>()

// Clearing forgets the calls but not the behaviour, so the default answer has to be set again
// here; otherwise one that a test before has set would live on.
beforeEach(() => {
  vi.clearAllMocks()
  vi.spyOn(console, 'error').mockReturnValue()
  reply.mockReturnValue({ bsuc: true, data: [{ id: 1 }], totalCount: 120, summary: { sum: 5 } })
  // Awaiting the reply lets a test return a promise and so decide when, and in which order, the
  // answers arrive.
  vi.mocked(transport).mockImplementation(async ({ body }) => {
    const fields = Object.fromEntries(new URLSearchParams(String(body)))
    return { data: await reply(fields), status: 200, headers: {} }
  })
})

/**
 * The name is also the field of the last, summed column, so the fields in a request show which
 * grids have contributed to it.
 */
function grid(name: string, more: Partial<TableDescriptor> = {}): TableDescriptor {
  // The custom column brings the fields of its parts: "state" from the tag and "page" from the
  // link's template, whose "id" the link column has already. Its own field "own" is not asked for.
  const parts = [
    { type: 'tag', field: 'state' },
    { type: 'link', linktemplate: '/{id}/{page}' },
  ]
  const cols = [
    { coltype: 'index', field: 'no' },
    { coltype: 'link', field: 'id' },
    { coltype: 'custom', field: 'own', options: { custom: parts } },
    { field: name, autosum: 1 },
  ]
  return { name, datasource: 'Orders', pagesize: 50, cols, ...more }
}

/**
 * Grids "a", "b" and "inner" and the card share the rows of "orders", which lets tests see what
 * one viewer's load does to the others. "lost" names a source that doesn't exist, and "body" one
 * of a type that has no list kind.
 */
function makeHost(members: Partial<FormHost> = {}): FormHost {
  return fakeHost([], {
    formid: 'f1',
    bodyitems: {
      orders: { type: 'datalist', dscode: 'ds1', items: {} },
      people: { type: 'refer', dscode: 'ds2', items: {}, refertype: 'Person' },
      body: { type: 'datamodel', dscode: 'dm', items: {} },
    },
    gridControls: [
      grid('a'),
      grid('b', { summarytype: 'server' }),
      grid('inner', { pagetype: 'inner', datasource: 'orders' }),
      grid('refer', { datasource: 'people' }),
      grid('body', { datasource: 'body' }),
      grid('lost', { datasource: 'none' }),
    ],
    cardControls: [{ type: 'card', name: 'card', datasource: 'orders', items: [] }],
    inputControls: [],
    ...members,
  })
}

/**
 * Resolves in every ending, since loadListData calls back even when nothing was asked; the result
 * is then undefined.
 */
function load(host: FormHost, name: string, options?: ListOptions, forPrint?: boolean): Promise<ListResult> {
  return new Promise((resolve) => host.loadListData(name, options, resolve, forPrint))
}

/**
 * Only the latest request counts, so a test has to read it before it causes another one.
 */
const asked = () => reply.mock.lastCall?.[0] ?? {}

test('a list is asked for its page with everything that narrows it', async () => {
  // "x_ds9" belongs to another data set and must stay out of the request. "limit_ds1" shares its
  // short name with the page size: the request keeps limit 50, and the 7 travels in filtervalues
  // alone.
  const host = makeHost({
    filterdata: { day_ds1: '2024/01/01', x_ds9: 'no', limit_ds1: 7 },
    inputControls: [{ type: 'date', field: 'day_ds1', title: '日期' }],
  })
  // Conditions in remotefilter are kept encoded, while those in the options are written plainly.
  host.remotefilter.orders_lockwhere = encode('a=1')
  const sort = [{ property: 'id', direction: 'desc' as const }]
  await load(host, 'b', { where: 'b=2 or c=3', cvalue: 'x', sort })
  // Turning the page passes no condition, search or order, so whatever the request still has of
  // them was kept from the load before. Page 3 with 50 rows a page starts at (3 - 1) * 50 = 100.
  await new Promise<ListResult>((done) => host.toPage(3, 'b', undefined, done))

  const { lockwhere, filtermemo, listflag, listkey, ...query } = asked()
  // The caller's condition is put in brackets, as its "or" would otherwise reach beyond the lock
  // and let in rows that the lock shuts out.
  expect(decode(lockwhere)).toBe('a=1 and (b=2 or c=3)')
  expect(decode(filtermemo)).toBe('日期: 2024/01/01  搜索: x  仅部分数据')
  // A source that was never loaded has no last request, so it gives an empty text instead of
  // failing.
  expect(['orders', 'lines'].map((name) => host.narrowedBy(name))).toEqual([decode(filtermemo), ''])
  expect([listflag, listkey]).toEqual([host.mainid, host.gridControls[1]?.guid])
  expect(query).toEqual({
    typeid: 'orders',
    formid: 'f1',
    bsearch: '1',
    binit: '0',
    limit: '50',
    start: '100',
    summarytype: 'server',
    summarycols: 'b',
    selfields: 'id,state,page,a,b,inner',
    filterval: 'x',
    searchfields: 'id,state,page,b',
    sort: JSON.stringify(sort),
    day: '2024/01/01',
    filtervalues: JSON.stringify({
      day: { value: '2024/01/01', meaning: { kind: 'days', from: '2024/01/01', to: '2024/01/01' } },
      limit: { value: '7' },
    }),
  })
  // A field that the grid withholds is not searched either. The empty condition replaces the one
  // before, which leaves the lock alone.
  host.tbrefs.b = { withheldFields: new Set(['page']) } as unknown as GridHandle
  await load(host, 'b', { where: '' })
  expect([decode(asked().lockwhere), asked().searchfields]).toEqual(['a=1', 'id,state,b'])
})

test('a list tells the parameters that restrict it, whatever else has the code of its data set', async () => {
  // All three entries have the code "ds1", so the code alone can't tell which one restricts the
  // list; only the last has both the type and the target of "orders".
  const dsconfig = [
    { DataType: 'datamodel', DsCode: 'ds1', TargetCode: 'order', LimitParams: ['kind'] },
    { DataType: 'datalist', DsCode: 'ds1', TargetCode: 'people', LimitParams: ['age'] },
    { DataType: 'datalist', DsCode: 'ds1', TargetCode: 'orders', LimitParams: ['city'] },
  ]
  await load(makeHost({ dsconfig, datapara: { kind: 'a', age: 7, city: 'Oslo' } }), 'a')
  expect(asked().limitvalues).toBe('{"city":"Oslo"}')
})

// A grid that pages by itself has all rows from the start whatever page is named, so its page 2
// becomes page 1. The card is paged by the server: page 2 starts at (2 - 1) * 50 = 50.
test.each([
  ['inner', { start: 2 }, { limit: '1000000', start: '0' }],
  ['card', { start: 2 }, { limit: '50', start: '50', selfields: '*' }],
])('%s asks for %j as %j', async (name, options, query) => {
  await load(makeHost(), name, options)
  expect(asked()).toMatchObject(query)
})

test('a list is sorted as its design says until its user sorts it', async () => {
  const cols = [
    { field: 'n', sortinfo: 'desc' },
    { field: 'unknown', sortinfo: 'asc' },
  ]
  const host = makeHost({
    gridControls: [grid('a', { cols, pagetype: 'remote' }), grid('b', { cols, pagetype: 'inner' })],
  })
  // Only "n" becomes a field of the data source, so the order by "unknown" is left out of the
  // request.
  Object.assign(host.bodyitems.orders?.items ?? {}, { n: { field: 'n' } })
  await load(host, 'b')
  expect(asked().sort).toBeUndefined()
  await load(host, 'a')
  expect(asked().sort).toBe('[{"property":"n","direction":"desc"}]')
  // An empty order is a choice of the user and not a missing one: it is not nullish, so queryOf
  // doesn't fall back to the order of the design.
  await load(host, 'a', { sort: [] })
  expect(asked().sort).toBe('[]')
})

test('a list whose order depends on names that come late begins anew, and its pages go by the same names', async () => {
  const options = { bremote: 1, datasource: 'cities', labelname: 'name', valuename: 'code' }
  const city = { field: 'n', sortinfo: 'asc', editable: 1, edittype: 'select', options: { options } } as const
  const host = makeHost({ gridControls: [grid('a', { cols: [city], pagetype: 'remote' })] })
  Object.assign(host.bodyitems.orders?.items ?? {}, { n: { field: 'n' } })
  const toPage = (page: number) => new Promise<ListResult>((done) => host.toPage(page, 'a', undefined, done))
  await load(host, 'a')
  // The list stands on page 2, start 50, before the names come, so a later start of 0 can only be
  // from a new beginning.
  await toPage(2)
  expect(asked().columnwords).toBeUndefined()

  // The arriving names raise the count that followNames watches, which loads the first page again.
  host.remotedata.cities = [{ code: '1', name: 'Berlin' }]
  await vi.waitFor(() => expect(asked()).toMatchObject({ start: '0' }))
  const { columnwords } = asked()
  expect(columnwords).toContain('Berlin')
  // The names change once more, but page 2 has to go by those of page 1, or the pages would
  // overlap and leave out rows. The four requests are the two loads before, the new beginning and
  // this page; the change itself adds none.
  host.remotedata.cities = [{ code: '1', name: 'Rome' }]
  await toPage(2)
  expect(asked()).toMatchObject({ start: '50', columnwords })
  expect(reply).toHaveBeenCalledTimes(4)
})

test('a grid asks for the fields that bound its merged cells and title its cards, once it needs them', async () => {
  const names = { mergeby: 'bound', cardtitlefield: 'title' }
  const plain = grid('a', names)
  const host = makeHost({ gridControls: [plain] })
  await load(host, 'a')
  expect(asked().selfields).toBe('id,state,page,a')
  // The merged column makes "bound" necessary and the card view of the other grid makes "title"
  // so. The request for "b" has the fields of both grids, because they show the same rows.
  plain.cols = [{ field: 'a', automerge: 1 }]
  host.gridControls.push(grid('b', { ...names, cardview: 1 }))
  await load(host, 'b')
  expect(asked().selfields).toBe('a,bound,id,state,page,b,title')
})

test('a grid asks for all fields where a chart draws the same rows', async () => {
  const host = makeHost()
  host.controls = { form: {}, list: [{ type: 'chart-pie', options: { datasource: 'Orders' } }] }
  await load(host, 'a')
  expect(asked().selfields).toBe('*')
})

test('a reference list keeps to the lock of its opener', async () => {
  // The rows come as text inside the reply, with bare keys and single quotes, which strict JSON
  // would not allow.
  reply.mockReturnValue({ bsuc: true, result: "{data:[{id:'p'}],totalCount:1}" })
  const host = makeHost({ filterdata: { dep: 'D1' }, formpara: { filter: { person: { lock: 'a=1' } } } })
  host.remotefilter.people_treewhere = 'T'
  // The caller's condition begins with its own "and", which must not be doubled when it is joined
  // to the two locks.
  await load(host, 'refer', { where: 'and b=2', lockwhere: 'c=3', treewhere: 't=1', cvalue: 'x', start: 2 })
  const { where, treewhere, ...query } = asked()
  expect(decode(where)).toBe('a=1 and c=3 and b=2')
  // The condition for the tree is encoded twice on its way, so one decoding would still give
  // encoded text.
  expect(decode(decode(treewhere))).toBe('t=1')
  expect(query).toMatchObject({
    typeid: 'Person',
    start: '50',
    treefilter: 'T',
    referfilter_dep: 'D1',
    cvalue: 'x',
  })
  expect(host.data.people).toEqual([{ id: 'p' }])
})

test('a page of rows is shown by every grid of the data source', async () => {
  const afterListLoad = vi.fn()
  const host = makeHost({ afterListLoad })
  const done = load(host, 'a')
  // Checked before anything is awaited: a load runs up to its request at once, so the grid shows
  // that it is loading without delay.
  expect(host.gridControls[0]).toMatchObject({ loading: '1', resetpage: 1 })
  expect(await done).toEqual({ bsuc: true })
  expect(host.data).toMatchObject({ orders: [{ id: 1 }], orders_summary: { sum: 5 } })
  // 120 rows at 50 a page make 2.4, rounded up to 3 pages. Grid "b" gets the same total, though
  // only "a" was loaded.
  expect(host.gridControls[0]).toMatchObject({ loading: '0', totalcount: 120, pagecount: 3 })
  expect(host.gridControls[1]).toMatchObject({ totalcount: 120 })
  // The hook runs right after the callback in the same step, so it has been called by the time the
  // awaited promise goes on.
  expect(afterListLoad).toHaveBeenCalledExactlyOnceWith('a')
})

test('a grid tells rows that were searched otherwise from those that were only loaded again', async () => {
  const host = makeHost()
  const narrowings: unknown[] = []
  for (const options of [{}, { cvalue: 'x' }, { start: 2, ispaging: true }, { where: 'a=1' }]) {
    await load(host, 'a', options)
    narrowings.push(host.gridControls[0]?.narrowing)
  }
  // Each text is replaced by the place where it first occurred. The second page gives 1 again, as
  // it keeps the search for "x"; the condition gives a text of its own, 3.
  expect(narrowings.map((one) => narrowings.indexOf(one))).toEqual([0, 1, 1, 3])
})

test('a newer load takes the place of an older one; exports and prints stand beside them', async () => {
  const host = makeHost()
  // Holds the answers back in the order of the requests, so that they can be given in another
  // order.
  const answers: ((rows: unknown[]) => void)[] = []
  reply.mockImplementation(
    () => new Promise((resolve) => answers.push((data) => resolve({ bsuc: true, data, totalCount: 1 }))),
  )
  // "a" and "b" show one data source, so the load of "b" displaces the older one of "a", and the
  // newer one displaces both. Export and print go through runQuery, which neither displaces a load
  // nor shows rows.
  const older = load(host, 'a', { where: 'old' })
  const other = load(host, 'b', { where: 'old' })
  const newer = load(host, 'a', { where: 'new' })
  const exported = load(host, 'a', { export: '1' })
  const printed = load(host, 'a', {}, true)
  await vi.waitFor(() => expect(answers).toHaveLength(5))
  const [toOlder, toOther, toNewer, toExport, toPrint] = answers

  toOther?.(['old'])
  expect(await other).toBeUndefined()
  toExport?.(['all'])
  expect(await exported).toEqual({ bsuc: true, data: { bsuc: true, data: ['all'], totalCount: 1 } })
  toPrint?.([])
  expect(await printed).toEqual({ bsuc: true })
  toOlder?.(['old'])
  expect(await older).toBeUndefined()
  // Two shown loads of "a" have counted up resetpage; the export and the print haven't. "a" goes
  // on loading until its newest answer comes, whatever the displaced ones bring.
  expect(host.gridControls.slice(0, 2)).toMatchObject([{ loading: '1', resetpage: 2 }, { loading: '0' }])
  toNewer?.(['new'])
  expect(await newer).toEqual({ bsuc: true })
  expect([host.data.orders, host.gridControls[0]?.loading]).toEqual([['new'], '0'])
})

// Only a refusal by the server is told in the manner of the list's kind, so a reference list uses
// the alert box for it. Unreadable replies and lost requests are told by a toast for both kinds.
test.each([
  ['a', { bsuc: 0, msg: '不行' }, '不行', toast.warning],
  ['a', "{success:0,msg:'不行'}", '不行', toast.warning],
  ['a', 'no record', '无法识别', toast.warning],
  ['refer', { bsuc: true, result: 'no record' }, '加载列表数据错误:', toast.warning],
  ['a', { bsuc: true }, '无法识别', toast.warning],
  ['a', new Error('lost'), 'lost', toast.warning],
  ['refer', { bsuc: false, msg: '不行' }, '不行', alertBox],
])('the grid %s answered with %j tells the user and its caller', async (name, answer, text, told) => {
  const host = makeHost()
  host.data.orders = ['old']
  reply.mockImplementation(() => {
    if (answer instanceof Error) throw answer
    return answer
  })
  expect(await load(host, name)).toMatchObject({ bsuc: false })
  expect(vi.mocked(told).mock.lastCall?.[0]).toContain(text)
  // A failure has to end the loading of each grid, and the rows that were there before stay.
  expect(host.gridControls.map(({ loading }) => loading)).not.toContain('1')
  expect(host.data.orders).toEqual(['old'])
})

test('nothing is asked when something is missing, and every caller hears of it', async () => {
  const host = makeHost()
  for (const name of ['unknown', 'lost', 'body']) expect(await load(host, name)).toBeUndefined()
  expect(await load(host, 'refer', { repflag: 1 })).toBeUndefined()
  expect(toast.warning).toHaveBeenLastCalledWith('参照类型数据，不支持数据分析')
  // A condition with an open quote fails while the query is made, so the caller gets a failure
  // with a message and not the undefined of a load that was merely held up.
  expect(await load(host, 'a', { where: "a='x" })).toMatchObject({ bsuc: false })
  // A blank counts as no value for a required input.
  host.filterdata = { dep: ' ' }
  host.inputControls.push({ field: 'dep', title: '部门', options: { required: true } })
  expect(await load(host, 'a')).toBeUndefined()
  expect(toast.warning).toHaveBeenLastCalledWith('输入条件[ 部门 ]不能为空')
  expect(reply).not.toHaveBeenCalled()
})

test('a list that only widgets draw is loaded once, and filtered as others are', async () => {
  const host = makeHost({ gridControls: [], cardControls: [], filterdata: {} })
  // The second call finds the list among those drawn already and asks nothing.
  host.drawList('orders')
  host.drawList('orders')
  await vi.waitFor(() => expect(host.data.orders).toEqual([{ id: 1 }]))
  host.filterdata.day_ds1 = '2024/01/01'
  // No grid or card has this list, so the filter reaches it through the control that drawList has
  // kept for it.
  host.autoListFilter('day_ds1')
  await vi.waitFor(() =>
    expect(asked()).toMatchObject({ typeid: 'orders', selfields: '*', day: '2024/01/01' }),
  )
  expect(reply).toHaveBeenCalledTimes(2)
  expect(asked().limit).toBe('100')
  // The first call raises the limit to 10000 and loads again. The second is content with the rows
  // that are there, and the third finds the list drawn whole already, so one request is added.
  for (const isWhole of [true, false, true]) host.drawList('orders', isWhole)
  await vi.waitFor(() => expect(asked().limit).toBe('10000'))
  expect(reply).toHaveBeenCalledTimes(3)
})

test('a list that waits is loaded by filters and scripts, also where widgets alone draw it', async () => {
  const waiting = { DataType: 'datalist', DsCode: 'ds1', NotAutoLoad: true, bodyitems: [{ name: 'Orders' }] }
  const host = makeHost({ gridControls: [], cardControls: [], filterdata: {}, dsconfig: [waiting] })
  // The list is only noted, together with its limit. That is why the later loads ask for 10000
  // rows, although neither of them names a limit.
  host.drawList('orders', true)
  expect(reply).not.toHaveBeenCalled()
  host.filterdata.day_ds1 = '2024/01/01'
  // Either way has to load the list by itself, so the calls are forgotten in between.
  for (const ask of [() => host.autoListFilter('day_ds1'), () => host.loadListData('orders')]) {
    reply.mockClear()
    ask()
    await vi.waitFor(() => expect(asked()).toMatchObject({ day: '2024/01/01', limit: '10000' }))
  }
})

test('a changed filter loads the lists that it changes, unless another one is missing', async () => {
  const host = makeHost({ filterdata: { day_ds1: '' }, inputControls: [{ field: 'day_ds1' }] })
  await load(host, 'a')
  // The filter still has the value that the rows were asked with, so the list is not due and
  // nothing is sent.
  host.followFilter('day_ds1')
  host.filterdata.day_ds1 = '2024/01/01'
  host.filterdata.dep = ''
  host.inputControls.push({ field: 'dep', title: '部门', options: { required: true } })
  // The list is due now, but "dep" is missing: followFilter holds it up without going through a
  // load, and so without a warning.
  host.followFilter('day_ds1')
  expect(reply).toHaveBeenCalledOnce()
  host.filterdata.dep = 'D1'
  host.followFilter('day_ds1')
  await vi.waitFor(() => expect(reply).toHaveBeenCalledTimes(2))
  expect(asked().day).toBe('2024/01/01')
  expect(toast.warning).not.toHaveBeenCalled()
})

test('lists that a required filter has held up come with its value, also where it is for another list', async () => {
  const stock = { type: 'datalist', dscode: 'ds3', items: {} } as const
  const host = makeHost({ filterdata: { dep_ds1: '' } })
  host.bodyitems.stock = stock
  host.gridControls.push(grid('stock', { datasource: 'stock', pagesize: 20 }))
  host.inputControls.push({ field: 'dep_ds1', options: { required: true } })
  // Both lists are held up, also "stock", which the filter is not for. Each keeps its options,
  // here binit "1".
  for (const name of ['a', 'stock']) await load(host, name, { binit: '1' })
  // Still without a value, "orders" is held up anew with the options of a first page, so it later
  // asks with binit "0", while "stock" keeps its "1".
  host.followFilter('dep_ds1')
  expect(reply).not.toHaveBeenCalled()
  host.filterdata.dep_ds1 = 'D1'
  // The second round must add nothing: by then both lists have been asked with the current values
  // and none is held up.
  for (let times = 0; times < 2; times++) host.followFilter('dep_ds1')
  await vi.waitFor(() => expect(reply).toHaveBeenCalledTimes(2))
  expect(reply.mock.calls.map(([{ typeid, dep, binit }]) => [typeid, dep, binit])).toEqual([
    ['orders', 'D1', '0'],
    ['stock', undefined, '1'],
  ])

  reply.mockClear()
  // Now only "stock" is held up, by a filter of its own. When "dep_ds1" gets its old value back,
  // "orders" would find what it shows already, so "stock" alone is asked for.
  Object.assign(host.filterdata, { dep_ds1: '', place_ds3: 'P1' })
  host.followFilter('place_ds3')
  expect(reply).not.toHaveBeenCalled()
  host.filterdata.dep_ds1 = 'D1'
  for (let times = 0; times < 2; times++) host.followFilter('dep_ds1')
  await vi.waitFor(() => expect(reply).toHaveBeenCalled())
  expect(reply.mock.calls.map(([{ typeid, place }]) => [typeid, place])).toEqual([['stock', 'P1']])
})

test('rows of another filter go, and those that are on their way, while a required one is missing', async () => {
  const host = makeHost({ filterdata: { dep_ds1: 'D1' } })
  host.inputControls.push({ field: 'dep_ds1', options: { required: true } })
  const choose = (dep: string) => {
    host.filterdata.dep_ds1 = dep
    host.followFilter('dep_ds1')
  }
  const shown = () => [host.data.orders, host.gridControls[0]?.totalcount]
  await load(host, 'a')
  // This page is still on its way when the filter is emptied. Its answer must not bring back rows
  // of "D1", so the load is cancelled and ends without a result.
  const late = load(host, 'a', { ispaging: true, start: 2 })
  choose('')
  expect(shown()).toEqual([[], 0])
  expect(await late).toBeUndefined()
  expect(shown()).toEqual([[], 0])
  // The value is the same as at first, yet the list loads: emptying it has also forgotten its last
  // load, which makes it due.
  choose('D1')
  await vi.waitFor(() => expect(shown()).toEqual([[{ id: 1 }], 120]))
})

test('a search that a missing filter holds up leaves no rows of the one before; other pages do', async () => {
  const host = makeHost({ filterdata: { dep: 'D1' } })
  host.inputControls.push({ field: 'dep', options: { required: true } })
  await load(host, 'a')
  host.filterdata.dep = ''
  // Another page asks the same question, so the rows that are shown still answer it and stay.
  await load(host, 'a', { ispaging: true, start: 2 })
  expect(host.data.orders).toEqual([{ id: 1 }])
  // The search is kept before the missing filter is noticed. It differs from what the rows were
  // asked with, so they go, and the search is sent once "dep" has a value.
  await load(host, 'a', { cvalue: 'x' })
  expect([host.data.orders, host.gridControls[0]?.totalcount]).toEqual([[], 0])
  host.filterdata.dep = 'D2'
  host.followFilter('dep')
  await vi.waitFor(() => expect(host.data.orders).toEqual([{ id: 1 }]))
  expect(asked().filterval).toBe('x')
})

test('the first lists come when a timer of the form sets the required filter that has held them up', async () => {
  const host = makeHost({
    filterdata: { dep: '' },
    inputControls: [{ field: 'dep', options: { required: true } }],
  })
  Object.assign(host.data, { orders: [] })
  const first = planFirstLists(host)
  first.loadGrids()
  first.reloadChangedGrids()
  expect(toast.warning).toHaveBeenCalledOnce()
  // A held-up list has no last request to compare with. hasQueryChanged gives no for it while a
  // required filter is missing, and yes as soon as none is.
  host.filterdata.dep = 'D1'
  first.reloadChangedGrids()
  await vi.waitFor(() => expect(reply).toHaveBeenCalledOnce())
})

// A filter names its list at its end, either by the data source or by the code of its data set.
test.each(['from_day_orders', 'day_ds1'])(
  'the filter %s reloads the list that it ends with',
  async (filter) => {
    const host = makeHost()
    host.autoListFilter(filter)
    host.autoListFilter('orders')
    await vi.waitFor(() => expect(reply).toHaveBeenCalledOnce())
    expect(asked()).toMatchObject({ typeid: 'orders', start: '0' })
  },
)

test('a press asks for the first page, unless that is on its way', async () => {
  const host = makeHost({ filterdata: { day_ds1: '2024/01/01' } })
  const press = () => host.autoListFilter('day_ds1')
  // All five run before any answer comes. The first asks for page 1, so the press after it is
  // dropped; page 2 makes the next press a new question, and the last press repeats that one. This
  // leaves the starts 0, 50 and 0.
  for (const ask of [() => host.followFilter('day_ds1'), press, () => host.toPage(2, 'b'), press, press])
    ask()
  await vi.waitFor(() => expect(reply.mock.calls.map(([{ start }]) => start)).toEqual(['0', '50', '0']))
  // Once this load has ended nothing is on its way, so a press asks again although its question is
  // the same: three requests before, this load and the press make five.
  await load(host, 'b')
  press()
  await vi.waitFor(() => expect(reply).toHaveBeenCalledTimes(5))
})
