/*
 * Tests comments, marks, tags, forwarding, reminders and removal by sending requests to one test
 * server and reading the outcome through other operations or from its database. All tests share
 * that database, so rows left by one are there for the next, and a new test needs a record or a
 * count that the others do not touch. Requests go through call as a signed-in person. Reminders
 * are the exception: remind is called directly with a chosen time, so that days can pass at once.
 */
import { afterAll, afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { requestHeader } from '../../common/request-names'
import { startTestServer } from '../testing'
import type { Comment } from './comments'
import { remind } from './reminders'

const server = startTestServer()
afterAll(server.stop)
const { db } = server

/**
 * Only these three can be named as the person of a call. For another name the map gives undefined,
 * and the request goes out without a sign-in.
 */
const tokens = new Map(['chenhai', 'zhangwei', 'admin'].map((person) => [person, server.signIn(person)]))

async function call<Result>(name: string, values: Record<string, unknown>, person = 'chenhai') {
  // Fields travel as text, so a count of 1 arrives as "1", and lists and objects arrive as JSON.
  const sent = Object.entries(values).map(([key, value]) => [
    key,
    typeof value === 'object' ? JSON.stringify(value) : String(value),
  ])
  const reply = await server.ask(name, Object.fromEntries(sent), tokens.get(person))
  // A refusal comes back as bsuc false with its msg and does not throw, so a step whose reply is
  // not looked at can fail unnoticed.
  return reply.json<{ bsuc: boolean; msg: string; result: Result }>()
}

const record = { target: 'order', keyid: 'order-1' }

test('comments are answered, liked and told apart by their record', async () => {
  const say = (ccontent: string, cparentid = '', csourceid = 'order-1') =>
    call<Comment>('sysrun_savecomment', {
      comment: { ccontent, cparentid, csourceid, ctarget: 'order', ctousercode: 'nobody' },
    })
  const { result: first } = await say('<b>one</b>')
  await say('two')
  // Markup without visible words counts as an empty comment.
  expect((await say('<p><br></p><p>&nbsp;</p>')).msg).toBe('请输入回复内容')
  const { result: answer } = await say('three', first.id)
  // The request named "nobody" as the addressee, but the answer goes to the writer of the comment
  // above it.
  expect(answer).toMatchObject({ targetUser: { id: 'chenhai' }, content: 'three', commentList: [] })
  // The first comment belongs to order-1, so it cannot be answered from order-2.
  expect(await say('elsewhere', first.id, 'order-2')).toMatchObject({ bsuc: false, msg: '评论已不存在' })

  // Without myapprove the like is turned, and with it the named state is kept. So the three calls
  // give 1, still 1, and at the end of the test 0.
  const like = (more = {}) => call('sysrun_savecommentapprove', { keyid: first.id, ...more }, 'zhangwei')
  expect((await like()).result).toEqual({ approve: 1, myapprove: '1' })
  expect((await like({ myapprove: '1' })).result).toEqual({ approve: 1, myapprove: '1' })
  const { result: thread } = await call<Comment[]>('sysrun_getcomment', {
    target: 'order',
    sourceid: 'order-1',
  })
  // The newest comes first, and answers stand under their comment instead of in this list. The
  // like is from zhangwei, so chenhai, who reads here, sees one approval but "0" as his own.
  expect(thread.map(({ content, approves, myapprove }) => [content, approves, myapprove])).toEqual([
    ['two', 0, '0'],
    ['<b>one</b>', 1, '0'],
  ])
  expect(thread[1]?.commentList.map(({ content }) => content)).toEqual(['three'])
  expect((await like()).result).toEqual({ approve: 0, myapprove: '0' })
})

test('a comment that comes again is the same one, and other words are another', async () => {
  const place = { csourceid: 'order-3', ctarget: 'order' }
  const say = async (ccontent: string, newid: string, attempt: number) =>
    (await call<Comment>('sysrun_savecomment', { comment: { ...place, ccontent }, newid, attempt })).result.id
  const said = async () => {
    const { result } = await call<Comment[]>('sysrun_getcomment', { target: 'order', sourceid: 'order-3' })
    return result.map(({ content }) => content)
  }
  const first = await say('one', 'a', 1)
  // The same newid with the same words is a repeat, even with a higher attempt, and gives the
  // first id again.
  expect(await say('one', 'a', 2)).toBe(first)
  await say('one', 'b', 1)
  // The newid is still "a", but the words have changed, so a new comment is made. With the one
  // under "b" that makes three.
  expect(await say('next', 'a', 3)).not.toBe(first)
  expect(await said()).toEqual(['next', 'one', 'one'])
})

test('nothing is kept for a record that still waits for its number', async () => {
  const reply = await call('sysrun_support', { target: 'order', keyid: '自动编号' })
  expect(reply).toMatchObject({ bsuc: false, msg: '单据还没有保存' })
})

test('favourites, likes and visits count by person', async () => {
  const count = async (name: string, person?: string, more = {}) =>
    (await call<{ count: number }>(name, { ...record, ...more }, person)).result.count
  expect(await count('sysrun_savemystore')).toBe(1)
  // Naming the state leaves the favourite on, where a bare second call would turn it off, as the
  // last of these calls does.
  expect(await count('sysrun_savemystore', 'chenhai', { count: 1 })).toBe(1)
  // Favourites are counted for the person who asks, so zhangwei gets 0 while chenhai has one.
  expect(await count('sysrun_getmystore', 'zhangwei')).toBe(0)
  expect(await count('sysrun_savemystore')).toBe(0)
  expect(await count('sysrun_support')).toBe(1)
  // A second like by the same person adds nothing. Only another person brings the count to 2.
  expect(await count('sysrun_support')).toBe(1)
  expect(await count('sysrun_support', 'zhangwei')).toBe(2)
  await count('sysrun_savecount', 'chenhai', { logtype: 'count' })
  // The client's word on who it is does not count.
  expect(await count('sysrun_savecount', 'zhangwei', { logtype: 'write', usercode: 'admin' })).toBe(2)
  // There were two visits, but the one with "count" was stored without a person, so the list has a
  // single entry.
  const { result } = await call('sysrun_getcountperson', record)
  expect(result).toMatchObject([{ cusercode: 'zhangwei' }])
})

test('a record has each tag once', async () => {
  const { result: offered } = await call<object[]>('sysrun_getdataitems', { classcode: 'order' })
  // The first offered tag brings its code, name and style along. Its code is "key", which the
  // deletions below rely on.
  const data = { ctarget: 'order', ckeyid: 'order-1', ...offered[0] }
  await call('sysrun_savedatatag', { data })
  await call('sysrun_savedatatag', { data })
  expect((await call('sysrun_getdatatag', record)).result).toEqual([offered[0]])
  await call('sysrun_deldatatag', { ...record, tagcode: 'key' })
  expect((await call('sysrun_getdatatag', record)).result).toEqual([])

  // Attached with a lost answer, removed by a colleague, and attached again.
  const attach = async (attempt: number) => {
    const headers = { ...tokens.get('chenhai'), [requestHeader]: `tag ${attempt}` }
    await server.ask('sysrun_savedatatag', { data: JSON.stringify(data) }, headers)
  }
  await attach(1)
  await call('sysrun_deldatatag', { ...record, tagcode: 'key' }, 'zhangwei')
  // This attempt has to write again. An answer kept from the first would report success while the
  // tag that zhangwei removed stayed away.
  await attach(2)
  expect((await call('sysrun_getdatatag', record)).result).toEqual([offered[0]])
})

test('a forwarded record reaches its people, and the log tells who did what', async () => {
  const sent = { formid: 'request', vo: 'request', keyid: 'request-1', memo: 'look' }
  // Unknown people are passed over as long as somebody known remains. With "nobody" alone the
  // request is refused.
  expect((await call('sysrun_savecirculate', { ...sent, to: 'zhangwei,nobody' })).bsuc).toBe(true)
  expect(db.one("select person, address from web_messages where title = '转发'")).toEqual({
    person: 'zhangwei',
    address: '#/show?formid=request&key=request-1',
  })
  expect((await call('sysrun_savecirculate', { ...sent, to: 'nobody' })).bsuc).toBe(false)

  // All attempts share the newid "f", so each of them knows the messages that the earlier ones
  // sent.
  const forward = (attempt: number, memo: string, to: string) =>
    call('sysrun_savecirculate', { ...sent, newid: 'f', attempt, memo, to })
  await forward(1, 'see', 'admin')
  // The words are the same, so admin gets no second message and only zhangwei is added.
  await forward(2, 'see', 'admin,zhangwei')
  // Admin has not read the first message, so it is rewritten in place and keeps its id. That is
  // why "admin see this" comes before zhangwei in the list.
  await forward(3, 'see this', 'admin')
  db.run("update web_messages set read = 1 where person = 'admin'")
  // The earlier message has been read by now, so other words arrive as a new one.
  await forward(4, 'at last', 'admin')
  // The filter leaves out the message sent with the memo "look" at the start of this test.
  const received = db.all<{ person: string; body: string }>(
    "select person, body from web_messages where title = '转发' and body not like '%look' order by id",
  )
  // The memo follows the full-width colon in the body.
  expect(received.map(({ person, body }) => `${person} ${body.split('：')[1]}`)).toEqual([
    'admin see this',
    'zhangwei see',
    'admin at last',
  ])

  for (const person of ['chenhai', 'chenhai', 'zhangwei']) {
    await call('sysrun_voucherdata', { formid: 'request', key: 'request-1' }, person)
  }
  const { result: log } = await call<object[]>('sysrun_volog', { keyid: 'request-1' })
  // The newest entry comes first, and the two visits of chenhai in a row appear as one.
  expect(log.slice(0, 3)).toMatchObject([
    { ctype: 'view', copercode: 'zhangwei' },
    { ctype: 'view', copercode: 'chenhai' },
    { ctype: 'flow' },
  ])
})

describe('people are reminded once on each of their days, from the time they chose', () => {
  const curl = '/show?formid=order&key=order-1'
  const save = (more: object) =>
    call('sysrun_saveschedule', {
      data: { scheduletype: 'd', brepeat: true, ctitle: 'remember', curl, ...more },
    })
  // Counts the messages of all cases so far, so a case must compare with the number from before it
  // began.
  const count = () =>
    db.one<{ count: number }>("select count(*) as count from web_messages where body = 'remember'")?.count ??
    0
  // Only Date is replaced. Real timers keep running, so requests to the server can still finish.
  beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }))
  afterEach(() => void vi.useRealTimers())

  // Shortens the table: "02 09:30" means 2026-03-02 09:30, and a full date stays as it is.
  const at = (time: string) => (time.startsWith('2026') ? time : `2026-03-${time}`)
  // 2 March is a Monday. Beside each time stands how many reminders have come by then.
  test.each<[what: string, made: string, schedule: object, looks: Record<string, number>]>([
    [
      'on some days of the week',
      '01 12:00',
      { scheduletype: 'w', weekdays: [1, 3], dtime: at('01 09:30:00') },
      { '02 09:29': 0, '02 09:30': 1, '02 15:00': 1, '03 10:00': 1, '04 10:00': 2 },
    ],
    [
      'once for all days that they were away',
      '01 12:00',
      { dtime: at('01 18:00:00') },
      { '01 17:00': 0, '02 08:00': 1, '02 08:01': 1, '06 08:00': 2, '06 18:00': 3 },
    ],
    [
      'also when the only day of a month has passed',
      '02 12:00',
      { scheduletype: 'm', monthdays: [10], dtime: at('01 09:00:00') },
      { '09 09:00': 0, '14 08:00': 1, '15 10:00': 1 },
    ],
    [
      'on the last day of a month that lacks the chosen ones',
      '02 12:00',
      { scheduletype: 'm', monthdays: [30, 31], dtime: at('01 09:00:00') },
      {
        '29 09:00': 0,
        '30 09:00': 1,
        '31 09:00': 2,
        '2026-04-29 09:00': 2,
        '2026-04-30 09:00': 3,
        '2026-05-01 09:00': 3,
      },
    ],
    [
      'from tomorrow on, when the hour is over',
      '02 12:00',
      { dtime: at('02 09:00:00') },
      { '02 12:01': 0, '03 08:59': 0, '03 09:00': 1 },
    ],
    ['as the day begins, without a time', '02 12:00', { dtime: null }, { '02 23:59': 0, '03 00:00': 1 }],
  ])('%s', async (_what, made, schedule, looks) => {
    const before = count()
    // The clock matters while saving, because the server decides then whether today still counts.
    vi.setSystemTime(at(made))
    expect(await save(schedule)).toMatchObject({ bsuc: true })
    // The looks depend on each other and must run in the order written, since each call of remind
    // moves the reminder's last day on.
    const found = Object.keys(looks).map((time) => {
      remind(db, 'chenhai', new Date(at(time)))
      return [time, count() - before]
    })
    expect(Object.fromEntries(found)).toEqual(looks)
  })

  test('they read their schedule again, and end it with days that never come', async () => {
    const schedule = { scheduletype: 'w', weekdays: [1, 3], dtime: '2026-03-02 09:30:00' }
    await save(schedule)
    expect((await call('sysrun_getschedule', { curl })).result).toMatchObject(schedule)
    // An address must begin with exactly one slash, and the kind must be one of d, w and m.
    for (const wrong of [{ curl: '//elsewhere' }, { scheduletype: 'y' }])
      expect((await save(wrong)).bsuc).toBe(false)
    for (const never of [{ scheduletype: 'w' }, { scheduletype: 'm', monthdays: [] }]) {
      // Saved first, so that there is a reminder for the empty choice of days to delete.
      await save(schedule)
      expect(await save(never)).toMatchObject({ bsuc: true, result: '' })
      expect((await call('sysrun_getschedule', { curl })).bsuc).toBe(false)
    }
  })
})

test('what people left with a record goes with it, but for the log', async () => {
  const key = 'customer-9'
  const place = { target: 'customer', keyid: key }
  const comment = { ccontent: 'hi', csourceid: key, ctarget: 'customer' }
  const { result } = await call<Comment>('sysrun_savecomment', { comment })
  // An answer is a row in comments as well, hence the 2 in the first count below.
  await call('sysrun_savecomment', { comment: { ...comment, cparentid: result.id } })
  await call('sysrun_savecommentapprove', { keyid: result.id })
  await call('sysrun_support', place)
  await call('sysrun_savecount', { ...place, logtype: 'count' })
  await call('sysrun_savedatatag', { data: { ctarget: 'customer', ckeyid: key, ctagcode: 'a' } })
  // Reminders have no record_key. Their removal goes by the key in this address, so they are
  // checked apart from the tables in left.
  const curl = `/show?formid=customer&key=${key}`
  await call('sysrun_saveschedule', { data: { scheduletype: 'd', curl } })
  const left = () =>
    ['comments', 'record_marks', 'record_views', 'record_tags'].map(
      (table) => db.all(`select 1 from ${table} where record_key = ?`, key).length,
    )
  expect(left()).toEqual([2, 1, 1, 1])
  expect((await call('sysrun_deletevo', { vo: 'customer', key }, 'admin')).bsuc).toBe(true)
  expect(left()).toEqual([0, 0, 0, 0])
  expect((await call('sysrun_getschedule', { curl })).bsuc).toBe(false)
  // The lists must have the same length, so the deletion is the only entry for this key.
  expect((await call('sysrun_volog', { keyid: key })).result).toMatchObject([
    { cmemo: '删除', copercode: 'admin' },
  ])
})
