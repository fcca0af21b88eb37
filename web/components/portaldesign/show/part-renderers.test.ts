// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import { FormItem } from '@/components/formitem'
import { show } from '@/components/formitem/item/testing'
import { createHost } from '@/components/host'
import { getDate } from '@/lib/format/dates'
import { toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { partRenderers } from './part-renderers'

vi.mock('@/lib/messages')
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

beforeEach(() => {
  vi.clearAllMocks()
  vi.spyOn(console, 'error').mockReturnValue()
})

/**
 * Like a page's item, but with the renderers of parts, whose items write to the record of the
 * host.
 */
function draw(config: ControlDescriptor) {
  const host = createHost({ features: [] })
  Object.assign(host, { valueChanged: vi.fn(), showDialog: vi.fn() })
  return { host, page: show(host, FormItem, { config }, partRenderers) }
}

function type(page: HTMLElement, text: string): void {
  const input = page.querySelector('input')
  if (!input) throw new Error('There is no input')
  input.value = text
  for (const name of ['focus', 'input', 'change']) input.dispatchEvent(new Event(name, { bubbles: true }))
}

// An empty script and one that returns true let the step change; false or an error keeps it where
// it was. The script gets the index counted from 1, so the second button is 2.
test.each([
  ['', 2],
  ['return index === 2', 2],
  ['return false', 0],
  ['throw new Error("no")', 0],
])('a click on the second step with the script %j leads to %j', async (clickevent, expected) => {
  const options = { options: [{ title: '下单' }, { title: '发货' }] }
  const config: ControlDescriptor = { type: 'step', key: 's', name: 's', clickevent, options }
  const { page } = draw(config)
  // The steps may appear only after a while, so the click waits until both are there.
  await vi.waitFor(() => expect(page.querySelectorAll('li')).toHaveLength(2))
  expect(toast.note).toHaveBeenCalledExactlyOnceWith('步骤条[s]未设置绑定字段')
  page.querySelectorAll<HTMLElement>('li button')[1]?.click()
  // Lets the promises started by the click settle. Read earlier, stepValue could still be unset
  // and the cases that expect 0 would prove nothing.
  await new Promise((resolve) => setTimeout(resolve))
  expect(config.stepValue ?? 0).toBe(expected)
})

test('a typed reference that nobody knows empties its fields and opens no list', async () => {
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: [] })
  const options = {
    ...{ refertype: 'customer', referformid: 'x', keyfield: 'code', autorefer: 1, autocheck: 1 },
    ...{ referfield: 'code,city', retfield: 'cust,town' },
  }
  const { host, page } = draw({ type: 'refer', key: 'r', field: 'cust', options })
  // town starts with a value, so that emptying it can be told from never having filled it.
  Object.assign(host.data, { cust: '', town: 'old' })
  type(page, 'x')
  await vi.waitFor(() => expect(host.valueChanged).toHaveBeenCalledExactlyOnceWith('cust', 'x'))
  expect(host.data).toMatchObject({ cust: '', town: '' })
  // This differs from the filter reference in the tests of page items, where finding nothing opens
  // form_r.
  expect(host.showDialog).not.toHaveBeenCalled()
})

// Only a filter refuses a day after today. Today itself is accepted, and a date bound to the
// record may lie in the future.
test.each([
  [true, -1],
  [true, 0],
  [true, 1],
  [false, 1],
])('a date (filter: %s) %i days from today', (isfilter, days) => {
  const day = getDate(new Date(Date.now() + days * 86_400_000))
  const { host, page } = draw({ type: 'date', key: 'd', field: 'd', isfilter })
  type(page, day)
  const isRefused = isfilter && days > 0
  // A filter stores in filterdata, any other date in data. ?? '' treats a value that was never set
  // like an emptied one, as both mean refused.
  expect((isfilter ? host.filterdata : host.data).d ?? '').toBe(isRefused ? '' : day)
})
