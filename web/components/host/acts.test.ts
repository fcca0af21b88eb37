// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { createRequestNames } from '@common/request-names'
import { alertBox } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { carryOut } from './acts'

vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))
vi.mock('@/lib/messages')

/** What the server did, and what followed on the page. */
let events: string[]
beforeEach(() => {
  vi.clearAllMocks()
  vi.useFakeTimers()
  events = []
})

const nameRequest = createRequestNames()
function lose(status?: number): never {
  throw Object.assign(new TransportError('status', status), { request: nameRequest('content') })
}
const page = {}

/** What the user reads in the end. */
async function press(name: string, isLost = false): Promise<string> {
  const send = () => {
    events.push(`sent ${name}`)
    return Promise.resolve().then(() => (isLost ? lose() : { bsuc: true }))
  }
  const work = carryOut(page, 'order', { name, send, done: () => events.push(`done ${name}`) })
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
const outOfReach = (status: number) =>
  vi.mocked(callOperation).mockImplementation(() => Promise.resolve().then(() => lose(status)))

test('what was done is told as done though its answer was lost, and what was not may be repeated', async () => {
  earlier({ bsuc: true })
  expect(await press('同意', true)).toBe('done')
  earlier(null)
  expect(await press('驳回', true)).toContain('操作没有进行')
  expect(await press('驳回')).toBe('done')
  expect(events).toEqual(['sent 同意', 'done 同意', 'sent 驳回', 'sent 驳回', 'done 驳回'])
  expect(alertBox).not.toHaveBeenCalled()
})

test('while nobody knows whether something was done, nothing else is, and the first one stands', async () => {
  outOfReach(502)
  expect(await press('同意', true)).toContain('还不知道')
  expect(await press('驳回')).toContain('还不知道')
  earlier({ bsuc: true })
  expect(await press('驳回')).toBe('done')
  expect(events).toEqual(['sent 同意', 'done 同意'])
  expect(alertBox).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('“同意”已经生效'))
  expect(await press('加签')).toBe('done')
})

test('a server that keeps no answers leaves it to the user', async () => {
  outOfReach(404)
  expect(await press('同意', true)).toContain('请核对')
  expect(await press('同意')).toBe('done')
})
