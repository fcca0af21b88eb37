/*
 * Sends requests to a test server and checks that oversized, malformed or too numerous data is
 * refused with a message that says why. Where reaching a limit by requests would take too long, a
 * test fills the tables by SQL or moves the daily count directly, and then sends the request that
 * goes over. The server and its database are shared by all the tests and what one stores stays
 * there, so tests keep apart by their record keys and by the person who writes.
 */
import { afterAll, expect, it } from 'vitest'
import { countWritten } from './core/quota'
import { startTestServer } from './testing'

const server = startTestServer()
afterAll(server.stop)

const [sunyue, chenhai, wufang] = ['sunyue', 'chenhai', 'wufang'].map(server.signIn)
/**
 * Asks as sunyue unless another person is given. A refusal arrives as ordinary JSON too, so tests
 * look for its reason in `msg` and for success in `bsuc`.
 */
async function call(name: string, values: Record<string, unknown>, person = sunyue) {
  const answer = await server.ask(name, values, person)
  return answer.json<{ bsuc: boolean; msg: string; result: unknown }>()
}
/**
 * The letter takes one byte in UTF-8, so lengths can be held against limits in megabytes: 11e6 is
 * above 10 MB, which is 10,485,760 bytes.
 */
const long = (length: number) => 'x'.repeat(length)

// Lengths such as 1001 and 10,001 lie one above a round limit. An object whose `toString` is a
// number throws as soon as something turns it into a text, and 9000 nested brackets can exhaust
// the stack of a recursive walk; both have to end in a plain refusal. Spreading an array of 1001
// entries gives an object with the keys 0 to 1000, hence 1001 parameters.
it.each([
  ['sysrun_saveheadhiddenfield', { formid: long(1001), data: ['a'] }, 'formid 太长'],
  ['sysrun_saveheadhiddenfield', { formid: 'order', data: [long(1001)] }, 'data 太长'],
  ['sysrun_saveheadhiddenfield', { formid: 'order', data: [{ toString: 1 }] }, '不是有效的列表'],
  ['sysrun_savevodata', { vo: 'order', head: { keyid: { toString: 1 } } }, '不是有效的记录'],
  [
    'sysrun_savevodata',
    { vo: 'order', head: `{"keyid":${'['.repeat(9000)}${']'.repeat(9000)}}` },
    '不是有效的记录',
  ],
  ['sysrun_savevodata', { vo: 'order', head: { keyid: long(1001) } }, '不是有效的记录'],
  ['sysrun_savevodata', { vo: 'order', unanswered: { ...Array(1001).fill(1) } }, '参数太多'],
  ['callwebapi', { data: { url: 'http://a/', urlpara: Array(10_001).fill(1) } }, '参数太多'],
  ['sysrun_savedatatag', { data: { ctarget: 'a', ckeyid: 'b', ctagcode: long(1001) } }, 'ctagcode 太长'],
  ['sysrun_savecirculate', { to: 'admin', formid: 'order', keyid: 'a', memo: long(10_001) }, 'memo 太长'],
  ['sysrun_savetempdata', { formid: 'order', data: { a: long(11e6) } }, '超过 10 MB'],
  ['sysrun_savefiltersolution', { data: { gridkey: 'g', name: long(1001), items: [] } }, 'name 太长'],
  [
    'sysrun_savefiltersolution',
    { data: { gridkey: 'g', name: 's', items: [], memo: long(1.1e6) } },
    '不能超过 1 MB',
  ],
])('refuses too much or no plain data in %s (%#)', async (name, values, message) => {
  expect((await call(name, values)).msg).toContain(message)
})

// The limit depends on the field: 1001 characters are too many for `ccode`, while `cmemo` is tried
// with 5,000,001.
it.each([
  ['ccode', 1001, '“订单号”太长，最多 1000 个字'],
  ['cmemo', 5_000_001, '“备注”太长'],
])('stores no endless text in the field %s', async (field, length, message) => {
  const head = { ccustomer: 'C0001', [field]: long(length) }
  expect((await call('sysrun_savevodata', { vo: 'order', formid: 'order', head })).msg).toContain(message)
})

it('lists records with endless texts, which can be opened, changed and deleted', async () => {
  // SQL gets texts into the table that saving would refuse. Three records arise, long1 to long3,
  // each with an address of 6,000,005 characters and a memo of 100,000; long2 alone has a picture.
  server.db.run(`insert into vo_order (keyid, ccode, ddate, zolva_maker, csales, ccity, caddress, cmemo)
    select 'long' || value, 'long' || value, '2099-01-01', 'sunyue', 'sunyue',
      iif(value = 2, 'data:image/png;base64,' || printf('%.5000000c', 'A'), ''), 'data:' || printf('%.6000000c', 'x'),
      printf('%.100000c', 'y') from json_each('[1, 2, 3]')`)
  // Gives long1 a line of its own, so that the record saved and deleted below is more than a bare
  // head.
  server.db.run("insert into vb_order_lines (headid) values ('long1')")
  const asked = { typeid: 'order_list', limit: '3' }
  const answer = await server.ask('sysrun_getvolistdata', asked, chenhai)
  const { data } = answer.json<{ data: Record<'keyid' | 'ccity' | 'caddress' | 'cmemo', string>[] }>()
  // The short ones are whole, and a picture has an address.
  expect(data.map(({ cmemo }) => cmemo.length)).toEqual([100_000, 100_000, 100_000])
  // The list has put an address in place of the picture's data, and that address is requested
  // next.
  const picture = data.find(({ keyid }) => keyid === 'long2')?.ccity ?? ''
  const shown = await server.app.inject({ url: picture, headers: chenhai })
  // Four base64 characters stand for three bytes, so 5,000,000 of them make a picture of 3,750,000
  // bytes.
  expect([shown.headers['content-type'], shown.rawPayload.length]).toEqual(['image/png', 3_750_000])
  // The same address without a signed-in person's headers must not deliver the picture.
  expect((await server.app.inject(picture)).statusCode).not.toBe(200)
  expect(data.filter(({ caddress }) => caddress.length > 5000)).toEqual([])

  const key = 'long1'
  const open = () =>
    call('sysrun_voucherdata', { formid: 'order', key }) as Promise<{
      result: { data: { head: Record<string, string>[] } }
    }>
  // The key goes along with whatever changes, so each call saves long1 again instead of adding a
  // record.
  const save = (change: object) =>
    call('sysrun_savevodata', { vo: 'order', formid: 'order', head: { keyid: key, ...change } })
  const [head] = (await open()).result.data.head
  // Sends back everything that opening returned, with one field changed. Its very long address
  // must not stand in the way.
  expect(await save({ ...head, ccity: '云砚' })).toMatchObject({ bsuc: true })
  // The three records were stored with the same address, so the first row serves whichever record
  // it is.
  const cut = data[0]?.caddress
  // Storing the shortened text from the list would lose the rest of the address, so it is refused.
  expect((await save({ caddress: cut })).msg).toContain('“送货地址”只有原文的开头部分')
  // The address of a picture is no picture either. It is refused although it belongs to long2 and
  // long1 has none.
  expect((await save({ ccity: picture })).msg).toContain('只有原文的开头部分')
  expect(await save({ caddress: 'short' })).toMatchObject({ bsuc: true })
  expect(await call('sysrun_deletevo', { vo: 'order', key })).toMatchObject({ bsuc: true })
})

it("ends one writer's comments on a record, and not the others'", async () => {
  const say = (ccontent: string, person = sunyue) =>
    call('sysrun_savecomment', { comment: { ccontent, ctarget: 'news', csourceid: '1' } }, person)
  await say(long(11e6))
  // Together 11,000,000 and 10,000,000 characters exceed 20 MB, which is 20,971,520 bytes, though
  // neither comment does so alone.
  expect((await say(long(10e6))).msg).toContain('不能超过 20 MB')
  await say(long(10e6), chenhai)
  // One comment of each writer is there: the refused one left nothing behind.
  expect((await call('sysrun_getcomment', { target: 'news', sourceid: '1' })).result).toHaveLength(2)
})

it('refuses one draft too many, and still changes those that are there', async () => {
  // Without a key this asks for a new draft; with the id of an earlier one it changes that draft.
  const save = (keyid = '') => call('sysrun_savetempdata', { formid: 'order', keyid, data: {} })
  const { result: id } = await save()
  // The recursion yields 1 to 499, which with the draft just saved makes exactly 500. This counts
  // on sunyue having no other drafts from earlier tests.
  server.db.run(`with recursive n (n) as (select 1 union all select n + 1 from n where n < 499)
    insert into drafts (id, person, form, content, changed) select n, 'sunyue', 'order', '{}', '' from n`)
  expect((await save()).msg).toContain('最多 500 条')
  expect((await save(String(id))).result).toBe(id)
})

/** Twenty or fifty megabytes of a person's own things, under as many keys. */
const full = (count: number) =>
  `select 'wufang', value, printf('%.1048576c', 'x') from generate_series(1, ${count})`

// Each case has the SQL that fills a table for wufang, the operation, a function that makes its
// values for a key, and the refusal. The rows are 1 MB each and as many as the limit has
// megabytes, so one more entry goes over. A filter solution is replaced by its id, so that is sent
// for key 1 alone and left empty for a new one.
it.each([
  [
    `insert into filter_solutions (person, id, solution, grid, shared) select *, value, 0 from (${full(20)})`,
    'sysrun_savefiltersolution',
    (key: string) => ({ data: { gridkey: 'new', name: 's', items: [], id: key === '1' ? key : '' } }),
    '您的查询方案合计不能超过 20 MB',
  ],
  [
    `insert into filter_sets (person, grid, sets) ${full(20)}`,
    'saveuserdeffilter',
    (gridkey: string) => ({ gridkey, data: [{ name: 'a' }] }),
    '您的常用条件合计不能超过 20 MB',
  ],
  [
    `insert into grid_layouts (person, grid, layout) ${full(50)}`,
    'saveuserdefcolumndata',
    (gridkey: string) => ({ gridkey, data: [{ name: 'a' }] }),
    '您保存的列表格式合计不能超过 50 MB',
  ],
  [
    `insert into hidden_fields (person, form, field) ${full(5)}`,
    'sysrun_saveheadhiddenfield',
    (formid: string) => ({ formid, data: ['a'] }),
    '您隐藏的字段合计不能超过 5 MB',
  ],
])('ends what one person piles up under ever new keys (%#)', async (fill, name, valuesOf, message) => {
  server.db.run(fill)
  expect((await call(name, valuesOf('new'), wufang)).msg).toContain(message)
  // The limit is a person's own: chenhai can store the same entry that wufang cannot.
  expect(await call(name, valuesOf('new'), chenhai)).toMatchObject({ bsuc: true })
  // What is there can still become less.
  expect(await call(name, valuesOf('1'), wufang)).toMatchObject({ bsuc: true })
  // Replacing entry 1 by a few characters has freed almost 1 MB, so the save refused above now
  // succeeds. The order of these calls matters.
  expect(await call(name, valuesOf('new'), wufang)).toMatchObject({ bsuc: true })
})

const place = { target: 'news', keyid: '2' }
it.each([
  ['sysrun_savecomment', { comment: { ccontent: 'a', ctarget: 'news', csourceid: '2' } }],
  ['sysrun_savedatatag', { data: { ctarget: 'news', ckeyid: '2', ctagcode: 'a' } }],
  ['sysrun_savemystore', place],
  ['sysrun_support', place],
  ['sysrun_savecount', { ...place, logtype: 'write' }],
  ['SendWxMessage', { usercode: 'sunyue', msg: 'a' }],
])('takes only so much a day in %s', async (name, values) => {
  const now = new Date()
  // Passes a time 24 hours ahead to `countWritten` instead of waiting. It runs first because the
  // cases share wufang and the one before may have used up the day, and again later to show that
  // writing goes on.
  const waitADay = () => countWritten('wufang', new Date(now.getTime() + 86_400_000), 0)
  waitADay()
  // Brings wufang to the limit in one step, where requests would take thousands of writes.
  countWritten('wufang', now, 0, 10_000)
  expect((await call(name, values, wufang)).msg).toContain('请明天再继续')
  expect(await call(name, values, chenhai)).toMatchObject({ bsuc: true })
  waitADay()
  expect(await call(name, values, wufang)).toMatchObject({ bsuc: true })
})

it('ends the tags of a record, which everybody reads', async () => {
  const tag = (ctagcode: string) =>
    call('sysrun_savedatatag', { data: { ctarget: 'news', ckeyid: '3', ctagcode } })
  // Fills the record with the tags 1 to 200. A new tag is then one too many, while 200 is there
  // already and may be saved again.
  server.db.run(`insert into record_tags select 'news', '3', value, '', '' from generate_series(1, 200)`)
  expect((await tag('new')).msg).toContain('最多 200 条')
  expect(await tag('200')).toMatchObject({ bsuc: true })
})

it('analyses no column of very long texts', async () => {
  // The rows are stored under the guid `g`, by which the analysis then asks for them as its
  // `flag`.
  await call('Sysrun_savemddata', { guid: 'g', data: [{ a: long(300_000) }, { a: long(300_001) }] })
  expect((await server.ask('analysereport', { flag: 'g' }, sunyue)).body).toContain('文字太长')
})

it('prints no record that is full of signs to escape', async () => {
  // In HTML an ampersand becomes the five characters of its entity, so 400,000 of them grow to
  // 2,000,000 on the page.
  server.db.run(
    `insert into vo_order (keyid, ccode, cmemo) values ('signs', 'signs', ?)`,
    '&'.repeat(400_000),
  )
  await call('sysrun_saveprintvoucherkey', { listkey: 'p', printkey: 'signs' })
  const printed = await server.ask('doprint', { type: 'voucherprint', vo: 'order', listkey: 'p' }, sunyue)
  expect(printed.body).toContain('打印内容太多')
})

it('refuses an endless path', async () => {
  // The path has over 6000 characters. Here the HTTP status tells of the refusal, not a message in
  // JSON.
  expect((await server.app.inject(`/zolva/${'a/'.repeat(3000)}`)).statusCode).toBe(414)
})
