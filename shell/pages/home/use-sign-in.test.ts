// @vitest-environment happy-dom
import { effectScope, nextTick } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { device } from '@shell/device'
import { open, restart, switchTab } from '@shell/kit/pages'
import { events } from '@shell/lib/events'
import { beginSession, requestSignIn, signInAgain, tellSignOut } from '@shell/lib/sign-in'
import { store, stored } from '@shell/lib/storage'
import { clearTable, getDataInfo, saveDataInfo } from '@shell/lib/store'
import { toast } from '@shell/lib/toast'
import { doLoginOut } from '../profile/sign-out'
import { checkVer, isNewer } from './check-version'
import { useSignIn } from './use-sign-in'

// Brackets make it visible whether a value was encoded: "pass" becomes "<pass>". Empty text stays
// empty, so a missing password still looks missing.
vi.mock('@shell/lib/encoding', () => ({
  encode: (text: string) => text && `<${text}>`,
  decode: (text: string) => text.slice(1, -1),
}))
vi.mock('@shell/kit/ask-user', () => ({ askUser: async () => true }))
vi.mock('@shell/lib/store')
// The three kinds of toast share one mock, so `messages()` returns the texts of all of them in the
// order in which they came.
vi.mock('@shell/lib/toast', () => {
  const show = vi.fn()
  return {
    toast: { done: show, note: show, failure: show },
    tellFailure: vi.fn(),
    showLoading: () => () => undefined,
  }
})
vi.mock('@shell/kit/pages', () => ({
  isOpen: () => false,
  open: vi.fn(),
  restart: vi.fn(),
  switchTab: vi.fn(),
}))

const server = 'http://erp/'
const rule = { PwdLen: 4, PassCount: 1 }
let loginReply: object
const attempts: unknown[] = []
const messages = () => vi.mocked(toast.note).mock.calls.map(([text]) => text)

// The operation is whatever follows the last "=" of the address. `loginReply` is read at each
// request, so a test can change the answer midway. Other operations get a bare success: the
// version check then sees an empty version and offers nothing.
vi.spyOn(device.net, 'request').mockImplementation(async (_method, url, params) => {
  const operation = url.replace(/.*=/, '')
  if (operation === 'sysrun_login') attempts.push([params?.code, params?.pwd])
  const replies: Record<string, object> = { sysrun_login: loginReply, pwdrule: rule }
  return { status: 200, body: JSON.stringify(replies[operation] ?? { bsuc: true }) }
})

/** What the last sign-in left on the phone. */
function remembered(row: { url: string; remind: string; dentity: string | null }): void {
  vi.mocked(getDataInfo).mockImplementation(async (table) => ({
    bsuc: true,
    data:
      table === 'userInfo' ? [{ name: 'li', dentity: row.dentity }] : [{ url: row.url, remind: row.remind }],
  }))
}

let scope = effectScope()
/**
 * The page registers its clean-up and its listeners in the current effect scope, so it has to run
 * inside one. Stopping the scope after the test marks the page as closed, and a retry that is
 * still pending then signs nobody in.
 */
const openPage = () => scope.run(useSignIn) as ReturnType<typeof useSignIn>
/**
 * The version is the last thing that `connect()` asks for. Once that request is seen, the form has
 * been restored, but the turn of the remembered user may still be to come.
 */
const hasStarted = () =>
  vi.waitFor(() =>
    expect(device.net.request).toHaveBeenCalledWith('GET', expect.stringContaining('appver'), undefined, {}),
  )

beforeEach(() => {
  // Clears the recorded calls but keeps the implementations, so the network fake above goes on
  // answering.
  vi.clearAllMocks()
  localStorage.clear()
  attempts.length = 0
  scope = effectScope()
  store('hosturl', server)
  // `newest()` reads `bsuc` of the answer, so an automatic mock that returns undefined would make
  // the start fail.
  vi.mocked(getDataInfo).mockResolvedValue({ bsuc: true, data: [] })
  loginReply = { bsuc: true, result: '1', data: { userName: '李' } }
})
afterEach(() => scope.stop())

test('the remembered user is signed in, on the server that it belongs to', async () => {
  // With remind "1", `restore()` also sets the stored "remember", without which
  // `signInRemembered()` gives up. The password is decoded to "pass" and encoded again on its way
  // to the server.
  remembered({ url: server, remind: '1', dentity: '<pass>' })
  openPage()
  await vi.waitFor(() => expect(switchTab).toHaveBeenCalledWith('pages/index/index'))
  expect(attempts).toEqual([['li', '<pass>']])
  expect(JSON.parse(stored('logininfo'))).toEqual({ userName: '李' })
})

test('the remembered user is signed in as soon as the server can decide', async () => {
  remembered({ url: server, remind: '1', dentity: '<pass>' })
  loginReply = { bsuc: false, undecided: true, msg: '服务器处理失败，请稍后再试' }
  const after = vi.spyOn(device.clock, 'after')
  openPage()
  await vi.waitFor(() => expect(messages()).toEqual(['服务器处理失败，请稍后再试']))
  loginReply = { bsuc: true, result: '1' }
  // Runs the retry by hand instead of waiting ten seconds for it. The timer is set in the same
  // step as the message awaited above, so its callback is there by now.
  after.mock.lastCall?.[1]()
  await vi.waitFor(() => expect(switchTab).toHaveBeenCalledWith('pages/index/index'))
  after.mockRestore()
})

test('nobody who has typed another name is signed in as the remembered user', async () => {
  remembered({ url: server, remind: '1', dentity: '<pass>' })
  loginReply = { bsuc: false, undecided: true, msg: '服务器处理失败，请稍后再试' }
  const after = vi.spyOn(device.clock, 'after')
  const { form } = openPage()
  await vi.waitFor(() => expect(messages()).toHaveLength(1))
  // The retry goes on only if the form holds the remembered name or none; "zhang" is neither "li"
  // nor empty.
  form.user = 'zhang'
  after.mock.lastCall?.[1]()
  // Gives an unwanted second attempt the time to show up before the count is checked.
  await new Promise(setImmediate)
  expect(attempts).toHaveLength(1)
  after.mockRestore()
})

test.each([
  { url: server, remind: '0', dentity: null, user: 'li' },
  { url: 'http://other/', remind: '1', dentity: '<pass>', user: '' },
])('nobody is signed in by what $url left with remind $remind', async ({ user, ...row }) => {
  // The first row is from the same server, so the name is filled in, but without a password nobody
  // is signed in. The second is from another server, so not even the name is taken over.
  remembered(row)
  const { form } = openPage()
  await hasStarted()
  await nextTick()
  expect(form.user).toBe(user)
  expect([attempts, stored('password')]).toEqual([[], ''])
})

test('the name of the last user comes neither after a sign-out nor in between what somebody types', async () => {
  remembered({ url: server, remind: '0', dentity: null })
  // Decoded, this equals the name in the remembered row, so `restore()` clears the table and
  // returns before it fills in the name.
  store('signedout', '<li>')
  const { form } = openPage()
  await hasStarted()
  expect([form.user, vi.mocked(clearTable).mock.calls]).toEqual(['', [['userInfo']]])

  vi.clearAllMocks()
  const box = document.body.appendChild(document.createElement('input'))
  // The focused input is what keeps the name out this time. The table is left alone, since the
  // first start has already told the server of the sign-out.
  box.focus()
  const { form: typedInto } = openPage()
  await hasStarted()
  box.remove()
  expect([typedInto.user, vi.mocked(clearTable).mock.calls]).toEqual(['', []])
})

test('without an address the settings come first, and the start goes on after them', async () => {
  store('hosturl', '')
  openPage()
  await vi.waitFor(() => expect(open).toHaveBeenCalledWith('pages/appset'))
  // They are in the language of the phone, which a browser's own server knows.
  const [, asked] = vi.mocked(device.net.request).mock.calls[0] ?? []
  expect(asked).toMatch(new RegExp(`^${device.net.ownServer}.*sysrun_getlangver`))
  // Rows and address have to be in place before the event: the page has not started yet, so
  // `start()` runs again from `restore()` on.
  remembered({ url: server, remind: '1', dentity: '<pass>' })
  store('hosturl', server)
  events.emit('appsetclose')
  await vi.waitFor(() => expect(attempts).toHaveLength(1))
})

test('who signs out is gone at once, and the next start tells a server that has not heard of it', async () => {
  store('session', 's1')
  beginSession('li', '<pass>', true)
  store('dentity', '<pass>')
  await doLoginOut()
  expect(restart).toHaveBeenCalledWith('pages/home')
  expect([stored('usercode'), stored('password'), stored('dentity'), device.storage.user.get()]).toEqual(
    Array(4).fill(''),
  )
  const told = () =>
    vi.mocked(device.net.request).mock.calls.filter(([, url]) => url.includes('sysrun_clearlogin'))
  vi.mocked(device.net.request).mockRejectedValueOnce(new Error('offline'))
  await tellSignOut()
  // The failed request is the first of the two calls and the next try is the second. After that
  // success nothing is left to tell, so the count stays at 2.
  for (const times of [2, 2]) {
    await tellSignOut()
    expect(told().map(([, , params]) => params?.usercode)).toEqual(Array(times).fill('<li>'))
  }
})

test('nobody is signed in before the server has answered the last sign-out, which would end their session', async () => {
  store('signedout', '<li>')
  let answer = () => {}
  // Holds back the answer to the first request, which is the sign-out, until `answer()` is called.
  vi.mocked(device.net.request).mockReturnValueOnce(
    new Promise((resolve) => (answer = () => resolve({ status: 200, body: '{"bsuc":true}' }))),
  )
  void tellSignOut()
  const signedIn = requestSignIn('wang', '<pass>')
  await new Promise(setImmediate)
  expect(attempts).toEqual([])
  answer()
  await signedIn
  expect(attempts).toHaveLength(1)
})

test('the fourth refusal brings the captcha, and a wrong one asks nobody', async () => {
  loginReply = { bsuc: false, msg: '密码错误' }
  const { form, captcha, isBusy, submit } = openPage()
  Object.assign(form, { user: 'li', password: 'wrong' })
  // With a patience of 3, `++failures > patience` first holds at the fourth refusal. Each round
  // waits for `isBusy` to fall, because `signIn` ignores a submit while another one runs.
  for (let count = 1; count <= 4; count++) {
    expect(captcha.isOn).toBe(false)
    submit()
    await vi.waitFor(() => expect([messages().length, isBusy.value]).toEqual([count, false]))
  }
  expect(captcha.isOn).toBe(true)
  // The user's `form.captcha` is still empty and differs from this code, so `signIn` returns
  // before any request and the attempts stay at 4.
  captcha.code = '2345'
  submit()
  expect(messages().at(-1)).toBe('验证码不正确')
  expect(attempts).toHaveLength(4)
})

test.each([
  ['an expired password', 'good', { bsuc: true, result: 2, code: '-106' }],
  ['one that must be changed', 'good', { bsuc: true, loginpwd: '1' }],
  ['one that is too weak', 'bad', { bsuc: true }],
])('%s is changed first', async (_, password, reply) => {
  loginReply = reply
  const { form, submit } = openPage()
  // The password is judged by the rule that `connect()` loads; a submit before that would be
  // judged by an empty one. "bad" has 3 characters where `PwdLen` is 4.
  await hasStarted()
  Object.assign(form, { user: 'li ', password })
  submit()
  await vi.waitFor(() =>
    expect(open).toHaveBeenCalledWith('pages/index/pwdedit', { query: { login: 1, code: 'li' } }),
  )
  expect(saveDataInfo).not.toHaveBeenCalled()
  expect(stored('usercode')).toBe('')
  loginReply = { bsuc: true }
  // Stands for the return from the password page. The new password is sent with the name in the
  // form, which `submit` has trimmed from "li " to "li".
  events.emit('pwdok', 'better')
  await vi.waitFor(() => expect(switchTab).toHaveBeenCalled())
  expect(attempts.at(-1)).toEqual(['li', '<better>'])
})

test('a stored password that was changed elsewhere is tried once, also by later starts', async () => {
  beginSession('li', '<old>', true)
  store('dentity', '<old>')
  // An undecided reply says nothing about the password, so it has to stay stored.
  loginReply = { bsuc: false, msg: '登录失败次数过多', undecided: true }
  await signInAgain()
  expect(stored('dentity')).toBe('<old>')
  loginReply = { bsuc: false, msg: '密码错误' }
  await Promise.all([signInAgain(), signInAgain()])
  await signInAgain()
  // One attempt got the undecided reply and one the refusal. The two parallel calls share a single
  // request, and the last call makes none because the password is gone.
  expect(attempts).toHaveLength(2)
  // Nobody has typed a wrong one.
  expect(messages()).toEqual([])
  expect([stored('password'), stored('dentity')]).toEqual(['', ''])
})

test('a user who has to change the password meanwhile keeps the session, and is led to the sign-in page', async () => {
  beginSession('li', '<old>', true)
  loginReply = { bsuc: true, result: '1', info: 'own' }
  await signInAgain()
  const asked = vi.fn()
  const stop = events.on('signinneeded', asked)
  loginReply = { bsuc: true, result: '1', loginpwd: '1', info: 'of a sign-in that is not complete' }
  await signInAgain()
  stop()
  // The session is still the `info` of the first, complete sign-in; that of the second must not
  // replace it while the password change is due.
  expect([asked.mock.calls.length, stored('session'), stored('password')]).toEqual([1, 'own', '<old>'])
})

test('a password that is not to be remembered is kept for this page alone', async () => {
  const { form, isRemembering, submit } = openPage()
  await hasStarted()
  isRemembering.value = false
  Object.assign(form, { user: 'li', password: 'pass' })
  submit()
  await vi.waitFor(() => expect(switchTab).toHaveBeenCalled())
  expect(stored('password')).toBe('<pass>')
  // The closing bracket matters: a plain "pass" would also match a key such as "password".
  expect(JSON.stringify(localStorage)).not.toContain('pass>')
})

test.each([
  ['1.0.10', '1.0.9', true],
  ['1.0.9', '1.0.10', false],
  ['1.1', '1.0.9', true],
  ['1.0', '1.0.0', false],
  ['1.0.b', '1.0.a', true],
  ['', '0.1.0', false],
])('version %s after %s: %s', (version, than, isIt) => {
  expect(isNewer(version, than)).toBe(isIt)
})

test('a browser has the new version after a reload', async () => {
  const reload = vi.spyOn(device.phone, 'restart').mockReturnValue()
  // Answers the first request of `checkVer()`, the one for the version. The user's consent is
  // faked above, and without an installer `update()` goes straight to the restart.
  vi.mocked(device.net.request).mockResolvedValueOnce({ status: 200, body: '{"bsuc":1,"result":"999"}' })
  await checkVer()
  expect(reload).toHaveBeenCalled()
})
