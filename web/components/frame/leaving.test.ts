// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { createRouter, createWebHashHistory } from 'vue-router'
import { confirm, toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { openSignIn } from '@/lib/sign-in-page'
import { store } from '@/lib/store'
import type { Frame } from './frame'
import { leaving } from './leaving'
import { standardFrame } from './standard'

vi.mock('@/lib/messages')
// Runs the work at once and turns a failure into undefined, which signOut takes as the sign to
// stop.
vi.mock('@/lib/busy', () => ({
  withBusy: (_: string, work: () => Promise<unknown>) => work().catch(() => undefined),
}))
vi.mock('@/lib/sign-in-page')
// Only the call to the server is replaced; accepted stays real, so the replies below are judged as
// in the running program.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

const router = createRouter({ history: createWebHashHistory(), routes: [] })
let frame: Frame

beforeEach(() => {
  vi.clearAllMocks()
  vi.mocked(confirm).mockResolvedValue(true)
  // Filled beforehand, so that a key that was emptied can be told from one that was left alone.
  for (const key of ['username', 'info', 'date']) store.set(key, 'set')
  frame = {
    options: standardFrame(),
    holdsUnsaved: () => true,
    mayDrop: vi.fn(async () => true),
    clearTimer: vi.fn(),
    userExit: vi.fn(),
    takeMenu: vi.fn(),
  } as Partial<Frame> as Frame
  // The methods are added to the very object they close over, so a test can replace holdsUnsaved
  // or signInPage later and they will see it.
  Object.assign(frame, leaving(router)(frame))
})

test('a lost session never takes unsaved data along', () => {
  frame.toLogin()
  expect([frame.signInVisible, vi.mocked(openSignIn).mock.calls.length]).toEqual([true, 0])
  frame.holdsUnsaved = () => false
  frame.toLogin()
  // The standard frame has no record, hence 'link' and not 'administrator'.
  expect(openSignIn).toHaveBeenCalledWith(router, 'login', 'link')
  frame.options.signInPage = () => ''
  frame.toLogin()
  expect(toast.warning).toHaveBeenCalledWith('登录页面路由未设定')
  expect(frame).toMatchObject({ startFault: '登录页面路由未设定', tabs: [] })
})

test('signing out drops what the user gave up, and ends the session only when the server did', async () => {
  // The first sign-out is refused, all later ones are accepted.
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: false, msg: '忙' }).mockResolvedValue({ bsuc: true })
  await frame.doExit('exit')
  expect([store.get('info'), vi.mocked(frame.clearTimer).mock.calls.length]).toEqual(['set', 0])

  await frame.doExit('exit')
  // Only the keys that the frame's options list are emptied; the user name is not among them here
  // and stays for the next sign-in.
  expect(['username', 'info', 'date'].map((key) => store.get(key))).toEqual(['set', '', ''])
  expect(frame.userExit).toHaveBeenCalledOnce()
  expect(openSignIn).toHaveBeenCalledOnce()

  vi.mocked(confirm).mockClear()
  vi.mocked(frame.mayDrop).mockResolvedValue(false)
  await frame.doExit('exit')
  // Still the two calls of the earlier attempts: the third ended at the question about unsaved
  // data, before the server was asked.
  expect(callOperation).toHaveBeenCalledTimes(2)
  // One question is enough.
  expect(confirm).not.toHaveBeenCalled()
})
