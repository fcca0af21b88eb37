import { afterAll, expect, it, vi } from 'vitest'
import { startTestServer } from './testing'

// Encoding megabytes takes seconds on a busy machine.
vi.setConfig({ testTimeout: 60_000 })

const server = startTestServer()
afterAll(server.stop)

const [sunyue, chenhai] = [server.signIn('sunyue'), server.signIn('chenhai')]
async function call(name: string, values: Record<string, unknown>, person = sunyue) {
  const sent = Object.entries(values).map(([key, value]) => [
    key,
    typeof value === 'string' ? value : JSON.stringify(value),
  ])
  const answer = await server.ask(name, Object.fromEntries(sent), person)
  return answer.json<{ bsuc: boolean; msg: string; result: unknown }>()
}
const long = (length: number) => 'x'.repeat(length)

it.each([
  ['sysrun_saveheadhiddenfield', { formid: long(1001), data: ['a'] }, 'formid 太长'],
  ['sysrun_saveheadhiddenfield', { formid: 'order', data: [long(1001)] }, 'data 太长'],
  ['sysrun_saveheadhiddenfield', { formid: 'order', data: [{ toString: 1 }] }, '不是有效的记录'],
  ['sysrun_savevodata', { vo: 'order', head: { keyid: { toString: 1 } } }, '不是有效的记录'],
  [
    'sysrun_savevodata',
    { vo: 'order', head: `{"keyid":${'['.repeat(9000)}${']'.repeat(9000)}}` },
    '不是有效的记录',
  ],
  ['sysrun_savedatatag', { data: { ctarget: 'a', ckeyid: 'b', ctagcode: long(1001) } }, 'ctagcode 太长'],
  ['sysrun_savecirculate', { to: 'admin', formid: 'order', keyid: 'a', memo: long(10_001) }, 'memo 太长'],
  ['sysrun_savetempdata', { formid: 'order', data: { a: long(11e6) } }, '超过 10 MB'],
  ['sysrun_savefiltersolution', { data: { gridkey: 'g', name: long(1.1e6), items: [] } }, '不能超过 1 MB'],
])('refuses too much or no plain data in %s (%#)', async (name, values, message) => {
  expect((await call(name, values)).msg).toContain(message)
})

it.each([
  ['ccode', 1001, '“订单号”太长，最多 1000 个字'],
  ['cmemo', 5_000_001, '“备注”太长'],
])('stores no endless text in the field %s', async (field, length, message) => {
  const head = { ccustomer: 'C0001', [field]: long(length) }
  expect((await call('sysrun_savevodata', { vo: 'order', formid: 'order', head })).msg).toContain(message)
})

it('lists records with endless texts, which can be opened, changed and deleted', async () => {
  server.db.run(`insert into vo_order (keyid, ccode, ddate, zolva_maker, csales, caddress, cmemo)
    select 'long' || value, 'long' || value, '2099-01-01', 'sunyue', 'sunyue', printf('%.6000000c', 'x'),
      printf('%.100000c', 'y') from json_each('[1, 2, 3]')`)
  server.db.run("insert into vb_order_lines (headid) values ('long1')")
  const asked = { typeid: 'order_list', limit: '3' }
  const answer = await server.ask('sysrun_getvolistdata', asked, chenhai)
  const { data } = answer.json<{ data: { caddress: string; cmemo: string }[] }>()
  // The short ones are whole, as pictures have to be, and of the long ones as many as there is room for.
  expect(data.map(({ cmemo }) => cmemo.length)).toEqual([100_000, 100_000, 100_000])
  expect(data.filter(({ caddress }) => caddress.length < 5000)).toHaveLength(2)

  const key = 'long1'
  const open = () =>
    call('sysrun_voucherdata', { formid: 'order', key }) as Promise<{
      result: { data: { head: Record<string, string>[] } }
    }>
  const save = (change: object) =>
    call('sysrun_savevodata', { vo: 'order', formid: 'order', head: { keyid: key, ...change } })
  const [head] = (await open()).result.data.head
  expect(await save({ ...head, ccity: '云砚' })).toMatchObject({ bsuc: true })
  const cut = data.find(({ caddress }) => caddress.length < 6_000_000)?.caddress
  expect((await save({ caddress: cut })).msg).toContain('“送货地址”只有原文的开头部分')
  expect(await save({ caddress: 'short' })).toMatchObject({ bsuc: true })
  expect(await call('sysrun_deletevo', { vo: 'order', key })).toMatchObject({ bsuc: true })
})

it("ends one writer's comments on a record, and not the others'", async () => {
  const say = (ccontent: string, person = sunyue) =>
    call('sysrun_savecomment', { comment: { ccontent, ctarget: 'news', csourceid: '1' } }, person)
  await say(long(11e6))
  expect((await say(long(10e6))).msg).toContain('不能超过 20 MB')
  await say(long(10e6), chenhai)
  expect((await call('sysrun_getcomment', { target: 'news', sourceid: '1' })).result).toHaveLength(2)
})

it('refuses one draft too many, and still changes those that are there', async () => {
  const save = (keyid = '') => call('sysrun_savetempdata', { formid: 'order', keyid, data: {} })
  const { result: id } = await save()
  server.db.run(`with recursive n (n) as (select 1 union all select n + 1 from n where n < 499)
    insert into drafts (id, person, form, content, changed) select n, 'sunyue', 'order', '{}', '' from n`)
  expect((await save()).msg).toContain('最多 500 条')
  expect((await save(String(id))).result).toBe(id)
})

it('analyses no column of very long texts', async () => {
  await call('Sysrun_savemddata', { guid: 'g', data: [{ a: long(300_000) }, { a: long(300_001) }] })
  expect((await server.ask('analysereport', { flag: 'g' }, sunyue)).body).toContain('文字太长')
})

it('prints no record that is full of signs to escape', async () => {
  server.db.run(
    `insert into vo_order (keyid, ccode, cmemo) values ('signs', 'signs', ?)`,
    '&'.repeat(400_000),
  )
  await call('sysrun_saveprintvoucherkey', { listkey: 'p', printkey: 'signs' })
  const printed = await server.ask('doprint', { type: 'voucherprint', vo: 'order', listkey: 'p' }, sunyue)
  expect(printed.body).toContain('打印内容太多')
})

it('refuses an endless path', async () => {
  expect((await server.app.inject(`/zolva/${'a/'.repeat(3000)}`)).statusCode).toBe(414)
})
