// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { reactive } from 'vue'
import { toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { store } from '@/lib/store'
import type { Frame } from './frame'
import type { FrameOptions } from './options'
import { standardFrame } from './standard'
import { start } from './start'
import { tabs } from './tabs'

vi.mock('@/lib/messages')
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))
vi.useFakeTimers()

const startFunctions = [
  { menucode: 'a', menuname: 'A', page: 'a' },
  { menucode: 'w', menuname: 'W', page: 'w', copentype: 'newwin' },
  { menucode: 'b', menuname: 'B', page: 'b' },
]

/** What the server answers, by operation; nothing stands for a lost connection. */
let server: Record<string, unknown>

function makeFrame(options: Partial<FrameOptions> = {}): Frame {
  const others = ['toLogin', 'loadCompanies', 'startTimer', 'clearTimer', 'takeMenu']
  const frame = reactive({
    ...Object.fromEntries(others.map((name) => [name, vi.fn()])),
    options: { ...standardFrame(), ...options },
    theme: 'blue',
    loginInfo: {},
  }) as Frame
  return Object.assign(frame, tabs(frame), start(frame))
}

beforeEach(() => {
  window.open = vi.fn()
  vi.spyOn(console, 'error').mockReturnValue()
  for (const key of ['username', 'info', 'date']) store.set(key, 'set')
  server = {
    sysrun_checkstate: { bsuc: true },
    sysrun_logininfo: { bsuc: true, result: { opercode: 'lina', usercorp: '示例公司', ver: '6' } },
    // Some servers write null for what is absent.
    sysrun_getmenu: {
      bsuc: true,
      result: [{ ccode: '1001', items: null }],
      result1: startFunctions,
      result2: null,
    },
  }
  vi.mocked(callOperation).mockImplementation((name) =>
    server[name] === undefined ? Promise.reject(new Error('lost')) : Promise.resolve(server[name]),
  )
})

test('start functions open one after the other, whatever the user opens meanwhile', async () => {
  const frame = makeFrame()
  const codes = () => frame.tabs.map(({ ccode }) => ccode).join('')
  await frame.start()
  expect([document.title, frame.loginInfo.loginCode, frame.loginInfo.version]).toEqual([
    '示例公司',
    'lina',
    '6',
  ])
  expect(frame.takeMenu).toHaveBeenCalledWith([{ ccode: '1001' }], [])
  await vi.advanceTimersByTimeAsync(5000)
  expect(codes()).toBe('a')

  frame.tabs.forEach(frame.pageLoaded)
  await vi.advanceTimersByTimeAsync(1900)
  frame.openTab({ ccode: 'u', cname: '', cpage: 'u' })
  await vi.advanceTimersByTimeAsync(1000)
  expect([codes(), vi.mocked(window.open).mock.calls.length]).toEqual(['au', 0])
  frame.tabs.forEach(frame.pageLoaded)
  await vi.advanceTimersByTimeAsync(0)
  expect([codes(), vi.mocked(window.open).mock.calls.length]).toEqual(['aub', 1])
  expect(frame.tabname).toBe('u')
})

test('an open frame takes a new menu, and asks again when that failed', async () => {
  server.sysrun_checkstate = { bsuc: true, result: { userstamp: '1' } }
  const frame = makeFrame()
  await frame.start()
  await frame.followMenu('1')
  expect(frame.takeMenu).toHaveBeenCalledOnce()
  const { sysrun_getmenu } = server
  server.sysrun_getmenu = undefined
  await frame.followMenu('2')
  server.sysrun_getmenu = sysrun_getmenu
  for (const stamp of ['2', '2']) await frame.followMenu(stamp)
  expect(frame.takeMenu).toHaveBeenCalledTimes(2)
})

test('without a session the frame leads to the sign-in page, whatever else is answered', async () => {
  server = { sysrun_checkstate: { bsuc: 0 } }
  const frame = makeFrame()
  await frame.start()
  expect(frame.toLogin).toHaveBeenCalledOnce()
  expect([frame.startFault, frame.tabs]).toEqual(['', []])
})

test('a start that fails says why, and can be tried again', async () => {
  const { sysrun_getmenu, ...rest } = server
  server = rest
  const frame = makeFrame()
  await frame.start()
  expect([frame.startFault, frame.tabs]).toEqual(['lost', []])
  server = { ...rest, sysrun_getmenu }
  await frame.start()
  expect([frame.startFault, frame.tabs.length]).toEqual(['', 1])
})

test("scripts run as the frame and find the library on it; a script's fault stops nothing", async () => {
  server.sysrun_getmenu = {
    result1: [],
    indexfun: 'this.menucode = this.formatMoney(1234.5, 1); await this.no()',
  }
  const frame = makeFrame({ config: { loadevent: 'this.navTitle = "stands"' } })
  await frame.start()
  expect([frame.menucode, frame.navTitle, frame.tabs[0]?.ccode]).toEqual([
    '1,234.5',
    'stands',
    'sys_homepage',
  ])
  expect(String(vi.mocked(toast.warning).mock.lastCall?.[0])).toMatch(/^主窗口事件代码错误:./)
})
