// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import { formHost } from '@/components/host/testing'
import FormItem from '../FormItem.vue'
import { show } from '../item/testing'

// Keeps real message boxes out of the test page.
vi.mock('@/lib/messages')

const rows = [
  { value: 'a', label: 'A' },
  { value: 'b', label: 'B' },
]

// Each case gives a config, the stored value, the elements to click in turn and the value expected
// afterwards. The stored value gone has no row in the data set, so no user could have removed it.
// Ticking b and moving it over turns gone,a into a,b,gone; moving a back leaves gone. The cascader
// stores paths as JSON but follows the same rule: known choices first, unknown ones at the end.
test.each<[ControlDescriptor, string, string[], string]>([
  [
    { type: 'transfer', datasource: 'd', ckey: 'value', clabel: 'label' },
    'gone,a',
    ['.el-transfer-panel .el-checkbox-group input', '.el-transfer__buttons button:last-child'],
    'a,b,gone',
  ],
  [
    { type: 'transfer', datasource: 'd', ckey: 'value', clabel: 'label' },
    'gone,a',
    ['.el-transfer-panel:last-child .el-checkbox-group input', '.el-transfer__buttons button'],
    'gone',
  ],
  [
    { type: 'cascader', options: { datasource: 'd', multisel: true, ispanel: true } },
    '[["gone"],["a"]]',
    ['li:last-child input'],
    '[["a"],["b"],["gone"]]',
  ],
])('%j with %s keeps what nobody has touched', async (config, stored, clicks, expected) => {
  const host = formHost()
  host.data.f = stored
  const remotedata = { d: rows }
  const page = show(host, FormItem, {
    config: { name: 'c', field: 'f', ...config },
    formdata: host.data,
    remotedata,
  })
  // The control isn't there right after mounting, so the test waits for its first checkbox, for up
  // to ten seconds.
  await vi.waitFor(() => expect(page.querySelector('input[type=checkbox]')).not.toBeNull(), 10_000)
  for (const css of clicks) {
    page.querySelector<HTMLElement>(css)?.click()
    // Lets Vue render between the clicks: the transfer button stays disabled until the ticked box
    // has taken effect.
    await new Promise((done) => setTimeout(done))
  }
  expect(host.data.f).toBe(expected)
})

test('what was looked for in a transfer list goes with its record', async () => {
  const host = formHost()
  const config = {
    type: 'transfer',
    field: 'f',
    datasource: 'd',
    ckey: 'value',
    clabel: 'label',
    filterable: 1,
  }
  const page = show(host, FormItem, { config, formdata: host.data, remotedata: { d: rows } })
  // A function, so that each check queries the page anew and sees what the filter has left.
  const boxes = () => page.querySelectorAll('.el-transfer-panel:first-child .el-checkbox-group label')
  await vi.waitFor(() => expect(boxes()).toHaveLength(2), 10_000)
  const search = page.querySelector('.el-transfer-panel__filter input') as HTMLInputElement
  search.value = 'x'
  // Setting the value by script fires no event, so the filter hears of it only through this one.
  // Neither A nor B contains x, so the list becomes empty.
  search.dispatchEvent(new Event('input', { bubbles: true }))
  await vi.waitFor(() => expect(boxes()).toHaveLength(0))
  // Another key means another record; the search text must go with the old one, and both rows come
  // back.
  host.data.keyid = 'B'
  await vi.waitFor(() => expect(boxes()).toHaveLength(2))
})
