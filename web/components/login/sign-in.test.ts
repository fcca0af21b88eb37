// @vitest-environment happy-dom
import '@/lib/test-page'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { store } from '@/lib/store'
import { toasts } from '@/lib/testing'
import { createSignIn, simpleRules, staffSignIn, type SignIn, type SignInVariant } from './sign-in'

vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<typeof import('@/lib/request/operation')>()),
  callOperation: vi.fn(),
}))
vi.mock('@/lib/messages')

const signedIn = vi.fn()
const replies: Record<string, unknown> = {}

beforeEach(() => {
  vi.useFakeTimers()
  for (const key of ['username', 'date', 'info', 'soketurl', 'syslogin_countflag']) store.set(key, '')
  window.userCheck = () => true
  window.globalinfo = { validatecode: false } as typeof window.globalinfo
  Object.assign(replies, {
    sysrun_date: { bsuc: 1, result: '2026-03-05', result1: '0' },
    pwdrule: { PwdLen: 6, PassCount: 1 },
    sysrun_phonevalidate: '{bsuc: 1}',
  })
  vi.mocked(callOperation).mockImplementation((name) => {
    const reply = replies[name]
    return reply instanceof Error ? Promise.reject(reply) : Promise.resolve(reply as never)
  })
})

afterEach(() => {
  vi.clearAllMocks()
  vi.useRealTimers()
})

async function openForm(variant: Partial<SignInVariant> = {}): Promise<SignIn> {
  const form = createSignIn({ ...staffSignIn, ...variant, signedIn })
  await form.open()
  return Object.assign(form, { username: 'zhang', password: 'secret1' })
}

function attempt(form: SignIn, reply: unknown): Promise<void> {
  replies.sysrun_login = reply
  return form.submit()
}

const attempts = () => vi.mocked(callOperation).mock.calls.filter(([name]) => name === 'sysrun_login')
const lastToast = () => toasts().at(-1)
const refused = { bsuc: 1, result: '0', msg: '密码错误' }
const expired = { bsuc: 1, result: '2', code: '-106', msg: '密码已过期', data: { userCode: 'Z1' } }

test('an accepted sign-in keeps the session and goes on', async () => {
  const form = await openForm()
  await attempt(form, { bsuc: 1, result: '1', info: 'flag', soketurl: 'http://chat' })
  expect(attempts()[0]?.[1]).toMatchObject({
    code: 'zhang',
    ddate: '',
    lang: 'ch',
    usrtype: 'inner',
    dovalidate: '0',
  })
  expect(['username', 'date', 'info', 'soketurl'].map(store.get)).toEqual([
    'zhang',
    '2026/03/05',
    'flag',
    'http://chat',
  ])
  expect(signedIn).toHaveBeenCalledWith({ usercode: 'zhang', pwd: 'secret1', changed: false })

  // A phone has begun it with a capital letter.
  form.username = 'Zhang'
  await attempt(form, { bsuc: 1, result: '1', info: 'flag', data: { userCode: 'zhang' } })
  expect(store.get('username')).toBe('zhang')
})

test('the form shows the day that it is, and sends only a date that its user has chosen', async () => {
  const shownAndSent = async (form: SignIn) => {
    await attempt(form, { bsuc: 1, result: '1', info: 'flag' })
    return [form.date, attempts().at(-1)?.[1]?.ddate]
  }
  const form = await openForm()
  replies.sysrun_logininfo = { bsuc: false, result: { sysdate: '2026-03-06' } }
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await shownAndSent(form)).toEqual(['2026/03/06', ''])
  form.date = '2026/02/28'
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await shownAndSent(form)).toEqual(['2026/02/28', '2026/02/28'])
  form.leave()

  // Over a page whose work has a date that was chosen today, or before.
  const over = (day: string) =>
    openForm({ work: { loginDate: '2026/02/28', year: '2026', month: '03', day } })
  expect(await shownAndSent(await over('05'))).toEqual(['2026/02/28', '2026/02/28'])
  expect(await shownAndSent(await over('04'))).toEqual(['2026/03/05', ''])
  const overnight = await over('05')
  replies.sysrun_logininfo = { bsuc: false, result: { sysdate: '2026-03-06' } }
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await shownAndSent(overnight)).toEqual(['2026/03/06', ''])
})

test('the fourth failure asks for a captcha, also on the next opening, until a sign-in succeeds', async () => {
  const form = await openForm()
  for (let count = 0; count < 3; count++) await attempt(form, refused)
  expect(form.captchaRequired).toBe(false)
  expect((await openForm()).captchaRequired).toBe(true)
  await attempt(form, refused)
  expect(lastToast()).toEqual(['warning', '密码错误'])
  expect(form.captchaRequired).toBe(true)

  form.captchaCode = 'AB12'
  for (const [typed, message] of [
    ['', '请输入验证码'],
    ['ab13', '验证码错误'],
  ] as const) {
    form.validatecode = typed
    await form.submit()
    expect(lastToast()).toEqual(['failure', message])
  }
  expect(attempts()).toHaveLength(4)

  form.validatecode = 'ab12'
  await attempt(form, { bsuc: 1, result: '1', info: 'flag' })
  expect(signedIn).toHaveBeenCalledOnce()
  expect((await openForm()).captchaRequired).toBe(false)
})

test('an expired password is changed on the way in, above the failure limit after a captcha only', async () => {
  const form = await openForm()
  await attempt(form, expired)
  expect(lastToast()).toEqual(['hint', '密码已过期'])
  expect(form.change).toMatchObject({ open: true, user: 'Z1' })

  for (let count = 0; count < 2; count++) await attempt(form, expired)
  form.change = undefined
  await attempt(form, expired)
  expect(form.change).toBeUndefined()

  form.validatecode = form.captchaCode = 'AB12'
  await attempt(form, { ...expired, soketurl: 'http://chat' })
  await form.passwordChanged('new flag', 'secret2')
  expect([store.get('info'), store.get('soketurl')]).toEqual(['new flag', 'http://chat/'])
  expect(signedIn).toHaveBeenCalledWith({ usercode: 'zhang', pwd: 'secret2', changed: true })
})

test.each([
  ['the server insists', {}, { loginpwd: '1' }, true],
  ['the password breaks the rule', {}, {}, true],
  ['a simple form leaves the rule to the server', simpleRules, {}, false],
])('%s', async (_, variant, asked, changes) => {
  replies.pwdrule = { PwdLen: 20 }
  const form = await openForm(variant)
  await attempt(form, { bsuc: 1, result: '1', info: 'flag', ...asked })
  expect(Boolean(form.change)).toBe(changes)
  expect(signedIn).toHaveBeenCalledTimes(changes ? 0 : 1)
})

test('a code from the phone confirms the sign-in', async () => {
  const form = await openForm()
  await attempt(form, { bsuc: 1, result: '1', loginmobile: '1', phone: '' })
  expect(lastToast()).toEqual(['hint', '当前登录用户未注册手机号'])
  await attempt(form, { bsuc: 1, result: '1', loginmobile: '1', phone: '13812345678' })
  expect([form.step, form.phone]).toEqual(['phone', '138****5678'])

  await Promise.all([form.sendCode(), form.sendCode()])
  expect(callOperation).toHaveBeenLastCalledWith(
    'sysrun_phonevalidate',
    {
      usercode: 'zhang',
      mobile: '13812345678',
    },
    expect.anything(),
  )
  expect(lastToast()).toEqual(['done', '发送成功'])
  vi.advanceTimersByTime(59_000)
  expect(form.countdown).toBe(1)
  vi.advanceTimersByTime(5000)
  expect(form.countdown).toBe(0)

  form.validatecode = '123456'
  await attempt(form, { bsuc: 1, result: '1', info: 'flag' })
  expect(attempts().at(-1)?.[1]).toMatchObject({ dovalidate: '1', bmobile: 1, validatecode: '123456' })
  expect(signedIn).toHaveBeenCalledOnce()
})

test('a second press sends nothing, and a lost connection gives the form back with what was typed', async () => {
  const form = await openForm()
  replies.sysrun_login = new TransportError('lost')
  await Promise.all([form.submit(), form.submit()])
  expect(attempts()).toHaveLength(1)
  expect(lastToast()).toEqual(['warning', '无法连接服务器，请检查网络后重试'])
  expect([form.busy, form.password]).toEqual([false, 'secret1'])

  vi.mocked(callOperation).mockImplementationOnce(
    (_name, _values, { timeout } = {}) =>
      new Promise((_, fail) => setTimeout(() => fail(new TransportError('late')), timeout)),
  )
  const unanswered = form.submit()
  await vi.advanceTimersByTimeAsync(60_000)
  await unanswered
  expect(lastToast()).toEqual(['warning', '服务器响应超时，请稍后重试'])

  signedIn.mockRejectedValueOnce(new Error('页面加载失败'))
  await attempt(form, { bsuc: 1, result: '1', info: 'flag' })
  expect(lastToast()).toEqual(['warning', '页面加载失败'])
  expect(form.busy).toBe(false)
})

test('a missing field or the page-wide check stops the attempt', async () => {
  const form = await openForm()
  form.password = ''
  await form.submit()
  expect(form.faults).toEqual({ username: '', password: '请输入密码' })
  form.password = 'secret1'
  window.userCheck = () => false
  await form.submit()
  expect(attempts()).toHaveLength(0)
})
