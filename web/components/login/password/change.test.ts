// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { toast } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { signOn } from '@/lib/session'
import { passwordChange } from './change'

vi.mock('@/lib/messages')
vi.mock('@/lib/session')
vi.mock(import('@/lib/request/operation'))

test('a change whose answer was lost is no wrong password when the next one follows', async () => {
  const change = passwordChange()
  let current = 'old'
  let isLost = false
  // Both mocks share `current`, the one password that is valid: `signOn` compares with it, and an
  // accepted save replaces it.
  vi.mocked(signOn).mockImplementation(async (_, password) =>
    password === current ? { bsuc: true, info: 'flag' } : { bsuc: false, msg: '' },
  )
  vi.mocked(callOperation).mockImplementation(async (_, { oldpwd, pwd } = {}) => {
    const fault = oldpwd !== current ? '原始密码错误' : pwd === 'weak' ? '太简单' : ''
    if (!fault) current = String(pwd)
    // Thrown only after `current` may have changed, so a save can take effect although its caller
    // sees a failure.
    if (isLost) throw new TransportError('lost')
    return fault ? { bsuc: false, msg: fault } : { bsuc: true, result: 'saved' }
  })
  const save = async (password: string, losesAnswer = false) => {
    isLost = losesAnswer
    // The old password typed stays 'old' throughout, as from a user who doesn't know that 'New-1'
    // is already valid.
    const typed = { old: 'old', password, confirmation: password }
    return [await change({ user: 'li', typed, rule: { PassCount: 1 }, kinds: 'fixed' }), current]
  }
  expect(await save('New-1', true)).toEqual([undefined, 'New-1'])
  // 'old' is refused, signing on with the unheard 'New-1' works, and the save repeated from there
  // refuses 'weak' itself; hence the note joins both messages.
  expect(await save('weak')).toEqual([undefined, 'New-1'])
  expect(toast.note).toHaveBeenCalledExactlyOnceWith('上次填写的新密码已经生效。太简单')
  expect(await save('Refused-1', true)).toEqual([undefined, 'New-1'])
  // 'New-1' is both the earlier try and the one wanted, so the flag comes from `signOn` without
  // another save.
  expect(await save('New-1')).toEqual(['flag', 'New-1'])
})
