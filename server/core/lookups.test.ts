/*
 * Drives remembered lookups with slow reads, starting the work anew after each `Pause`.
 */
import { expect, it } from 'vitest'
import { lookupsBy, Pause, rememberedLookups } from './lookups'

it('long looking up makes way for others and gets to its end', () => {
  let reads = 0
  const slow = lookupsBy(<Found>(sql: string): Found[] => {
    reads++
    for (const begun = performance.now(); performance.now() - begun < 15;);
    return [sql as Found]
  })
  const lookups = rememberedLookups(slow, true)
  const questions = ['a', 'b', 'a', 'c', 'd', 'e']
  let pauses = 0
  const work = (): string[] => {
    try {
      return questions.flatMap((question) => lookups.all<string>(question))
    } catch (error) {
      if (!(error instanceof Pause)) throw error
      pauses++
      return work()
    }
  }
  expect(work()).toEqual(questions)
  // Two reads of 15 ms exceed the limit of 20, so "c" pauses at the latest; restarts reuse known
  // answers, which keeps the reads at five.
  expect([reads, pauses > 0]).toEqual([5, true])
})
