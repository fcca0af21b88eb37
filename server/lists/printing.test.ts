/*
 * Prints lists and chosen records on a test server and looks at the pages that come back. A print
 * takes two steps: one request leaves rows, keys or columns with the server under a listkey, and a
 * second opens the print address with the same listkey. So the order of the two matters, and so
 * does who asks. The tests share one database and change its records, so values set in one can
 * still be there in the next.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, expect, it, vi } from 'vitest'
import { Refused } from '../core/refusal'
import { storeFormFile } from '../setup/form-files'
import { startTestServer } from '../testing'

const server = startTestServer()
const chief = server.signIn('chenhai')
afterAll(server.stop)

const open = (address: string, who = chief) => server.app.inject({ url: address, headers: who })

it('prints the rows that a list showed last', async () => {
  // The name holds markup to show that paper gets it as text.
  server.db.run("update vo_customer set cname = '<b>甲</b>' where ccode = 'C0001'")
  server.db.run("update vo_customer set icredit = 1234.567 where ccode = 'C0001'")
  const columnwords = JSON.stringify({ icredit: { digits: 2 } })
  server.db.run("update vo_customer set icredit = 1 where ccode = 'C0002'")
  const summed = { summarytype: 'server', summarycols: 'icredit' }
  const selfields = 'ccode,cname,icredit'
  // The limit of one row is for the page on the screen; the print below still has both customers.
  const asked = { typeid: 'customer_list', listkey: 'grid', limit: '1', selfields, columnwords, ...summed }
  // The condition is sent in the encoded form that the server's own cipher makes, not as plain
  // SQL.
  const lockwhere = server.cipher.encode(`ccode in ('C0001', 'C0002')`)
  await server.ask('sysrun_getvolistdata', { ...asked, lockwhere }, chief)
  const address =
    '/sysplat/doprint.aspx?type=listprint&listcode=customer_list&cellid=landscape&listkey=grid&pdf=0'
  const { payload } = await open(address)
  expect(payload).toContain('A4 landscape')
  expect(payload).toContain('&#60;b&#62;甲')
  expect(payload).toContain('>1,234.57<')
  // The sum is made of the stored numbers, 1234.567 + 1 = 1235.567, and rounded afterwards to the
  // two digits of the column.
  expect(payload).toContain('合计</td><td></td><td class="number">1,235.57</td>')
  // Three columns in two rows and the line of sums make nine cells.
  expect(payload.match(/<td/g)).toHaveLength(9)
  // What the list showed was kept for the chief, so the same address tells another user that it
  // has expired.
  expect((await open(address, server.signIn('lina'))).payload).toContain('已过期')
})

it('prints the rows that the filters of a page leave, with the columns that its scripts fill', async () => {
  const selfields = 'ccode,icredit'
  const asked = { typeid: 'customer_list', listkey: 'page', selfields, limit: '1' }
  await server.ask('sysrun_getvolistdata', { ...asked, summarytype: 'server', summarycols: 'icredit' }, chief)
  // The rows are printed in the order sent here, customer 9 before customer 3. The key gone
  // belongs to no record and leaves no line, which fits the total of 2.
  const page = {
    total: 2,
    filter: '城市: 松澜市',
    rows: ['customer-9', 'customer-3', 'gone'],
  }
  // Texts belong to the keys at the same place: 1,234.5 goes to customer-9. They come from the
  // browser, so their markup has to be escaped like that of stored values.
  const computed = {
    keys: ['customer-9', 'customer-3', 'gone'],
    texts: ['1,234.5', '<b>', '7'],
    isNumber: true,
  }
  // A column without a field is one that a script fills. An empty title leaves the column its
  // usual name, as 客户编码 for ccode.
  const shownfields = JSON.stringify([
    { field: 'ccode', title: '' },
    { field: '', title: '<含税>', computed },
    { field: 'icredit', title: '' },
  ])
  const sent = { listkey: 'page', printkey: 'list', pagerows: JSON.stringify(page), shownfields }
  expect((await server.ask('sysrun_saveprintvoucherkey', sent, chief)).json()).toMatchObject({
    result: 'rows',
  })
  const { payload } = await open('/plat/doprint?type=listprint&listcode=customer_list&listkey=page')
  const cells = [...payload.matchAll(/<t[hd]\b[^>]*>([^<]*)</g)].map(([, text]) => text)
  expect(cells.slice(0, 4)).toEqual(['客户编码', '&#60;含税&#62;', '信用额度', 'C0009'])
  expect(cells.slice(4, 9)).toEqual(['1,234.5', expect.anything(), 'C0003', '&#60;b&#62;', expect.anything()])
  // After three titles and two rows of three cells, the three cells left are the line of sums.
  expect(cells.slice(9)).toHaveLength(3)
  expect(payload).toContain('城市: 松澜市')
})

it('shows dots in lists, on the page and on paper, where a form does', async () => {
  const list = [{ type: 'text', field: 'cphone', options: { showpwd: true } }]
  const datasets = [
    { kind: 'datamodel' as const, code: 'customer', model: 'customer' },
    { kind: 'datalist' as const, code: 'rows', list: 'customer_list' },
  ]
  // The form marks the phone as hidden and shows the list of customers. The request for the list
  // below doesn't name this form, and the dots are expected all the same.
  storeFormFile(server.db, 'callers', { title: '来电', datasets, design: { form: {}, list } })
  server.db.run("update vo_customer set cphone = '13800138000' where ccode = 'C0001'")
  const asked = { typeid: 'customer_list', listkey: 'calls', selfields: 'ccode,cphone', filterval: 'C0001' }
  await server.ask('sysrun_getvolistdata', asked, chief)
  const { payload } = await open('/plat/doprint?type=listprint&listcode=customer_list&listkey=calls')
  expect(payload).toContain('>••••••<')
  expect(payload).not.toContain('13800138000')
  // The form's data name the hidden field too, so the page can know which column to show as dots.
  const { result } = (await server.ask('sysrun_formdata', { formid: 'callers' }, chief)).json<{
    result: string
  }>()
  expect(result).toContain('"secret":["cphone"]')
})

/**
 * Leaves the keys with the server and then opens the page that prints them. The listkey is the
 * same in each call, so one print has to end before the next begins.
 */
async function print(printkey: string, vo = 'customer', words = {}, formid = '') {
  const sent = { listkey: 'voprint_1', printkey, columnwords: JSON.stringify(words), formid }
  await server.ask('sysrun_saveprintvoucherkey', sent, chief)
  return open(`/plat/doprint?type=voprint&vo=${vo}&cellid=portrait&listkey=voprint_1`)
}

it('prints the chosen records', async () => {
  const { payload } = await print('customer-2,customer-3')
  expect(payload.match(/<article>/g)).toHaveLength(2)
  expect(payload).toContain('C0003')
  // A chosen record that is gone refuses the whole print, unlike a list, which just goes on
  // without the row.
  expect(await print('customer-2,gone')).toMatchObject({ statusCode: 400, payload: '这张客户已被删除' })
})

it('prints values as forms show them', async () => {
  // A name of this kind in a text field stands for a stored file. As it ends in .png and the chief
  // may read it, paper shows the picture in place of the name.
  const stored = `${randomUUID()}.png`
  server.db.run(
    `insert into files (id, stored_name, name, size, model, record_key, maker, created)
     values ('picture', ?, 'a.png', 1, 'gallery', '', 'chenhai', '')`,
    stored,
  )
  // The select takes its names from a query of the form, which calls the stored 7 七号仓库.
  const options = { bremote: '1', datasource: 'places', valuename: 'id', labelname: 'name' }
  storeFormFile(server.db, 'places', {
    title: '地点',
    datasets: [
      { kind: 'datamodel', code: 'gallery', model: 'gallery' },
      { kind: 'userdef', code: 'places', sql: ["select 7 as id, '七号仓库' as name"] },
    ],
    design: {
      form: {},
      list: [
        { type: 'select', field: 'textarea_filled', options },
        { type: 'text', field: 'text_readonly', options: { showpwd: true } },
      ],
    },
  })
  const values = {
    select_filled: 'east',
    textarea_filled: '7',
    richtext_filled:
      '<p>1 &lt; 2</p><img onerror="x()" src="data:image/png;base64,AA=="><table><tr><td>7</td><td><br></td><td>8</td></tr></table>',
    text_filled: stored,
    cascader_filled: '[["东部","江苏"],["西部"]]',
    cascader_readonly: '["32","3205"]',
    checkboxgroup_filled: 'east,新区',
    text_readonly: '6222-0212',
    rate_filled: 4.6,
    slider_filled: 33.5,
  }
  const names = Object.keys(values)
  // The values go into the gallery without a condition, so it doesn't matter which record's key is
  // read next.
  server.db.run(
    `update vo_gallery set ${names.map((name) => `${name} = ?`).join()}`,
    ...Object.values(values),
  )
  const key = server.db.one<{ keyid: string }>('select keyid from vo_gallery')?.keyid ?? ''
  // On a busy machine each query takes two seconds.
  const { read } = server.db.queries
  // The real read was taken out before the spy replaced it, so the mock doesn't call itself.
  // Queries that allow less than 2000 ms are refused as if they had run out of time; those without
  // a limit go through.
  vi.spyOn(server.db.queries, 'read').mockImplementation(async (person, query, limits) =>
    (limits?.mostTime ?? Infinity) < 2000 ? Promise.reject(new Refused('')) : read(person, query, limits),
  )
  // The code is the whole stored text of the cascader, brackets and quotes included, not one code
  // for each level.
  const choices = [{ code: values.cascader_readonly, name: '江苏 / 苏州' }]
  // Of the formatted text only lines and pictures are left: the picture loses its onerror, and the
  // empty table cell keeps its place between the bars.
  const { payload } = await print(key, 'gallery', { cascader_readonly: { choices } })
  for (const shown of [
    '华东',
    '东部 / 江苏、西部',
    '>江苏 / 苏州<',
    '>新区<',
    '>••••••<',
    '>4.6<',
    '>33.5<',
    '>1 &#60; 2\n<img src="data:image/png;base64,AA==" alt="">',
    '>7 |  | 8<',
    `<img src="/plat/storedfile?name=${stored}" alt="a.png">`,
  ])
    expect(payload).toContain(shown)
  expect(payload).not.toContain(values.text_readonly)
  // The record's number stands there as a text, too.
  expect(payload).toMatch(/<svg class="code" viewBox="0 0 21 21"><path d="M0 0h1v1h-1z/)
  // This print names the form, so the 7 gets its name from the form's query.
  expect((await print(key, 'gallery', {}, 'places')).payload).toContain('七号仓库')
})

it('prints what the form shows, in its words and with its sums, and no other field', async () => {
  // Titles stand in dt for the fields of a record and in th for the columns of its lines.
  const titlesIn = (payload: string) =>
    [...payload.matchAll(/<(?:dt|th)\b[^>]*>([^<]*)</g)].map(([, title]) => title)
  const own = titlesIn((await print('order-33', 'order')).payload)
  expect(own).toContain('审批状态')
  expect(own).not.toContain('已收款')
  server.db.run("update vb_order_lines set iquantity = 1200 where headid = 'order-33'")
  const { payload: lines } = await print('order-33', 'order')
  // 13,318.33 is no multiple of 1,200, so the sum belongs to another column than the quantity.
  expect(lines).toMatch(/class="number[^>]*>1,200<.*合计<\/td>.*class="number">13,318\.33</s)

  // A name that ends in the dot stands for a filled column in the table of lines, and its keys are
  // those of lines, not of orders.
  const shownfields = [
    { field: 'ccode', title: '单号' },
    { field: 'order_lines.', title: '折后', computed: { keys: ['127'], texts: ['八折'], isNumber: false } },
    { field: 'order_lines.cproduct', title: '货号' },
  ]
  const fields = {
    listkey: 'p',
    printkey: 'order-33',
    formid: 'order',
    shownfields: JSON.stringify(shownfields),
  }
  await server.ask('sysrun_saveprintvoucherkey', fields, chief)
  const { payload } = await open('/plat/doprint?type=voprint&vo=order&cellid=portrait&listkey=p')
  expect(titlesIn(payload)).toEqual(['单号', '折后', '货号'])
  // The filled text stands right before the product of the same line, which shows that key 127 was
  // matched.
  expect(payload).toMatch(/八折<\/td><td\b[^>]*>P2403</)
})

it('prints a record whose photos are longer than any text', async () => {
  // Three fields hold this photo, which makes about 7.5 million letters in one record.
  const photo = `data:image/png;base64,${'A'.repeat(2_500_000)}`
  const [{ keyid = '' } = {}] = server.db.all<{ keyid: string }>('select keyid from vo_gallery')
  server.db.run(
    'update vo_gallery set text_filled = ?, text_empty = ?, textarea_filled = ? where keyid = ?',
    photo,
    photo,
    photo,
    keyid,
  )
  const { statusCode, payload } = await print(keyid, 'gallery')
  // Three whole photos split the page into four pieces; a photo that was cut would leave fewer.
  expect([statusCode, payload.split(photo).length]).toEqual([200, 4])
})
