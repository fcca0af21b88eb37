// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp, nextTick, reactive } from 'vue'
import { expect, test, vi } from 'vitest'
import type { Frame } from '../frame'
import FunctionSearch from './FunctionSearch.vue'

test('Enter never opens what an earlier text has found, and waits for what it finds itself', async () => {
  const openMenu = vi.fn()
  const frame = reactive({
    options: { text: (source: string) => source },
    found: [] as Frame['found'],
    openMenu,
    funSearch(text: string) {
      // Every search finds its own text and a longer one, so the value that is opened tells which
      // search it came from and that the first match was taken.
      frame.found = [text, `${text}统计`].map((name) => ({ label: name, value: name }))
      return Promise.resolve(true)
    },
  })
  const place = document.createElement('div')
  const app = createApp(FunctionSearch, { frame })
  app.mount(place)
  const input = place.querySelector('input')
  const type = async (text: string) => {
    // Setting the value from code fires no event, so the test sends the input event itself.
    if (input) input.value = text
    input?.dispatchEvent(new Event('input'))
    await nextTick()
  }
  const enter = () => input?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))

  await type('采购')
  // The first answer must be on show before the text changes, or there would be no old result to
  // open by mistake.
  await vi.waitFor(() => expect(place.textContent).toContain('采购'))
  await type('销售')
  enter()
  expect(openMenu).not.toHaveBeenCalled()
  await vi.waitFor(() => expect(openMenu).toHaveBeenCalledExactlyOnceWith('销售'))
  app.unmount()
})
