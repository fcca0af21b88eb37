/*
 * Checks `latest` in both modes: strictly the newest request, or any answer that is not older than
 * the last one taken.
 */
import { expect, test } from 'vitest'
import { latest } from './latest'

test('only the answer to the latest request counts, and no failure of an older one', async () => {
  const newest = latest()
  const answers = [Promise.resolve('first'), Promise.reject(new Error('second')), Promise.resolve('third')]
  // All three runs start before any settles, so the second's rejection is already stale and yields
  // undefined.
  expect(await Promise.all(answers.map((answer) => newest(answer)))).toEqual([undefined, undefined, 'third'])
  await expect(newest(Promise.reject(new Error('last')))).rejects.toThrow('last')

  const dropped = newest(Promise.resolve('fourth'))
  newest.cancel()
  expect(await dropped).toBeUndefined()
})

test('what is asked again and again takes stale answers, but none that is older than what it shows', () => {
  const loads = latest(true)
  const [first, second, third] = [loads.start(), loads.start(), loads.start()]
  // Run 2 sets `taken` to 2: run 1 is refused as 1 < 2, and run 3 passes.
  expect([second.take(), first.take(), third.take()]).toEqual([true, false, true])
})
