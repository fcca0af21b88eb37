/*
 * Sends named requests to one test server and tells from the answers whether work was done or an
 * earlier answer came back. `count` raises a row in the database, so work that was wrongly
 * repeated shows as a higher number. The server and its data serve every test, so each test counts
 * in series of its own. In a request such as "p-1 2" the name is p-1 and the attempt is 2.
 */
import { EventEmitter, once } from 'node:events'
import { afterAll, expect, test } from 'vitest'
import { requestHeader } from '../../common/request-names'
import { startTestServer } from '../testing'
import { keptAnswerOperations } from './kept-answers'
import { operation, refuse, required, type CallContext } from './operation'

let isClosed = false
let held: Promise<unknown> | undefined

function count({ db }: CallContext, what: string): number {
  db.run(
    "insert into number_series values ('things', ?, 1) on conflict (model, series) do update set last = last + 1",
    what,
  )
  // Refuses only after the row was raised, so a later count shows whether the transaction took
  // that back.
  if (isClosed) refuse('closed')
  return db.one<{ last: number }>('select last from number_series where series = ?', what)?.last ?? 0
}

const declaration = { right: 'user', plain: true, fields: { what: required } } as const
const operations = [
  operation('count', { ...declaration, changes: 'once' }, ({ what }, context) => count(context, what)),
  operation('begin', { ...declaration, changes: 'again' }, ({ what }, context) => {
    const times = count(context, what)
    return times === 1 ? times : refuse('begun')
  }),
  operation('end', { ...declaration, changes: 'again' }, ({ what }, { db }) => {
    db.run('delete from number_series where series = ?', what)
  }),
  // What follows the transaction never ends well, as when the server is killed.
  operation('broken', { ...declaration, changes: 'once' }, async ({ what }, context) => {
    // The count and its answer are stored in one transaction before the rejection, so the answer
    // can be looked up although the request itself fails.
    context.db.transaction(() => context.keepAnswer?.(count(context, what)))
    await Promise.reject(new Error())
  }),
  operation('slow', { ...declaration, changes: 'once' }, async ({ what }, context) => {
    // Waiting makes the work return a Promise, whose answer is stored only once it settles. Until
    // then a repeat can only find it among what is under way.
    await held
    return count(context, what)
  }),
]
const server = startTestServer({}, { operations: [...operations, ...keptAnswerOperations] })
afterAll(server.stop)

const headers = { sunyue: server.signIn('sunyue'), lina: server.signIn('lina') }

async function ask(name: string, what: string, request: string, person: keyof typeof headers = 'sunyue') {
  const answer = await server.ask(name, { what }, { ...headers[person], [requestHeader]: request })
  return answer.json<{ result?: number; msg: string }>()
}

test('a repeat gets the first answer, and only the one who asked', async () => {
  const first = await ask('count', 'a', 'p-1 1')
  expect(first.result).toBe(1)
  expect(await ask('count', 'a', 'p-1 1')).toEqual(first)
  expect(await ask('count', 'a', 'p-1 2')).toEqual(first)
  expect((await ask('count', 'a', 'p-1 1', 'lina')).result).toBe(2)
  expect((await ask('count', 'a', 'p-2 1')).result).toBe(3)
})

test('whoever presses again is told that it is done, or has it done anew when it was undone', async () => {
  const first = await ask('begin', 'd', 'p-1 1')
  expect(await ask('begin', 'd', 'p-1 2')).toEqual(first)
  expect(await ask('begin', 'd', 'p-6 1')).toMatchObject({ msg: 'begun' })
  await ask('end', 'd', 'p-7 1', 'lina')
  // Nobody has pressed: the browser has sent the old request again.
  expect(await ask('begin', 'd', 'p-1 1')).toEqual(first)
  // The refused first attempt of p-6 was not kept, so this one is worked and counts from 1 again.
  // Had the resent p-1 been worked, it would be refused.
  expect(await ask('begin', 'd', 'p-6 2')).toEqual(first)
  expect(await ask('begin', 'd', 'p-8 1')).toMatchObject({ msg: 'begun' })
})

test('what was refused has changed nothing and is tried again', async () => {
  isClosed = true
  expect(await ask('count', 'b', 'p-4 1')).toMatchObject({ msg: 'closed' })
  isClosed = false
  expect((await ask('count', 'b', 'p-4 1')).result).toBe(1)
})

test('a repeat waits for what is under way', async () => {
  const gate = new EventEmitter()
  held = once(gate, 'open')
  const answers = [ask('slow', 'c', 'p-5 1'), ask('slow', 'c', 'p-5 1'), ask('slow', 'c', 'p-5 2')]
  await new Promise((later) => setTimeout(later, 50))
  gate.emit('open')
  expect((await Promise.all(answers)).map(({ result }) => result)).toEqual([1, 1, 1])
})

test('who has heard nothing learns the answer, or that nothing was done and nothing will be', async () => {
  // Asking is more than reading: it also ends the named attempt and those before it.
  const earlier = async (request: string, person: keyof typeof headers = 'sunyue') => {
    const answer = await server.ask('sysrun_earlieranswer', { request }, headers[person])
    return answer.json<{ result: { answer: unknown } }>().result.answer
  }
  const first = await ask('count', 'e', 'q-6 1')
  expect(await earlier('q-6 1')).toEqual(first)
  await ask('broken', 'e', 'q-7 1')
  expect(await earlier('q-7 1')).toMatchObject({ result: 2 })

  expect([await earlier('q-6 1', 'lina'), await earlier('q-8 1')]).toEqual([null, null])
  expect((await ask('count', 'e', 'q-8 1')).msg).toContain('太晚')
  expect(await earlier('q-8 2')).toBe(null)
  expect((await ask('count', 'e', 'q-8 2')).msg).toContain('太晚')
  // The question about attempt 2 raised the ended attempt from 1 to 2, so 3 is the first that is
  // worked. It counts to 3 because neither late request added anything.
  expect((await ask('count', 'e', 'q-8 3')).result).toBe(3)
  expect(await earlier('q-8 3')).toMatchObject({ result: 3 })

  // Nor is a second try on its way worked when its sender knows of the first.
  await ask('end', 'f', 'q-9 1')
  expect(await earlier('q-9 2')).toMatchObject({ bsuc: true })
  await ask('count', 'f', 'q-10 1')
  // If this were worked, it would delete the series and the next count would be 1. The question
  // raised the kept attempt to 2, so the old answer comes back.
  await ask('end', 'f', 'q-9 2')
  expect((await ask('count', 'f', 'q-11 1')).result).toBe(2)
})
