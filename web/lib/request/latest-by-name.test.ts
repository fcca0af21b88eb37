/*
 * Plays written sequences of questions, answers and failures against `latestByName` and compares
 * what a page would show after each step. `shownAfter` turns each step into `start`, `take` or
 * `end`, and reads the waiting mark from the `underWay` set that it shares with the loads. The
 * tables then cover stale answers, timers, failures, scripts that ask several things at once, and
 * hosts where nobody attends.
 */
import { expect, test } from 'vitest'
import { latestByName, type LoadRules, type NamedRun, type UnderWay } from './latest-by-name'

/**
 * What is shown after each step, with "…" while it is marked as waiting. One script takes the steps that "+" joins. A page
 * may follow the question, as in "a/2".
 */
async function shownAfter(steps: string, rules: LoadRules = {}): Promise<string[]> {
  const underWay = new Set<UnderWay>()
  const loads = latestByName({ takesStale: true, ...rules, underWay })
  // Keyed by the whole word, so "a" and "timed-a" stay apart, while asking "a" again replaces its
  // run and a later "answer a" goes to the newest.
  const runs = new Map<string, NamedRun>()
  let shown = ''
  function take(step: string): void {
    const [who = '', asked = ''] = step.split(' ')
    const [question, page] = asked.replace('timed-', '').split('/')
    const run = runs.get(asked)
    // A stale run gives false here and leaves `shown` as it was.
    if (who === 'answer' && run?.take()) shown = asked.replace('timed-', '')
    if (who === 'answer' || who === 'failure') run?.end()
    else runs.set(asked, loads.start('sales', { question, page, isTimed: who === 'timer' }))
  }
  const seen: string[] = []
  for (const step of steps.split(', ')) {
    step.split(' + ').forEach(take)
    seen.push(shown + ([...underWay].some(({ isAwaited }) => isAwaited) ? '…' : ''))
    // Lets the microtask that resets `isJustAsked` run, so the next step counts as another script.
    // Steps joined by "+" run before it.
    await Promise.resolve()
  }
  return seen
}

// In the first row, "user b" cancels the run of a, so "answer a" changes nothing and the mark
// stays until b is answered.
test.each([
  ['what its user has gone on from', 'user a, user b, answer a, answer b', ['…', '…', '…', 'b']],
  [
    'what a timer has asked before',
    'user a, timer timed-a, user b, answer a, answer timed-a, answer b',
    ['…', '…', '…', '…', '…', 'b'],
  ],
  [
    'a filter that was taken back',
    'user a, answer a, user b, user a, answer b, answer a',
    ['…', 'a', 'a…', 'a', 'a', 'a'],
  ],
  [
    'a page that was left again',
    'user a/1, answer a/1, user a/2, user a/1, answer a/2, answer a/1',
    ['…', 'a/1', 'a/1…', 'a/1', 'a/1', 'a/1'],
  ],
])('nobody is shown the answer to %s', async (_what, steps, expected) => {
  expect(await shownAfter(steps)).toEqual(expected)
})

// Timers never enter `open`, so they set no mark, and they cancel nothing, so a and b are both
// taken in turn.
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
  ['a timer that asks again after a failure', 'user a, failure a, timer a, answer a', ['…', '', '', 'a']],
])('nobody waits for %s', async (_what, steps, expected) => {
  expect(await shownAfter(steps)).toEqual(expected)
})

test.each([true, false])(
  'a timer neither takes the place of what its user waits for nor prolongs the wait (%s)',
  async (takesStale) => {
    const asked = 'user a/1, answer a/1, user a/2, timer timed-a/2'
    const before = ['…', 'a/1', 'a/1…', 'a/1…']
    const answeredLate = `${asked}, answer a/2, answer timed-a/2`
    expect(await shownAfter(answeredLate, { takesStale })).toEqual([...before, 'a/2', 'a/2'])
    const answeredFirst = `${asked}, answer timed-a/2, answer a/2`
    // The timer's answer already ends the mark, because it shows the very question and page that
    // the user's open load asks for.
    expect(await shownAfter(answeredFirst, { takesStale })).toEqual([...before, 'a/2', 'a/2'])
  },
)

test('what a script asks for at once is answered one by one', async () => {
  const steps = 'user a + user b + user c, answer a, answer b, answer c'
  expect(await shownAfter(steps)).toEqual(['…', 'a…', 'b…', 'c'])
})

test('on a wall, scripts may ask something else each time, faster than they are answered', async () => {
  const steps = 'user 1, user 2, answer 1, user 3, answer 2, user 4, answer 3'
  // Unattended loads count as no user's: they cancel nothing, and once "1" is shown no later
  // question brings the mark back.
  expect(await shownAfter(steps, { isAttended: () => false })).toEqual(['…', '…', '1', '1', '2', '2', '3'])
})
