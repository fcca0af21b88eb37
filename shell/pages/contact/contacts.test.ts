// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { postasync } from '@shell/lib/server'
import { useContacts } from './contacts'

vi.mock('@shell/lib/toast', () => ({ tellFailure: vi.fn() }))
vi.mock('@shell/lib/server', async (original) => ({
  ...(await original<typeof import('@shell/lib/server')>()),
  getUserInfo: () => 'token',
  postasync: vi.fn(),
}))

test('a search holds over whatever arrives, until its text is changed', async () => {
  const { list, search } = useContacts()
  const groups = [
    { letter: 'L', data: [{ name: '李明' }] },
    { letter: 'Z', data: [{ name: '张伟' }] },
  ]
  vi.mocked(postasync).mockResolvedValue({ result: [], result1: groups })
  search('张')
  await list.reload()
  expect(list.rows).toEqual([groups[1]])
  search('')
  expect(list.rows).toEqual(groups)
})

test('a refusal is told, and does not pass for a company without people', async () => {
  const { list } = useContacts()
  vi.mocked(postasync).mockResolvedValueOnce({ result: [], result1: [{ letter: 'L', data: [] }] })
  await list.reload()
  vi.mocked(postasync).mockResolvedValueOnce({ bsuc: false, msg: '登录已失效' })
  await list.reload()
  expect(list).toMatchObject({ rows: [{ letter: 'L' }], failure: '登录已失效' })
})
