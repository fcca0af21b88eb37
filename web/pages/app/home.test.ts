// @vitest-environment happy-dom
import '@/lib/test-page'
import { createMemoryHistory, createRouter } from 'vue-router'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { callOperation } from '@/lib/request/operation'
import { getLoginInfo } from '@/lib/session'
import { store } from '@/lib/store'
import { createHome } from './home'

vi.mock('@/lib/messages', () => ({ loading: () => ({ close() {} }) }))
vi.mock('@/lib/session')
vi.mock(import('@/lib/request/operation'), async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))

const asked = vi.mocked(callOperation)
const names = () => asked.mock.calls.map(([name]) => name)
const menu = [{ text: '销售', children: [{ id: '1', text: '订单' }] }]

/**
 * `createHome` reads the query once, when it is called, so the address must be reached first.
 */
async function homeAt(address: string) {
  const routes = [{ path: '/app', component: {} }]
  const router = createRouter({ history: createMemoryHistory(), routes })
  await router.push(address)
  return createHome(router)
}

beforeEach(() => {
  vi.useFakeTimers()
  asked.mockReset().mockResolvedValue({ bsuc: 1, result: menu })
  // Signed in, and with no `appid` in the address, `signOn` returns without asking a platform.
  vi.mocked(getLoginInfo).mockResolvedValue(true)
})
afterEach(() => void vi.useRealTimers())

test('the session is kept alive until the page is left', async () => {
  const home = await homeAt('/app')
  await home.start()
  // Starting also asks for companies, banner and menu; only later calls shall count.
  asked.mockClear()
  vi.advanceTimersByTime(60_000)
  // One call every 30 seconds makes two in 60.
  expect(names()).toEqual(['logindate', 'logindate'])
  home.leave()
  vi.advanceTimersByTime(60_000)
  expect(asked).toHaveBeenCalledTimes(2)
})

test('who comes back finds the menu as it was until that of today has come, a lost one is asked for again', async () => {
  const stored = [{ text: '库存', children: [] }]
  // `storedMenu` needs both entries; without `menuid` a kept menu is ignored.
  store.set('menuid', '1')
  store.set('mobilemenu', stored)
  const home = await homeAt('/app')
  let answer: (reply: object) => void = () => {}
  // Holds back today's menu. `start` still finishes, because with a kept menu it doesn't wait for
  // the new one.
  asked.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  await home.start()
  expect(home.menu).toEqual(stored)
  const today = [{ text: '采购', children: [] }]
  answer({ bsuc: 1, result: today })
  await vi.waitFor(() => expect(home.menu).toEqual(today))
  asked.mockResolvedValue({ bsuc: 1, result: menu })
  // The first start emptied the stored menu, so this one waits for the server and needs no polling
  // afterwards.
  await home.start()
  expect(home.menu).toEqual(menu)
})
