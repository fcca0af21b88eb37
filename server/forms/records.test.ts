/*
 * Runs the record operations end to end: each test sends named operations to one test server as
 * one of three signed-in people, then checks the reply, the record read back or the tables
 * themselves. An order saved before the tests is shared through its key, and the early tests
 * change it one after another, so they depend on their order. Some tests replace held forms or
 * limits to alter what a person may see or do. Refusals come back as ordinary answers with a
 * message, so nothing here waits for a thrown error.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { storeFormFile, type DataSet, type FormFile } from '../setup/form-files'
import { readLimit } from '../rights/limits'
import { formsOf, rereadForm } from '../rights/stored-forms'
import { startTestServer } from '../testing'

const server = startTestServer()
/**
 * The forms as the server holds them in memory. Tests put changed copies into this map to alter
 * rights and limits without storing a form.
 */
const forms = formsOf(server.db)
const { db, ask, signIn } = server
afterAll(server.stop)

type Values = Record<string, unknown>
interface Answer {
  bsuc: boolean
  msg: string
  result: { data: { head: Values[]; [body: string]: Values[] }; KeyID: string }
}

const people = { chenhai: signIn('chenhai'), zhangwei: signIn('zhangwei'), admin: signIn('admin') }

/**
 * A refusal is parsed like a success: `bsuc` is then false and `msg` holds the reason. The type is
 * only asserted, so a field such as `result.KeyID` may be missing in a refused answer.
 */
async function call(name: string, values: Values, person: keyof typeof people = 'chenhai'): Promise<Answer> {
  return (await ask(name, values, people[person])).json()
}

/**
 * `bodyf` names further columns to show for each body, such as `cproduct$ccategory`, the category
 * found through the product of a line.
 */
const load = async (key: string, bodyf: Values = {}) =>
  (await call('sysrun_voucherdata', { formid: 'orders', key, bodyf })).result.data

/**
 * Sends neither an edit key nor an attempt. The tests about repeated saves therefore build their
 * own calls.
 */
const save = (head: Values, rows: Values[] = [], deleted: Values[] = [], person?: keyof typeof people) =>
  call(
    'sysrun_savevodata',
    { vo: 'order', head, body: { order_lines: rows }, bodydel: { order_lines: deleted } },
    person,
  )

/**
 * Enough for a line to be accepted. Orders without any line are refused, so tests that care only
 * about the head send this one along.
 */
const line = { cproduct: 'P0101' }

let key = ''
// The form has to be stored before anything is loaded, because `load` opens records through the
// form `orders`, while `save` goes by the model `order`.
beforeAll(async () => {
  const datasets = [{ kind: 'datamodel', code: 'order', model: 'order' } as const]
  storeFormFile(server.db, 'orders', { title: '订单', datasets, design: { form: {}, list: [] } })
  // The first price goes in as the text '260' and has to come back as the number 260. The second
  // line has no price and has to come back with null.
  const lines = [
    { linekey: '', line_sortno: 5, cproduct: 'P0101', iquantity: 2, iprice: '260', sys_zolvaguid: 'x' },
    { linekey: '', line_sortno: 10, cproduct: 'P0102', iquantity: 1, ddelivery: '2026/03/09' },
  ]
  // The empty `keyid` makes this a new record, and the text in `ccode` is the placeholder for a
  // number still to be given. The first test expects SO and ten digits in its place.
  const head = {
    keyid: '',
    ccode: '自动编号',
    ddate: '2026/03/02',
    cservices: 'install,upstairs',
    idiscount: 5,
    x: 1,
  }
  key = (await save(head, lines)).result.KeyID
})

it('gives back what was saved, in the form in which clients hold it', async () => {
  const { head, order_lines: lines } = await load(key, { order_lines: ['cproduct$ccategory', 'iprice$x'] })
  // A bare pattern inside `toMatchObject` would be compared with the text as a value and fail, so
  // the mapping wraps it in a matcher.
  expect(head).toMatchObject(
    [
      {
        keyid: key,
        ccode: /^SO\d{10}$/,
        ddate: '2026/03/02',
        cservices: 'install,upstairs',
        idiscount: 5,
        cstate: '',
      },
    ].map((row) => ({ ...row, ccode: expect.stringMatching(row.ccode) as string })),
  )
  expect(lines).toMatchObject([
    { cproduct: 'P0101', iquantity: 2, iprice: 260, cproduct$ccategory: '办公家具' },
    { cproduct: 'P0102', iprice: null, ddelivery: '2026/03/09' },
  ])
  // An unknown key is no error: the head and each body come back as empty lists.
  expect(await load('unknown')).toEqual({ head: [], order_lines: [] })
})

// Leaving a field out keeps it, sending null clears it. In the first line `iprice` is left out and
// stays 260, while `iquantity` is sent as null and is emptied.
it('merges rows by key, and clears only what the client cleared', async () => {
  const { head, order_lines: before } = await load(key)
  // A line of another order. Its key is sent below both as a changed row and as a deleted one, and
  // neither may touch that order.
  const foreign = db.one("select * from vb_order_lines where headid = 'order-1'")
  const change = { linekey: before?.[0]?.linekey, iquantity: null, cmemo: '急' }
  // The empty `ccode` must not wipe the number. Of the three deletions only the first may take
  // effect: the second names a line of another order and the third names none.
  const { bsuc } = await save(
    { keyid: key, ccode: '', zolva_timstamp: head[0]?.zolva_timstamp, cmemo: '改' },
    [change, { linekey: foreign?.linekey, cproduct: 'P0201' }],
    [{ linekey: before?.[1]?.linekey }, { linekey: foreign?.linekey }, { linekey: '' }],
  )
  expect(bsuc).toBe(true)
  const after = await load(key)
  expect(after.head).toMatchObject([
    { ccode: head[0]?.ccode, ddate: '2026/03/02', cmemo: '改', idiscount: 5 },
  ])
  // Two lines remain: the changed one, and P0201 as a new line although it came with a foreign
  // key. P0102 is gone through its deletion.
  expect(after.order_lines).toMatchObject([
    { linekey: change.linekey, cproduct: 'P0101', iquantity: null, cmemo: '急', iprice: 260 },
    { cproduct: 'P0201' },
  ])
  expect(db.one("select * from vb_order_lines where headid = 'order-1'")).toEqual(foreign)
})

// Both saves carry the stamp that was read once at the start. The first makes it out of date, so
// the second is refused with the name of the person and the time, and the memo stays as the first
// left it.
it('keeps the second of two people from undoing what the first one saved', async () => {
  const [{ zolva_timstamp: stamp } = {}] = (await load(key)).head
  expect((await save({ keyid: key, zolva_timstamp: stamp, cmemo: '先' }, [], [], 'zhangwei')).bsuc).toBe(true)
  const late = await save({ keyid: key, zolva_timstamp: stamp, cmemo: '后' }, [{ cproduct: 'P0101' }])
  expect(late.msg).toMatch(/^数据已由张唯一于 \d{4}-.* 修改/)
  expect((await load(key)).head[0]?.cmemo).toBe('先')
})

// Each row gives a name, the head to send and the exact message expected. The messages use the
// titles of fields, so a changed title in the model shows up here.
it.each([
  ['a text for a number', { idiscount: '5 折' }, '“折扣率”不是有效的数字'],
  ['a word for a flag', { burgent: '是' }, '“加急”只能是 1 或 0，不能保存“是”'],
  [
    'a number that lost digits',
    { itotal: '12345678901234567890' },
    '“订单金额”的数字太大，整数部分最多 15 位',
  ],
  ['a text that would be cut', { cmemo: 'a\0b' }, '“备注”含有不可见的空字符（NUL），请删除后重试'],
  ['a year of one digit', { ddate: '0001/01/01' }, '“订单日期”不是有效的日期'],
  ['a day that does not exist', { ddate: '2026/02/30' }, '“订单日期”不是有效的日期'],
  [
    'a number that another record has, but for blanks',
    { ccode: ' SO2025010001 ' },
    '订单号“SO2025010001”已经存在',
  ],
  [
    'a record that is gone',
    { keyid: 'gone' },
    '这张销售订单已被删除，不能保存。您填写的内容还在本页，如仍需要，请另开一页新增',
  ],
  ['an approved record', { keyid: 'order-1' }, '这张销售订单已通过审批，不能修改或删除'],
])('refuses %s and stores nothing', async (_, head, reason) => {
  // Counts the lines of all orders. The faulty head travels with a valid line, so a save that
  // stored its lines before refusing would raise the count by one.
  const count = () => db.one('select count(*) as n from vb_order_lines')
  const before = count()
  expect(await save(head, [{ cproduct: 'P0101' }])).toMatchObject({ bsuc: false, msg: reason })
  expect(count()).toEqual(before)
})

// The first number is stored with its blanks cut off, and the second then has to collide with it.
// U+3000 is the full-width blank, which `trim` removes too.
it.each([
  ['N1 ', 'N1'],
  [' N2', 'N2'],
  ['N3', ' N3 '],
  ['N4\u3000', 'N4'],
])('takes %j and %j for the same number: nobody sees the blanks around it', async (first, second) => {
  const saved = await save({ ccode: first }, [line])
  expect((await load(saved.result.KeyID)).head[0]?.ccode).toBe(first.trim())
  expect((await save({ ccode: second }, [line])).msg).toContain(`“${second.trim()}”已经存在`)
  // Only whole numbers collide: N10 is free although N1 exists.
  expect(await save({ ccode: `${second.trim()}0` }, [line])).toMatchObject({ bsuc: true })
})

it('numbers records one by one and never gives a number twice', async () => {
  // Cuts off the two letters in front, so that SO2025010001 compares as 2025010001.
  const numberOf = async (saved: Answer) =>
    Number((await load(saved.result.KeyID)).head[0]?.ccode?.toString().slice(2))
  const saveNew = () => save({ ccode: '' }, [line])
  const first = await saveNew()
  const second = await saveNew()
  const last = await numberOf(second)
  expect(last).toBe((await numberOf(first)) + 1)
  // With the newest record deleted, the next number still has to be one higher. Taking the highest
  // stored number plus one would hand out the deleted one again.
  await call('sysrun_deletevo', { vo: 'order', key: second.result.KeyID }, 'admin')
  expect(await numberOf(await saveNew())).toBe(last + 1)
})

it('copies a record as a new one', async () => {
  const asked = { vo: 'order', key: 'order-1', bodyf: { order_lines: ['cproduct$ccategory'] } }
  const { data } = (await call('sysrun_copyvouher', asked)).result
  expect(data.head).toMatchObject([
    { keyid: '', ccode: '自动编号', cstate: '', ccustomer: expect.any(String) as string },
  ])
  expect(data.order_lines?.length).toBeGreaterThan(1)
  // `every` is true of an empty list, so the check of the length before it is what gives this one
  // its meaning.
  expect(data.order_lines?.every((row) => row.linekey === '' && row.cproduct$ccategory)).toBe(true)
  expect(data.head[0]).not.toHaveProperty('zolva_timstamp')
})

it('walks from record to record', async () => {
  const go = (from: string, direction: string) =>
    call('sysrun_tovouher', { formid: 'customer', key: from, direction })
  expect(await go('customer-2', 'next')).toMatchObject({ result: 'customer-3' })
  expect(await go('customer-2', 'prev')).toMatchObject({ result: 'customer-1' })
  expect(await go('', 'last')).toMatchObject({ result: 'customer-60' })
  expect(await go('customer-1', 'prev')).toMatchObject({ bsuc: false, msg: '已经是第一张' })
  // Every plain object inherits a property called `constructor`, so looking up the direction in
  // one would find something. It has to be refused like any other unknown direction.
  expect(await go('customer-1', 'constructor')).toMatchObject({ bsuc: false })
})

// The form `vip` has no list of its own. The double click in `vips` opens it, so the records of
// that list decide what comes next in `vip`.
it('walks among the records of the lists that open a form, where another form has the same model', async () => {
  const store = (id: string, dataSet: DataSet, list: object[]) =>
    storeFormFile(db, id, { title: id, datasets: [dataSet], design: { form: {}, list } } as FormFile)
  store('vip', { kind: 'datamodel', code: 'customer', model: 'customer' }, [])
  const rows = { type: 'table', name: 't', rowdblclick: "this.form.showDialog({ id: 'd', name: 'vip' })" }
  store('vips', { kind: 'datalist', code: 'list', list: 'customer_list' }, [rows])
  const next = async (formid: string) =>
    (await call('sysrun_tovouher', { formid, key: 'customer-2', direction: 'next' })).result
  expect(await next('vip')).toBe('customer-3')
  const limit =
    "update form_data_sets set definition = json_set(definition, '$.clocksql', ?) where form = 'vips'"
  db.run(limit, "ccode in ('C0002', 'C0005')")
  // The limit was written straight to the table, so the held form has to be read again before the
  // server goes by it.
  rereadForm(db, 'vips')
  // The list now holds C0002 and C0005 only, so `vip` steps from customer-2 to customer-5. The
  // form `customer` is not opened from that list and still steps to customer-3.
  expect([await next('vip'), await next('customer')]).toEqual(['customer-5', 'customer-3'])
  // A list that nobody can read has no records.
  db.run(limit, 'itaken = 1')
  rereadForm(db, 'vips')
  // With such a list left out of account, `vip` walks through all customers again.
  expect(await next('vip')).toBe('customer-3')
})

it('files the attachments of a new record under its key, and only those of its writer', async () => {
  // `owner` goes into `record_key`. Until its record is saved, a file stands under the temporary
  // key that the head later sends as `vofileid`.
  const file = (id: string, owner: string, maker: string) =>
    db.run(
      `insert into files (id, stored_name, name, size, model, record_key, maker, created)
       values (?, ?, 'a.txt', 1, 'order', ?, ?, '')`,
      id,
      id,
      owner,
      maker,
    )
  file('own', 'new-files', 'chenhai')
  file('other', 'new-files', 'zhangwei')
  // Saved by chenhai, so only his file moves to the new key. The one of zhangwei stays under the
  // temporary key.
  const { KeyID } = (await save({ vofileid: 'new-files' }, [line])).result
  expect(db.all('select id, record_key from files order by id')).toEqual([
    { id: 'other', record_key: 'new-files' },
    { id: 'own', record_key: KeyID },
  ])
  await call('sysrun_deletevo', { vo: 'order', key: KeyID }, 'admin')
  expect(db.all('select id from files where record_key = ?', KeyID)).toEqual([])
  // The form is still open.
  const anew = (await save({ vofileid: 'new-files' }, [line])).result
  // Deleting the record must not take the file along: a second save from the same open form claims
  // it once more.
  expect(db.all('select id from files where record_key = ?', anew.KeyID)).toEqual([{ id: 'own' }])

  // In the lines alone "cmemo" names a file.
  const fileOf = (field: string) => db.run('update files set field = ?', field)
  // The same head and line are copied each time. Only the column that `fileOf` has chosen may come
  // back empty; the memo of the head is plain text and stays, even when `cmemo` names a file in
  // the lines.
  const copied = async () => {
    const head = { caddress: 'new-files', cmemo: 'call first' }
    const saved = await save(head, [{ ...line, cmemo: 'new-files' }])
    return (await call('sysrun_copyvouher', { vo: 'order', key: saved.result.KeyID })).result.data
  }
  fileOf('caddress')
  expect(await copied()).toMatchObject({ head: [{ caddress: '', cmemo: 'call first' }] })
  fileOf('cmemo')
  expect(await copied()).toMatchObject({ head: [{ cmemo: 'call first' }], order_lines: [{ cmemo: '' }] })
})

it('whoever deletes again what they have deleted is told that it is done, and nobody else', async () => {
  const { KeyID: key } = (await save({}, [line])).result
  // Without a person the call goes out as chenhai, who did not delete the record and so has to be
  // told that it is gone.
  const remove = async (person?: 'admin') => (await call('sysrun_deletevo', { vo: 'order', key }, person)).msg
  expect([await remove('admin'), await remove('admin')]).toEqual(['', ''])
  expect(await remove()).toContain('已被删除')
})

it.each(['new', 'stored'])(
  'takes the repeated save of a %s record in place of the first',
  async (editkey) => {
    // For a stored record an order is saved and read first, and the attempts below edit that. For
    // a new one this is false and the head stays empty.
    const stored = editkey === 'stored' && (await load((await save({}, [line])).result.KeyID))
    const [head = {}] = stored ? stored.head : []
    // Each attempt sends the same head, with the stamp from before the first one, and deletes the
    // original lines again. It must not be refused because of what an earlier attempt of the same
    // edit changed.
    const attempt = (attempt: number, products: string[]) =>
      call('sysrun_savevodata', {
        vo: 'order',
        editkey,
        attempt,
        head,
        body: { order_lines: products.map((cproduct) => ({ cproduct })) },
        bodydel: { order_lines: stored ? stored.order_lines : [] },
      })
    const { KeyID } = (await attempt(1, ['P0102', 'P0103'])).result
    const { ccode } = (await load(KeyID)).head[0] ?? {}
    // Attempt 3 replaces attempt 1 under the same key: P0201 stands where P0103 was, and no second
    // record appears.
    expect((await attempt(3, ['P0102', 'P0201'])).result).toEqual({ KeyID })
    // Held up on its way.
    await attempt(2, ['P0202'])
    // Attempt 2 arrived after attempt 3 and must leave nothing behind, so P0202 is not among the
    // lines.
    const saved = await load(KeyID)
    expect(saved).toMatchObject({
      head: [{ ccode }],
      order_lines: [{ cproduct: 'P0102' }, { cproduct: 'P0201' }],
    })

    // Somebody else's change ends the right to replace: attempt 4 is refused, but its answer still
    // names the record.
    await save({ ...saved.head[0], ccontact: '别人' }, [], [], 'zhangwei')
    // Whoever gives up has to find the record.
    expect(await attempt(4, ['P0102'])).toMatchObject({
      msg: expect.stringContaining('已由张唯一') as string,
      result: { KeyID },
    })
  },
)

it('stores a draft of an unanswered save in place of that, after any time and from one window', async () => {
  let tempkeyid = ''
  // Reads `tempkeyid` at the time of each call, so the sends after the draft is stored name that
  // draft.
  const send = (editkey: string, ccontact: string, unanswered: Values = {}) =>
    call('sysrun_savevodata', {
      ...{ vo: 'order', editkey, attempt: 1, unanswered, tempkeyid },
      head: { ccontact },
      body: { order_lines: [line] },
    })
  const { KeyID } = (await send('before', '甲')).result
  // Edit keys with the last attempt sent under each, for which no answer came.
  const unanswered = { before: 1, 'on its way': 2 }
  const draft = await call('sysrun_savetempdata', { formid: 'orders', data: {}, unanswered })
  // Makes all noted saves look years old. The unrelated save that follows gives any clearing of
  // old entries its chance to run before the draft is sent.
  db.run("update saves set saved = '2020-01-01'")
  await send('another', '')

  tempkeyid = String(draft.result)
  // The edit key is new, but it lists `before` as unanswered, so it lands on the record which that
  // save had stored.
  expect((await send('after', '乙', unanswered)).result).toEqual({ KeyID })
  // This one comes late as attempt 1, while the draft already counted 2 for its key. It must
  // change nothing.
  await send('on its way', '丙')
  // A second window with the same draft comes too late, because the record now holds what the
  // first window stored.
  expect((await send('other window', '丁', unanswered)).msg).toContain('已由陈海宁')
  expect((await load(KeyID)).head[0]?.ccontact).toBe('乙')
})

/** Saves as the windows of one form do, which count their saves together. */
function windows(head: Values = {}) {
  // One counter serves all edit keys of the returned function, so a later call has the higher
  // attempt whichever window it comes from.
  let attempt = 0
  return (editkey: string, ccontact: string, unanswered: Values = {}) =>
    call('sysrun_savevodata', {
      ...{ vo: 'order', editkey, attempt: ++attempt, unanswered },
      head: { ...head, ccontact },
      body: { order_lines: [line] },
    })
}

// The number is the last attempt that the draft knows of, one behind what was really sent. With 1,
// the record holds attempt 2; with 0, it holds attempt 1. Both windows then have to be pointed to
// that record without changing it.
it.each([
  ['stored by its first save', 1],
  ['never saved', 0],
])('makes one record of a draft that two windows go on with: %s', async (_, last) => {
  const send = windows()
  if (last) await send('first', '甲')
  const { KeyID } = (await send('first', '乙')).result
  for (const window of ['second', 'third']) {
    const late = await send(window, '丙', { first: last })
    expect(late).toMatchObject({ result: { KeyID } })
    expect(late.msg).toMatch(/^这份暂存数据已经保存为单据，数据已由陈海宁于 .* 修改/)
  }
  expect((await load(KeyID)).head[0]?.ccontact).toBe('乙')
})

it('makes a new record for those who have deleted what an unanswered save had stored', async () => {
  const send = windows()
  const { KeyID } = (await send('e', '甲')).result
  await call('sysrun_deletevo', { vo: 'order', key: KeyID }, 'admin')
  // The same edit key once more, but its record has been deleted meanwhile, so the save has to
  // yield a new key.
  const anew = (await send('e', '甲')).result.KeyID
  expect(anew).not.toBe(KeyID)
  expect((await load(anew)).head).toHaveLength(1)
})

it('knows a save that comes again when its writer has handed the record to somebody else', async () => {
  // A copy of the map, so that the held forms can be put back afterwards.
  const before = new Map(forms)
  // Lets people see only the orders whose contact is 我. The first save below changes the contact
  // and so takes the record out of its writer's sight.
  const records = new Map([['order', { condition: readLimit("ccontact = '我'") }]])
  for (const [id, form] of before) forms.set(id, { ...form, limits: { ...form.limits, records } })
  const { KeyID } = (await save({ ccontact: '我' }, [line])).result
  const send = windows({ keyid: KeyID })
  // The second save repeats the first with the same content and is accepted. The third brings
  // other content to a record its sender may no longer see, and is refused.
  const answers = [await send('e', '他'), await send('e', '他'), await send('e', '她')]
  for (const [id, form] of before) forms.set(id, form)
  expect(answers.map(({ bsuc }) => bsuc)).toEqual([true, true, false])
})

it('stores a new record only for the company that it was entered for, and a stored one stays with its own', async () => {
  const saveFor = (company: string, head: Values) =>
    call('sysrun_savevodata', { vo: 'order', company, head, body: { order_lines: [line] } })
  // The sender belongs to 01 by now, and the refusal says so in its result. For a stored record
  // the company sent along does not matter.
  expect(await saveFor('02', { keyid: '' })).toMatchObject({ bsuc: false, result: { company: '01' } })
  const own = await saveFor('01', { keyid: '' })
  expect(own.bsuc).toBe(true)
  expect((await saveFor('02', { keyid: own.result.KeyID, cmemo: '改' })).bsuc).toBe(true)
})

it('wants lines where the model does', async () => {
  expect(await save({ ccode: '' })).toMatchObject({ bsuc: false, msg: '“订单明细”不能为空' })
})

it('lets nobody save or delete whom the form does not let use the button', async () => {
  // Replaces only the right to add. The rights to edit and delete stay as the form held them,
  // which lets chenhai edit but not delete.
  const buttonRights = { button_add: 'admin' }
  const customers = forms.get('customer')
  if (customers)
    forms.set('customer', { ...customers, buttonRights: { ...customers.buttonRights, ...buttonRights } })
  const saveCustomer = (head: Values) =>
    call('sysrun_savevodata', { vo: 'customer', head, body: {}, bodydel: {} })
  expect(await saveCustomer({ ccode: 'C9999' })).toMatchObject({ bsuc: false, msg: '没有处理客户的权限' })
  expect(await saveCustomer({ keyid: 'customer-2', ccontact: '新' })).toMatchObject({ bsuc: true })
  expect(await call('sysrun_deletevo', { vo: 'customer', key: 'customer-1' })).toMatchObject({
    bsuc: false,
    msg: '没有处理客户的权限',
  })
  expect(await call('sysrun_deletevo', { vo: 'customer', key: 'customer-1' }, 'admin')).toMatchObject({
    bsuc: true,
  })
})

it('refuses a record that grows beyond its limit of rows, and keeps what it had', async () => {
  const lines = (count: number) => Array.from({ length: count }, () => line)
  const keyid = (await save({}, lines(9999))).result.KeyID
  // The two rows are few by themselves; with the 9999 stored they would make 10001.
  expect((await save({ keyid }, lines(2))).msg).toContain('最多 10000 行')
  // Lines are numbered in steps of 5, so the last of 9999 has 49995. Both values unchanged mean
  // that neither of the two rows was kept.
  expect(
    db.one('select count(*) as count, max(line_sortno) as last from vb_order_lines where headid = ?', keyid),
  ).toEqual({ count: 9999, last: 9999 * 5 })
})
