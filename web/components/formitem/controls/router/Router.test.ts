// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { createApp, defineComponent, h, nextTick, onBeforeUnmount, reactive } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { FormItem } from '../../item/item'
import Router from './Router.vue'

test('a page that was shown to be kept lives on, any other ends with the next, and the Back button finds both', async () => {
  const ended = vi.fn()
  const page = (name: string) =>
    defineComponent({
      setup() {
        onBeforeUnmount(() => ended(name))
        return () => h('p', name)
      },
    })
  const routes = ['kept', 'once', 'last'].map((name) => ({ path: `/${name}`, component: page(name) }))
  const router = createRouter({ history: createMemoryHistory(), routes })
  const config = reactive<{ flag?: string }>({})
  const item = { config, form: { loadPath: () => undefined } } as unknown as FormItem
  const place = document.createElement('div')
  // As the host does it: the new flag is there when the new page is drawn.
  const show = async (name: string, flag: string) => {
    const done = router.afterEach(() => (config.flag = flag))
    await router.push(`/${name}`)
    done()
    await nextTick()
  }
  await show('kept', '/kept')
  createApp(() => h(Router, { item }))
    .use(router)
    .mount(place)
  await show('once', '1700000000000')
  await show('last', '1700000000001')
  await vi.waitFor(() => expect(place.textContent).toBe('last'))
  expect(ended.mock.calls).toEqual([['once']])

  router.back()
  await vi.waitFor(() => expect(place.textContent).toBe('once'))
  router.back()
  await vi.waitFor(() => expect(place.textContent).toBe('kept'))
})
