// @vitest-environment happy-dom
import '@/lib/test-page'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { confirm } from '@/lib/messages'
import { afterEntry, buttonPressed, entryScriptsWait, stopWaitingForScripts } from './entry-scripts'

vi.mock('@/lib/messages', () => ({ confirm: vi.fn(), loading: () => ({ close: vi.fn() }) }))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))

test('a script that saves is not kept waiting for its own end', async () => {
  const host = {}
  const told: boolean[] = []
  // The first call comes before any `await`, while `depth` is still 1, so it answers true at once.
  // The second finds `depth` back at 0 and this run marked as a possible caller: it waits 3000 ms,
  // then skips it.
  const script = afterEntry(host, async () => {
    told.push(await entryScriptsWait(host)())
    // From here on nobody can tell who is calling.
    told.push(await entryScriptsWait(host)())
  })
  // Awaiting `script` first would hang, since fake timers move only here.
  await vi.runAllTimersAsync()
  await script
  expect(told).toEqual([true, true])
})

test.each<[string, (host: object) => Promise<unknown>, string[]]>([
  ['waits for a slow script', () => pause(5000), ['script', 'save true']],
  ['asks about one that takes too long', () => pause(60_000), ['asked', 'save false', 'script']],
  [
    'goes on when the script asks for it too',
    (host) => pause(1000).then(() => stopWaitingForScripts(host) && pause(60_000)),
    ['save true', 'script'],
  ],
])("the user's save %s", async (_, script, expected) => {
  const host = {}
  const order: string[] = []
  // `push` returns the new length, 1, so `!` makes the user's answer false.
  vi.mocked(confirm).mockImplementation(async () => !order.push('asked'))
  void afterEntry(host, () => script(host).then(() => order.push('script')))
  // Unmarks the run as a possible caller, so 10,000 ms apply; otherwise the save would pass the
  // 5000 ms script after 3000.
  buttonPressed(host)
  void entryScriptsWait(host)().then((goesOn) => order.push(`save ${goesOn}`))
  await vi.runAllTimersAsync()
  expect(order).toEqual(expected)
})
