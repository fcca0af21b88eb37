// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { device } from '@shell/device'
import { playNotice } from '@shell/device/browser/played/notices'
import { askUser } from '@shell/kit/ask-user'
import { back, badges, open, startPages, switchTab, topPage } from '@shell/kit/pages/stack'
import { events } from '@shell/lib/events'
import { beginSession, endSession, signInAgain } from '@shell/lib/sign-in'
import { stored, store } from '@shell/lib/storage'
import { toast } from '@shell/lib/toast'
import { readUserCard } from '@shell/lib/user-card'
import { followApp } from './lifecycle'
import { pageTable, tabTable } from './page-table'

// Runs before the imports, so modules that look at the address while loading find the hash
// already.
vi.hoisted(() => (location.hash = '#test'))

const work = 'pages/mywork/index'
/**
 * Has no answer of its own yet. One must be set before `followApp`, which polls as soon as it is
 * called.
 */
const request = vi.spyOn(device.net, 'request')
vi.mock('@shell/kit/pages/history', () => ({ followHistory: () => ({ align: vi.fn() }) }))
vi.mock('@shell/kit/ask-user', () => ({ askUser: vi.fn(), closeQuestion: vi.fn() }))
vi.mock('@shell/lib/toast', () => ({ toast: { note: vi.fn(), failure: vi.fn() } }))
vi.mock('@shell/lib/store', () => ({ clearTable: vi.fn() }))
vi.mock('@shell/lib/encoding', () => ({ encode: String }))

/**
 * The pattern is greedy and cuts up to the last `=`, which leaves the name of the called
 * operation, such as `sysrun_myremind`.
 */
const sent = () => request.mock.calls.map(([, url]) => url.replace(/.*=/, ''))
/**
 * Holds for all requests from here on, renewals of the sign-in included, until the next `answer`.
 */
const answer = (body: unknown) => request.mockResolvedValue({ status: 200, body: JSON.stringify(body) })

// The pages start once for all tests, and so does `followApp`. Open pages, storage and badges
// carry over from one test to the next, so their order matters.
startPages(pageTable, tabTable, 'pages/home')
answer({ bsuc: 1 })
followApp()
// Forgets the calls but keeps the answer.
beforeEach(() => request.mockClear())

test('the tabs show how much waits, for whoever is signed in', async () => {
  // Nobody is signed in, so `showBadge` returns before it asks.
  events.emit('refreshremind')
  expect(sent()).toEqual([])
  store('session', 's1')
  beginSession('li', 'secret', true)
  // Each reply is followed by the badges of the work tab and the message tab. A failed reply
  // changes neither. A count of '0' clears its badge, and a missing `unread` leaves the other at
  // '2', until `unread: 0` clears it.
  for (const [reply, ...shown] of [
    [{ bsuc: 1, result: { notecount: 5, unread: 2 } }, '5', '2'],
    [{ bsuc: 0 }, '5', '2'],
    [{ bsuc: 1, result: { notecount: '0' } }, undefined, '2'],
    [{ bsuc: 1, result: { notecount: 1, unread: 0 } }, '1', undefined],
  ] as const) {
    answer(reply)
    events.emit('refreshremind')
    await vi.waitFor(() => expect([badges[work], badges['pages/index/message']]).toEqual(shown))
  }
})

test('a token that the server refuses is no longer sent: the sign-in page comes', async () => {
  store('session', 's1')
  beginSession('li', 'old', true)
  switchTab(work)
  // An undecided answer says nothing about the password: no renewal is sent, and the page stays.
  answer({ bsuc: false, msg: '登录失败次数过多，请稍后再试', undecided: true })
  events.emit('refreshremind')
  // Lets pending promises settle. `waitFor` would pass at once where the point is that nothing
  // changes.
  await new Promise(setImmediate)
  expect([sent(), topPage.value?.path]).toEqual([['sysrun_myremind'], work])
  // This one counts as a refusal, so `showBadge` tries to renew the sign-in. That gets the same
  // answer, and the sign-in page opens.
  answer({ bsuc: false, msg: '用户名或密码错误' })
  events.emit('refreshremind')
  await vi.waitFor(() => expect(topPage.value?.path).toBe('pages/home'))
  request.mockClear()
  events.emit('refreshremind')
  await new Promise(setImmediate)
  expect(sent()).toEqual([])
})

test('a tapped notice leads to its tab, or to the sign-in page', async () => {
  const isAt = (path: string) => vi.waitFor(() => expect(topPage.value?.path).toBe(path))
  // A user code is enough here, since `openNotice` looks at nothing else before it leads to a tab.
  store('usercode', 'li')
  playNotice('tap', { title: '知会提醒' })
  await isAt(work)
  playNotice('tap', { title: '别的' })
  await isAt('pages/index/message')
  await endSession()
  playNotice('tap', { title: '知会提醒' })
  const signIn = topPage.value
  expect(signIn?.path).toBe('pages/home')
  // What is typed there stays.
  playNotice('receipt', { title: '知会提醒' })
  // Compares the page object, not its path: a sign-in page opened anew would have the same path
  // but lose the typed text.
  expect(topPage.value).toBe(signIn)
  // Three taps and one receipt, each recorded, even those that came after signing out.
  await vi.waitFor(() => expect(sent()).toEqual(Array(4).fill('sysrun_saveappmsg')))
})

test('a tapped notice asks once about all that open pages would lose, and drops it when the user agrees', async () => {
  store('usercode', 'li')
  switchTab(work)
  const drop = vi.fn()
  open('pages/index/webshow')
  // One handler answers at once and the other with a promise, and they sit on different pages of
  // the stack. Both losses must end up in a single question.
  topPage.value?.handlers.leave.push(() => [{ what: 'files', drop }])
  open('pages/index/version')
  topPage.value?.handlers.leave.push(async () => [{ what: 'record' }])
  // After a refusal nothing is dropped and the top page stays. After consent `drop` has run once
  // and the message tab is open.
  for (const mayIt of [false, true]) {
    vi.mocked(askUser).mockClear().mockResolvedValue(mayIt)
    playNotice('tap', { title: '别的' })
    await vi.waitFor(() => expect(askUser).toHaveBeenCalled())
    await new Promise(setImmediate)
    expect(vi.mocked(askUser).mock.calls).toEqual([['单据未保存，还有文件没有上传，是否关闭?']])
    expect(drop).toHaveBeenCalledTimes(mayIt ? 1 : 0)
    expect(topPage.value?.path).toBe(mayIt ? 'pages/index/message' : 'pages/index/version')
  }
})

// `next` is the page expected once the form is left.
test.each([
  ['with its sign-in the app goes on', true, work],
  ['without one the sign-in page follows it', false, 'pages/home'],
])('a page with unsaved data stays after a change of the password: %s', async (_, signsIn, next) => {
  vi.mocked(askUser).mockClear()
  store('session', 's1')
  beginSession('li', 'old', true)
  switchTab(work)
  // The same address again would count as a double tap.
  open('pages/index/webshow', { query: { next } })
  const form = topPage.value
  form?.handlers.leave.push(() => [{ what: 'record' }])
  // The renewal is refused, but the form holds work, so `leadToSignIn` stops at `holdWork` and
  // leaves it open.
  answer({ bsuc: false, msg: '用户名或密码错误' })
  await signInAgain()
  await new Promise(setImmediate)
  expect(topPage.value).toBe(form)

  // From here a sign-in would succeed, but only the first case starts one, through `pwdchanged`.
  answer({ bsuc: true, info: 's2' })
  if (signsIn) events.emit('pwdchanged', 'new')
  await new Promise(setImmediate)
  // Leaving the form changes `topPage`, and its watcher checks `needsSignIn` again. Only without a
  // new sign-in does that lead to `pages/home`.
  back()
  await new Promise(setImmediate)
  expect(topPage.value?.path).toBe(next)
  expect([askUser, toast.failure].map((shown) => vi.mocked(shown).mock.calls)).toEqual([[], []])
})

test('whoever stays signed in for weeks is who the server says, since the last renewal', async () => {
  const hear = vi.fn()
  const stop = events.on('usermoved', hear)
  store('session', 's1')
  beginSession('li', 'secret', true)
  // The second card equals the first, so `keepUserCard` stores and tells nothing: three renewals,
  // two events.
  for (const depName of ['North', 'North', 'South']) {
    answer({ bsuc: true, info: 's2', data: { depName } })
    await signInAgain()
  }
  stop()
  expect([readUserCard(), hear.mock.calls.length]).toEqual([{ depName: 'South' }, 2])
})

test('one browser has one user: a page ends when another one signs him out, or somebody else in', async () => {
  // Browsers fire `storage` only in the other windows, so the test sends it by hand.
  const hear = () => dispatchEvent(new Event('storage'))
  store('session', 's1')
  beginSession('li', 'secret', false)
  switchTab(work)
  // A changed user code alone doesn't end the session. The entry in `device.storage.user` does, as
  // set below.
  store('usercode', 'wang')
  hear()
  expect(topPage.value?.path).toBe(work)
  device.storage.user.set('wang', 's2', '2026/03/05')
  hear()
  // Needs no waiting: while some user is signed in, `followUser` gets to `restart` without an
  // `await`.
  expect(topPage.value?.path).toBe('pages/home')
  // The other user's code is left alone, since `endSession` is called only when nobody is signed
  // in.
  expect([stored('usercode'), stored('password')]).toEqual(['wang', ''])
})
