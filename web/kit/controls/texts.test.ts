// @vitest-environment happy-dom
import { createApp, h, nextTick } from 'vue'
import { expect, test } from 'vitest'
import { KitTransfer } from './transfer'

test('what is drawn before the Chinese texts have come shows them too', async () => {
  const page = document.createElement('div')
  createApp(() => h(KitTransfer, { data: [] })).mount(page)
  const before = page.textContent
  // The import writes into the shared table, whose setters pass the texts on to reactive ones.
  // `before` has to be read ahead of it.
  await import('../chinese')
  await nextTick()
  expect([before, page.textContent].map((text) => text?.includes('无数据'))).toEqual([false, true])
})
