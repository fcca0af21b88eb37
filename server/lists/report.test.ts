/*
 * Opens analysis pages through a test server and reads the figures back out of their HTML. Rows
 * get there in two ways: a page sends them, or a list is loaded under a key; a later request names
 * that key and says what to put together. The tests share one server and one database, so each
 * works under keys of its own, and rows that one changes or adds stay for those after it.
 */
import { afterAll, expect, it } from 'vitest'
import { startTestServer } from '../testing'

const server = startTestServer()
const chief = server.signIn('chenhai')
afterAll(server.stop)

const open = (url: string, who = chief) => server.app.inject({ url, headers: who })

it('analyses rows that a page has sent, for their sender alone', async () => {
  // Blanks have no say in what a column is, and "1.5" reads as a figure, so the amounts make a
  // number column in spite of their mixed values. The blank one later adds 0.
  const data = [
    { kind: '<b>', area: '东', amount: '1.5', sys_zolvaguid: 'x' },
    { kind: '<b>', area: '西', amount: 2 },
    { kind: '乙', area: '东', amount: '' },
  ]
  const cols = { kind: { title: '类别' }, area: { title: '地区' }, amount: { title: '金额' } }
  const sent = { data: JSON.stringify(data), cols: JSON.stringify(cols), guid: 'k1' }
  expect((await server.ask('Sysrun_savemddata', sent, chief)).json()).toMatchObject({ bsuc: true })

  const address = '/mdrep/index?flag=k1&vo=1&repcode=lines'
  const { payload } = await open(`${address}&by=kind&across=area&sum=amount`)
  // Takes what follows an opening tag up to the next one; a text inside a span would come out
  // blank.
  const cells = [...payload.matchAll(/<t[dh](?: [^>]*)?>([^<]*)</g)].map(([, text]) => text)
  // Four rows of four cells. 乙 has a row for 东 whose amount is blank, which shows 0, but none for
  // 西, which leaves that cell empty.
  expect(cells).toEqual([
    '类别',
    '东',
    '西',
    '合计',
    '&#60;b&#62;',
    '1.5',
    '2',
    '3.5',
    '乙',
    '0',
    '',
    '0',
    '合计',
    '1.5',
    '2',
    '3.5',
  ])
  // On paper nobody sees the boxes.
  expect(payload.replace(/<[^>]*>/g, '')).toMatch(/列字段: 地区.*求和: 金额/)
  // Sent rows are kept by user and key, so the same key finds nothing for somebody else.
  expect((await open(address, server.signIn('lina'))).payload).toContain('已过期')
})

it('names what is blank, and keeps sheets from reading codes and months as numbers and days', async () => {
  const data = ['2026-10', '', '甲'].map((month, at) => ({ code: `00${at}`, month }))
  const cols = { code: { title: '编码', dbtype: 'text' }, month: { title: '月份', dbtype: 'text' } }
  const sent = { data: JSON.stringify(data), cols: JSON.stringify(cols), guid: 'k2' }
  await server.ask('Sysrun_savemddata', sent, chief)
  const { payload } = await open('/mdrep/index?flag=k2&vo=1&by=code&across=month')
  const mark = ` style="mso-number-format:'\\@'"`
  expect(payload).toContain(`<td${mark}>001</td>`)
  expect(payload).toContain(
    `<th class="number"><span data-text>（空）</span></th><th class="number"${mark}>2026-10</th><th class="number">甲</th>`,
  )
})

it('puts lines of numbers in their order', async () => {
  // As texts, 1,200.00 would come before 999.00, so the order below shows that heads are compared
  // as numbers.
  server.db.run(
    'update vo_order set itotal = case rowid % 4 when 0 then -3 when 1 then -1200.5 when 2 then 999 else 1200 end',
  )
  await server.ask('sysrun_getvolistdata', { typeid: 'order_list', listkey: 'totals' }, chief)
  const { payload } = await open('/mdrep/index?flag=totals&by=itotal')
  const heads = [...payload.matchAll(/<tr><td>([^<]*)</g)].map(([, text]) => text)
  expect(heads).toEqual(['-1,200.50', '-3.00', '999.00', '1,200.00'])
})

it('puts days together by months, which a year has room for', async () => {
  await server.ask('sysrun_getvolistdata', { typeid: 'order_list', listkey: 'months' }, chief)
  const { payload } = await open('/mdrep/index?flag=months&by=csalesname&across=ddate&unit=yyyy-MM')
  const months = [...payload.matchAll(/<th class="number"[^>]*>(\d[^<]*)/g)].map(([, text]) => text)
  const stored = server.db.all<{ month: string }>(
    'select distinct substr(ddate, 1, 7) as month from vo_order order by 1',
  )
  expect(months).toEqual(stored.map(({ month }) => month))
})

it('analyses the rows that a list showed last, all or none', async () => {
  await server.ask('sysrun_getvolistdata', { typeid: 'customer_list', listkey: 'grid', limit: '1' }, chief)
  const address = '/report/AnalyseRep.aspx?queryid=VREP_customer_list&listkey=grid'
  const { payload, statusCode } = await open(address)
  expect(statusCode).toBe(200)
  expect(payload).toContain('<select name="by">')

  // 300,000 customers on top of those already there go past the limit. The list was loaded before
  // they came, but its rows are read anew when the analysis opens.
  server.db.run(`with recursive numbers(n) as (select 1 union all select n + 1 from numbers where n < 300000)
    insert into vo_customer (keyid, ccode) select 'many' || n, 'many' || n from numbers`)
  expect((await open(address)).payload).toContain('数据量过大')
})

it('sums up what only the page can work out, in the rows that its filters leave, however many', async () => {
  const asked = { typeid: 'customer_list', listkey: 'page', analyse: '1', export: '1', cols: 'ccode' }
  await server.ask('sysrun_getvolistdata', asked, chief)
  // These keys belong to no customer. They make the request long, and neither they nor their texts
  // may reach the figures.
  const others = Array.from({ length: 30_000 }, (_, at) => `gone ${at}`)
  const keys = ['customer-8', 'customer-9', ...others]
  const computed = { keys, texts: ['7', '1.5', ...others], isNumber: true }
  const page = {
    listkey: 'page',
    printkey: 'analysis',
    pagerows: JSON.stringify({ total: 2, filter: '城市: 松澜市', rows: keys }),
    shownfields: JSON.stringify([{ field: '', title: '提成', computed }]),
  }
  await server.ask('sysrun_saveprintvoucherkey', page, chief)
  // The page's own columns are found by their place: `page 0` is the first of `shownfields`.
  const { payload } = await open('/mdrep/index?flag=page&repcode=customer_list&by=ccode&sum=page 0')
  expect([...payload.matchAll(/<td class="number">([^<]*)</g)].map(([, text]) => text)).toEqual([
    '7',
    '1.5',
    '8.5',
  ])
  expect(payload).toContain('城市: 松澜市</p>')
})

it('goes on with the rows and columns that an analysis was opened with, whatever its list shows since', async () => {
  const load = (asked: Record<string, string>) =>
    server.ask('sysrun_getvolistdata', { typeid: 'product_list', listkey: 'open', ...asked }, chief)
  await load({ analyse: '1', export: '1', cols: 'ccode,cname' })
  const address = '/mdrep/index?flag=open&repcode=product_list&by=cname'
  const before = (await open(address)).payload
  // The same key now stands for other columns and a filter; the opened analysis must not follow.
  await load({ selfields: 'ccode,cname,iprice', filterval: 'P0101' })
  expect((await open(address)).payload).toBe(before)
})

it('keeps analyses of one list apart, and names their filters', async () => {
  const address = '/mdrep/index?flag=two&repcode=product_list'
  const analyse = async (filterval: string) => {
    const filtermemo = server.cipher.encode(`编码: ${filterval}`)
    const asked = { typeid: 'product_list', listkey: 'two', analyse: '1', export: '1', filterval, filtermemo }
    await server.ask('sysrun_getvolistdata', asked, chief)
    const { payload } = await open(address)
    expect(payload).toContain(`编码: ${filterval}</p>`)
    // The page carries its `own` name in a hidden input; sent back, it leads to these rows and not
    // to the latest under the key.
    return `${address}&own=${encodeURIComponent(/name="own" value="([^"]*)"/.exec(payload)?.[1] ?? '')}&by=ccode`
  }
  const first = await analyse('P0101')
  // An `own` name ends in the milliseconds at which its list was seen. Two loads within one
  // millisecond would share it and could not be told apart.
  await new Promise((done) => setTimeout(done, 2))
  await analyse('P0102')
  const { payload } = await open(first)
  expect([payload.includes('<td>P0101<'), payload.includes('<td>P0102<')]).toEqual([true, false])
})
