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

test('a change whose answer was lost is no wrong password when it is tried again', async () => {
  const change = passwordChange()
  const save = (password: string) =>
    change({
      user: 'li',
      typed: { old: 'old', password, confirmation: password },
      rule: { PassCount: 1 },
      kinds: 'fixed',
    })
  vi.mocked(signOn).mockResolvedValue({ bsuc: true, info: 'flag' })
  vi.mocked(callOperation).mockResolvedValue({ bsuc: false, msg: '原始密码错误' })
  vi.mocked(callOperation).mockRejectedValueOnce(new TransportError('lost'))
  expect(await save('New-1')).toBeUndefined()
  expect(await save('Other-1')).toBeUndefined()
  expect(toast.note).toHaveBeenCalledExactlyOnceWith('原始密码错误')
  expect(signOn).not.toHaveBeenCalled()
  expect(await save('New-1')).toBe('flag')
})
