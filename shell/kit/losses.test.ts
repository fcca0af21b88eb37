/*
 * Runs mayLose on a fake clock, with a mocked question that nobody answers until closeQuestion
 * refuses it. Each case gives the seconds that work takes, what is left to lose afterwards and
 * whether the work failed; leave returns the answer and the questions asked.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { askUser, closeQuestion } from './ask-user'
import { mayLose, type Loss } from './losses'

vi.mock('./ask-user', () => ({ askUser: vi.fn(), closeQuestion: vi.fn() }))
vi.useFakeTimers()

/** Answers that were not given yet. */
let refuse = () => {}
beforeEach(() => {
  vi.clearAllMocks()
  vi.mocked(askUser).mockImplementation(() => new Promise((resolve) => (refuse = () => resolve(false))))
  vi.mocked(closeQuestion).mockImplementation(() => refuse())
})

/** What is told to somebody who leaves while work is under way for some seconds, and whether he may. */
async function leave(
  seconds: number,
  then: Loss[],
  hasFailed = false,
): Promise<[boolean | undefined, string[]]> {
  const end = Date.now() + seconds * 1000
  const work: Loss = { what: 'work', hasFailed: async () => hasFailed }
  let mayHe: boolean | undefined
  void mayLose(async () => (Date.now() < end ? [work] : then)).then((may) => (mayHe = may))
  await vi.advanceTimersByTimeAsync(20_000)
  return [mayHe, vi.mocked(askUser).mock.calls.map(([text]) => text)]
}

const stillUnderWay = '保存或提交还没有完成，是否关闭?'

// 4 seconds lie within the 10 that mayLose waits before it asks about work. At 13 the question is
// up already, and is closed when the work ends. An undefined answer is still outstanding after the
// 20 seconds.
test.each<[string, Parameters<typeof leave>, Awaited<ReturnType<typeof leave>>]>([
  ['is done soon', [4, []], [true, []]],
  ['fails', [4, [], true], [false, []]],
  ['leaves the record unsaved', [4, [{ what: 'record' }]], [undefined, ['单据未保存，是否关闭?']]],
  ['takes long', [13, []], [true, [stillUnderWay]]],
  ['takes long and fails', [13, [], true], [false, [stillUnderWay]]],
  ['never ends', [100, []], [undefined, [stillUnderWay]]],
])('whoever leaves while work is under way that %s', async (_, work, end) => {
  expect(await leave(...work)).toEqual(end)
})
