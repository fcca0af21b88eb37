// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { confirmRisk } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { createStoredDocument } from './stored-document'

vi.mock('@/lib/messages')

/** A server that keeps one text, and a page that has loaded it. */
async function open() {
  // `loses` picks the half of an exchange that fails: 'read' makes reading answer 502, 'request'
  // drops a write before it is stored, and 'answer' stores the text and then throws.
  const server = { text: 'old', loses: '' }
  const stored = createStoredDocument({
    async read() {
      if (server.loses === 'read') throw new TransportError('status', 502)
      return { text: server.text }
    },
    // Plain words parse between the added quotes, while a text that is itself one quote gives
    // three in a row and throws.
    take: (text) => void JSON.parse(`"${text}"`),
    async write(text) {
      if (server.loses !== 'request') server.text = text
      if (server.loses) throw new TransportError('lost')
      return { bsuc: true }
    },
  })
  await stored.load()
  return { server, stored }
}

beforeEach(() => void vi.clearAllMocks())

test('saves without an answer can be repeated, whichever of them has arrived', async () => {
  const { server, stored } = await open()
  for (const loses of ['answer', 'request']) {
    server.loses = loses
    expect(await stored.save(loses)).toBe(false)
  }
  server.loses = ''
  // The second call finds `isSaving` set by the first and gives false at once, so 'twice' never
  // reaches `write`.
  expect(await Promise.all([stored.save('new'), stored.save('twice')])).toEqual([true, false])
  expect([server.text, vi.mocked(confirmRisk).mock.calls]).toEqual(['new', []])
})

test('what could not be looked at is not replaced', async () => {
  const { server, stored } = await open()
  // The state is still 'ok' from the first load, so the question below can't come from
  // `confirmOverwrite`; it comes from comparing the stored text.
  Object.assign(server, { text: 'theirs', loses: 'read' })
  expect(await stored.save('mine')).toBe(false)
  server.loses = ''
  vi.mocked(confirmRisk).mockResolvedValueOnce(false)
  expect(await stored.save('mine')).toBe(false)
  // The count spans both saves: the one whose read failed gave up without asking.
  expect([server.text, vi.mocked(confirmRisk).mock.calls.length]).toEqual(['theirs', 1])
})

test('a text that the page cannot read is told in words for its user', async () => {
  const { server, stored } = await open()
  vi.spyOn(console, 'error').mockReturnValue()
  server.text = '"'
  await stored.load()
  expect([stored.state, stored.fault]).toEqual(['failed', new TransportError('garbled').message])
})

test('what the server says of what is stored holds until it says otherwise', async () => {
  // One queue serves both functions: the load takes the first reply, the saves the other two. A
  // reply without `notice` keeps the old one through `??`, while an empty one replaces it.
  const replies = [{ notice: '本服务器不运行业务规则' }, {}, { notice: '' }]
  const stored = createStoredDocument({
    read: async () => ({ text: '', stamp: '1', ...replies.shift() }),
    take: () => undefined,
    write: async () => ({ bsuc: true, stamp: '1', ...replies.shift() }),
  })
  await stored.load()
  const told = [stored.notice]
  while (replies.length && (await stored.save('rules'))) told.push(stored.notice)
  expect(told).toEqual(['本服务器不运行业务规则', '本服务器不运行业务规则', ''])
})
