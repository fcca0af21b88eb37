// @vitest-environment happy-dom
import '@shell/lib/test-settings'
import { expect, test, vi } from 'vitest'
import { postasync, type Reply } from '@shell/lib/server'
import { requestSignIn } from '@shell/lib/sign-in'
import { passwordChange } from './change-password'

vi.mock(import('@shell/lib/server'), async (original) => ({ ...(await original()), postasync: vi.fn() }))
vi.mock(import('@shell/lib/sign-in'), async (original) => ({ ...(await original()), requestSignIn: vi.fn() }))

test('a change whose answer was lost is no wrong password when it is tried again', async () => {
  const refusal: Reply = { bsuc: false, msg: '原始密码错误' }
  vi.mocked(requestSignIn).mockResolvedValue({ bsuc: true })
  const change = passwordChange('li')
  vi.mocked(postasync).mockResolvedValue(refusal)
  expect(await change('old', 'new')).toBe(refusal)
  vi.mocked(postasync).mockResolvedValueOnce({ bsuc: false, data: new Error('lost') })
  expect(await change('old', 'new')).toMatchObject({ bsuc: false })
  expect(await change('old', 'other')).toBe(refusal)
  expect(requestSignIn).not.toHaveBeenCalled()
  expect(await change('old', 'new')).toMatchObject({ bsuc: true })
})
