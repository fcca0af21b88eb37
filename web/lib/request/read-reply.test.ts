/*
 * Checks which bodies `readReply` passes on as replies and which it rejects, with the operation's
 * name deciding how strict it is.
 */
import { expect, test } from 'vitest'
import { readReply } from './read-reply'

// A page in place of a style sheet fails too, since the leading "<" is tested before the name. A
// bare operation may answer with nothing, but not with broken record text.
test.each([
  ['sysrun_deletevo', '<html>Please sign in to the network</html>'],
  ['sysrun_deletevo', '{"bsuc":true,"res'],
  ['sysrun_deletevo', ''],
  ['sysrun_deletevo', null],
  ['sysrun_deletevo', []],
  ['sysrun_deletevo', { error: 'Bad gateway' }],
  ['getuserdeffilter', '[{"name":'],
  ['sysrun_getcss', '<html>'],
])('%s answered with %j has failed', async (name, body) => {
  await expect(readReply(name, body)).rejects.toMatchObject({ reason: 'garbled' })
})

test('what the server has come to no end with is as good as unanswered, in its own words', async () => {
  const body = { bsuc: false, undecided: true, msg: '请稍后再试' }
  for (const name of ['sysrun_savevodata', 'getuserdeffilter'])
    await expect(readReply(name, body)).rejects.toMatchObject({ reason: 'late', message: '请稍后再试' })
})

// A refusal is returned, not thrown. The style sheet begins with "[" and would be parsed as a
// record if its name weren't checked first.
test.each([
  ['sysrun_flowvery', "{success:false,msg:'不行'}", { success: false, msg: '不行' }],
  ['referdata', { data: [] }, { data: [] }],
  ['getuserdeffilter', '', ''],
  ['sysrun_publicfun', '', ''],
  ['sysrun_getcss', '[hidden] { display: none }', '[hidden] { display: none }'],
])('%s may answer with %j', async (name, body, reply) => {
  expect(await readReply(name, body)).toEqual(reply)
})
