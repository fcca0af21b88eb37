// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { createCountdown, remainingText } from './countdown'

beforeEach(() => {
  // Each test begins at time 0, so `Date.now()` is the milliseconds that the test has let pass.
  vi.useFakeTimers({ now: 0 })
})

// Hours stay once there are days, even at 0, and parts of a second are dropped: 309,999 ms are 5
// minutes and 9.999 seconds, shown as 05:09.
test.each([
  [((26 * 60 + 3) * 60 + 4) * 1000, '1天2小时03:04'],
  [3 * 3_600_000, '3小时00:00'],
  [86_430_000, '1天0小时00:30'],
  [309_999, '05:09'],
])('%i milliseconds are left as %s', (left, text) => {
  expect(remainingText(left)).toBe(text)
})

test('counts by the server, reads its time again and ends once', async () => {
  // The server's clock is an hour ahead, and a second slower than it told first.
  const readTime = vi.fn(async () => new Date(Date.now() + 3_600_000 - (Date.now() ? 1000 : 0)))
  const onEnd = vi.fn()
  const { text, start } = createCountdown(readTime, onEnd)
  await start(new Date(3_600_000 + 90_000))
  expect(text.value).toBe('01:30')
  await vi.advanceTimersByTimeAsync(60_000)
  // After 61 of 90 seconds the first reading alone would give 00:29. The second one is a second
  // behind, hence 00:30.
  await vi.advanceTimersByTimeAsync(1000)
  expect([text.value, readTime.mock.calls.length]).toEqual(['00:30', 2])
  await vi.advanceTimersByTimeAsync(120_000)
  expect([text.value, onEnd.mock.calls.length, vi.getTimerCount()]).toEqual(['计时结束', 1, 0])
})

test('starts by itself when the server was away', async () => {
  const readTime = vi.fn(async () => (Date.now() < 60_000 ? undefined : new Date(Date.now())))
  const { text, start, stop } = createCountdown(readTime, () => undefined)
  await start(new Date(90_000))
  // The first reading gave nothing; one at 60 seconds leaves 30 of the 90.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(text.value).toBe('00:30')
  stop()
  expect(vi.getTimerCount()).toBe(0)
})

test.each(['stopped', 'started again'])(
  'nothing goes on that was %s while the server was asked',
  async (how) => {
    // Holds the answers back, so that the stop or second start falls between question and answer.
    const answers: ((time: Date) => void)[] = []
    const { text, start, stop } = createCountdown(
      () => new Promise((resolve) => answers.push(resolve)),
      () => undefined,
    )
    const first = start(new Date(60_000))
    if (how === 'stopped') stop()
    else void start(new Date(30_000))
    for (const answer of answers) answer(new Date(0))
    await first
    // The second start isn't awaited, so this lets its promises settle.
    await vi.advanceTimersByTimeAsync(0)
    expect([text.value, vi.getTimerCount()]).toEqual(how === 'stopped' ? ['', 0] : ['00:30', 1])
  },
)
