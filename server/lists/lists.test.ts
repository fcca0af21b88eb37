/*
 * Tests the list operation from the request to the rows, sums, exports and refusals that come
 * back. Most tests go through the list helper, which asks as one signed-in salesman, and compare
 * the answer with a query run directly on the same database. Server, database and stored forms are
 * shared by the tests, so those that add rows or forms which would change later counts or rights
 * take them away again. A few tests call the condition builders directly and run the SQL they
 * return on a single made-up row.
 */
import { afterAll, expect, it, onTestFinished } from 'vitest'
import type { FilterMeaning } from '../../common/wire/filter-values'
import { companyOf } from '../company/company'
import { readCondition, sharingOf, whereOf } from '../company/where'
import { demoCompany } from '../demo'
import { storeFormFile } from '../setup/form-files'
import { formsOf } from '../rights/stored-forms'
import { startOddServer, startTestServer } from '../testing'

const server = startTestServer()
/**
 * Tests delete their forms here again, because a stored form can open a list to people or change
 * how a field is filtered.
 */
const forms = formsOf(server.db)
const salesman = server.signIn('lina')
afterAll(server.stop)

type Rows = Record<string, unknown>[]
interface ListReply {
  bsuc: boolean
  msg: string
  data: Rows
  summary: Record<string, number>
  totalCount: number
  guidname: string
}

/**
 * Asks for five rows unless told otherwise. The condition has to be encoded with the server's
 * cipher, as the operation decodes it before reading it; it stands last, so nothing in the other
 * parameters replaces it.
 */
async function list(typeid: string, asked: Record<string, string> = {}, lockwhere = ''): Promise<ListReply> {
  const sent = { typeid, limit: '5', ...asked, lockwhere: server.cipher.encode(lockwhere) }
  return JSON.parse((await server.ask('sysrun_getvolistdata', sent, salesman)).payload) as ListReply
}

it.each([...demoCompany.lists.values(), ...demoCompany.refers.values()])(
  'has the fields that $name names',
  ({ fields, sql }) => {
    // A view cannot have bound parameters, so each becomes an empty text. Only the column names
    // matter here, not the rows.
    const query = sql.replace(/:[a-z_]+/g, "''")
    server.db.script(`create temp view fields_of_list as select * from ${query}`)
    const found = server.db.all<{ name: string }>(`select name from pragma_table_info('fields_of_list')`)
    // The next list creates a view of the same name.
    server.db.script('drop view fields_of_list')
    // The query may give more columns than the list names, but none of the named ones may be
    // missing.
    expect(found.map(({ name }) => name)).toEqual(expect.arrayContaining([...fields.keys()]))
  },
)

it('shows what was entered last first, unless it has an order of its own', async () => {
  const odd = startOddServer()
  const codes = async (sort = '') => {
    const reply = await odd.ask('sysrun_getvolistdata', { typeid: 'place_list', sort }, odd.signIn('bo'))
    return reply.json<ListReply>().data.map(({ code }) => code)
  }
  expect(await codes()).toEqual(['D1', '11', '10', '1'])
  // Of those without beds the first comes first, as the order goes up.
  expect(await codes('[{"property":"children","direction":"asc"}]')).toEqual(['11', 'D1', '1', '10'])
  await odd.stop()
})

// These names are also those of columns that SQLite's json_each returns, so a field called like
// this must still be read from the row itself.
it.each(['key', 'value', 'type'])('finds one of several choices in a field called "%s"', (name) => {
  const { text, values } = sharingOf({ name, title: '', type: 'list' }, ['b', 'x'])
  const rows = `(select 'a,b' as "${name}" union select 'ab')`
  // The row 'a,b' shares the choice b with what is asked. 'ab' contains the letter too, but is one
  // choice of another name, so it must not be found.
  expect(server.db.all(`select * from ${rows} where ${text}`, ...values)).toEqual([{ [name]: 'a,b' }])
})

it('is for those who may open a form that shows it', async () => {
  const datasets = [{ kind: 'datalist', code: 'own', list: 'order_line_list' } as const]
  const form = { title: '明细', datasets, design: { form: {}, list: [] } }
  // The list is opened by the forms that show it: while the only such form is for designers, the
  // salesman is refused. Storing it again under the same name without that right lets him in.
  storeFormFile(server.db, 'lines', { ...form, rights: 'designer' })
  expect(await list('order_line_list')).toMatchObject({ bsuc: false, msg: '没有查看这个列表的权限' })
  storeFormFile(server.db, 'lines', form)
  expect((await list('order_line_list')).data).toHaveLength(5)
  forms.delete('lines')
})

it('tells strangers only what an open page names, whatever they ask by', async () => {
  const datasets = [{ kind: 'datalist', code: 'own', list: 'order_list' } as const]
  // The page names two fields by its columns and a third by its filter input.
  const controls = [
    { type: 'tableview', datasource: 'order_list', cols: [{ field: 'ccode' }, { field: 'itotal' }] },
    { type: 'text', field: 'ccustomername_own', isfilter: true },
  ]
  // The script names no field itself. It calls openAmount, which calls owed, which reads itotal
  // and ireceived, so ireceived has to reach the visitor through two functions.
  const design = { form: { started: 'openAmount(this.form.remotedata.own)' }, list: controls }
  const { functions } = companyOf(server.db)
  functions.push({ cfunname: 'openAmount', cpara: 'rows', cbody: 'return rows.map(owed)' })
  functions.push({ cfunname: 'owed', cpara: 'row', cbody: 'return row.itotal - row.ireceived' })
  // Takes off the two functions just added, also when the test fails. They must still be the last
  // two by then.
  onTestFinished(() => void functions.splice(-2))
  storeFormFile(server.db, 'wall', { title: '墙', rights: 'open', datasets, design })
  const ask = async (asked: Record<string, string>, lockwhere = ''): Promise<ListReply> => {
    const sent = {
      typeid: 'order_list',
      formid: 'wall',
      ...asked,
      lockwhere: server.cipher.encode(lockwhere),
    }
    return (await server.ask('sysrun_getvolistdata', sent)).json()
  }
  // The key comes along although the page does not name it, because the list needs it to identify
  // its rows.
  const shown = ['ccode', 'ccustomername', 'ireceived', 'itotal', 'keyid']
  // The salesman sees the whole row, which gives the test a real phone number that visitors must
  // not be able to confirm.
  const [row = {}] = (await list('order_list', { selfields: '*' })).data
  const sums = { summarytype: 'server', summarycols: 'itotal,idiscount' }
  const { data, totalCount, summary } = await ask({ selfields: '*', ...sums })
  expect(Object.keys(data[0] ?? {}).sort()).toEqual(shown)
  // The discount is not named by the page, so its sum is left out and not refused.
  expect(Object.keys(summary)).toEqual(['itotal'])
  const phone = String(row.cphone)
  // Sorting or a condition by a hidden field is refused, while a filter value for one is ignored
  // and leaves the count as it was. A search does not look into it and finds nothing. Otherwise
  // the order or count of the rows would tell what the field holds.
  expect(await ask({ sort: '[{"property":"cphone"}]' })).toMatchObject({ bsuc: false })
  expect(await ask({}, `cphone = '${phone}'`)).toMatchObject({ bsuc: false })
  expect(await ask({ cphone: phone })).toMatchObject({ totalCount })
  expect(await ask({ filterval: phone })).toMatchObject({ totalCount: 0 })
  // The customer name belongs to the page's filter input, so this filter does work.
  expect((await ask({ ccustomername: String(row.ccustomername) })).totalCount).toBeLessThan(totalCount)
  forms.delete('wall')
})

it('gives one page of a filtered and sorted list with its sums', async () => {
  const asked = {
    start: '5',
    selfields: 'ccode,itotal,no_such_column',
    sort: '[{"property":"itotal","direction":"desc"}]',
    summarytype: 'server',
    summarycols: 'itotal',
  }
  // The condition comes with a table prefix, N before its texts and slashes in its dates, while
  // the stored days have dashes.
  const { data, summary, totalCount } = await list(
    'order_list',
    asked,
    `m.ddate between N'2025/03/01' and N'2025/03/31'`,
  )
  // Orders of equal totals follow by key, downwards. Without this second order the expected page
  // could differ from the given one.
  const all = server.db.all<{ itotal: number }>(
    "select itotal from vo_order where ddate like '2025-03-%' order by itotal desc, keyid desc",
  )
  // The unknown column is dropped without a refusal, and the key is added.
  expect(Object.keys(data[0] ?? {}).sort()).toEqual(['ccode', 'itotal', 'keyid'])
  // Start 5 with the helper's limit of 5 gives the sixth to the tenth row, hence the slice from 5
  // to 10.
  expect(data.map((row) => row.itotal)).toEqual(all.slice(5, 10).map((row) => row.itotal))
  expect(totalCount).toBe(all.length)
  expect(summary.itotal).toBeCloseTo(all.reduce((sum, row) => sum + row.itotal, 0))
})

it('rounds sums as cells do', async () => {
  // In decimals the product is 0.525, which a binary number cannot hold exactly. The sum must
  // still come as 0.53.
  server.db.run("insert into vo_order (keyid, ccode, itotal) values ('half', 'half', 1.5 * 0.35)")
  const { summary } = await list(
    'order_list',
    { summarytype: 'server', summarycols: 'itotal' },
    "ccode = 'half'",
  )
  expect(summary).toEqual({ itotal: 0.53 })
  server.db.run("delete from vo_order where keyid = 'half'")
})

it('gives a long page whole and in order', async () => {
  const datasets = [{ kind: 'datalist', code: 'own', list: 'order_line_list' } as const]
  storeFormFile(server.db, 'lines', { title: '明细', datasets, design: { form: {}, list: [] } })
  // Repeats the character a thousand times in each line, so that the answer becomes long.
  server.db.run("update vb_order_lines set cmemo = printf('%.1000c', '注')")
  // The limit lies above the 5000 rows from which the operation waits for its turn before it
  // reads.
  const { data } = await list('order_line_list', { limit: '100000', sort: '[{"property":"linekey"}]' })
  forms.delete('lines')
  expect(data).toMatchObject(server.db.all('select linekey, cmemo from vb_order_lines order by linekey'))
})

// Each pair has a condition as clients write it and the SQLite condition that must count the same
// customers. An empty text asked of a number means null, a day before another leaves out empty
// days, and "not equal" also holds for null. Backslash and underscore stand for themselves in a
// pattern, as do characters in brackets, so those rows expect no customer.
it.each([
  [`ccode = 'C0001'`, `ccode = 'C0001'`],
  [`{ICREDIT} >= N'50000' and bactive = 'true'`, 'icredit >= 50000 and bactive = 1'],
  [`icredit is null or icredit = ''`, 'icredit is null'],
  [`icredit like '5%'`, `cast(cast(icredit as integer) as text) like '5%'`],
  [`dsince < '2018/1/1'`, `dsince <> '' and dsince < '2018-01-01'`],
  [`dsince like '2023/06%'`, `dsince like '2023-06%'`],
  [`cname like '%\\%' or ccity like '_%'`, '0'],
  [`cname like '%[%]%' or ccity like '[_]%' or ctrade like '%[[]%'`, '0'],
  [`not (clevel in ('A', 'B') or clevel != 'C')`, `clevel = 'C'`],
  ['icredit != 50000 and not icredit = 30000', 'icredit is null or icredit not in (50000, 30000)'],
  ['false', '0'],
])('filters by %s', async (condition, sql) => {
  const wanted = server.db.one<{ count: number }>(`select count(*) as count from vo_customer where ${sql}`)
  expect((await list('customer_list', {}, condition)).totalCount).toBe(wanted?.count)
})

it('finds a choice among several', async () => {
  const count = (sql: string) =>
    server.db.one<{ count: number }>(`select count(*) as count from vo_order where ${sql}`)?.count
  // An order can hold several services in one text.
  const among = "instr(cservices, 'install') > 0"
  // Without an order that has this service beside others, plain equality would pass the test as
  // well.
  expect(count(`${among} and cservices <> 'install'`)).toBeGreaterThan(0)
  expect((await list('order_list', {}, "cservices = 'install'")).totalCount).toBe(count(among))
  // "Not equal" must be the exact opposite: an order with this service among others is left out.
  expect((await list('order_list', {}, "cservices != 'install'")).totalCount).toBe(count(`not ${among}`))
})

it('filters by what filter inputs give for its fields', async () => {
  const order =
    server.db.one<Record<string, string>>("select * from vo_order where ctypecode = 'sample'") ?? {}
  const { ccode = '', ddate = '', ccustomername = '' } = order
  // The name without its first character must be found as a part, the day as a whole, and the two
  // types as alternatives. The last entry is no field of the list and must not disturb the others.
  const given = { ccustomername: ccustomername.slice(1), ddate, ctypecode: 'project,sample', other: 'x' }
  const { data, totalCount } = await list('order_list', given)
  expect(data.map((row) => row.ccode)).toContain(ccode)
  // Fewer than five shows that the filters narrowed the list and that the order looked for was not
  // merely on a first page.
  expect(totalCount).toBeLessThan(5)
})

it('takes filter values for what they stand for', async () => {
  // The comma and the underscore are there on purpose: one could be taken for a separator of
  // choices, the other for a wildcard.
  server.db.run("update vo_customer set cname = '甲,乙 5_0' where ccode = 'C0001'")
  const total = async (typeid: string, name: string, value: string, meaning: FilterMeaning) =>
    (await list(typeid, { filtervalues: JSON.stringify({ [name]: { value, meaning } }) })).totalCount
  const count = (table: string, sql: string) => server.db.all(`select 1 from ${table} where ${sql}`).length

  const any = (...values: string[]): FilterMeaning => ({ kind: 'any', values })
  expect(await total('customer_list', 'clevel', 'A,B', any('A', 'B'))).toBe(
    count('vo_customer', "clevel in ('A', 'B')"),
  )
  // Choices are compared with the whole value, so a part of the name finds nothing. The next line
  // sends the full name as one choice, whose comma must not split it.
  expect(await total('customer_list', 'cname', '甲', any('甲'))).toBe(0)
  expect(await total('customer_list', 'cname', '甲,乙 5_0', any('甲,乙 5_0'))).toBe(1)
  expect(await total('customer_list', 'cname', '甲,乙 5_0', { kind: 'text' })).toBe(1)
  // As a wildcard, the underscore would match the comma in the name and find this customer.
  expect(await total('customer_list', 'cname', '甲_乙', { kind: 'text' })).toBe(0)
  expect(await total('customer_list', 'icredit', '50000,30000', any('50000', '30000'))).toBe(
    count('vo_customer', 'icredit in (50000, 30000)'),
  )
  // A form that edits the name by a group of checkboxes makes it a field of several choices. The
  // same question that found nothing above then finds the customer, as '甲' is one of the two parts
  // around the comma.
  storeFormFile(server.db, 'several', {
    title: '客户卡片',
    datasets: [{ kind: 'datamodel', code: 'customer', model: 'customer' }],
    design: { form: {}, list: [{ type: 'checkboxgroup', field: 'cname', options: {} }] },
  })
  onTestFinished(() => void forms.delete('several'))
  expect(await total('customer_list', 'cname', '甲', any('甲'))).toBe(1)

  // The value sent with it is only the first day; the days in the meaning decide, so all of March
  // is counted.
  const march: FilterMeaning = { kind: 'days', from: '2025/03/01', to: '2025/03/31' }
  expect(await total('order_list', 'ddate', '2025/03/01', march)).toBe(
    count('vo_order', "ddate like '2025-03-%'"),
  )
})

it('gives the orders from one day to another, both included', async () => {
  const count = (sql: string) => server.db.all(`select 1 from vo_order where ${sql}`).length
  const total = async (given: Record<string, string>) => (await list('order_list', given)).totalCount
  expect(await total({ dfrom: '2025/03/03', dto: '2025/03/28' })).toBe(
    count("ddate between '2025-03-03' and '2025-03-28'"),
  )
  // An empty first day leaves the range open at that end.
  expect(await total({ dfrom: '', dto: '2025/03/28' })).toBe(count("ddate <= '2025-03-28'"))
})

it('takes a day for all its times', () => {
  const fields = new Map([['dsent', { name: 'dsent', title: '', type: 'datetime' } as const]])
  // Compared as plain text, '2025-03-01 14:00:00' is neither equal to '2025-03-01' nor below it,
  // so each of these would miss the afternoon of that day.
  for (const condition of [
    "dsent = '2025/3/1'",
    "dsent in ('2025/3/1', '2025/3/2')",
    "dsent <= '2025/3/1'",
  ]) {
    const { text, values } = whereOf([readCondition(condition)], fields)
    const rows = server.db.all(
      `select 1 from (select '2025-03-01 14:00:00' as dsent) where ${text}`,
      ...values,
    )
    // The condition is passed along so that a failure tells which one it was.
    expect(rows, condition).toHaveLength(1)
  }
})

it('finds computed numbers by what is shown of them, and stored ones as before', () => {
  const fields = new Map([['total', { name: 'total', title: '', type: 'number', precision: 2 } as const]])
  // Puts the number, written as SQL, into a single row and tells whether the condition keeps it.
  const meets = (total: string, condition: string) => {
    const { text, values } = whereOf([readCondition(condition)], fields)
    return server.db.all(`select 1 from (select ${total} as total) where ${text}`, ...values).length === 1
  }
  const conditions = [
    '= 435',
    '>= 435.00',
    'between 435 and 436',
    '!= 435',
    '< 435',
    '> 434.99',
    'in (1, 435)',
  ]
  // In binary numbers 4.35 * 100 comes out just below 435, though two decimals show 435.00. Both
  // values must give the same answers, so "= 435" holds and "< 435" does not.
  for (const total of ['4.35 * 100', '435.0'])
    expect(conditions.map((one) => meets(total, `total ${one}`))).toEqual([
      true,
      true,
      true,
      false,
      false,
      true,
      true,
    ])
  // The bound itself is not rounded: if 435.005 became 435.01, the last condition would fail for a
  // value shown as 435.01.
  expect(['> 435', '= 435.01', '> 435.005'].map((one) => meets('435.01', `total ${one}`))).not.toContain(
    false,
  )
})

it('searches every text field as it is typed', async () => {
  // The blanks around the text do not count.
  const { data, totalCount } = await list('customer_list', { filterval: ' 云砚市 ' })
  expect(data[0]).toMatchObject({ ccode: 'C0001', dsince: '2016/01/01' })
  expect(totalCount).toBe(
    server.db.all("select 1 from vo_customer where cname || ccity like '%云砚市%'").length,
  )
  // A percent sign is searched for as a character; as a wildcard it would find all customers.
  expect((await list('customer_list', { filterval: '%' })).totalCount).toBe(0)
})

// Each case must come back as a readable refusal and not as a database error. They cover unknown
// fields and lists, text after the end of a condition (the word union begins at character 13),
// values of the wrong kind such as 30 February, and conditions or patterns that are too long.
it.each([
  ['customer_list', {}, 'password = 1', '没有字段[password]'],
  ['customer_list', {}, `ccode = '1' union select`, '第 13 个字符'],
  ['customer_list', {}, `icredit > 'many'`, '不是数字'],
  ['customer_list', {}, `dsince > '2026/02/30'`, '不是日期'],
  ['customer_list', {}, Array(600).fill('icredit = 1').join(' or '), '条件太多'],
  ['customer_list', {}, `icredit in (${Array(30_000).fill(1).join()})`, '条件太长'],
  ['customer_list', { sort: '[{"property":"keyid; drop table people"}]' }, '', '没有字段'],
  ['customer_list', {}, `cname like '%${'长'.repeat(20_000)}%'`, '查询内容太长'],
  ['customer_list', {}, `cname like '%a\0b%'`, '空字符'],
  ['people', {}, '', '不存在'],
])('refuses to give %s by %j', async (name, asked, condition, message) => {
  expect(await list(name, asked, condition)).toMatchObject({
    bsuc: false,
    msg: expect.stringContaining(message),
  })
})

it('exports what was seen last, to the one who saw it', async () => {
  const { default: excel } = await import('exceljs')
  // The leading blank and the markup characters must come out of the workbook's XML unchanged.
  server.db.run("update vo_customer set ccontact = ' <&amp;', bactive = 0 where ccode = 'C0001'")
  const asked = { listkey: 'grid-1', export: '1', cols: 'ccode,dsince,icredit,bactive,ccontact' }
  const { guidname } = await list('customer_list', asked, `clevel = 'A'`)
  const cols = encodeURIComponent(server.cipher.encode(asked.cols))
  // The first address uses the key made for this export, the second the grid's own key. Both lead
  // to the same list as seen, since the operation keeps it under each.
  const addresses = [
    `/file/DownList?filename=x&date=x&guid=${guidname}`,
    `/sysplat/Download.aspx?type=list&pdf=0&id=customer_list&listkey=grid-1&cols=${cols}`,
  ]
  for (const url of addresses) {
    const answer = await server.app.inject({ url, headers: salesman })
    const book = new excel.Workbook()
    // The copy gets a buffer of its own; that of a Node buffer can be larger than the payload.
    await book.xlsx.load(Uint8Array.from(answer.rawPayload).buffer)
    const sheet = book.worksheets[0]
    // ExcelJS counts cells from 1, so the first entry of the values is empty.
    expect(sheet?.getRow(1).values).toEqual([undefined, '客户编码', '合作日期', '信用额度', '启用', '联系人'])
    expect(sheet?.getRow(2).values).toEqual([
      undefined,
      'C0001',
      new Date('2016-01-01'),
      50000,
      '否',
      ' <&amp;',
    ])
    expect(sheet?.getCell('B2').numFmt).toBe('yyyy-mm-dd')
    // One row of headings and all customers of the level, not just the five of the page.
    expect(sheet?.rowCount).toBe(1 + server.db.all("select 1 from vo_customer where clevel = 'A'").length)
    // What was seen is kept by user, so someone else finds nothing under the same address.
    expect((await server.app.inject({ url, headers: server.signIn('chenhai') })).statusCode).toBe(400)

    // With another language, the file name, the headings and the words for yes and no change.
    const translated = await server.app.inject({ url: `${url}&lang=clang1`, headers: salesman })
    expect(translated.headers['content-disposition']).toContain('Customers.xlsx')
    await book.xlsx.load(Uint8Array.from(translated.rawPayload).buffer)
    expect(book.worksheets[0]?.getRow(1).values).toContain('Customer code')
    expect(book.worksheets[0]?.getRow(2).values).toContain('No')
  }
})

it('counts rows and sums anew after each change, also where rows go with their record', async () => {
  const { db } = server
  storeFormFile(db, 'lines', {
    ...{ title: '明细', design: { form: {}, list: [] } },
    datasets: [{ kind: 'datalist', code: 'own', list: 'order_line_list' }],
  })
  const totals = async () => {
    const summed = { summarytype: 'server', summarycols: 'iquantity' }
    const { totalCount, summary } = await list('order_line_list', summed)
    return [totalCount, summary.iquantity]
  }
  const [count = 0, sum = 0] = await totals()
  db.run("insert into vo_order (keyid, ccode) values ('counted', 'counted')")
  db.run("insert into vb_order_lines (headid, iquantity) values ('counted', 7)")
  expect(await totals()).toEqual([count + 1, sum + 7])
  // Asked again without a change between, the totals must stay the same, whether counted anew or
  // remembered.
  expect(await totals()).toEqual([count + 1, sum + 7])
  // The statement names the order alone, but its line goes with it. Totals remembered for the
  // lines must notice this too.
  db.run("delete from vo_order where keyid = 'counted'")
  expect(await totals()).toEqual([count, sum])
  forms.delete('lines')
})

it('finds a whole number in longer ones, too', async () => {
  const { db } = server
  // Two codes differ from each other in case and ending, the third in its last digit.
  for (const code of ['SO2031010001', 'so2031010001-1', 'SO2031010002'])
    db.run('insert into vo_order (keyid, ccode) values (?, ?)', code, code)
  const found = async (ccode: string) => (await list('order_list', { ccode })).data.map(({ keyid }) => keyid)
  expect((await found('so2031010001')).sort()).toEqual(['SO2031010001', 'so2031010001-1'])
  // Digits from the middle of the number find all three.
  expect(await found('2031010')).toHaveLength(3)
  // SQLite's like ignores the case of ASCII letters, so this removes both spellings.
  db.run("delete from vo_order where ccode like 'so2031%'")
})
