/*
 * Tries rules from end to end: a designer draws a flow, someone saves, submits or imports orders,
 * and the tests compare messages, notices and the number of stored records. All tests share one
 * server and its database. Each drawing replaces the flow of the one before, so a test has to draw
 * its own rules before it saves. Orders that earlier tests stored stay, and notices about the last
 * 20 count them; tests that depend on this first set the fields they need.
 */
import { afterAll, expect, it, onTestFinished, vi } from 'vitest'
import type { RuleMeta, RuleNodeData, RuleParameter } from '../../common/flow/rules'
import { companyOf } from '../company/company'
import { NotAsked } from '../core/query-pool'
import { startTestServer } from '../testing'

const server = startTestServer()
const { db } = server
afterAll(() => server.stop())

/**
 * Signs the person in anew for each call and returns the parsed answer. A refusal arrives as
 * `msg`, not as an exception.
 */
async function call(person: string, name: string, values: Record<string, unknown>) {
  const answer = await server.ask(name, values, server.signIn(person))
  return answer.json<{
    bsuc: boolean
    msg: string
    notice?: string
    KeyID?: string
    result: { KeyID: string }
  }>()
}

const nodeOf = (prop: RuleMeta['prop'], data: RuleNodeData, title = '规则') => ({
  id: title,
  meta: { prop, id: title, title, data },
})

/**
 * Saves the whole flow under one code, so `draw()` without nodes removes all rules.
 */
const draw = (...nodeList: object[]) =>
  call('sheji', 'sysrun_saveruleflow', { flowcode: 'order_rules', data: { nodeList, linkList: [] } })

/**
 * Worked out for the default order, with discount 9 and lines of 0.1 and 0.2: 应付 is 9 * 0.3 + 0.1
 * = 2.8; 说明 has an empty memo and a total below 1, which gives 小 and round(3). 核对 and 差额说明 would
 * go wrong with bare binary numbers: 0.2 + 0.1 isn't quite 0.3, and 0.2 * 3 * 10 lies just above
 * 6, so `ceil` would give 7.
 */
const params: RuleParameter[] = [
  { paraname: '折扣', paratype: 'head', dbtype: 'string', field: 'idiscount' },
  { paraname: '付款', paratype: 'head', field: 'cpayment' },
  { paraname: '交货', paratype: 'head', field: 'ddelivery' },
  { paraname: '备注', paratype: 'head', field: 'cmemo' },
  { paraname: '总价', paratype: 'sum', tabtext: '订单明细', field: 'iprice' },
  { paraname: '均价', paratype: 'avg', tabtext: '订单明细', field: 'iprice' },
  { paraname: '最贵', paratype: 'max', tabtext: '订单明细', field: 'iprice' },
  { paraname: '上限', paratype: '', dbtype: 'number', paravalue: '1,000' },
  ...[
    ['应付', 'return 销售订单.idiscount * params.总价 + 0.1'],
    ['半数', '销售订单.idiscount / 2'],
    ['说明', "销售订单.cmemo || (params.总价 > 1 ? '大' : '小') + Math.round(params.总价 * 10)"],
    ['核对', "(params.最贵 + 0.1 == 0.3 ? '平' : '差') + Math.ceil(params.最贵 * 3 * 10)"],
    ['差额说明', "(params.最贵 + 0.1 - 0.3 || '平') + (params.最贵 + 0.1 - 0.3)"],
    ['天数', '销售订单.ddelivery - 销售订单.ddate'],
    ['明年', "销售订单.ddelivery >= '2027/1/1' ? 1 : 0"],
    ['交期', '销售订单.ddelivery'],
    ['两者', '销售订单.cmemo && params.总价 > 1 ? 1 : 0'],
  ].map(([paraname, paravalue]): RuleParameter => ({ paraname, paravalue, paratype: 'expression' })),
]

/**
 * Memo and delivery date are empty, so cases can show what a missing value does; `head` overrides
 * single fields.
 */
const order = {
  ccustomer: 'C0001',
  ccustomername: '客户',
  cpayment: 'monthly',
  idiscount: 9,
  cmemo: '',
  ddelivery: '',
}
/**
 * The two default prices add up to 0.30000000000000004 in binary, which is why a case with "总价 <=
 * 0.3" means something.
 */
const save = (head: object, lines: object[] = [{ iprice: 0.1 }, { iprice: 0.2 }]) =>
  call('sunyue', 'sysrun_savevodata', {
    vo: 'order',
    formid: 'order',
    head: { ...order, ...head },
    body: { order_lines: lines },
  })

/** "付款 = 月结" as a row. */
const line = (text: string) => {
  // Missing parts become empty texts: "折扣 !=" has no value, and " < 5" has no field. An empty text
  // gives a row that the reader skips as unwritten, which is how a case goes without a condition.
  const [field = '', compare = '', value = ''] = text.split(' ')
  return {
    field,
    compare: compare === 'has' ? "like '%*%'" : compare === '=' ? compare : `${compare}'*'`,
    value,
  }
}

// A case is kept if its condition doesn't hold or its conclusion does. Discount 9 isn't above 10,
// so "折扣 < 9" is not even asked there. In the case with "交货 =" the delivery date is empty, so the
// condition holds and a memo is demanded; there is none, and the order is refused.
it.each<[isKept: boolean, condition: string, conclusion: string, head?: object]>([
  [true, '', '折扣 <= 9'],
  [false, '', '折扣 < 9'],
  [false, '', '折扣 <= 10', { idiscount: 10.01 }],
  [true, '折扣 > 10', '折扣 < 9'],
  // What is not entered counts as 0, and is no day.
  [true, '', '折扣 <= 5', { idiscount: '' }],
  [false, '', '折扣 > 0', { idiscount: '' }],
  [false, '', '折扣 !=', { idiscount: '' }],
  [true, '', '折扣 !=', { idiscount: 0 }],
  [true, '', '交货 >= 2026-12-01'],
  [false, '', '交货 >= 2026-12-01', { ddelivery: '2026-11-30' }],
  [false, '交货 =', '备注 !='],
  // Choices by their names or codes.
  [false, '付款 = 款到发货', '折扣 = 0', { cpayment: 'cash' }],
  [true, '付款 = 款到发货', '折扣 = 0'],
  [false, '付款 = monthly', '备注 has 合同'],
  [true, '付款 = monthly', '备注 has 合同', { cmemo: '见合同' }],
  [true, '', '总价 <= 0.3'],
  [true, '', '均价 = 0.15'],
  [false, '', '最贵 > 0.2'],
  [true, '', '上限 = 1000'],
  [true, '', '应付 = 2.8'],
  [true, '', '应付 = 0.1', { idiscount: '' }],
  [true, '', '半数 = 4.5'],
  [true, '', '说明 = 小3'],
  [true, '', '核对 = 平6'],
  [true, '', '差额说明 = 平0'],
  [false, '说明 = 合同', '上限 = 1', { cmemo: '合同' }],
  [true, '', '天数 <= 31', { ddate: '2026-12-01', ddelivery: '2027-01-01' }],
  [false, '', '天数 <= 30', { ddate: '2026-12-01', ddelivery: '2027-01-01' }],
  [true, '明年 = 1', '折扣 = 0', { ddelivery: '2026-12-31' }],
  [false, '明年 = 1', '折扣 = 0', { ddelivery: '2027-01-01' }],
  [true, '', '交期 < 2027/1/2', { ddelivery: '2027-01-01' }],
  [true, '两者 = 1', '折扣 = 0', { cmemo: '见合同' }],
])(
  'a record is saved (%s) where "%s" demands "%s" of it',
  async (isKept, condition, conclusion, head = {}) => {
    const rules = [
      { conditions: [line(condition)], validates: [{ ...line(conclusion), errmsg: '请先问财务 <b>' }] },
    ]
    // A node that can't be run stops nobody, so without this check the kept cases would pass even
    // if their rule were never read.
    expect((await draw(nodeOf('vovalidate', { params, rules }))).notice).not.toContain('不会按以下节点检查')
    const count = () => db.one('select count(*) as n from vo_order')?.n
    const before = Number(count())
    expect((await save(head)).msg).toBe(isKept ? '' : '请先问财务 <b>')
    // The message alone wouldn't show whether a refused order was stored all the same.
    expect(count()).toBe(before + Number(isKept))
  },
)

// The first text must be part of the notice; an empty one means no notice at all. Parameters after
// the conclusion are added behind the common ones.
it.each<[notice: string, condition: string, conclusion: string, ...more: RuleParameter[]]>([
  ['', '折扣 < 0', '折扣 = 1'],
  // Whoever saves the next record would be stopped.
  ['最近的 20 张单据中有 20 张不符合节点[规则]', '', '折扣 >= 95'],
  ['节点[规则]：“付款”的值不会是“款到发火”，可以是：', '付款 = 款到发火', '折扣 >= 0'],
  ['节点[规则]：“付款”的值都不含“火”，可以是：', '付款 has 火', '折扣 >= 0'],
  ['节点[规则]：“5”前没有选择参数', ' < 5', '折扣 >= 0'],
  ['节点[规则]：有多个参数[折扣]，只有最后一个起作用', '', '折扣 >= 0', { paraname: '折扣', paravalue: '1' }],
])(
  'whoever draws a rule reads "%s" where "%s" demands "%s"',
  async (expected, condition, conclusion, ...more) => {
    // Levels the orders that earlier cases left behind: with 9 everywhere, "折扣 >= 95" fails for 20
    // of 20, and the other conclusions fail for none.
    db.run('update vo_order set idiscount = 9')
    const rules = [{ conditions: [line(condition)], validates: [line(conclusion)] }]
    const { notice } = await draw(nodeOf('vovalidate', { params: [...params, ...more], rules }))
    // Every text contains the empty one, so that case needs an exact comparison.
    if (expected) expect(notice).toContain(expected)
    else expect(notice).toBe('')
  },
)

const lookup = (voucherno: string, ...conditions: string[]) =>
  nodeOf('sqlvalidate', { rules: [{ linktype: 'vo', voucherno, conditions: conditions.map(line) }] }, '有效')

// The third element lists the products of the order's lines. A line without a product isn't looked
// up, while a single unknown one refuses the order.
it.each<[isKept: boolean, change: object, products?: string[]]>([
  [true, {}],
  [true, { ccustomer: '' }],
  [false, { ccustomer: 'nobody' }],
  [false, { ccustomer: 'closed' }],
  [true, {}, ['P0101', '', 'P0102']],
  [false, {}, ['P0101', 'gone']],
])(
  'a record is saved (%s) where others must exist for what it names: %j %j',
  async (isKept, change, products = ['']) => {
    // Makes a customer that exists but isn't active. From the second case on it matches no row and
    // changes nothing.
    db.run("update vo_customer set ccode = 'closed', bactive = 0 where ccode = 'C0009'")
    await draw(lookup('customer', 'ccode = ccustomer', 'bactive = 是'), lookup('product', 'ccode = cproduct'))
    const { msg } = await save(
      change,
      products.map((cproduct) => ({ cproduct })),
    )
    expect(msg).toBe(isKept ? '' : '不符合业务规则“有效”')
  },
)

/**
 * Submits a stored order by its key; nothing of the order itself is sent again.
 */
const submit = (key: string) =>
  call('sunyue', 'sysrun_flowcommit', { vo: 'order', key, comtype: '1', formid: 'order' })

it('whoever submits what was saved before is held to the rules, too', async () => {
  // Removes the rules of the test before, so that the order can be stored without any.
  await draw()
  const { result } = await save({})
  const rules = [{ validates: [{ ...line('折扣 <= 5'), errmsg: '折扣太高' }] }]
  await draw(nodeOf('vovalidate', { params, rules }))
  // The discount of 9 was fine when it was saved; the rule drawn since then stops it at
  // submission.
  expect((await submit(result.KeyID)).msg).toBe('折扣太高')
  await draw()
  expect((await submit(result.KeyID)).msg).toBe('')
})

// The memo 见合同 makes the query find nothing. The one with a quote inside has to arrive as a plain
// value, or it would end the text in the SQL.
it.each([
  [true, {}],
  [false, { ccustomer: 'nobody' }],
  [false, { cmemo: '见合同' }],
  [true, { cmemo: "见'合同" }],
])('a record is saved (%s) where a query finds a row for it: %j', async (isKept, change) => {
  // One placeholder stands bare and one in quotes, and the statement ends with a semicolon and a
  // remark: all of this has to run.
  const sql = `select 1 from vo_customer where ccode = {ccustomer} and '{cmemo}' <> '见合同'; -- 客户`
  expect((await draw(nodeOf('sqlvalidate', { rules: [{ linktype: 'sql', sql }] }))).notice).not.toContain(
    '不会按以下节点检查',
  )
  const count = () => Number(db.one('select count(*) as n from vo_order')?.n)
  const before = count()
  const { msg, result } = await save(change)
  expect(msg).toBe(isKept ? '' : '不符合业务规则“规则”')
  expect(count()).toBe(before + Number(isKept))
  // The same query must also pass when the stored order is submitted.
  if (isKept) expect((await submit(result.KeyID)).msg).toBe('')
})

// Both ask that no other order has the same memo. The second joins the lines, so a record counted
// against itself would appear twice there.
it.each([
  `select 1 where not exists (select 1 from vo_order where cmemo = '{cmemo}')`,
  `with recursive same as (select 1 from vo_order o join vb_order_lines on headid = keyid where o.cmemo = '{cmemo}')
    select 1 where 1 > (select count(*) from same)`,
])('a query counts no record against itself: %s', async (sql) => {
  expect((await draw(nodeOf('sqlvalidate', { rules: [{ linktype: 'sql', sql }] }))).notice).not.toContain(
    '不会按以下节点检查',
  )
  // With the query as its memo, each case has a text that no other order has.
  const { result } = await save({ cmemo: sql })
  expect((await save({ cmemo: sql })).msg).toBe('不符合业务规则“规则”')
  // The second order was refused and not stored, so the first is still the only one with this
  // memo.
  expect((await submit(result.KeyID)).msg).toBe('')
})

it.each([
  // Numbers make another statement of it than the empty record by which it was checked.
  nodeOf('sqlvalidate', {
    rules: [{ linktype: 'sql', sql: 'select 1 from vo_customer where icredit < {idiscount}' }],
  }),
  lookup('customer', 'ccode = ccustomer'),
])('nobody gets past a query by keeping the database busy: case %#', async (node) => {
  await draw(node)
  // Fails the next read only. The save must then be refused with this message, as a question
  // without an answer is no proof that the rule is kept.
  vi.spyOn(db.queries, 'read').mockRejectedValueOnce(new NotAsked('查询太多，请稍后再试'))
  expect((await save({ idiscount: -1 })).msg).toContain('查询太多，请稍后再试')
})

it('all that a record is checked by is asked before it is stored again', async () => {
  const sql = "select 1 from vo_customer where ccode = '{ccustomer}' and ccode <>"
  // The ending makes 20 different statements, so one answer can't serve them all. Customer C0001
  // satisfies each.
  const rules = Array.from({ length: 20 }, (_, at) => ({ linktype: 'sql' as const, sql: `${sql} '${at}'` }))
  await draw(nodeOf('sqlvalidate', { rules }), lookup('customer', 'ccode = ccustomer'))
  const transaction = vi.spyOn(db, 'transaction')
  await save({})
  const once = transaction.mock.calls.length
  await draw()
  // Sets the count back to 0 but goes on counting, now for a save without rules.
  transaction.mockClear()
  await save({})
  // With 21 questions to answer, a save may take at most twice the transactions of one without
  // rules. One more for each question would go far beyond that.
  expect(once).toBeLessThanOrEqual(2 * transaction.mock.calls.length)
  transaction.mockRestore()
})

// No address contains the key, so a refusal is right. If the key were taken for empty, the look-up
// would let the order pass.
it('a look-up may ask for the key of a record that is new', async () => {
  await draw(lookup('customer', 'caddress has keyid'))
  expect((await save({})).msg).toBe('不符合业务规则“有效”')
})

it('a look-up among records of its own model finds the record itself, and those before it in an import', async () => {
  await draw(lookup('order', 'ccontact = cmemo'))
  // Each text is a contact and a memo, and the memo must be the contact of some order. The first
  // row finds itself, the second finds the first, and nobody is called 丁.
  const rows = ['甲 甲', '乙 甲', '丙 丁'].map((text, at) => {
    const [ccontact = '', cmemo = ''] = text.split(' ')
    const line = { 'order_lines.cproduct': 'P0101', 'order_lines.iquantity': 1 }
    return { link_id: String(at), ccustomer: 'C0001', ccontact, cmemo, ...line }
  })
  const { result } = await call('sunyue', 'savebatchimportdata', { vo: 'order', data: rows, guid: 'own' })
  // `toMatchObject` compares the length of an array, too, so the third row must be the only one
  // reported.
  expect(result).toMatchObject([{ ccontact: '丙', cerror_msg: '不符合业务规则“有效”' }])
})

it('a designer reads how many of the last records a query refuses, and opens one that fails', async () => {
  const notice = async (sql: string) =>
    (await draw(nodeOf('sqlvalidate', { rules: [{ linktype: 'sql', sql }] }))).notice
  // The two orders stored last, the latest first.
  const [last = '', other = ''] = db
    .all<{ keyid: string }>('select keyid from vo_order order by rowid desc limit 2')
    .map(({ keyid }) => keyid)
  // Each contact is the order's own key, and so is each memo, save that the last order's memo
  // holds the key of the other. Only the last one therefore finds a contact that belongs to
  // somebody else, which makes 1 of 20.
  db.run('update vo_order set ccontact = keyid, cmemo = iif(keyid = ?1, ?2, keyid)', last, other)
  // The other one has the same memo, and doesn't count against itself.
  const isFree = "select 1 where not exists (select 1 from vo_order where ccontact = '{cmemo}')"
  expect(await notice(isFree)).toBe('最近的 20 张单据中有 1 张不符合节点[规则]')

  db.run("update vo_order set cmemo = ''")
  expect(await notice("select 1 where '{cmemo}' = '' or json('{cmemo}')")).toBe('')
  // `json` fails on this text, so the query now raises an error for one order. The flow must open
  // nevertheless and say so.
  db.run("update vo_order set cmemo = 'no json' where keyid = ?", last)
  const opened = await call('sheji', 'sysrun_getruleflow', { flowcode: 'order_rules' })
  expect(opened).toMatchObject({ bsuc: true, notice: expect.stringContaining('无法检查') as string })
})

/**
 * An aggregate without grouping returns a row even when nothing matches: the first query gives 0,
 * not nothing.
 */
const always = /总会查到一行/
// The last three may be empty and bring no notice: `having` can drop the row, `max` with two
// arguments is no aggregate, and a count inside a subquery is merely compared.
it.each<[sql: string, notice: RegExp]>([
  ["select count(*) from vo_customer where ccode = '{ccustomer}' and 1 = 0", always],
  ["with a as (select 1 as n) select coalesce(max(n), (select 2)) from a where n = '{ccustomer}';", always],
  ["select count(*) from vo_customer where ccode = '{ccustomer}' having count(*) > 0", /^$/],
  ["select max(1, 2) from vo_customer where ccode = '{ccustomer}'", /^$/],
  ["select 1 where (select count(*) from vo_customer where ccode = '{ccustomer}') > 0", /^$/],
])('whoever draws the rule "%s" reads %s', async (sql, expected) => {
  // Gives all orders a customer that exists; otherwise a notice about refused records could appear
  // where none is expected.
  db.run("update vo_order set ccustomer = 'C0001'")
  expect((await draw(nodeOf('sqlvalidate', { rules: [{ linktype: 'sql', sql }] }))).notice).toMatch(expected)
})

it('whoever draws a look-up reads that it is the same for all records', async () => {
  // A constant alone gives every order the same answer. One line that names a field of the order,
  // as below, is enough to end the doubt.
  expect((await draw(lookup('customer', 'bactive = 1'))).notice).toContain('所有单据的结果都相同')
  expect((await draw(lookup('customer', 'ccode = ccustomer', 'bactive = 1'))).notice).toBe('')
  const sql = 'select 1 from vo_customer where bactive = 1'
  const written = await draw(nodeOf('sqlvalidate', { rules: [{ linktype: 'sql', sql }] }))
  expect(written.notice).toContain('所有单据的结果都相同')
})

it('no rule tells its designer of records that are closed to them', async () => {
  const order = companyOf(db).models.get('order') ?? {}
  // The model is shared by all tests of this server, so its rights are put back even if an
  // expectation fails.
  onTestFinished(() => void Object.assign(order, { rights: undefined }))
  Object.assign(order, { rights: 'admin' })
  // No order comes near this discount, so a designer with rights would read how many break the
  // rule. The empty notice shows that nothing was counted.
  const rules = [{ validates: [line('折扣 > 1000')] }]
  expect((await draw(nodeOf('vovalidate', { params, rules }))).notice).toBe('')
  Object.assign(order, { rights: undefined })

  const product = companyOf(db).models.get('product') ?? {}
  onTestFinished(() => void Object.assign(product, { rights: undefined }))
  Object.assign(product, { rights: 'admin' })
  const sql = 'select 1 from vo_product where icost > {itotal}'
  const query = nodeOf('sqlvalidate', { rules: [{ linktype: 'sql', sql }] })
  // Here the drawing itself is refused, for a written query as for a look-up.
  for (const node of [query, lookup('product', 'icost > 5')])
    expect((await draw(node)).msg).toBe('没有使用数据模型[product]的权限')
  vi.spyOn(db.queries, 'read').mockRejectedValueOnce(new NotAsked('查询太多，请稍后再试'))
  expect((await draw(query)).msg).toBe('查询太多，请稍后再试')
})

// Written out in full, each parameter doubles the one before: p9 holds the discount 2^9 = 512
// times, and p39 more than 500 billion times. Both must end in a message, and soon.
it.each([10, 40])('%i parameters that name each other twice keep nobody waiting', async (count) => {
  const named = Array.from({ length: count }, (_, at): RuleParameter => {
    // The first has none before it to name, so it reads the discount.
    const paravalue = at ? `params.p${at - 1} + params.p${at - 1}` : 'head.idiscount'
    return { paraname: `p${at}`, paratype: 'expression', paravalue }
  })
  const rules = [{ validates: [line(`p${count - 1} < 5`)] }]
  const { notice } = await draw(nodeOf('vovalidate', { params: named, rules }))
  expect(notice).toContain('公式太长或嵌套太深')
})

it('what can not be run stops nobody, and its designer reads of it', async () => {
  const sampleSql = "select 1 where not exists (select 1 from vo_order where ctypecode = '样品')"
  // Four nodes that can't be run, each for another reason: a kind that this server doesn't run, a
  // table that a query may not read, a choice written by its name instead of its code, and a
  // parameter that doesn't exist.
  const { notice } = await draw(
    nodeOf('sqlexec', {}, '记账'),
    nodeOf('sqlvalidate', { rules: [{ linktype: 'sql', sql: 'select password from people' }] }, '查询'),
    nodeOf('sqlvalidate', { rules: [{ linktype: 'sql', sql: sampleSql }] }, '样品'),
    nodeOf('vovalidate', { params, rules: [{ validates: [line('折 = 1')] }] }, '半成品'),
  )
  // The notice names the nodes in the order in which they were drawn.
  expect(notice).toMatch(
    /节点\[记账\].*节点\[查询\].*节点\[样品\]：.*存的是“sample”.*节点\[半成品\]：参数\[折\]不存在/,
  )
  // None of the four is run, so the order is saved as if there were no rules.
  expect((await save({})).msg).toBe('')
})
