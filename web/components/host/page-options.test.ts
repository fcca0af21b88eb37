// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { expect, test, vi } from 'vitest'
import { toast } from '@/lib/messages'
import type { HostOptions } from './host'
import { pageOptions } from './page-options'

// The automatic mock turns the toasts into spies.
vi.mock('@/lib/messages')

test('an address without a page is told, and the page that is open stays', async () => {
  const routes = ['/show', '/pshow'].map((path) => ({ path, component: { render: () => null } }))
  const router = createRouter({ history: createMemoryHistory(), routes })
  await router.push('/show')
  let options: Partial<HostOptions> = {}
  const page = {
    setup() {
      // useRoute and useRouter inject what the app provides, so the options have to be made in the
      // setup of a mounted component.
      options = pageOptions()
      return () => null
    },
  }
  createApp(page).use(router).mount(document.createElement('div'))

  options.go?.('/gone?t=1')
  expect(toast.warning).toHaveBeenCalledWith('页面[/gone]不存在')
  expect(router.currentRoute.value.path).toBe('/show')

  options.go?.('/pshow?t=2')
  // A push ends later, whereas the refusal above returned before any push and could be checked at
  // once.
  await vi.waitFor(() => expect(router.currentRoute.value.path).toBe('/pshow'))
})
