// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { FormItem } from '@/components/formitem'
import { show } from '@/components/formitem/item/testing'
import { createHost, type Row } from '@/components/host'
import { alertBox } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { screenRenderers } from './screen-renderers'

// The tests count the calls of alertBox, which needs a mock in its place.
vi.mock('@/lib/messages')
// Only callOperation is replaced; the rest of the module stays real, because the code under test
// may use it too.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))

// Several tests compare exact numbers of calls, which would otherwise include those of the tests
// before.
beforeEach(() => vi.clearAllMocks())

/**
 * Shows one input on a bare host. The test gets the host to look at what was stored and reported,
 * the page for what is shown, and a function that types a text.
 */
function draw(config: ControlDescriptor, given: { data?: Row; filterdata?: Row } = {}) {
  const host = createHost({ features: [] })
  // This comes before the input is shown, so that it starts with the given record and filters, and
  // its calls land on the spies.
  Object.assign(host, { valueChanged: vi.fn(), showDialog: vi.fn(), openDrawer: vi.fn() }, given)
  // The design is spread last, so a case may replace the default key and name.
  const page = show(host, FormItem, { config: { key: 'k', name: 'n', ...config } }, screenRenderers)
  const enter = (text: string) => {
    const input = page.querySelector('input')
    if (!input) throw new Error('There is no input')
    input.value = text
    // Setting the value from a script fires no events, so those of a user are sent by hand, in the
    // order a browser would send them.
    for (const name of ['focus', 'input', 'change']) input.dispatchEvent(new Event(name, { bubbles: true }))
  }
  return { host, page, enter }
}

// The last column is for values that are reported in another form than they are stored: the date
// and time is kept with slashes but told with dashes. The number stays -2.345 although its design
// has a minimum of 0 and a precision of 1.
test.each<[ControlDescriptor, string, unknown, told?: unknown]>([
  [{ type: 'number', options: { min: 0, max: 1, precision: 1 } }, '-2.345', -2.345],
  [{ type: 'time' }, '08:05:09', '08:05:09'],
  [{ type: 'datetime' }, '2026-03-07 00:00:00', '2026/03/07 00:00:00', '2026-03-07 00:00:00'],
])('%j takes %j as %j', (config, typed, stored, told = stored) => {
  const { host, enter } = draw({ ...config, field: 'f' })
  enter(typed)
  expect(host.data.f).toBe(stored)
  expect(host.valueChanged).toHaveBeenCalledWith('f', told)
})

test('a number is shown as its design says, and stored as it was typed', async () => {
  const { host, page, enter } = draw({ type: 'number', field: 'f', options: { formatter: '#,###.00' } })
  enter('1,234.567')
  // Vue updates the page after the current code has run, so the formatted text can be read only
  // then.
  await nextTick()
  // The format rounds to two decimals and groups the thousands, while the record keeps 1234.567
  // with all its decimals.
  expect([host.data.f, page.querySelector('input')?.value]).toEqual([1234.567, '1,234.57'])
})

test('Enter in a filter leaves its lists as the script of the screen has filtered them', () => {
  const { host, page, enter } = draw({ type: 'text', field: 'city_orders', isfilter: true })
  host.autoListFilter = vi.fn()
  host.followFilter = vi.fn()
  enter('松澜市')
  for (const type of ['keydown', 'keyup'])
    page.querySelector('input')?.dispatchEvent(new KeyboardEvent(type, { key: 'Enter', bubbles: true }))
  expect(host.valueChanged).toHaveBeenCalledWith('city_orders', '松澜市')
  // Two empty lists of calls mean that neither way of loading was taken, even though the change
  // itself was reported.
  expect([host.autoListFilter, host.followFilter].map((load) => vi.mocked(load).mock.calls)).toEqual([[], []])
})

test('the queries of a screen follow a filter that they ask for', async () => {
  const { host, enter } = draw({ type: 'text', field: 'city', isfilter: true })
  // QueryParams names the field of the filter, and that is what ties this query to it.
  host.dsconfig = [{ DataType: 'userdef', DsCode: 'sums', QueryParams: ['city'] }]
  host.filterpara.sums = host.datapara
  host.loadUserDefData = vi.fn()
  enter('松澜市')
  await vi.waitFor(() => expect(host.loadUserDefData).toHaveBeenCalledWith('sums'))
})

/**
 * The fields of the reference and of the record are paired by position: code goes to cust and name
 * goes to town, so the row found below gives C1 and 华东.
 */
const customers = { refertype: 'customer', keyfield: 'code', referfield: 'code,name', retfield: 'cust,town' }
const found = [{ code: 'C1', name: '华东' }]
const record = { cust: 'old', town: 'old' }

// The number at the end says how often the change is reported. In the last case " town" with its
// blank is no field of the record: cust has been filled by then, town keeps its old value, and a
// message takes the place of the report.
test.each<[string, ControlDescriptor, Row[], { data: Row; filterdata: Row }, reported: number]>([
  ['fills the record', {}, found, { data: { cust: 'C1', town: '华东' }, filterdata: record }, 1],
  [
    'of a filter fills the filters',
    { isfilter: true },
    found,
    { data: record, filterdata: { cust: 'C1', town: '华东' } },
    1,
  ],
  [
    'that no list knows empties both',
    { options: { autocheck: 1, referformid: 'a' } },
    [],
    { data: { cust: '', town: '' }, filterdata: { cust: '', town: '' } },
    1,
  ],
  [
    'stops at a field that is missing, blanks and all',
    { options: { retfield: 'cust, town' } },
    found,
    { data: { cust: 'C1', town: 'old' }, filterdata: record },
    0,
  ],
])('a typed reference %s', async (_, { options, ...config }, rows, expected, reported) => {
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: rows })
  // Each case works on copies, because the input writes into them and the same record also serves
  // as the expected value.
  const given = { data: { ...record }, filterdata: { ...record } }
  const settings = { ...customers, autorefer: 1, opentype: 'rtl', ...options }
  const { host, enter } = draw({ type: 'refer', field: 'cust', ...config, options: settings }, given)
  enter('C1')
  // The lookup is answered later, so the checks are repeated until they hold. The dialog is
  // expected only where the lookup found no row.
  await vi.waitFor(() => {
    expect(host).toMatchObject(expected)
    expect(host.valueChanged).toHaveBeenCalledTimes(reported)
    expect(alertBox).toHaveBeenCalledTimes(reported ? 0 : 1)
    // Screens have no drawers.
    expect(host.showDialog).toHaveBeenCalledTimes(rows.length ? 0 : 1)
  })
})
