// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { device } from '@shell/device'
import { failureOf, getasync } from './server'
import { requestSignIn } from './sign-in'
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
  expect(failureOf(await getasync('a'))).toBe(text)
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
