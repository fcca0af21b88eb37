// @vitest-environment happy-dom
import './test-page'
import { expect, test, vi } from 'vitest'
import { callOperation } from './request/operation'
import { followWaiting } from './waiting'

vi.mock(import('./request/operation'), async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))

test('a page that no main frame surrounds follows what waits while it stays open', async () => {
  // Only the interval is faked: `setImmediate` below has to run for real.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const answer = (tasks: string) =>
    vi.mocked(callOperation).mockResolvedValue({
      bsuc: true,
      result: { waiting: { tasks, notices: '', messages: '' } },
    })
  answer('1')
  const load = vi.fn()
  const leave = followWaiting('tasks', load)
  expect(callOperation).toHaveBeenCalledOnce()
  // Lets the first answer settle. Until then a question counts as under way and the interval would
  // skip its turn, and there would be no earlier state for '2' to differ from.
  await new Promise(setImmediate)

  answer('2')
  vi.advanceTimersByTime(60_000)
  await vi.waitFor(() => expect(load).toHaveBeenCalledOnce())
  leave()
  vi.advanceTimersByTime(120_000)
  expect(callOperation).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})
