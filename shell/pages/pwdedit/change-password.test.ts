// @vitest-environment happy-dom
import '@shell/lib/test-settings'
import type { Sends } from '@common/operations'
import { expect, test, vi } from 'vitest'
import { decode } from '@shell/lib/encoding'
import { postasync, type Reply } from '@shell/lib/server'
import { requestSignIn } from '@shell/lib/sign-in'
import { passwordChange } from './change-password'

vi.mock(import('@shell/lib/server'), async (original) => ({ ...(await original()), postasync: vi.fn() }))
vi.mock(import('@shell/lib/sign-in'), async (original) => ({ ...(await original()), requestSignIn: vi.fn() }))

test('a change whose answer was lost is no wrong password when the next one follows', async () => {
  let current = 'old'
  let isLost = false
  vi.mocked(requestSignIn).mockImplementation(async (_, password) => ({ bsuc: decode(password) === current }))
  vi.mocked(postasync).mockImplementation(async (_, sent): Promise<Reply> => {
    const { pwd, pwd1 } = sent as Sends<'saveUserPwdForApp'>
    const isRight = decode(pwd) === current
    if (isRight) current = decode(pwd1)
    if (isLost) return { bsuc: false, undecided: true }
    return isRight ? { bsuc: true } : { bsuc: false, msg: '原始密码错误' }
  })
  const change = passwordChange('li')
  const save = async (old: string, password: string, losesAnswer = false) => {
    isLost = losesAnswer
    return [(await change(old, password)).bsuc, current]
  }
  expect(await save('wrong', 'new')).toEqual([false, 'old'])
  expect(await save('old', 'new', true)).toEqual([false, 'new'])
  expect(await save('old', 'other')).toEqual([true, 'other'])
  expect(await save('other', 'third', true)).toEqual([false, 'third'])
  expect(await save('other', 'third')).toEqual([true, 'third'])
})
