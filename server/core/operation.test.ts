/*
 * Holds the declared operations against the names that clients call, and their field readers
 * against lists sent where records belong. The first two tests read only the declarations; the
 * last sends requests to the test server, which stops after all tests.
 */
import { afterAll, expect, it } from 'vitest'
import { operationNames } from '../../common/operations'
import { otherOperations } from '../../common/operations/others'
import { phoneOperations } from '../../common/operations/phone'
import { operations } from '../operations'
import { startTestServer } from '../testing'

const server = startTestServer()
afterAll(server.stop)

it('whatever clients may call is declared, but for what other servers know', () => {
  const declared = new Set(operations.map(({ name }) => name))
  const called = [...operationNames, ...Object.keys(phoneOperations)]
  // Order counts here, and a name from `otherOperations` that gets declared after all fails this
  // too.
  expect(called.filter((name) => !declared.has(name))).toEqual(Object.keys(otherOperations))
})

it('no field that takes a record takes a list for one', async () => {
  const ofRecords: string[] = []
  const ofBoth: string[] = []
  for (const { name, declaration } of operations) {
    for (const [field, read] of Object.entries(declaration.fields ?? {})) {
      // Calling the reader inside `then` turns a direct throw into a rejection, so sync and async
      // refusals both give undefined.
      const taken = (text: string) =>
        Promise.resolve(text)
          .then((sent) => read(sent, field))
          .catch(() => undefined)
      const value = await taken('{}')
      // Readers that turn "{}" into a text, a flag or a list are not meant for records.
      if (typeof value !== 'object' || Array.isArray(value)) continue
      ofRecords.push(name)
      // A list let through as it is would show the key "0"; a refusal counts as no keys.
      if (Object.keys((await taken('[1]')) ?? {}).length) ofBoth.push(`${name}.${field}`)
    }
  }
  // Without this, a loop that found no record fields would pass the next check unnoticed.
  expect(ofRecords).toContain('sysrun_savevodata')
  expect(ofBoth).toEqual([])
})

const rows = [['a', 'b']]
it.each([
  ['sysrun_savevodata', { vo: 'order', body: { order_lines: rows } }, false],
  ['sysrun_savevodata', { vo: 'order', lostfields: { bodies: rows } }, false],
  ['saveuserdeffilter', { gridkey: 'g', data: rows }, false],
  ['Sysrun_savemddata', { guid: 'g', data: rows }, false],
  // What clients and scripts send.
  ['sysrun_tovouher', { formid: 'order', direction: 'last', limitvalues: [] }, true],
  ['Sysrun_savemddata', { guid: 'g', data: [{ a: 1 }, null] }, true],
  ['savetemp', { data: [{ cvo: 'order', cfield: 'ccode' }] }, true],
  ['sysrun_saveheadhiddenfield', { formid: 'order', data: ['cmemo'] }, true],
])('takes lists in %s only where they are meant (%#)', async (name, values, isTaken) => {
  const answer = await server.ask(name, values, server.signIn('sunyue'))
  // Only the wording of the field readers' refusal counts, so an answer that fails for another
  // reason still passes as taken.
  expect(answer.body.includes('不是有效的')).toBe(!isTaken)
})
