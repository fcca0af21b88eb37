// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import type { StampedReply } from '@common/wire/stamp'
import { confirmRisk } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { stampedSaves } from './stamped-saves'

vi.mock('@/lib/messages')

test('what others save is replaced only when confirmed, also when an answer gets lost', async () => {
  const server = { text: 'old', saves: 1, losesAnswer: false, newid: '' }
  const changed = () => ({ stamp: String(server.saves), person: '林帆', time: '9:00' })
  const open = () => {
    const saves = stampedSaves({
      async write(text, { stamp, newid }): Promise<StampedReply> {
        // An outdated stamp is refused unless `newid` is that of the last stored save, which marks
        // a page whose answer was lost.
        if (stamp !== String(server.saves) && newid !== server.newid)
          return { bsuc: false, changed: changed() }
        Object.assign(server, { text, newid, saves: server.saves + 1 })
        // Thrown only after the store has changed, so the save has arrived while the page keeps
        // its old stamp.
        if (server.losesAnswer) throw new TransportError('lost')
        return { bsuc: true, stamp: String(server.saves) }
      },
    })
    saves.loaded({ stamp: String(server.saves) })
    return saves
  }
  const [mine, theirs] = [open(), open()]
  const questions = () => vi.mocked(confirmRisk).mock.calls.map(([question]) => question)

  // The server knows the page whose save had arrived.
  server.losesAnswer = true
  expect(await theirs.save('a')).toBeUndefined()
  server.losesAnswer = false
  // 'b' still carries stamp '1' while the server counts 2, and gets through by its `newid` alone;
  // the answer brings '3', which 'c' then matches.
  for (const text of ['b', 'c']) expect(await theirs.save(text)).toMatchObject({ bsuc: true })
  expect([server.text, questions()]).toEqual(['c', []])

  vi.mocked(confirmRisk).mockResolvedValueOnce(false).mockResolvedValueOnce(true)
  expect([await mine.save('d'), server.text]).toEqual([undefined, 'c'])
  // 'd' is asked about again because the declined save left this page at stamp '1'. Once confirmed
  // it goes out with '4', and 'e' follows with '5' unasked.
  for (const text of ['d', 'e']) await mine.save(text)
  expect([server.text, questions().length]).toEqual(['e', 2])
  expect(questions()[0]).toContain('林帆 在 9:00 保存过')
})
