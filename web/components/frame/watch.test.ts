// @vitest-environment happy-dom
import '@/lib/test-page'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { reactive } from 'vue'
import { notice, toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { store } from '@/lib/store'
import { toasts } from '@/lib/testing'
import { configuredFrame } from './configured'
import type { Frame } from './frame'
import { resume, watch } from './watch'

// The module's other exports stay real; callOperation alone is replaced, so each test decides what
// the server says.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))
vi.mock('@/lib/messages')
// Like the caller's view of a failed request, a rejection becomes undefined here, which reLogin
// tells apart from a refusal.
vi.mock('@/lib/busy', () => ({
  withBusy: (_: string, work: () => Promise<unknown>) => work().catch(() => undefined),
}))

/** What the server answers, by operation; nothing stands for a lost connection. */
let server: Record<string, unknown>
let frame: Frame
/**
 * Read through holdsUnsaved at each call, so a test can change it halfway.
 */
let isUnsaved: boolean

const asked = (name: string) => vi.mocked(callOperation).mock.calls.filter(([asked]) => asked === name).length
const session = () => ['username', 'date', 'info'].map((key) => store.get(key))
/**
 * The async form lets promises settle between timers, so a check and the requests that follow from
 * it finish within the same step.
 */
const later = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)

// Fake timers have to be in place before startTimer sets its intervals. The store is filled before
// it too, because startTimer remembers the username found there and later checks compare against
// it.
beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  isUnsaved = true
  server = {
    sysrun_checkstate: { bsuc: true },
    sysrun_getwebmsg: { bsuc: true, result: { icount: 0, msg: null } },
  }
  // Looks into server at the time of the call, so tests may swap single answers or the whole
  // object while the timers run.
  vi.mocked(callOperation).mockImplementation((name) =>
    server[name] === undefined ? Promise.reject(new Error('lost')) : Promise.resolve(server[name]),
  )
  for (const [key, value] of Object.entries({ username: 'lina', date: '2026/01/05', info: 'flag' }))
    store.set(key, value)
  frame = reactive({
    options: { ...configuredFrame({}, false), messagesAtOnce: 3 },
    loginInfo: { loginCode: 'lina' },
    toLogin: vi.fn(),
    followMenu: vi.fn(),
    holdsUnsaved: () => isUnsaved,
  }) as unknown as Frame
  // The methods of watch call each other through frame, so they are merged into the same reactive
  // object that they were given.
  Object.assign(frame, watch(frame))
  frame.startTimer()
})
afterEach(() => frame.clearTimer())

// The first check comes after 30 seconds. Its refusal stops both intervals, so 90 more seconds
// leave the count of checks at one.
test('a session that timed out can be revived; a refused revival leads to the sign-in over the frame', async () => {
  server.sysrun_checkstate = { bsuc: false, msg: '登录超时', type: '0' }
  await later(30)
  expect(frame).toMatchObject({ reloginVisible: true, errMsg: '登录超时', logincheckflag: 0, timeflag: 0 })
  await later(90)
  expect(asked('sysrun_checkstate')).toBe(1)

  await frame.reLogin()
  expect(frame.reloginVisible, 'a lost connection leaves the choice').toBe(true)

  // The server accepts the revival but names another user. As isUnsaved is true, the frame asks
  // for a sign-in instead of reloading.
  server.sysrun_relogin = { bsuc: '1' }
  server.sysrun_logininfo = { bsuc: true, result: { opercode: 'wang' } }
  await frame.reLogin()
  expect(frame, 'nobody goes on with what another window’s user has').toMatchObject({
    signInVisible: true,
    logincheckflag: 0,
  })

  server.sysrun_logininfo = { bsuc: true, result: { opercode: 'lina' } }
  await frame.reLogin()
  expect(callOperation).toHaveBeenCalledWith('sysrun_relogin', {
    code: 'lina',
    flag: 'flag',
    date: '2026/01/05',
  })
  expect(frame.reloginVisible).toBe(false)
  expect(frame.logincheckflag).not.toBe(0)
  expect(toast.done).toHaveBeenCalledWith('连接成功')
  expect(frame.signInVisible).toBe(false)

  isUnsaved = false
  server.sysrun_relogin = { bsuc: 0 }
  await frame.reLogin()
  expect(frame.signInVisible, 'the tabs stay, also without unsaved work').toBe(true)

  await resume(frame)
  expect(frame.signInVisible).toBe(false)
  store.set('info', '')
  await frame.reLogin()
  // The four are the lost, the other user's, the successful and the refused attempt. The fifth
  // reLogin finds no usable stored session and goes to the sign-in without asking the server.
  expect(asked('sysrun_relogin')).toBe(4)
  expect(frame.signInVisible, 'after a sign-out in another window').toBe(true)
  expect(frame.toLogin).not.toHaveBeenCalled()
})

test('whoever has to enter the password is asked for it at once', async () => {
  server.sysrun_checkstate = { bsuc: false, msg: '登录超时', type: '0', canrelogin: '0' }
  await later(30)
  expect(frame).toMatchObject({ reloginVisible: false, signInVisible: true, logincheckflag: 0 })
})

// With the timers stopped, checkSession asks who is signed in instead of checking the state. An
// answer without a user changes nothing; the frame's own user closes the question and restarts the
// timers.
test('whoever comes back in another window is back in this one too', async () => {
  server.sysrun_checkstate = { bsuc: false, msg: '登录超时', type: '0' }
  await later(30)
  server.sysrun_logininfo = { bsuc: true, result: null }
  frame.checkSession()
  await later(1)
  expect(frame.reloginVisible).toBe(true)
  server.sysrun_logininfo = { bsuc: true, result: { opercode: 'lina' } }
  frame.checkSession()
  await later(1)
  expect(frame.reloginVisible).toBe(false)
  expect(frame.logincheckflag).not.toBe(0)
})

// The checks at 60 and 90 seconds bring the new company while work is unsaved; the one at 120
// finds nothing unsaved and reloads. The spy keeps the test page from really reloading.
test('a window follows its user to the company chosen in another one, as soon as nothing is unsaved', async () => {
  const reload = vi.spyOn(location, 'reload').mockReturnValue()
  frame.loginInfo.corpCode = '01'
  server.sysrun_checkstate = { bsuc: true, result: { corpcode: '01' } }
  await later(30)
  server.sysrun_checkstate = { bsuc: true, result: { corpcode: '02' } }
  await later(60)
  expect(reload).not.toHaveBeenCalled()
  isUnsaved = false
  await later(30)
  expect(reload).toHaveBeenCalledOnce()
})

// A refused sign-out keeps the stored session and stops the timers, hence the second startTimer.
// The type arrives as a number here and the second reply as JSON text; both have to be understood.
test('a user whom the server signed out goes to the sign-in', async () => {
  server.sysrun_checkstate = { bsuc: 0, type: 1 }
  server.sysrun_loginout = { bsuc: false, msg: '稍后再试' }
  await later(30)
  expect(toast.warning).toHaveBeenCalledWith('稍后再试')
  expect(frame).toMatchObject({ logincheckflag: 0, reloginVisible: false })

  server.sysrun_loginout = '{"bsuc":true}'
  frame.startTimer()
  await later(30)
  expect(session()).toEqual(['', '', ''])
  expect(frame.toLogin).toHaveBeenCalledTimes(1)
})

test('a lost connection is shown until the next answer, and the watch goes on', async () => {
  const { sysrun_checkstate } = server
  server = {}
  await later(60)
  expect(frame.offline).toBe(true)
  await later(600)
  // From the first failure at 30 seconds to 660 there are 630 / 5 = 126 tries. The limit leaves
  // some room, but not for a second chain of retries beside the first.
  expect(asked('sysrun_checkstate'), 'one try every five seconds').toBeLessThan(150)
  expect(toasts()).toEqual([])
  // The messages still fail, so the state check by itself has to end the offline display, and
  // within one retry interval.
  server = { sysrun_checkstate }
  await later(5)
  expect(frame).toMatchObject({ offline: false, reloginVisible: false })
})

// A stored name that differs, even just in case, makes the frame ask the server who is signed in.
// The same login code means that the new spelling is adopted; another one leads to the sign-in,
// since work is unsaved.
test('work never goes out in the name of somebody who signed in beside this frame', async () => {
  store.set('username', 'LINA')
  server.sysrun_logininfo = { bsuc: true, result: { opercode: 'lina' } }
  await later(30)
  expect(frame.signInVisible).toBe(false)

  store.set('username', 'wang')
  server.sysrun_logininfo = { bsuc: true, result: { opercode: 'wang' } }
  await later(30)
  expect(frame.signInVisible).toBe(true)

  server.sysrun_logininfo = { bsuc: true, result: { opercode: 'lina' } }
  await resume(frame)
  expect(frame.signInVisible).toBe(false)
  expect(frame.logincheckflag).not.toBe(0)
})

// With messagesAtOnce at 3, three messages still appear one by one, while four give way to a
// single summary. The summary tells the server's icount, 9, not the number of messages sent along.
test.each([
  {
    count: 3,
    notes: [
      ['标题0', '内容0'],
      ['标题1', '内容1'],
      ['标题2', '内容2'],
    ],
  },
  { count: 4, notes: [['未读提醒', '您有9条未读提醒']] },
  { count: 0, notes: [] },
])('$count new messages', async ({ count, notes }) => {
  const messages = Array.from({ length: count }, (_, id) => ({ id, title: `标题${id}`, msg: `内容${id}` }))
  server.sysrun_getwebmsg = { bsuc: 1, result: { icount: 9, msg: messages } }
  await frame.getWebMsg()
  // Notices appear half a second after the reply, so one second is enough to see them.
  await later(1)
  expect(frame.msgcount).toBe(9)
  expect(vi.mocked(notice.done).mock.calls).toEqual(notes)
  // One request carries the ids of all messages shown, whatever their number; without messages
  // there is none.
  expect(asked('sysrun_hidwebmsg')).toBe(count ? 1 : 0)

  // The server has not heard yet that they were shown.
  await frame.getWebMsg()
  await later(1)
  expect(notice.done).toHaveBeenCalledTimes(notes.length)
})

// While the document is hidden the count is updated, but the message is neither marked as shown
// nor reported to the server. The next fetch can therefore still bring it.
test('a message waits for a window that is in sight', async () => {
  const isHidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  server.sysrun_getwebmsg = { bsuc: 1, result: { icount: 1, msg: [{ id: 1, title: '标题', msg: '内容' }] } }
  await frame.getWebMsg()
  await later(1)
  expect([frame.msgcount, asked('sysrun_hidwebmsg')]).toEqual([1, 0])
  isHidden.mockReturnValue(false)
  await frame.getWebMsg()
  await later(1)
  expect(notice.done).toHaveBeenCalledOnce()
  expect(asked('sysrun_hidwebmsg')).toBe(1)
  // Clearing the mocks before each test forgets calls but leaves spies in place, so the getter is
  // given back here.
  isHidden.mockRestore()
})
