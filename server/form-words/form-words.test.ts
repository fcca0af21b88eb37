/*
 * Stores small forms over orders in a running test server, then checks by which names their
 * fields, choices and records appear on paper, in lists, in imports and in notices. The helpers
 * carry most of it: one stores a form and registers its clean-up, others save and print an order
 * or have rows checked for an import. A form has to be stored before an order is saved or checked
 * in it, since the names are taken from the stored design. The server, its database and the
 * headers of one signed-in person are shared by the tests. Most requests go over HTTP, while some
 * tests call the server's own functions or change rows with SQL to set up a case.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, expect, onTestFinished, test } from 'vitest'
import type { FieldChoice } from '../../common/wire/form'
import { companyOf } from '../company/company'
import type { ModelField } from '../company/model'
import { guest } from '../core/operation'
import { columnOf } from '../imports/columns'
import { importFields } from '../imports/fields'
import { recordDescriber } from '../flows/work-items'
import { storeFormFile, type DataSet, type FormFile } from '../setup/form-files'
import { startTestServer } from '../testing'
import { codesOf } from './codes'
import { checkCompared, rowsOfModel } from './compared-names'
import { namesFromForms } from './shown-fields'
import { storedConstant } from './stored-constant'
import { formsOf, rereadForm } from '../rights/stored-forms'

/**
 * One server serves the whole file and stops after the last test, so a test that changes something
 * beyond its own forms has to mind the others.
 */
const server = startTestServer()
afterAll(server.stop)
const headers = server.signIn('chenhai')
/**
 * Fields travel as plain strings, so nested values are turned into JSON by the callers. The type
 * of the reply is merely asserted: a reply of another shape shows up in the expectation, not here.
 */
const ask = async <Reply>(name: string, values: Record<string, string>) =>
  (await server.ask(name, values, headers)).json<Reply>()

/** A form over orders with a drop-down for 送货地址, or for another field. */
function form(
  id: string,
  options: object,
  { stopuse = 0, required = 0, sets = [] as DataSet[], field = 'caddress', more = {} } = {},
) {
  // What stands in `more` comes last and replaces the type, field or title given before it. The
  // default title stays 送货地址 even where `field` names another one, so `printed` can find any such
  // field by the same label.
  const control = { type: 'select', key: 'a1', name: 'a1', field, title: '送货地址', ...more }
  design(id, [{ ...control, options: { ...options, required } }], { stopuse, sets })
}

/**
 * Stores a form whose title is its id, which is why sheets are expected to be headed by that id.
 * The data set for orders comes first and those of the caller after it. Storing the same id again
 * in one test replaces the design, as some tests do to suspend a form or to change its choices.
 */
function design(id: string, list: object[], { stopuse = 0, sets = [] as DataSet[] } = {}) {
  const datasets = [{ kind: 'datamodel', code: 'order', model: 'order' }, ...sets]
  storeFormFile(server.db, id, {
    title: id,
    datasets,
    design: { form: { stopuse }, list },
  } as unknown as FormFile)
  // This hook needs a running test, so forms can't be stored at the top level of the file.
  // Deleting goes past `storeFormFile`, hence the form is read again afterwards; in the other
  // order the server would go on with the data set that ties the form to orders.
  onTestFinished(() => {
    server.db.run('delete from form_data_sets where form = ?', id)
    rereadForm(server.db, id)
  })
}
/**
 * Writes the condition into the data sets that the form already has, so it has to follow `design`;
 * before that the update would find no row. The limit is bound as a parameter and may contain
 * quotes.
 */
function restrict(id: string, limit: string) {
  const set = "update form_data_sets set definition = json_set(definition, '$.clocksql', ?) where form = ?"
  server.db.run(set, limit, id)
  rereadForm(server.db, id)
}
/**
 * The codes are the positions of the names, counted from 1: `written('年假', '病假')` stores '1' for
 * 年假 and '2' for 病假. Changing the order of the names therefore changes what a stored code means,
 * which several tests below rely on.
 */
const written = (...names: string[]) => ({
  options: names.map((label, at) => ({ value: String(at + 1), label })),
})
/**
 * Choices that come from a data set instead of a written list. The name `found` and the columns
 * `code` and `name` have to agree with what `query` below builds.
 */
const queried = { bremote: 1, datasource: 'found', valuename: 'code', labelname: 'name' }
/** The parameter of the query has a value to begin with. */
const query = (rows: string, city: string): DataSet => ({
  kind: 'userdef',
  code: 'found',
  sql: [`select code, name from (${rows}) where city = {city}`],
  params: { city },
})

/** The printed sheet of an order that was saved in this form, from there or from another page. */
async function sheet(
  formid: string,
  caddress: string,
  { page = formid, ...more }: Record<string, string> = {},
) {
  // `formid` is the form that the order is saved in, while `page` serves the printing alone and is
  // kept out of the record. The other values are spread last into the head, so they can add a
  // field such as `itotal` or replace the city.
  const { result } = await ask<{ result: { KeyID: string } }>('sysrun_savevodata', {
    vo: 'order',
    formid,
    editkey: randomUUID(),
    attempt: '1',
    head: JSON.stringify({ ddate: '2026/03/02', ccustomer: 'C0001', ccity: '北京', caddress, ...more }),
    body: '{"order_lines":[{"cproduct":"P0101","iquantity":1}]}',
    bodydel: '{}',
  })
  // The record and the page are put under the key 'p' first, because the address for printing
  // carries that key and neither of the two.
  await ask('sysrun_saveprintvoucherkey', { listkey: 'p', printkey: result.KeyID, formid: page })
  const url = '/plat/doprint?type=voucher&vo=order&listkey=p&cellid=portrait'
  return (await server.app.inject({ url, headers })).payload
}

/** What the sheet says for 送货地址. */
async function printed(...order: Parameters<typeof sheet>) {
  // Takes the first value behind the label and strips the tags in it. A sheet without that label
  // gives undefined, not an empty text.
  const [, value] = /送货地址<\/dt><dd[^>]*>(.*?)<\/dd>/.exec(await sheet(...order)) ?? []
  return value?.replace(/<[^>]*>/g, '')
}

/**
 * There is one result for each row sent, with the address as the import would store it. `unnamed`
 * holds titles of fields, not their names.
 */
interface Checked {
  result: { caddress: string; cerror_msg: string }[]
  remarks: { unnamed: string[] }
}

/** What an import makes of orders with these addresses. */
function checked(addresses: string[], formid = '', more = {}) {
  // Each row has a line of its own that is complete, so that faults come from what a test changes.
  // `more` is spread last and can blank the line out again.
  const line = { 'order_lines.cproduct': 'P0101', 'order_lines.iquantity': 1 }
  const rows = addresses.map((caddress, at) => ({
    link_id: String(at),
    ccustomer: 'C0001',
    caddress,
    ...line,
    ...more,
  }))
  return ask<Checked>('uploadimportdatacheck', { vo: 'order', formid, data: JSON.stringify(rows) })
}

// The field `ccode` is called 送货地址 in one form and 订单号 in the other, so the same duplicate code
// must be refused in two wordings. The last save names a record that doesn't exist, and its
// message has the title of the form, which is its id.
test('whoever enters something wrong reads of it by the name that their form has for the field', async () => {
  form('codes', written(), { field: 'ccode' })
  const save = (formid: string, values: object) =>
    ask<{ msg: string }>('sysrun_savevodata', {
      vo: 'order',
      formid,
      head: JSON.stringify(values),
      body: '{}',
      bodydel: '{}',
    })
  expect((await save('codes', { ccode: 'SO2025010001' })).msg).toBe('送货地址“SO2025010001”已经存在')
  expect((await save('order', { ccode: 'SO2025010001' })).msg).toBe('订单号“SO2025010001”已经存在')
  expect((await save('codes', { keyid: 'gone' })).msg).toContain('这张codes已被删除')
})

// In the second case the table keeps its own title 订单明细 inside the card, and the card's title is
// expected to win, although a button stands before the table.
test.each([
  ['its table', (table: object) => ({ ...table, title: '菜单' })],
  [
    'the card around it',
    (table: object) => ({ type: 'card', title: '菜单', cols: [{ type: 'button' }, table] }),
  ],
])('lines are called everywhere what their form calls them: %s', async (_, renamed) => {
  const cols = [{ field: 'cmemo', label: '备注', allownull: true }]
  const table = { type: 'table', datasource: 'order_lines', title: '订单明细', cols }
  const texts = Object.entries({ ccode: '桌号', cmemo: '备注' })
  const list = [...texts.map(([field, title]) => ({ type: 'text', field, title })), renamed(table)]
  design('till', list)
  expect(await sheet('till', '')).toContain('<h2 data-text>菜单</h2>')
  const order = companyOf(server.db).models.get('order')
  const fields = order ? importFields({ db: server.db, formid: 'till' }, order) : []
  expect(fields.find(({ name }) => name === 'order_lines.cmemo')?.title).toBe('菜单.备注')
  const faults = async (more: object) => (await checked([''], 'till', more)).result[0]?.cerror_msg
  expect(await faults({ ccode: 'SO2025010001' })).toBe('桌号“SO2025010001”已经存在')
  // With product and quantity both blank the row has no line left, so the message is about the
  // whole body, by the form's name for it, and not about a field.
  expect(await faults({ 'order_lines.cproduct': '', 'order_lines.iquantity': '' })).toBe('“菜单”不能为空')
  const { result } = await ask<{ result: string }>('sysrun_formdata', { formid: 'till' })
  expect(result).toContain('"cdes":"菜单"')
})

test('whoever saves or imports what their form does not show reads which records these are, and why', async () => {
  design('till', [{ type: 'text', field: 'cpayment', title: '结算' }])
  // The records below all have 急, so the part about `cmemo` is met and the payment alone decides.
  // The notice accordingly names 结算 and no other field.
  const limit = "cmemo = '急' and (cpayment = 'cash' or cpayment = '{paid}')"
  restrict('till', limit)
  const line = { 'order_lines.cproduct': 'P0101', 'order_lines.iquantity': 1 }
  const notices = async (name: string, asked: object, limitvalues = '{}') =>
    (await ask<{ notice?: string }>(name, { vo: 'order', formid: 'till', limitvalues, ...asked })).notice
  const head = { ccode: 'X1', ccustomer: 'C0001', cmemo: '急', cpayment: 'monthly' }
  const body = '{"order_lines":[{"cproduct":"P0101"}]}'
  const reason = '已经保存，但不在此窗体的范围内，这里不显示（限定条件：结算）'
  expect(await notices('sysrun_savevodata', { head: JSON.stringify(head), body })).toBe(`X1 ${reason}`)
  // These rows become X2, X3 and X4. Only X3 pays by 'cash' and meets the limit, hence the notice
  // lists X2 and X4. The row X5 is sent with 'monthly' as the value of `paid`, which makes the
  // second half of the limit true, and no notice comes.
  const rows = ['monthly', 'cash', 'quarterly'].map((cpayment, at) => ({
    ...{ ...head, ...line, link_id: String(at), ccode: `X${at + 2}`, cpayment },
  }))
  const data = JSON.stringify(rows)
  expect(await notices('savebatchimportdata', { data })).toBe(`X2、X4 ${reason}`)
  const more = JSON.stringify([{ ...rows[0], ccode: 'X5' }])
  expect(await notices('savebatchimportdata', { data: more }, '{"paid":"monthly"}')).toBeUndefined()

  // Approvers go on with what they have changed.
  const keyid = server.db.value("select keyid from vo_order where ccode = 'X1'") ?? ''
  // A run whose task was returned to chenhai is pointed at X1. The payment of that order is still
  // 'monthly' and outside the limit, so what silences the notice on the next save is the task and
  // not the record.
  server.db.run(
    `update flow_runs set model = 'order', record_key = ?
     where id = (select run from flow_tasks where person = 'chenhai' and state = '退回' limit 1)`,
    keyid,
  )
  const changed = { head: JSON.stringify({ keyid, ctel: '1' }), body: '{}' }
  expect(await notices('sysrun_savevodata', changed)).toBeUndefined()
})

test('what is stored counts as saved, also where the condition of its form has no value', async () => {
  design('till', [])
  restrict('till', "ddate >= '{from}'")
  const head = JSON.stringify({ ccustomer: 'C0001' })
  const body = '{"order_lines":[{"cproduct":"P0101"}]}'
  expect(await ask('sysrun_savevodata', { vo: 'order', formid: 'till', head, body })).toMatchObject({
    msg: '',
  })
})

test('paper and approvers have the unit that a form writes behind an amount', async () => {
  // `more` turns the drop-down into a number with a unit, and the label stays 送货地址. That is how
  // `printed` finds an amount here, and why the summary for this form calls the amount 送货地址.
  form('large', {}, { field: 'itotal', more: { type: 'number', endchar: '万元' } })
  expect(await printed('large', '', { itotal: '7' })).toBe('7.00 万元')
  const cvoucherid = String(server.db.value('select keyid from vo_order where itotal = 7'))
  const caller = { db: server.db, user: { ...guest, code: 'chenhai' } }
  // One record is described twice, and only the form differs. The unit and the label must come
  // from the form named in the item; the pattern is anchored at its end, so a unit after 7.00
  // would fail the second case.
  for (const [cformid, shown] of Object.entries({ large: '送货地址：7.00 万元', order: '订单金额：7.00' })) {
    const item = { cvoucherno: 'order', cvoucherid, cformid }
    const describe = await recordDescriber(caller, [item])
    expect(String(describe(item).summary)).toMatch(new RegExp(`${shown}$`))
  }
})

test('a choice has the name of the form in which its record is open, or in which a list opens it', async () => {
  form('leave', written('年假', '病假'))
  form('purchase', written('办公用品', '设备'))
  expect([await printed('leave', '2'), await printed('purchase', '2')]).toEqual(['病假', '设备'])
  // Either of the two orders just saved will do: the loop asks for the same record by both forms
  // and expects two different names for the code '2'.
  const keyid = String(server.db.one("select keyid from vo_order where caddress = '2'")?.keyid)
  for (const [formid, caddress] of Object.entries({ leave: '病假', purchase: '设备' })) {
    const built = await ask('sysrun_builddoc', { keyid, tempid: 'contract', formid })
    expect(built).toMatchObject({ result1: { caddress } })
  }

  // The window and the model may be called like other forms.
  const rowdblclick = "this.form.showDialog({ id: 'leave', name: 'purchase' })"
  // A double click opens the form `purchase` in a window that is called `leave`. The page has just
  // a list as its data set, so its names for codes have to come by way of the form that it opens.
  const rows = { type: 'table', name: 't', rowdblclick }
  const settings = { aftervoucherinit: "this.followRecords('order_list', 'order')" }
  const datasets = [{ kind: 'datalist', code: 'rows', list: 'order_list' }]
  const page = { title: 'purchases', datasets, design: { form: settings, list: [rows] } }
  storeFormFile(server.db, 'purchases', page as unknown as FormFile)
  const { result } = await ask<{ result: string }>('sysrun_formdata', { formid: 'purchases' })
  expect(result).toContain('"caddress":[{"code":"1","name":"办公用品"},{"code":"2","name":"设备"}]')
  expect(await printed('leave', '2', { page: 'purchases' })).toBe('设备')
  expect(await sheet('leave', '2', { page: 'purchases' })).toMatch(/<h1[^>]*>purchase</)
  const exported = { typeid: 'order_list', formid: 'purchases', selfields: 'ccode', export: '1' }
  expect(await ask('sysrun_getvolistdata', exported)).toMatchObject({ fname: 'purchases' })
  // A page that opens none follows the records of all.
  const all = {
    aftervoucherinit: "this.followRecords('order_list', 'purchase'); this.loadListData('purchase')",
  }
  storeFormFile(server.db, 'all', { ...page, design: { form: all, list: [] } } as unknown as FormFile)
  // The two forms disagree on '2', 病假 against 设备, and this page opens neither of them. The code is
  // therefore printed as it is, even though its settings mention `purchase`.
  expect(await printed('leave', '2', { page: 'all' })).toBe('2')
  // Its list goes on showing what was entered there.
  form('purchase', written('办公用品', '设备'), { stopuse: 1 })
  expect(await printed('leave', '2', { page: 'purchases' })).toBe('设备')
})

test('a list writes months as the form does that its page opens, also on paper', async () => {
  design('plan', [{ type: 'date', field: 'ddelivery', options: { datetype: 'month' } }])
  const list = [{ type: 'table', name: 't', rowdblclick: "this.form.showDialog({ id: 'd', name: 'plan' })" }]
  const datasets = [{ kind: 'datalist', code: 'rows', list: 'order_list' }]
  // Both pages show the same list. `plans` has a table that opens the form with months, and
  // `orders` has no controls, so it must keep to full dates.
  for (const [id, controls] of Object.entries({ plans: list, orders: [] }))
    storeFormFile(server.db, id, {
      title: id,
      datasets,
      design: { form: {}, list: controls },
    } as unknown as FormFile)
  // Within this test the name hides the helper `written` above. The result is a pair: whether the
  // page is given the month pattern, and whether the printed list follows it.
  const written = async (formid: string) => {
    const { result } = await ask<{ result: string }>('sysrun_formdata', { formid })
    const asked = {
      typeid: 'order_list',
      formid,
      selfields: 'ddelivery',
      cols: 'ddelivery',
      listkey: 'months',
    }
    // The request for the list comes first because the print below knows its query by the key
    // `months` alone.
    await ask('sysrun_getvolistdata', { ...asked, limit: '1' })
    const url = '/plat/doprint?type=listprint&listkey=months'
    const { payload } = await server.app.inject({ url, headers })
    // The pattern wants the cell to end right after the month, so a date with a day behind it
    // doesn't count.
    return [result.includes('"ddelivery":"YYYY-MM"'), /<td[^>]*>\d{4}-\d\d</.test(payload)]
  }
  expect([await written('plans'), await written('orders')]).toEqual([
    [true, true],
    [false, false],
  ])
})

test('an import follows the form in which somebody does it, and no suspended one', async () => {
  // The customer would bring one.
  server.db.run("update vo_customer set caddress = ''")
  // Both forms demand an address, and one is suspended. Checks by the form of orders, or by none,
  // must still pass: a demand binds those who import in the form that makes it.
  form('old', { ...written('大箱', '小箱') }, { stopuse: 1, required: 1 })
  form('new', written('整托', '整箱'), { required: 1 })
  const faults = async (formid?: string) => (await checked([''], formid)).result.map((row) => row.cerror_msg)
  expect(await faults('new')).toEqual(['“送货地址”不能为空'])
  // The form of orders doesn't demand it.
  expect([await faults('order'), await faults()]).toEqual([[''], ['']])
})

test('a choice that depends on another field is named by nobody who does not know that', async () => {
  // The code '1' stands for a shop in each city. The query starts with 上海 and would give 上海一店,
  // while the sheet's order is from 北京, so a name would be wrong and the code is printed. The
  // import for its part leaves both names as they are and lists the field as unnamed.
  const shops = `select '1' as code, '上海一店' as name, '上海' as city union all select '1', '北京一店', '北京'`
  form('shops', queried, { sets: [query(shops, '上海')] })
  expect(await printed('shops', '1')).toBe('1')
  const { result, remarks } = await checked(['上海一店', '北京一店'], 'shops')
  expect(result.map(({ caddress }) => caddress)).toEqual(['上海一店', '北京一店'])
  expect(remarks.unnamed).toEqual(['送货地址'])
})

test('a form calls its records and the choices of their model as it likes', async () => {
  form('till', { options: [{ value: 'cash', label: '现款' }] }, { field: 'cpayment' })
  expect(await sheet('till', '')).toMatch(/<h1[^>]*>till<\/h1>/)
  // The form offers 'cash' alone and renames it. 'monthly' is none of its options, so it keeps the
  // name that the model has.
  expect(await printed('till', '', { cpayment: 'cash' })).toBe('现款')
  expect(await printed('till', '', { cpayment: 'monthly' })).toBe('月结 30 天')
})

test('a form adds choices to those of the model and gives some up, for its sheets and imports too', async () => {
  form('till', { options: [{ value: 'card', label: '刷卡' }] }, { field: 'cpayment' })
  expect(await printed('till', '', { cpayment: 'card' })).toBe('刷卡')
  const { result } = await checked([''], 'till', { cpayment: '刷卡' })
  expect(result).toMatchObject([{ cpayment: 'card', cerror_msg: '' }])
  // What it offers no longer, nobody can choose there.
  const former = await checked([''], 'till', { cpayment: '月结 30 天' })
  expect(former.result).toMatchObject([{ cerror_msg: expect.stringContaining('没有选项') as unknown }])
})

test('an import takes no name for a choice that its form calls otherwise', async () => {
  // The code 'monthly' has three names here: one from this form, one from the model and one from a
  // suspended form. An import in this form takes the first and refuses both others, though each
  // would lead to the same code.
  const options = [{ value: 'monthly', label: '款到发货' }]
  form('till', { options }, { field: 'cpayment' })
  form('old', { options: [{ value: 'monthly', label: '礼券' }] }, { field: 'cpayment', stopuse: 1 })
  const faults = []
  for (const cpayment of ['款到发货', '月结 30 天', '礼券'])
    faults.push((await checked([''], 'till', { cpayment })).result[0]?.cerror_msg)
  expect(faults).toEqual(['', '“送货地址”没有选项[月结 30 天]', '“送货地址”没有选项[礼券]'])
})

test('a list names what all forms in use call alike, and leaves the codes of those that look names up', async () => {
  const db = server.db
  const list = companyOf(db).lists.get('order_list')
  if (!list) throw new Error('The list is missing')
  const user = { ...guest, code: 'chenhai', rights: ['user' as const] }
  const namesNow = async () => (await namesFromForms({ db, user }, list)).caddress ?? []
  form('old', written('大箱', '小箱', '木箱'), { stopuse: 1 })
  form('new', written('整托', '整箱', '木箱'))
  expect(await namesNow()).toHaveLength(3)
  form('other', written('整托', '散件'))
  // Both forms in use call '1' 整托, so it stays. They differ on '2', 整箱 against 散件, so it goes. '3'
  // is named by one of them alone, and nothing contradicts 木箱.
  expect((await namesNow()).map(({ name }) => name)).toEqual(['整托', '木箱'])
  form('shops', queried, { sets: [query("select '1' as code, '一店' as name, '北京' as city", '北京')] })
  // One form that looks its choices up is enough to leave the field without names, also for codes
  // that the written lists agree on.
  expect(await namesNow()).toEqual([])
})

test('what two forms call differently has no name in lists, whatever the model says, and an import takes that of its form', async () => {
  const list = companyOf(server.db).lists.get('order_list')
  if (!list) throw new Error('The list is missing')
  const user = { ...guest, code: 'chenhai', rights: ['user' as const] }
  for (const label of ['现款', '礼券'])
    form(label, { options: [{ value: 'cash', label }] }, { field: 'cpayment' })
  // The two forms have different names for 'cash', and the model's own name for it doesn't step
  // in. The codes that neither form renames keep theirs.
  const { cpayment } = await namesFromForms({ db: server.db, user }, list)
  expect(cpayment?.map(({ code }) => code)).toEqual(['monthly', 'quarterly'])
  const { result } = await checked([''], '现款', { cpayment: '礼券' })
  expect(result).toMatchObject([{ cerror_msg: '“送货地址”没有选项[礼券]' }])
})

test('conditions are offered a code by all its names where forms differ, and take none alone that means several codes', async () => {
  // The first two names are swapped between the forms: 大箱 means '1' in one and '2' in the other.
  // 木箱 is '3' in both, while '4' has two names that each mean nothing else.
  form('leave', written('大箱', '小箱', '木箱', '桶'))
  form('purchase', written('小箱', '大箱', '木箱', '袋'))
  const asked = { vo: 'order', field: 'caddress', held: '1' }
  const reply = await server.ask('sysrun_getvofieldenum', asked, server.signIn('sheji'))
  expect(reply.json()).toEqual([
    { code: '3', name: '木箱' },
    { code: '1', name: '大箱（leave） / 小箱（purchase）' },
    { code: '2', name: '小箱（leave） / 大箱（purchase）' },
    { code: '4', name: '桶（leave） / 袋（purchase）' },
  ])
  const order = companyOf(server.db).models.get('order')
  const caller = { db: server.db, user: { ...guest, code: 'chenhai' } }
  const compared = order && rowsOfModel(caller, order).get('')
  const held = compared?.heldBy('caddress')
  if (!compared || !held) throw new Error('The field has no choices')
  // A code stays what it is, and a name is taken where it means one code: 袋 is used by one form
  // alone and still gives '4'. 大箱 would give '1' or '2', so it is refused.
  expect(['1', '木箱', '袋'].map((text) => storedConstant(server.db, held, text))).toEqual(['1', '3', '4'])
  expect(() => storedConstant(server.db, held, '大箱')).toThrow('有多个“大箱”')
  const limit = { kind: 'compare', field: 'caddress', comparison: '=', value: '大箱' } as const
  // The check finds the codes '1' and '2' for the name, then looks for a row that holds the text
  // 大箱 itself. It refuses because there is none; one order with that very text stored would let
  // the condition pass.
  expect(() => checkCompared(caller, compared, limit)).toThrow('中存的是“1、2”')
})

test('what a form has given up keeps its name in lists, on paper and where its record opens', async () => {
  form('old', written('大箱', '小箱', '木箱'), { stopuse: 1 })
  form('new', written('整托', '整箱'))
  // Both forms know '2', and the one in use decides: 整箱. Only the suspended form knows '3', so its
  // name 木箱 is kept.
  expect([await printed('new', '2'), await printed('new', '3')]).toEqual(['整箱', '木箱'])
  const { result } = await ask<{ result: string }>('sysrun_formdata', { formid: 'new' })
  expect(result).toContain(
    '"choices":[{"code":"1","name":"整托"},{"code":"2","name":"整箱"},{"code":"3","name":"木箱"}]',
  )
})

test('whoever saves a form reads which codes lists can no longer name, and why', async () => {
  const designer = server.signIn('sheji')
  async function save(formid: string, { options }: ReturnType<typeof written>) {
    const list = [{ type: 'select', key: 'a1', name: 'a1', field: 'caddress', options: { options } }]
    const sent = { formid, formctl: JSON.stringify({ form: {}, list }), btnstatus: '[]' }
    return (await server.ask('vue_savedesignmodel', sent, designer)).json<{ notice: string }>().notice
  }
  form('one', written('大箱', '小箱', '木箱'))
  form('two', written('大箱', '小箱', '木箱'))
  // An order with '3' has to exist before the forms give that choice up, or there would be no
  // record to report.
  await printed('one', '3')
  // Both changes in this save concern old choices, but only '2' is reported. The other form still
  // offers '3', so lists can go on naming it until that form drops it, too, in the next save.
  expect(await save('two', written('大箱', '整箱'))).toBe(
    '“送货地址”的选项在几张表单中名称不同，列表中只显示值：2（小箱、整箱）',
  )
  expect(await save('one', written('大箱', '小箱'))).toMatch(
    /^\d+张单据的“送货地址”仍是木箱，列表中只显示值$/,
  )
  // Saving the same design again says nothing: a notice is about what a save changes, not about
  // what was so before.
  expect(await save('one', written('大箱', '小箱'))).toBe('')

  // The choice 大箱 moves from '1' to 'L'. Conditions written with '1' don't follow, which is what
  // the notice warns of.
  const recoded = { options: [{ value: 'L', label: '大箱' }] }
  expect(await save('one', recoded)).toContain(
    '“送货地址”的大箱现在保存为“L”，审批条件、业务规则和查询仍按原来的值判断：1',
  )
  expect(await save('one', recoded)).toBe('')

  // The other form is suspended and the first gets its old names back, so that the swap below is
  // not reported as a disagreement between forms. The order saved with '2' makes sure that there
  // is a record for that code.
  form('two', {}, { stopuse: 1 })
  await save('one', written('大箱', '小箱'))
  await printed('one', '2')
  const swapped = written('小箱', '大箱')
  expect(await save('one', swapped)).toMatch(
    /^已有单据的“送货地址”现在显示为另一个选项：大箱→小箱（\d+张）、小箱→大箱（\d+张）$/,
  )
  expect(await save('one', { options: [...swapped.options, { value: '2', label: '大包' }] })).toBe('')
})

test('whoever swaps the ends of a switch reads what records show, and nothing of lists that know yes and no by themselves', async () => {
  const order = companyOf(server.db).models.get('order')
  if (!order) throw new Error('The model is missing')
  const design = server.db.value("select design from forms where id = 'order'") ?? ''
  const ends = (on: string, off: string) => `"trueval":"${on}","falseval":"${off}"`
  const save = async (formctl: string) => {
    const sent = { formid: 'order', formctl, btnstatus: '[]' }
    return (await server.ask('vue_savedesignmodel', sent, server.signIn('sheji'))).json<{ notice: string }>()
      .notice
  }
  // The ends are replaced as text in the stored design. Were they written in any other way,
  // `replace` would change nothing and the saves below would prove nothing, so this is checked
  // first.
  expect(design).toContain(ends('1', '0'))
  const swapped = '已有单据的“加急”现在显示为另一个选项：否→是（#张）、是→否（#张）'
  // The order of these cases matters, as each save starts from the design that the one before it
  // left. Blank or equal ends tell nothing, and both real swaps are reported, the one back to the
  // beginning included.
  for (const [on, off, notice] of [
    ['', '', ''],
    ['1', '1', ''],
    ['0', '1', swapped],
    ['1', '0', swapped],
  ] as const) {
    const told = await save(design.replace(ends('1', '0'), ends(on, off)))
    expect(told.replace(/\d+/g, '#')).toBe(notice)
  }
  // A second form with the usual ends makes the next swap a disagreement between forms, which has
  // a notice of its own.
  const twin = { type: 'switch', field: 'burgent', title: '加急' }
  form('twin', { trueval: '1', falseval: '0' }, { more: twin })
  expect(await save(design.replace(ends('1', '0'), ends('0', '1')))).toContain('在几张表单中名称不同')
  // The form of orders was not stored by `design` and has no clean-up, so the test puts its first
  // design back itself.
  await save(design)
})

test('whoever saves a form reads which of its entries no record keeps', async () => {
  form('ticks', written('大箱'), { field: 'cmemo' })
  // Two of these four are reported. The drop-down for the amount stores '1' and '2', which are
  // numbers, and the disabled one lets nobody enter its choice, so both stay out of the notice.
  const list = [
    { type: 'switch', field: 'burgent', options: { trueval: '加急', falseval: '0' } },
    { type: 'select', field: 'itotal', options: written('多', '少') },
    { type: 'select', field: 'ddate', options: { ...written('今天'), disabled: true } },
    { type: 'datetime', field: 'ddate' },
  ]
  const sent = { formid: 'ticks', formctl: JSON.stringify({ form: {}, list }), btnstatus: '[]' }
  const reply = await server.ask('vue_savedesignmodel', sent, server.signIn('sheji'))
  expect(reply.json<{ notice: string }>().notice).toBe(
    '“订单日期”只保存日期，不保存填写的时间；“加急”只能是 1 或 0，不能保存“加急”',
  )
})

test('whoever restricts a button reads once in which other forms it is restricted, too', async () => {
  design('sales', [])
  const btnstatus = JSON.stringify([{ target: 'button_del', targetfun: 'del', btnauth: '1' }])
  const save = async () => {
    const sent = { formid: 'sales', formctl: '{"form":{},"list":[]}', btnstatus }
    const reply = await server.ask('vue_savedesignmodel', sent, server.signIn('sheji'))
    return reply.json<{ notice?: string }>().notice
  }
  // The elements are awaited from left to right, so the second save finds the button restricted
  // already and has nothing new to tell.
  expect([await save(), await save()]).toEqual([
    '按钮权限也限制销售订单中的单据。只限制本表单的单据时，请在数据集中设置限定条件',
    '',
  ])
})

test('an import takes several choices of a form, and nothing else beside them', async () => {
  form('choir', { ...written('合唱', '乐队'), multiple: 1 })
  const { result } = await checked(['乐队、合唱', '合唱、吉他'], 'choir')
  expect(result).toMatchObject([
    { caddress: '2,1', cerror_msg: '' },
    { cerror_msg: '“送货地址”没有选项[吉他]' },
  ])
  // The codes follow the order of the choices here, '1,2', while the drop-down above kept the
  // order in which the row names them, '2,1'.
  form('boxes', written('合唱', '乐队'), { more: { type: 'checkboxgroup' } })
  expect((await checked(['乐队、合唱'], 'boxes')).result).toMatchObject([{ caddress: '1,2' }])
})

test('columns and labels that have names for codes speak for their form where nobody chooses', () => {
  const enumarr = [
    { code: '1', name: '看' },
    { code: '2', name: '量' },
  ]
  const cols = [
    { field: 'cmemo', editable: true, edittype: 'text', enumarr },
    { field: 'cspec', editable: true, edittype: 'select', options: { options: written('看', '量') } },
  ]
  const list = [
    { type: 'table', datasource: 'order_lines', cols },
    { type: 'label', field: 'ccity', options: { formatter: 'custome', enumarr } },
    { type: 'label', field: 'caddress', options: { formatter: 'custome', enumarr } },
    { type: 'select', field: 'caddress', options: written('整托', '整箱') },
  ]
  const datasets = [{ kind: 'datamodel', code: 'order', model: 'order' }]
  storeFormFile(server.db, 'signs', { title: 'signs', datasets, design: { form: {}, list } } as never)
  onTestFinished(() => {
    server.db.run("delete from form_data_sets where form = 'signs'")
    rereadForm(server.db, 'signs')
  })
  const order = companyOf(server.db).models.get('order')
  if (!order) throw new Error('The model is missing')
  // The model knows three codes and the columns name two of them. '3' is therefore never offered
  // in this form, but its name 性能 is still understood.
  const choices = ['外观', '尺寸', '性能'].map((name, at) => ({ code: String(at + 1), name }))
  const checks = (name: string): ModelField => ({ name, title: name, type: 'list', choices })
  const lines = { name: 'order_lines', title: '', fields: [checks('cmemo'), checks('cspec')] }
  // A copy with bodies of its own, so the company's model stays as it is for the other tests. Its
  // fields are of the type 'list', which is why several choices are expected although no column
  // asks for them.
  const model = { ...order, bodies: [lines] }
  const names = (known: FieldChoice[]) => known.map(({ name }) => name)
  const codes = codesOf(server.db, model, 'signs')
  for (const field of lines.fields) {
    const { offered, meant } = codes(field, 'order_lines')
    expect([offered, meant].map(names)).toEqual([
      ['看', '量'],
      ['看', '量', '性能'],
    ])
  }
  const fields = importFields({ db: server.db, formid: 'signs' }, model)
  expect(fields.filter(({ body }) => body).map(({ isSeveral }) => isSeveral)).toEqual([true, true])
  expect(names(codes({ name: 'ccity', type: 'text' }).named)).toEqual(['看', '量'])
  // This field has a label with names and a drop-down with others. Where people choose, the names
  // of the choice win over those of the label.
  expect(names(codes({ name: 'caddress', type: 'text' }).named)).toEqual(['整托', '整箱'])
})

test('a field that a reference fills knows the choices of the form that it comes from', async () => {
  // `design` always ties a form to orders, so forms over customers need a helper and a clean-up of
  // their own.
  const customerForm = (id: string, stopuse: number, ...names: string[]) => {
    const list = [{ type: 'select', key: 'c1', name: 'c1', field: 'caddress', options: written(...names) }]
    const datasets = [{ kind: 'datamodel', code: 'customer', model: 'customer' }]
    storeFormFile(server.db, id, {
      title: id,
      datasets,
      design: { form: { stopuse }, list },
    } as unknown as FormFile)
    onTestFinished(() => {
      server.db.run('delete from form_data_sets where form = ?', id)
      rereadForm(server.db, id)
    })
  }
  customerForm('boxes', 0, '大箱', '箱子', '车灯')
  customerForm('former', 1, '大箱', '箱子', '灯具')
  // The orders that the helpers send are for this customer, so '3' is the address that the
  // reference brings along. The order's form has names for '1' and '2' alone.
  server.db.run("update vo_customer set caddress = '3' where ccode = 'C0001'")
  form('mine', written('大箱', '小箱'))
  expect([await printed('mine', '3'), await printed('mine', '2')]).toEqual(['车灯', '小箱'])
  // With the customer alone, and with each name beside it, a former one too.
  const { result } = await checked(['', '车灯', '灯具', '大箱'], 'mine')
  // An empty address is filled from the customer. 车灯 and the former name 灯具 both lead to '3', and
  // 大箱 is a choice of the order's own form, so it is taken as '1' although the customer has
  // another address.
  expect(result.map((row) => [row.caddress, row.cerror_msg])).toEqual([
    ['3', ''],
    ['3', ''],
    ['3', ''],
    ['1', ''],
  ])

  // Whoever imports reads these names, too, where nobody chooses.
  form('shown', { breadonly: true })
  const order = companyOf(server.db).models.get('order')
  const fields = order ? importFields({ db: server.db, formid: 'shown' }, order) : []
  const column = fields.filter(({ name }) => name === 'caddress').map(columnOf)
  expect(column).toMatchObject([
    { enumlist: [{ name: '大箱' }, { name: '箱子' }, { code: '3', name: '车灯' }] },
  ])
  // Several codes are compared whatever their order: 大箱、车灯 are '1' and '3' and match '3,1'. 箱子 is
  // '2', which the customer doesn't have.
  server.db.run("update vo_customer set caddress = '3,1' where ccode = 'C0001'")
  const several = await checked(['大箱、车灯', '箱子'], 'shown')
  expect(several.result.map((row) => row.cerror_msg)).toEqual(['', '“送货地址”[箱子]与“客户编码”[C0001]不符'])

  // Codes may be what people write themselves, but not where a field holds several choices.
  form('tagged', { options: [], multiple: true, bcreate: true })
  const namesIn = (type: ModelField['type']) =>
    order && codesOf(server.db, order, 'tagged')({ name: 'caddress', type }).named.map(({ name }) => name)
  expect([namesIn('text'), namesIn('list')]).toEqual([[], ['大箱', '箱子', '车灯']])
})

test('a flow calls the fields of its record as their only form does', async () => {
  const forms = formsOf(server.db)
  const order = forms.get('order')
  if (!order) throw new Error('The form is missing')
  // The server reads forms from this very map, so a changed entry counts at once without being
  // stored, and the former one has to be put back when the test ends.
  onTestFinished(() => void forms.set('order', order))
  forms.set('order', { ...order, uses: { ...order.uses, shown: [{ field: 'cpayment', title: '结算' }] } })
  const fields = await ask<{ FieldName: string; FieldTitle: string }[]>('sysrun_getvofields', {
    voucherno: 'order',
  })
  expect(fields.find(({ FieldName }) => FieldName === 'cpayment')?.FieldTitle).toBe('结算')
})
