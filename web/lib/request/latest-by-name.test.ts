import { expect, test } from 'vitest'
import { latestByName, type NamedRun } from './latest-by-name'

/** What is shown after each step, with "…" while it is marked as waiting. */
function shownAfter(steps: string, isAttended = true): string[] {
  const awaited = new Set<string>()
  const loads = latestByName({ takesStale: true, awaited, isAttended: () => isAttended })
  const runs = new Map<string, NamedRun>()
  let shown = ''
  return steps.split(', ').map((step) => {
    const [who = '', question = ''] = step.split(' ')
    if (who === 'answer') shown = runs.get(question)?.take() ? question : shown
    else if (who === 'failure') runs.get(question)?.end()
    else runs.set(question, loads.start('sales', { question, isTimed: who === 'timer' }))
    return shown + (awaited.size ? '…' : '')
  })
}

test.each([
  ['what its user has gone on from', 'user a, user b, answer a, answer b', ['…', '…', '…', 'b']],
  ['what a timer has asked before', 'user a, timer a, user b, answer a, answer b', ['…', '…', '…', '…', 'b']],
  [
    'a filter that was taken back',
    'user a, answer a, user b, user a, answer b, answer a',
    ['…', 'a', 'a…', 'a', 'a', 'a'],
  ],
])('nobody is shown the answer to %s', (_what, steps, expected) => {
  expect(shownAfter(steps)).toEqual(expected)
})

test.each([
  [
    'timers that ask faster than they are answered',
    'timer a, timer b, answer a, answer b',
    ['', '', 'a', 'b'],
  ],
  [
    'a script that asks the same again',
    'user a, answer a, user a, user a, answer a',
    ['…', 'a', 'a', 'a', 'a'],
  ],
  ['a question that has failed', 'user a, answer a, user b, failure b', ['…', 'a', 'a…', 'a']],
])('nobody waits for %s', (_what, steps, expected) => {
  expect(shownAfter(steps)).toEqual(expected)
})

test('on a wall, scripts may ask something else each time, faster than they are answered', () => {
  const steps = 'user 1, user 2, answer 1, user 3, answer 2, user 4, answer 3'
  expect(shownAfter(steps, false)).toEqual(['…', '…', '1', '1', '2', '2', '3'])
})
