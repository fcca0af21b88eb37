// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { askAddress } from '@/lib/actions/data-sets'
import * as messages from '@/lib/messages'
import { newDefinition } from './definition'
import { testRun } from './test-run'

// The automatic mock keeps askAddress from sending anything; it gives undefined.
vi.mock('@/lib/actions/data-sets')
vi.spyOn(console, 'error').mockReturnValue()
const alertBox = vi.spyOn(messages, 'alertBox').mockResolvedValue()

const script = (cscript: string, cparams = '{}') =>
  testRun({ ...newDefinition('f'), ctype: 'script', cscript, cparams }, () => false)

test('a script gets its parameters and the platform functions, and gives plain data', async () => {
  // The function f has no form in JSON, so it is gone from the answer.
  const answer = await script("return { day: _this.getDate('2026-12-26'), n: para.n, f() {} }", '{n: 2}')
  expect(answer).toEqual({ result: { day: '2026/12/26', n: 2 } })
})

// The faults in turn: the body doesn't compile, it throws, its result can't become JSON, its
// parameters can't be parsed. Each ends in one alert and no answer.
test.each([
  ['return (', '{}', /./],
  ['return missing.name', '{}', /missing/],
  ['const a = {}; a.a = a; return a', '{}', /circular/],
  ['return 1', '{n:', /请求参数有误/],
])('%s with %s says what is wrong', async (body, params, fault) => {
  // The cases share this spy, and exactly one call is expected of each.
  alertBox.mockClear()
  expect(await script(body, params)).toBeUndefined()
  expect(alertBox).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(fault))
})

test('a request without an address, or with parameters that are no record, is not sent', async () => {
  const draft = newDefinition('f')
  await testRun(draft, () => false)
  await testRun({ ...draft, cjsonurl: 'products', cparams: '{' }, () => false)
  // Neither draft gets as far as the call: the first stops at the empty address, the second at
  // parsing '{'.
  expect(askAddress).not.toHaveBeenCalled()
  await testRun({ ...draft, cjsonurl: 'products', cparams: '{a: 1}' }, () => false)
  expect(vi.mocked(askAddress).mock.lastCall).toMatchObject([{ url: 'products' }, { a: 1 }])
})
