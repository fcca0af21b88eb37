// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import { formHost } from '@/components/host/testing'
import FormItem from './FormItem.vue'
import { itemOf, show } from './item/testing'

vi.mock('@/lib/messages')

const followFilter = vi.fn()
beforeEach(() => followFilter.mockClear())

const filter = (type: string, options = {}): ControlDescriptor => ({
  type,
  key: 'f',
  name: 'f',
  field: 'f_list',
  isfilter: 1,
  options,
})
const offered = { options: [{ value: 'a', label: 'A' }] }

test.each<[type: string, presses: [caption: string, holds: unknown][], options?: object]>([
  [
    'switch',
    [
      ['是', '1'],
      ['否', '0'],
      ['全部', ''],
    ],
  ],
  [
    'checkbox',
    [
      ['否', 'N'],
      ['全部', ''],
    ],
    { trueval: 'Y', falseval: 'N' },
  ],
  [
    'radiogroup',
    [
      ['A', 'a'],
      ['全部', ''],
    ],
    offered,
  ],
])('a filter by %s begins with no condition and can go back to it', async (type, presses, options) => {
  const host = formHost({ followFilter })
  const page = show(host, FormItem, { config: filter(type, options), filterdata: host.filterdata })
  const labels = () => [...page.querySelectorAll('label:has(input)')]
  const pressed = () => labels().find((label) => label.querySelector('input')?.checked)?.textContent
  expect([host.filterdata.f_list, pressed()]).toEqual([null, '全部'])
  for (const [caption, holds] of presses) {
    const label = labels().find(({ textContent }) => textContent === caption)
    label?.querySelector('input')?.click()
    await new Promise((done) => setTimeout(done))
    expect([host.filterdata.f_list, pressed()]).toEqual([holds, caption])
  }
  expect(followFilter).toHaveBeenCalledTimes(presses.length)
})

test.each<[type: string, entered: unknown, holds: unknown, options?: object]>([
  ['select', 'a', 'a'],
  ['checkboxgroup', [], ''],
  ['date', '2026/1/2', '2026/01/02'],
  ['cascader', [], ''],
  ['text', 'a', 'a'],
  ['number', '12.811', 12.811, { precision: 0 }],
])('a filter by %s that is given %j holds %j and loads its lists', async (type, entered, holds, options) => {
  const host = formHost({ followFilter })
  itemOf(host, filter(type, options)).change(entered)
  await new Promise((done) => setTimeout(done))
  expect(host.filterdata.f_list).toEqual(holds)
  expect(followFilter.mock.calls).toEqual([['f_list']])
})

test('lists are loaded when the script that follows a choice has set the other filters', async () => {
  const host = formHost({ followFilter: () => void (host.data.asked = host.filterdata.town_list) })
  host.filterdata.town_list = 'old'
  host.valueChanged = (field) =>
    void Promise.resolve().then(() => (host.filterdata.town_list = `of ${field}`))
  itemOf(host, filter('select')).change('a')
  await new Promise((done) => setTimeout(done))
  expect(host.data.asked).toBe('of f_list')
})
