import { afterAll, expect, test } from 'vitest'
import { requestHeader } from '../../common/request-names'
import { startTestServer } from '../testing'
import type { Comment } from './comments'
import { remind } from './reminders'

const server = startTestServer()
afterAll(server.stop)
const { db } = server

const tokens = new Map(['chenhai', 'zhangwei', 'admin'].map((person) => [person, server.signIn(person)]))

async function call<Result>(name: string, values: Record<string, unknown>, person = 'chenhai') {
  const sent = Object.entries(values).map(([key, value]) => [
    key,
    typeof value === 'object' ? JSON.stringify(value) : String(value),
  ])
  const reply = await server.ask(name, Object.fromEntries(sent), tokens.get(person))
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
  const { result: answer } = await say('three', first.id)
  expect(answer).toMatchObject({ targetUser: { id: 'chenhai' }, content: 'three', commentList: [] })
  expect(await say('elsewhere', first.id, 'order-2')).toMatchObject({ bsuc: false, msg: '评论已不存在' })

  const like = (more = {}) => call('sysrun_savecommentapprove', { keyid: first.id, ...more }, 'zhangwei')
  expect((await like()).result).toEqual({ approve: 1, myapprove: '1' })
  expect((await like({ myapprove: '1' })).result).toEqual({ approve: 1, myapprove: '1' })
  const { result: thread } = await call<Comment[]>('sysrun_getcomment', {
    target: 'order',
    sourceid: 'order-1',
  })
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
  expect(await say('one', 'a', 2)).toBe(first)
  await say('one', 'b', 1)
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
  expect(await count('sysrun_savemystore', 'chenhai', { count: 1 })).toBe(1)
  expect(await count('sysrun_getmystore', 'zhangwei')).toBe(0)
  expect(await count('sysrun_savemystore')).toBe(0)
  expect(await count('sysrun_support')).toBe(1)
  expect(await count('sysrun_support')).toBe(1)
  expect(await count('sysrun_support', 'zhangwei')).toBe(2)
  await count('sysrun_savecount', 'chenhai', { logtype: 'count' })
  // The client's word on who it is does not count.
  expect(await count('sysrun_savecount', 'zhangwei', { logtype: 'write', usercode: 'admin' })).toBe(2)
  const { result } = await call('sysrun_getcountperson', record)
  expect(result).toMatchObject([{ cusercode: 'zhangwei' }])
})

test('a record has each tag once', async () => {
  const { result: offered } = await call<object[]>('sysrun_getdataitems', { classcode: 'order' })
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
  await attach(2)
  expect((await call('sysrun_getdatatag', record)).result).toEqual([offered[0]])
})

test('a forwarded record reaches its people, and the log tells who did what', async () => {
  const sent = { formid: 'request', vo: 'request', keyid: 'request-1', memo: 'look' }
  expect((await call('sysrun_savecirculate', { ...sent, to: 'zhangwei,nobody' })).bsuc).toBe(true)
  expect(db.one("select person, address from web_messages where title = '转发'")).toEqual({
    person: 'zhangwei',
    address: '#/show?formid=request&key=request-1',
  })
  expect((await call('sysrun_savecirculate', { ...sent, to: 'nobody' })).bsuc).toBe(false)

  const forward = (attempt: number, memo: string, to: string) =>
    call('sysrun_savecirculate', { ...sent, newid: 'f', attempt, memo, to })
  await forward(1, 'see', 'admin')
  await forward(2, 'see', 'admin,zhangwei')
  await forward(3, 'see this', 'admin')
  db.run("update web_messages set read = 1 where person = 'admin'")
  await forward(4, 'at last', 'admin')
  const received = db.all<{ person: string; body: string }>(
    "select person, body from web_messages where title = '转发' and body not like '%look' order by id",
  )
  expect(received.map(({ person, body }) => `${person} ${body.split('：')[1]}`)).toEqual([
    'admin see this',
    'zhangwei see',
    'admin at last',
  ])

  for (const person of ['chenhai', 'chenhai', 'zhangwei']) {
    await call('sysrun_voucherdata', { formid: 'request', key: 'request-1' }, person)
  }
  const { result: log } = await call<object[]>('sysrun_volog', { keyid: 'request-1' })
  expect(log.slice(0, 3)).toMatchObject([
    { ctype: 'view', copercode: 'zhangwei' },
    { ctype: 'view', copercode: 'chenhai' },
    { ctype: 'flow' },
  ])
})

test('people are reminded once on each of their days, from the time they chose', async () => {
  const curl = '/show?formid=order&key=order-1'
  const info = { scheduletype: 'w', brepeat: true, ctitle: 'remember', monthdays: [], id: '', curl }
  expect((await call('sysrun_getschedule', { curl })).bsuc).toBe(false)
  await call('sysrun_saveschedule', { data: { ...info, weekdays: [1, 3], dtime: '2026-03-02 09:30:00' } })
  expect((await call('sysrun_getschedule', { curl })).result).toMatchObject({
    scheduletype: 'w',
    weekdays: [1, 3],
    dtime: '2026-03-02 09:30:00',
  })
  const remindedAt = (...times: string[]) => {
    for (const time of times) remind(db, 'chenhai', new Date(time))
    return db.one<{ count: number }>("select count(*) as count from web_messages where body = 'remember'")
      ?.count
  }
  // A Monday, a Tuesday and a Wednesday.
  expect(remindedAt('2035-01-01T09:29:59')).toBe(0)
  expect(remindedAt('2035-01-01T09:30:00', '2035-01-01T15:00:00', '2035-01-02T10:00:00')).toBe(1)
  expect(remindedAt('2035-01-03T10:00:00')).toBe(2)
  expect((await call('sysrun_saveschedule', { data: { ...info, curl: '//elsewhere' } })).bsuc).toBe(false)
})

test('what people left with a record goes with it, but for the log', async () => {
  const key = 'customer-9'
  const place = { target: 'customer', keyid: key }
  const comment = { ccontent: 'hi', csourceid: key, ctarget: 'customer' }
  const { result } = await call<Comment>('sysrun_savecomment', { comment })
  await call('sysrun_savecomment', { comment: { ...comment, cparentid: result.id } })
  await call('sysrun_savecommentapprove', { keyid: result.id })
  await call('sysrun_support', place)
  await call('sysrun_savecount', { ...place, logtype: 'count' })
  await call('sysrun_savedatatag', { data: { ctarget: 'customer', ckeyid: key, ctagcode: 'a' } })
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
  expect((await call('sysrun_volog', { keyid: key })).result).toMatchObject([
    { cmemo: '删除', copercode: 'admin' },
  ])
})
