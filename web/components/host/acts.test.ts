// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { createRequestNames } from '@common/request-names'
import { alertBox } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { hasFailedSince, holdsUnsaved } from '@/lib/unsaved'
import { carryOut } from './acts'

// Only callOperation is replaced; the rest of the module stays real, because acts.ts judges
// answers with its accepted.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))
vi.mock('@/lib/messages')

/** What the server did, and what followed on the page. */
let events: string[]
beforeEach(() => {
  vi.clearAllMocks()
  // The clock is faked as well, so a test can let minutes pass without waiting for them.
  vi.useFakeTimers()
  delete window.begun
  events = []
})

const nameRequest = createRequestNames(() => Date.now())
/**
 * The error carries its request, as carryOut remembers a doubt only when there is a request to ask
 * about later.
 */
function lose(content: string, reason: TransportError['reason'], status?: number): never {
  const request = nameRequest(content)
  request.lose()
  throw Object.assign(new TransportError(reason, status), { request })
}
/**
 * Shared by every press, always under the key 'order', and not reset between tests: a doubt left
 * open by one test would meet the next, so each has to end with it settled.
 */
const page = {}

/** What the user reads in the end. */
async function press(name: string, loss?: 'status' | 'late' | 413, seen = 1): Promise<string> {
  const send = () => {
    events.push(`sent ${name}`)
    return Promise.resolve().then(() => {
      if (loss === 413) lose(name, 'status', loss)
      return loss ? lose(name, loss) : { bsuc: true }
    })
  }
  const choice = name === '同意' ? '货齐再发' : ''
  const work = carryOut(page, 'order', { name, choice, send, done: () => events.push(`done ${name}`), seen })
  // Both outcomes are handled before the timers run, so a failure turns into its message instead
  // of an unhandled rejection.
  const end = work.then(
    (finish) => finish().then(() => 'done'),
    (error: Error) => error.message,
  )
  await vi.runAllTimersAsync()
  return end
}

/** What is answered to the question for an earlier answer. */
const earlier = (answer: unknown) =>
  vi.mocked(callOperation).mockImplementation(() => Promise.resolve({ bsuc: true, result: { answer } }))
const outOfReach = (reason: TransportError['reason'], status?: number) =>
  vi
    .mocked(callOperation)
    .mockImplementation(() => Promise.resolve().then(() => lose('question', reason, status)))

test('what was done is told as done though its answer was lost, and what was not may be repeated', async () => {
  earlier({ bsuc: true })
  expect(await press('同意', 'status')).toBe('done')
  earlier(null)
  expect(await press('驳回', 'status')).toContain('操作没有进行')
  expect(await press('驳回')).toBe('done')
  // The answer null means that the first 驳回 was not done, so the second press sends it again. 同意
  // is sent once and still gets its done.
  expect(events).toEqual(['sent 同意', 'done 同意', 'sent 驳回', 'sent 驳回', 'done 驳回'])
  expect(alertBox).not.toHaveBeenCalled()
})

test('while nobody knows whether something was done, nothing else is, and the first one stands', async () => {
  outOfReach('status', 502)
  expect(await press('同意', 'status')).toContain('还不知道')
  // 驳回 is not sent: carryOut first asks about 同意, and while that question fails the message names
  // the earlier act with its choice.
  expect(await press('驳回')).toContain('“同意: 货齐再发”是否完成')
  earlier({ bsuc: true })
  // "done" here belongs to 同意. Both presses have seen 1, so the act that turned out done stands in
  // for 驳回, and its own done runs.
  expect(await press('驳回')).toBe('done')
  expect(events).toEqual(['sent 同意', 'done 同意'])
  expect(alertBox).toHaveBeenCalledExactlyOnceWith('上一次的“同意: 货齐再发”已经生效，这次没有再进行')
  expect(await press('加签')).toBe('done')
})

test('who has seen the record since goes on when the earlier act is settled', async () => {
  outOfReach('status', 502)
  await press('提交', 'status')
  // A newer seen does not skip the question: the answer is awaited before seen is compared, and
  // here it does not come.
  expect(await press('撤销', undefined, 2)).toContain('“提交”是否完成')
  earlier({ bsuc: true })
  expect(await press('撤销', undefined, 2)).toBe('done')
  // 提交 was done, but seen went from 1 to 2, so its done is left out and 撤销 is sent.
  expect(events).toEqual(['sent 提交', 'sent 撤销', 'done 撤销'])
})

test('who gives up waiting is told at once, and once for each press', async () => {
  outOfReach('late')
  expect(await press('同意', 'late')).toContain('还不知道')
  expect(callOperation).not.toHaveBeenCalled()
  expect(await press('同意')).toContain('还不知道')
  // The one question comes from the second press, which asks before it would send anything.
  expect(callOperation).toHaveBeenCalledOnce()
  earlier(null)
  expect(await press('同意')).toBe('done')
})

test('who reads that the server could not do it yet presses again, and it is done once', async () => {
  const reason = '请稍后再试'
  const request = nameRequest('同意')
  request.lose()
  const act = { name: '同意', done: () => events.push('done') }
  const send = () => Promise.reject(Object.assign(new TransportError('late', undefined, reason), { request }))
  await expect(carryOut(page, 'order', { ...act, send })).rejects.toThrow(reason)
  earlier({ bsuc: true })
  // send would reject again, so getting here shows that the question alone settled it. done runs
  // only when the returned function is called.
  await (
    await carryOut(page, 'order', { ...act, send })
  )()
  expect(events).toEqual(['done'])
})

test.each<[string, () => unknown]>([
  ['does not know the question', () => outOfReach('status', 404)],
  ['answers with a page', () => outOfReach('garbled')],
  ['says nothing about it', () => vi.mocked(callOperation).mockResolvedValue({ success: false })],
  ['knows no session', () => vi.mocked(callOperation).mockResolvedValue({ bsuc: false, nosession: true })],
])('a server that %s leaves it to the user, who can go on', async (_, answer) => {
  // The same answer stays for the second press, which can only succeed because the first one has
  // dropped the doubt.
  answer()
  expect(await press('同意', 'status')).toContain('请核对')
  expect(await press('同意')).toBe('done')
})

test('what a gateway has refused to pass on is told as that', async () => {
  expect(await press('同意', 413)).toContain('请联系管理员 (413)')
  expect(callOperation).not.toHaveBeenCalled()
})

test('a question that is never answered does not stand in the way for good', async () => {
  outOfReach('status', 502)
  await press('同意', 'status')
  vi.setSystemTime(Date.now() + 600_000)
  // After ten minutes an unanswered question ends the doubt. This press still only tells so; the
  // next one sends.
  expect(await press('同意')).toContain('请核对')
  expect(await press('同意')).toBe('done')
})

test('the page is held until something is done or told', async () => {
  const held = () => holdsUnsaved(window)
  let answer: (reply: object) => void = () => {}
  for (const [reply, hasFailed] of [
    [{ bsuc: true }, false],
    [{ bsuc: false, msg: '单据已提交' }, true],
  ] as const) {
    const began = Date.now()
    const send = () => new Promise((resolve) => (answer = resolve))
    const work = carryOut({}, 'order', { name: '提交', send, done: () => events.push(`held: ${held()}`) })
    const end = work.then((finish) => finish()).catch(() => undefined)
    // The hold begins before carryOut first awaits anything, so it is there as soon as the call
    // returns.
    expect(held()).toBe(true)
    vi.advanceTimersByTime(1000)
    answer(reply)
    await end
    await vi.runAllTimersAsync()
    expect([held(), hasFailedSince(window, began + 1)]).toEqual([false, hasFailed])
  }
  // The page is still held while done runs, though letGo was called just before it; it is free
  // once the timers have run.
  expect(events).toEqual(['held: true'])
})
