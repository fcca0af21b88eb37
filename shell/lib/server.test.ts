// @vitest-environment happy-dom
import './test-settings'
import { expect, test, vi } from 'vitest'
import { device } from '@shell/device'
import { events } from './events'
import { failureOf, getasync, getUserInfo, postasync } from './server'
import { beginSession, needsSignIn, requestSignIn } from './sign-in'
import { store, stored } from './storage'

test.each([
  [200, '{"bsuc":false,"msg":"已审核"}', '已审核'],
  [500, '{"bsuc":false,"msg":"已审核"}', '已审核'],
  [502, '<html>Bad Gateway</html>', '服务器错误，请稍后重试'],
  [413, '<html>Request Entity Too Large</html>', '文件或内容太大，途中的服务器不接收，请联系管理员'],
  [502, '{"error":"Bad Gateway"}', '服务器错误，请稍后重试'],
  [200, '<html>酒店网络</html>', '服务器返回的内容无法识别，请稍后重试'],
])('an answer with status %s and %s reads %s', async (status, body, text) => {
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.spyOn(device.net, 'request').mockResolvedValue({ status, body })
  expect(failureOf(await getasync('appimg'))).toBe(text)
})

/** The next answers, and what the requests for them were. */
function answer(...bodies: object[]) {
  const request = vi.spyOn(device.net, 'request').mockReset()
  for (const body of bodies) request.mockResolvedValueOnce({ status: 200, body: JSON.stringify(body) })
  return () => request.mock.calls.map(([, url, params]) => [url.replace(/.*=/, ''), params?.userinfo])
}

const noSession = { bsuc: false, nosession: true, msg: '没有登录或登录已失效，请重新登录' }

test('whoever asks after a night goes on in a new session, with a new token', async () => {
  store('session', 'old')
  beginSession('li', 'secret', true)
  const asked = answer(noSession, { bsuc: true, info: 'new' }, { bsuc: true, result: 7 })
  expect(await postasync('appimg', { userinfo: getUserInfo() })).toEqual({ bsuc: true, result: 7 })
  const [first, signIn, second] = asked()
  expect([first?.[0], signIn?.[0], second]).toEqual(['appimg', 'sysrun_login', ['appimg', getUserInfo()]])
  expect(first?.[1]).not.toBe(second?.[1])
})

test('a server that fails over the new session has decided nothing, and signs nobody out', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const asked = vi.fn()
  const stop = events.on('signinneeded', asked)
  answer(noSession, { bsuc: false, undecided: true, msg: '服务器处理失败，请稍后再试' })
  const reply = await postasync('appimg')
  expect([reply.undecided, failureOf(reply)]).toEqual([true, '服务器处理失败，请稍后再试'])
  expect([asked.mock.calls, stored('password'), needsSignIn()]).toEqual([[], 'secret', false])
  answer(noSession, { bsuc: false, msg: '用户名或密码错误' })
  expect(await postasync('appimg')).toMatchObject({ undecided: true, msg: noSession.msg })
  expect([asked.mock.calls.length, needsSignIn()]).toEqual([1, true])
  stop()
})

test('servers that do not say that a session has run out never see it do so', async () => {
  beginSession('li', 'secret', true)
  const now = vi.spyOn(device.clock, 'now').mockReturnValue(new Date(Date.now() + 3_600_000))
  const asked = answer({ bsuc: true }, { bsuc: true }, { bsuc: true }, { bsuc: true })
  await Promise.all([postasync('appimg'), postasync('pwdrule')])
  await postasync('systime')
  expect(asked().map(([name]) => name)).toEqual(['sysrun_login', 'appimg', 'pwdrule', 'systime'])
  now.mockRestore()
})

test('who signs in while the server can not decide keeps the password', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.spyOn(device.net, 'request').mockResolvedValue({
    status: 200,
    body: '{"bsuc":false,"undecided":true,"msg":"请稍后再试"}',
  })
  store('usercode', 'li')
  store('password', 'secret')
  expect(failureOf(await requestSignIn('li', 'secret'))).toBe('请稍后再试')
  expect(stored('password')).toBe('secret')
})
