/*
 * Tests the waiting lines twice: directly through createTurns, where letters stand for people, and
 * through a test server whose slow operation takes a turn. The server tests share one state and
 * one mocked work, so they have to leave running at 0 for each other.
 */
import { setTimeout } from 'node:timers/promises'
import { afterAll, expect, test, vi } from 'vitest'
import { startTestServer } from '../testing'
import { operation } from './operation'
import { createTurns } from './turns'

test.each([
  ['whoever has least under way comes first', 2, 'aaaaab', 'aabaaa'],
  ['whoever has one request waits for one of each other person', 1, 'aaabbbc', 'aabcabb'],
])('%s', async (_, atOnce, coming, expected) => {
  // In the second row, a's first request runs at once and the next has place 2. When that one
  // starts, a's third gets place 8, behind b at 4 and c at 7: hence a, a, b, c, a, b, b.
  const turns = createTurns({ atOnce, forOne: atOnce })
  let started = ''
  const ends: (() => void)[] = []
  const begin = async (person: string) => {
    const end = await turns.begin(person)
    started += person
    ends.push(end)
  }
  for (const person of coming) void begin(person)
  for (let at = 0; at < coming.length; at++) {
    // A start shows only after the await in begin has gone on, so each end function has to be
    // waited for.
    await vi.waitFor(() => expect(ends[at]).toBeDefined())
    // A second end of the same work is none.
    ends[at]?.()
    ends[at]?.()
  }
  expect(started).toBe(expected)
})

test('nobody waits in an endless line', async () => {
  const tooMany = new Error('too many')
  const turns = createTurns({ atOnce: 1, forOne: 1, mostWaiting: 2 }, () => {
    throw tooMany
  })
  // One runs and two wait, which fills the line. The fourth is refused before it joins.
  for (let count = 0; count < 3; count++) void turns.begin('a')
  await expect(turns.begin('a')).rejects.toBe(tooMany)
})

const state = { running: 0, most: 0 }
/**
 * A mock, so that a test can put a promise of its own in place of the 100 ms.
 */
const work = vi.fn(() => setTimeout(100))
const slow = operation('slow', { fields: {}, right: 'user' }, async (_, { takeTurn }) => {
  // Asking twice must cost one turn. If it cost two, two requests of one person could each hold
  // one and wait forever for the other's.
  await takeTurn()
  await takeTurn()
  state.most = Math.max(state.most, ++state.running)
  await work()
  state.running--
})
const server = startTestServer({}, { operations: [slow] })
afterAll(server.stop)
const address = await server.app.listen({ port: 0 })
/**
 * A broken connection resolves to 'gone' instead of rejecting, so Promise.all can collect all
 * answers.
 */
const ask = (signal: AbortSignal | null = null) =>
  fetch(`${address}/plat/slow`, { method: 'POST', headers: server.signIn('sunyue'), signal }).then(
    ({ status }) => status,
    () => 'gone',
  )

test("a person's large requests are answered two at a time, also when their senders have gone", async () => {
  const hangUp = new AbortController()
  const answers = Array.from({ length: 5 }, () => ask(hangUp.signal))
  await vi.waitFor(() => expect(state.running).toBe(2))
  // This one has no signal, so it outlives the abort and shows that the line still moves.
  answers.push(ask())
  hangUp.abort()
  expect(await Promise.all(answers)).toEqual([...Array<string>(5).fill('gone'), 200])
  expect(state).toEqual({ running: 0, most: 2 })
})

test('an end waits for what is under way and lets nobody else begin', async () => {
  let finish = () => {}
  // Holds only the next request, until finish is called.
  work.mockReturnValueOnce(new Promise<void>((end) => (finish = end)))
  const before = ask()
  await vi.waitFor(() => expect(state.running).toBe(1))
  // Not awaited here: the close waits for the held request, which ends only after finish below.
  const end = server.app.close()
  await setTimeout(10)
  // Its connection may be closed by then.
  expect([503, 'gone']).toContain(await ask())
  expect(state.running).toBe(1)
  finish()
  expect(await before).toBe(200)
  await end
})
