// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp, h, nextTick, reactive } from 'vue'
import { expect, test, vi } from 'vitest'
import { toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { createPanel } from '../create-panel'
import PanelRows from '../PanelRows.vue'
import { own, type Target } from '../rows'
import ReferPairs from './ReferPairs.vue'

vi.mock('@/lib/messages')
vi.mock(import('@/lib/request/operation'), async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))

test('a reference begins with the pairs of its data model, and others are picked by their names', async () => {
  const fields = [{ name: 'cname', title: '名称' }]
  // Both references have just the column `cname`; `ccode` comes from the data model alone.
  const Items = ['customer', 'product'].map((crefertype) => ({ crefertype, fields }))
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: JSON.stringify({ Items }) })
  const known = { refertype: 'customer', referfield: 'ccode', retfield: 'ccustomer', keyfield: 'ccode' }
  const items = [
    { field: 'ccustomer', title: '客户', options: known },
    { field: 'cbuyer', title: '买方' },
  ]
  // Two fields share one column here: they stand in its `Items`, and the panel must offer both.
  const cols = [{ field: 'ccustomer', HaveChildren: 1, Items: items }]
  const datasource = [{ type: 'vohead', sourcecode: 'order', dscode: 'order', title: '', cols }] as const
  const target = reactive<Target>({
    type: 'refer',
    field: 'ccustomer',
    options: { referfield: '', retfield: '' },
  })
  const { panel } = createPanel(() => target, { DataSource: datasource })
  const place = document.body.appendChild(document.createElement('div'))
  const rows = [{ label: '对应字段', path: 'options', editor: own(ReferPairs) }]
  const app = createApp(() => h(PanelRows, { rows, target, panel }))
  app.mount(place)
  expect(place.textContent).toContain('未设置对应字段')

  panel.edit(target, 'options.refertype', 'customer')
  // After one tick the settings of the bound field in the model have replaced the empty lists,
  // `keyfield` included.
  await nextTick()
  expect(target.options).toEqual(known)

  await vi.waitFor(() => expect(callOperation).toHaveBeenCalled())
  place.querySelector<HTMLElement>('.pairs > button')?.click()
  await nextTick()
  // Each pair has two inputs, so 2 and 3 belong to the pair that was just added. What is typed is
  // the whole label of a choice, '名称 cname', of which only the name `cname` is stored.
  for (const [at, text] of [
    [2, '名称 cname'],
    [3, '买方 cbuyer'],
  ] as const) {
    const input = place.querySelectorAll('input')[at] as HTMLInputElement
    input.focus()
    input.value = text
    input.dispatchEvent(new InputEvent('input', { bubbles: true }))
    await nextTick()
    input.blur()
    await nextTick()
  }
  expect(target.options).toMatchObject({ referfield: 'ccode,cname', retfield: 'ccustomer,cbuyer' })

  // Another reference keeps the pairs that it has fields for, and the first one begins anew.
  panel.edit(target, 'options.refertype', 'product')
  // `product` has no `ccode`, so that pair goes. The key field was `ccode` as well, and the pair
  // that is left, `cname` to `cbuyer`, doesn't fill the bound `ccustomer`, so `keyfield` ends as
  // ''.
  await vi.waitFor(() =>
    expect(target.options).toMatchObject({ referfield: 'cname', retfield: 'cbuyer', keyfield: '' }),
  )
  expect(String(vi.mocked(toast.warning).mock.lastCall?.[0])).toContain('ccode')
  // The settings of the model replace the lists as a whole: the pair for `cname`, added by hand,
  // must be gone afterwards.
  panel.edit(target, 'options.refertype', 'customer')
  await nextTick()
  expect(target.options).toEqual(known)
  // Both fields can be bound, too.
  expect(panel.bindableFields.map(({ field }) => field)).toEqual(['ccustomer', 'cbuyer'])
  app.unmount()
})
