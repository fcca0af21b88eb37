import { afterEach, expect, test, vi } from 'vitest'
import { afterEntry, entryScriptsDone, isEntryScriptCalling } from './entry-scripts'

afterEach(() => vi.useRealTimers())

test('a script that saves is not kept waiting for its own end', async () => {
  vi.useFakeTimers()
  const host = {}
  const told: boolean[] = []
  const script = afterEntry(host, async () => {
    told.push(isEntryScriptCalling())
    await Promise.resolve()
    // From here on nobody can tell who is calling.
    told.push(isEntryScriptCalling())
    await entryScriptsDone(host)
  })
  await vi.runAllTimersAsync()
  await script
  expect(told).toEqual([true, false])
})
