// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { createApp, defineComponent, h } from 'vue'
import { createMemoryHistory, createRouter, RouterView, type LocationQuery } from 'vue-router'
import FlowPageFrame from './FlowPageFrame.vue'

// Only the login check is replaced; the rest of the session module stays real.
vi.mock('@/lib/session', async (original) => ({
  ...(await original()),
  getLoginInfo: () => Promise.resolve(true),
}))

test('a flow stays open at the address it gets, and any other address opens another', async () => {
  // Each setup takes the next number, so the number on the page tells whether the flow is still
  // the same instance or was opened again.
  let openings = 0
  const Flow = defineComponent({
    setup() {
      const number = ++openings
      return () => h('b', number)
    },
  })
  // Filled when the slot is drawn, so it does nothing before the first flow is shown.
  let stay: (query: LocationQuery) => void = () => undefined
  const component = defineComponent(
    () => () =>
      h(FlowPageFrame, null, {
        default({ stayAt }: { stayAt: typeof stay }) {
          stay = stayAt
          return h(Flow)
        },
      }),
  )
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/etl', component }] })
  await router.push('/etl')
  const place = document.createElement('div')
  createApp(RouterView).use(router).mount(place)
  const shown = () => place.querySelector('b')?.textContent
  await vi.waitFor(() => expect(shown()).toBe('1'))

  stay({ code: 'new' })
  await vi.waitFor(() => expect(router.currentRoute.value.fullPath).toBe('/etl?code=new'))
  // A further query entry beside the same code does not open another flow.
  await router.push('/etl?code=new&activeDate=1')
  expect(shown()).toBe('1')

  await router.push('/etl')
  await vi.waitFor(() => expect(shown()).toBe('2'))
  // The address that the first flow had been given does not bring that flow back: a third one
  // opens.
  await router.push('/etl?code=new')
  await vi.waitFor(() => expect(shown()).toBe('3'))
  // On a phone the drawer that was open as the flow got its code has an entry above the flow's own.
  await router.push('/etl')
  await vi.waitFor(() => expect(shown()).toBe('4'))
  await router.push('/etl?activeDate=2')
  stay({ code: 'late' })
  await vi.waitFor(() => expect(router.currentRoute.value.query.code).toBe('late'))
  // The entry below was plain /etl when it was left; it has the code by now, and the fourth flow
  // is still open.
  router.back()
  await vi.waitFor(() => expect(router.currentRoute.value.fullPath).toBe('/etl?code=late'))
  expect(shown()).toBe('4')
})
