// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { postasync } from '@shell/lib/server'
import { useMessages, type Message } from './messages'

vi.mock('@shell/lib/toast', () => ({ tellFailure: vi.fn() }))
vi.mock('@shell/lib/server', async (original) => ({
  ...(await original<typeof import('@shell/lib/server')>()),
  getUserInfo: () => 'token',
  postasync: vi.fn(),
}))
const server = vi.mocked(postasync)
const asked = (operation: string) =>
  server.mock.calls.filter(([name]) => name === operation).map(([, params]) => params)

test('messages are marked once, deleted by their ticks, and later pages keep the filter', async () => {
  const rows = ['1', '2', '3'].map(
    (id) => ({ id, place: `at ${id}`, bread: id === '3' ? '1' : '0' }) as Message,
  )
  server.mockImplementation((operation) =>
    Promise.resolve(
      operation === 'sysrun_getappmsg'
        ? { bsuc: true, result: rows.map((row) => ({ ...row })), result1: { next: true, unread: 2 } }
        : { bsuc: operation !== 'sysrun_delwxmsg', msg: 'refused' },
    ),
  )
  const { list, filter, unread, markRead, removeTicked } = useMessages()
  await list.reload()
  const [first, second, third] = list.rows as [Message, Message, Message]

  await Promise.all([markRead(first), markRead(first), markRead(third)])
  expect([first.bread, unread.value]).toEqual(['1', 1])

  first.sel = third.sel = true
  expect(await removeTicked()).toMatchObject({ msg: 'refused' })
  expect(asked('sysrun_delwxmsg')).toMatchObject([{ ids: '1,3' }])
  expect([first.sel, second.sel]).toEqual([true, undefined])

  filter.cmsg = 'typed, not applied'
  await list.loadMore()
  // This server sends the same rows for any page.
  expect(list.rows).toHaveLength(3)
  await list.search()
  expect(asked('sysrun_getappmsg')).toMatchObject([
    { page: 1, cmsg: '' },
    { page: 2, after: 'at 3', cmsg: '' },
    { page: 1, cmsg: 'typed, not applied' },
  ])
})
