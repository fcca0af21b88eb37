// @vitest-environment happy-dom
import '@/lib/test-page'
import { nextTick, reactive } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import { alertBox } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { provideStatusControl, type StatusControl } from '@/lib/status-control'
import { formHost, showNext } from '@/components/host/testing'
import { createPart } from './part'

vi.mock('@/lib/messages')
// Vitest hoists this above the imports, so the host gets the fake `callOperation` while the other
// exports of the module stay real.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

/**
 * `more` is spread last, so `isfilter` lands on the control itself, beside `options` and not
 * inside it.
 */
const input = (field: string, defaultValue: unknown, more: object = {}) => ({
  type: 'text',
  name: field,
  field,
  options: { defaultValue },
  ...more,
})
/**
 * The inputs differ in where their values go: `kept` and `maker` into the record, the two with
 * `isfilter` into the filters. The suffix of `size_towns` names a data set, so its value reaches
 * the list `towns` as `size`.
 */
const design = {
  form: { aftervoucherinit: 'this.form.data.started = [this.basepart, this.datapara.dept]' },
  list: [
    input('kept', 'default'),
    input('maker', '@@maker @@depid'),
    input('city', '云砚市', { isfilter: 1 }),
    input('size_towns', 'big', { isfilter: 1 }),
    {
      type: 'tableview',
      name: 'orders',
      datasource: 'Orders',
      cols: [],
      options: { autorefresh: 1, seconds: 5 },
    },
  ],
}
/**
 * Keyed by operation, with the same answer for repeated calls. The column layout under `table`
 * turns up in the part as `key_table`.
 */
const replies: Record<string, unknown> = {
  vue_getdesignmodelpart: {
    bsuc: 1,
    result: JSON.stringify(design),
    result1: [{ cparaname: 'dept', cdefvalue: 'D1', ballownull: 'False' }],
  },
  sysrun_formdata: {
    bsuc: 1,
    result: JSON.stringify([
      { DataType: 'datalist', DsCode: 'list', bodyitems: [{ name: 'orders', item: {} }] },
    ]),
    result2: { table: '[]' },
  },
  sysrun_userdefdata: { bsuc: 1, result: [] },
  sysrun_getvolistdata: { data: [{ ccode: 'SO1' }], totalCount: 1 },
}
/**
 * Returns whole calls, name first, which is why tests read the sent fields at index 1.
 */
const asked = (name: string) => vi.mocked(callOperation).mock.calls.filter(([called]) => called === name)

// The replies are set anew before each test because one test puts its own in their place, and
// clearing mocks removes the recorded calls, not an implementation.
beforeEach(() => {
  const backButton = { changeHistoryState: async () => {}, addListenerAppBack() {}, popStack() {} }
  provideStatusControl(backButton as Partial<StatusControl> as StatusControl)
  vi.useFakeTimers()
  vi.clearAllMocks()
  vi.mocked(callOperation).mockImplementation(async (name) => replies[name])
})
afterEach(() => vi.useRealTimers())

/**
 * Three sources compete for `dept`: D1 is the default in the design, D5 stands in the descriptor
 * and D9 in the address. Off the canvas D9 wins; on it D5 stays.
 */
function placed(bdev: boolean) {
  const form = formHost({ showDialog: vi.fn(), valueChanged: vi.fn() })
  form.data.kept = 'record'
  form.filterdata.year_list = '2026'
  form.loginInfo.loginName = '陈海'
  form.options.query = { dept: 'D9', userinfo: 'secret' }
  const config = reactive<ControlDescriptor>({ type: 'portalpart', formid: 'part', params: { dept: 'D5' } })
  return { form, config, part: createPart({ form, config, bdev }) }
}

test('a part has its own rows and column layouts, and all else from the page around it', async () => {
  const { form, config, part } = placed(false)
  await part.load()
  expect(part.data.orders).toEqual([{ ccode: 'SO1' }])
  expect([part.griddefconfig, form.griddefconfig]).toEqual([{ key_table: '[]' }, {}])
  expect(asked('sysrun_getvolistdata')[0]?.[1]).toMatchObject({
    formid: 'part',
    typeid: 'orders',
    year: '2026',
  })
  expect(form.data).toMatchObject({ kept: 'record', maker: '陈海 @@depid', started: ['1', 'D9'] })
  expect(form.filterdata.city).toBe('云砚市')
  expect(config.params).toEqual({ dept: 'D9' })

  part.valueChanged('kept', 'new')
  part.showDialog({ id: 'a', name: 'order' })
  expect(form.valueChanged).toHaveBeenCalledExactlyOnceWith('kept', 'new')
  expect(form.showDialog).toHaveBeenCalledOnce()
  // Unlike `showDialog`, which goes to the form, dialogs for portals are kept by the part itself.
  part.showPortalDialog({ id: 'a', name: 'board' })
  expect(part.dialogportalitems).toMatchObject([{ name: 'board', type: 'portal', visible: true }])

  // Refreshing each 5 seconds adds two requests in 10 seconds to the first load, which makes 3.
  // Stopping the scope must end the timer, so the count stays there.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(asked('sysrun_getvolistdata')).toHaveLength(3)
  part.scope.stop()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(asked('sysrun_getvolistdata')).toHaveLength(3)
})

test('what its page has loaded before is asked again with the filters that a part brings', async () => {
  const { form, part } = placed(false)
  form.dsconfig = ['total', 'waits', 'scripted', 'towns'].map((DsCode) => ({ DataType: 'userdef', DsCode }))
  form.controls = { form: {}, list: [{ type: 'table', name: 'g', datasource: 'towns', cols: [] } as never] }
  form.bodyitems.towns = { type: 'datalist', dscode: 'towns', items: {} }
  form.loadListData('g', {})
  await form.loadUserDefData('total', form.datapara)
  await form.loadUserDefData('scripted', { of: 'script' })
  await part.load()
  const queries = asked('sysrun_userdefdata').map(([, fields]) => [fields?.dscode, fields?.params])
  // `total` was loaded with the page's own parameters, so the new filters make it load again.
  // `scripted` had parameters of its own and `waits` was not loaded before, so neither is asked.
  expect(queries).toEqual([
    ['total', '{}'],
    ['scripted', '{"of":"script"}'],
    ['total', '{"city":"云砚市","size_towns":"big"}'],
  ])
  const lists = asked('sysrun_getvolistdata').flatMap(([, fields]) =>
    fields?.typeid === 'towns' ? [fields.size] : [],
  )
  expect(lists).toEqual([undefined, 'big'])
  part.scope.stop()
})

test('what a script gives a part goes before the address', async () => {
  const { form, config, part } = placed(false)
  await part.load()
  // As `loadPartData` does.
  Object.assign(config.params as object, { dept: 'D1' })
  // The first load left D9 from the address in `config.params`. After the script's change, a
  // second part made from the same descriptor keeps D1, although the query still says D9.
  const next = createPart({ form, config })
  await next.load()
  expect(next.datapara).toEqual({ dept: 'D1' })
})

test('the inputs of a part begin a record that is added, and leave a stored one as it is', async () => {
  const { form, part } = placed(false)
  // The entry in `headitems` makes `maker` a field of the record, and the number makes the record
  // a stored one.
  Object.assign(form, { vostate: 'browse' })
  form.voucherinfo.voucherno = 'customer'
  form.headitems.maker = { field: 'maker', title: '', type: 'string' }
  Object.assign(form.data, { maker: null })
  await part.load()
  Object.assign(form, { vostate: 'edit' })
  await nextTick()
  expect(form.data.maker).toBeNull()
  // What the record does not keep is the page's own.
  expect(form.filterdata.city).toBe('云砚市')

  // An empty key stands for a new record, which gets the default. With the key 'draft' the record
  // has a stored beginning, so its null is left alone.
  for (const [mytmpkeyid, maker] of [
    ['', '陈海 @@depid'],
    ['draft', null],
  ]) {
    // Nothing is awaited between these three changes, so what runs on the next tick finds state,
    // key and data together.
    form.vostate = 'add'
    showNext(form, { mytmpkeyid: String(mytmpkeyid) })
    Object.assign(form.data, { maker: null })
    await nextTick()
    expect(form.data.maker).toBe(maker)
  }
  part.scope.stop()
})

test('on a canvas a part shows its data and leaves design and record as they are', async () => {
  const { form, config, part } = placed(true)
  await part.load()
  expect(part.data.orders).toHaveLength(1)
  // On a canvas the part works on a copy of `params` and enters no defaults, so D5, the null
  // `maker` and the empty filter all survive the load.
  expect(config.params).toEqual({ dept: 'D5' })
  expect(form.data).toMatchObject({ kept: 'record', maker: null })
  expect(form.filterdata.city).toBeNull()
  part.scope.stop()
})

test('a part that is gone leaves a note in its place and stops nobody', async () => {
  const answers: Record<string, unknown> = {
    vue_getdesignmodelpart: { bsuc: 1, result: '' },
    sysrun_formdata: { bsuc: 0, msg: 'Form格式不存在' },
  }
  vi.mocked(callOperation).mockImplementation(async (name) => answers[name])
  const { part } = placed(false)
  await part.load()
  // The refusal's message becomes `loadFault`, to be shown in the part's place, and no alert
  // interrupts the page around it.
  expect([part.loadFault, part.formloading]).toEqual(['Form格式不存在', false])
  expect(alertBox).not.toHaveBeenCalled()
  part.scope.stop()
})
