// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { createMemoryHistory, createRouter, RouterView } from 'vue-router'
import PortalPage from './PortalPage.vue'

vi.mock('@/components/portaldesign/show/zolvaportalshow/ZolvaPortal.vue', async () => {
  const { h } = await import('vue')
  const { useRoute } = await import('vue-router')
  const setup = () => {
    const opened = String(useRoute().query.formid)
    return () => h('b', opened)
  }
  return { default: { setup } }
})

test.each(['/pshow', '/mailbox/pshow'])(
  'another address below %s opens another portal page',
  async (path) => {
    const router = createRouter({ history: createMemoryHistory(), routes: [{ path, component: PortalPage }] })
    await router.push(`${path}?formid=sales`)
    const place = document.createElement('div')
    createApp(RouterView).use(router).mount(place)
    // Only the query differs, so the route and its component stay the same and the router alone
    // would reuse the instance.
    await router.push(`${path}?formid=stock`)
    await vi.waitFor(() => expect(place.querySelector('b')?.textContent).toBe('stock'))
  },
)
