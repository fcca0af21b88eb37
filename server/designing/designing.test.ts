/*
 * Tests how forms, parts, data sets, parameters and buttons are designed, by sending the
 * operations that pages send. The helpers `save` and `addDataSet` store a design and its sources;
 * many tests then read the `notice` of a save, which warns a designer without refusing the work.
 * Server and company are shared, so what a test stores remains for those after it, and most use a
 * form code of their own. The last test closes the form `stock_list`, which earlier ones still
 * need, so it has to stay behind them.
 */
import Database from 'libsql'
import { afterAll, expect, it } from 'vitest'
import type { DataModelEntry } from '../../common/wire/data-model'
import type { DataSetDefinition } from '../../common/wire/data-set'
import { findModel, openCompany } from '../company/company'
import { connectionFile } from '../company/connections'
import { recordFields } from '../company/tables'
import { demoCompany } from '../demo'
import { fillConnections } from '../demo/connections'
import { followDesign, storeFormFile, type FormFile } from '../setup/form-files'
import { takeFiles } from '../setup/take-files'
import { limitSql, readLimit } from '../rights/limits'
import { dataSetsOf, parametersOf, rereadForm } from '../rights/stored-forms'
import { startTestServer } from '../testing'

const server = startTestServer()
/**
 * The first two callers can design forms and the other two cannot. Tests use `other` for conflicts
 * between designers and `clerk` for what reaches the users of a form.
 */
const designer = server.signIn('sheji')
const other = server.signIn('linfan')
const clerk = server.signIn('sunyue')
const colleague = server.signIn('wangqiang')
afterAll(server.stop)

interface Answer {
  bsuc: boolean
  msg: string
  result: string
  [more: string]: unknown
}

/**
 * Values may be nested objects here, as pages send data sets and records whole.
 */
const call = async (name: string, values: Record<string, unknown>, caller = designer) => {
  return (await server.ask(name, values, caller)).json<Answer>()
}

/**
 * The empty `id` asks for a new data set. A test that changes a stored one passes its `id` in
 * `settings`, which replaces the default because it is spread last.
 */
const addDataSet = (formid: string, settings: Partial<DataSetDefinition>) =>
  call('sysrun_savedatacollection', {
    ds: { formid, id: '', cdscode: 'set', ctype: 'datamodel', ...settings },
  })

/** What a form shows goes from the company. */
const lose = (form: string, code: string) =>
  server.db.run(
    'update form_data_sets set definition = replace(definition, ?, ?) where form = ?',
    ...[`"${code}"`, '"gone"', form],
  )

interface Saved {
  list?: unknown[]
  form?: object
  stamp?: unknown
  btnstatus?: unknown[]
  formtype?: string
}

/**
 * The title is the form's code unless `form` brings another. Without a `stamp` in `more`, the save
 * does not say which state of the design it started from.
 */
const save = (formid: string, { list = [{ type: 'text' }], form, ...more }: Saved = {}, caller = designer) =>
  call(
    'vue_savedesignmodel',
    { formid, formctl: { list, form: { title: formid, ...form } }, btnstatus: [], ...more },
    caller,
  )

/**
 * Returns the stored text unparsed, so a test can compare it letter for letter.
 */
const textOf = async (formid: string, caller = designer) => {
  const { result } = await call('vue_getdesignmodel', { formid }, caller)
  return (result as unknown as { formcontrols: string }).formcontrols
}

it('a form that a designer makes is there for everybody, letter for letter, also after the next start', async () => {
  // A code that nobody has used yet opens as an empty design and not as an error; this is how a
  // new form begins.
  expect(await call('vue_getdesignmodel', { formid: 'visit' })).toMatchObject({
    result: { formcontrols: '', btnstatus: '' },
  })
  // The data set ties the form to the model `order`. The clerk saves an order through this form
  // further down.
  await addDataSet('visit', { cdscode: 'order', cvoucherno: 'order' })
  // The two spaces and the `1.0` are there on purpose: parsing and writing the JSON again would
  // drop the spaces and turn `1.0` into `1`.
  const content = '{ "list": [],  "form": {"title":"拜访","own":[1.0]} }'
  await call('vue_savedesignmodel', { formid: 'visit', formctl: content, btnstatus: '[]' })
  expect(await textOf('visit', clerk)).toBe(content)
  // To work on it is another right.
  const opened = await call('vue_getdesignmodel', { formid: 'visit', cache: '0' }, clerk)
  // The clerk has just read the same form without trouble. Asking with `cache` 0 means opening it
  // for design, and that is refused in `result`.
  expect(opened).toMatchObject({ result: 'forbidden' })
  const record = { vo: 'order', formid: 'visit', head: {}, body: { order_lines: [{ cproduct: 'P0101' }] } }
  expect(await call('sysrun_savevodata', record, clerk)).toMatchObject({ bsuc: true })

  // `customer` comes with the demo company, unlike `visit`. Taking in the files again must not put
  // the shipped design back over the saved one.
  await save('customer')
  // A second opening of the same folder stands for the next start. It is closed before the checks,
  // so a failing one leaves no open database behind.
  const again = openCompany(server.folder, demoCompany)
  takeFiles(again)
  const stored = again.all<{ id: string; design: string }>('select id, design from forms')
  again.close()
  expect(stored).toContainEqual({ id: 'visit', design: content })
  expect(stored).toContainEqual({ id: 'customer', design: await textOf('customer') })
})

it.each<[change: string, operation: string, values: (formid: string, ds: DataSetDefinition) => object]>([
  ['adds a parameter to', 'vue_saveformpara', (formid) => ({ formid, parainfo: { cparaname: 'branch' } })],
  ['deletes a parameter of', 'vue_delformpara', (formid) => ({ formid, paraname: 'city' })],
  ['changes a data set of', 'sysrun_savedatacollection', (_, ds) => ({ ds: { ...ds, bnotautoload: true } })],
  ['deletes a data set of', 'sysrun_deldatacollection', (_, ds) => ({ ds })],
])('a designer who %s a form takes it over from its file', async (_, operation, values) => {
  const file: FormFile = {
    title: 'Orders',
    parameters: [{ cparaname: 'city', cdefvalue: 'Paris' }],
    datasets: [{ kind: 'datalist', code: 'list', list: 'order_list' }],
    design: { form: {}, list: [] },
  }
  // Plays the part of a start that finds the form's file, and tells whether the file was taken.
  // The title differs from call to call, since an unchanged file would prove nothing.
  const follow = (title: string) =>
    followDesign(server.db, `forms/${operation}.json`, operation, { ...file, title }, new Date())
  expect([follow('Orders'), follow('All orders')]).toEqual([true, true])
  // The stored data set is read first, because changing or deleting it needs the `id` that it got
  // when the file was taken.
  const [set] = dataSetsOf(server.db, operation)
  expect(await call(operation, { ...values(operation, set as DataSetDefinition) })).not.toMatchObject({
    bsuc: false,
  })
  const stored = () => [dataSetsOf(server.db, operation), parametersOf(server.db, operation)]
  const left = stored()
  // The file has changed once more, but the form belongs to the designer by now. `false` alone
  // would not show that the data sets and parameters were left as they were, hence the comparison
  // with `left`.
  expect(follow('Every order')).toBe(false)
  expect(stored()).toEqual(left)
})

it('two designers do not write over each other without knowing it', async () => {
  const { stamp } = await save('shared')
  // The stamp says which state this work began with. The save moves the form on to `next`, so
  // `stamp` is out of date from here on.
  const mine = { list: [{ type: 'date' }], stamp }
  const { stamp: next } = await save('shared', mine)
  // The answer was lost, and the designer saves again.
  expect(await save('shared', mine)).toMatchObject({ bsuc: true })
  // The other designer still works from the first state. The refusal names the person who saved in
  // between and brings the current stamp.
  const refused = await save('shared', { stamp }, other)
  expect(refused).toMatchObject({ bsuc: false, changed: { person: '沈若溪' } })
  expect(next).not.toBe(stamp)
  const { stamp: current } = refused.changed as { stamp: string }
  // With that stamp the same save goes through: the other designer now knows what is being
  // replaced.
  expect(await save('shared', { stamp: current }, other)).toMatchObject({ bsuc: true })

  // Holding a form is stronger than a stamp. The other designer is told of the holder on opening
  // and is refused on saving, while the holder can save without a stamp.
  await call('sysrun_editform', { formid: 'shared' })
  expect(await call('vue_getdesignmodel', { formid: 'shared' }, other)).toMatchObject({ holder: '沈若溪' })
  expect(await save('shared', {}, other)).toMatchObject({ bsuc: false, holder: '沈若溪' })
  expect(await save('shared')).toMatchObject({ bsuc: true })
})

it('a portal part is stored as its text, keeps the title of its list, and stays a part', async () => {
  // The stamp is left out of the call when none is given, so a save can be sent with no word of
  // the state it began with.
  const savePart = (formid: string, text: string, stamp?: unknown, caller = designer) =>
    call('vue_savedesignmodelpart', { formid, formctl: text, ...(stamp ? { stamp } : {}) }, caller)
  const parts = async () =>
    (await call('sysrun_getportalpart', {})).result as unknown as { id: string; ctitle: string }[]
  // The text contains no title. The one that the list of parts shows later must therefore come
  // from `sysrun_newdesign`, and a save must not clear it.
  const text = '{ "form": {}, "list": [] }'

  expect(await call('vue_getdesignmodelpart', { formid: 'bell' })).toMatchObject({ bsuc: true, result: '' })
  await call('sysrun_newdesign', { kind: 'part', code: 'bell', title: '提醒' })
  const { stamp } = await savePart('bell', text)
  expect(await parts()).toContainEqual(expect.objectContaining({ id: 'bell', ctitle: '提醒' }))
  expect(await call('vue_getdesignmodelpart', { formid: 'bell' })).toMatchObject({ result: text, stamp })

  // A stamp of 0 fits no saved state, so even the same text is refused when it comes from another
  // designer.
  expect(await savePart('bell', text, '0', other)).toMatchObject({ changed: { person: '沈若溪' } })
  expect(await savePart('bell', text, undefined, clerk)).toMatchObject({ bsuc: false })
  // Kinds do not mix: a form cannot be saved as a part, a part cannot be saved as a form, and a
  // form cannot become a `data` form by a save.
  expect(await savePart('customer', text)).toMatchObject({ bsuc: false })
  expect(await save('bell')).toMatchObject({ bsuc: false })
  expect(await save('customer', { formtype: 'data' })).toMatchObject({ bsuc: false })
})

// In turn: nothing, an array, an object without a list, a list that is no array, and text that is
// no JSON. The stored design must survive each of them.
it.each(['', '[1]', '{"form":{}}', '{"list":{}}', 'list'])('stores no design that is %j', async (formctl) => {
  const before = await textOf('product')
  expect(await call('vue_savedesignmodel', { formid: 'product', formctl })).toMatchObject({ bsuc: false })
  expect(await textOf('product')).toBe(before)
})

it('tells designers which forms their links and references open in vain', async () => {
  // The parameters name a key, so the notice about a missing record does not mix into this test.
  // With `islink` 0 the link is switched off, and its form may be missing.
  const link = (linkformid: string, islink = '1') => ({
    ...{ coltype: 'link', islink, linkformid, linkpara: '{ key: row.keyid }' },
  })
  // Mixes openings that fail with ones that look alike but must not be told: a code put together
  // at run time, an address of another site, a `name` inside `formpara`, a dialog with a `src`,
  // and a call inside a script's comment.
  const list = [
    { type: 'table', cols: [link('product'), link('produkt'), link('unused', '0')] },
    { type: 'refer', title: '商品', options: { autorefer: '1', referformid: 'form_refer_prodct' } },
    // Neither opens a form: one has another editor by now.
    {
      type: 'table',
      cols: [{ edittype: 'text', options: { options: { autorefer: '1', referformid: 'a' } } }],
    },
    { type: 'refer', options: { referformid: 'b' } },
    { type: 'menu', clickevent: "this.open('#/pshow?formid=bord'); this.open('/show?formid=' + item.code)" },
    { type: 'iframe', options: { src: 'https://example.com/#/show?formid=theirs' } },
    { type: 'view', items: ['nowhere', ''].map((datasource) => ({ type: 'imgmenu', datasource })) },
    ...[
      "this.show = () => this.form.showDialog({ id: 'a', formpara: { name: 'b' }, name: 'ordr' })",
      "this.form.showDialog({ id: 'c', name: 'c', src: '/d' }) // showDialog({ name: 'e' })",
      "open('#/show?formid=sales_board'); open('#/pshow?formid=sales_board')",
    ].map((clickevent) => ({ type: 'button', clickevent })),
  ]
  // `ordr` is told although `formpara` has a `name` before it, because the dialog's own name
  // counts. `sales_board` exists, but is opened once by `show` where it needs `pshow`. The missing
  // menu comes first in the text.
  expect(await save('linked', { list })).toMatchObject({
    notice:
      '图片菜单[nowhere]不存在；窗体 produkt、form_refer_prodct（商品）、bord、ordr 不存在，点击后不能打开；' +
      '请把地址改为 #/pshow?formid=sales_board，否则图表等不会显示',
  })
})

it.each<[told: string, settings: object]>([
  ['', {}],
  ['', { referformid: '' }],
  ['参照对象没有字段 客户.ccod，请检查“参照检查字段”和“对应字段”', { keyfield: 'ccod' }],
  ['参照对象没有字段 客户.cfax，请检查“参照检查字段”和“对应字段”', { referfield: 'ccode,cfax' }],
  ['', { autorefer: 0, keyfield: 'ccod' }],
  ['几个“对应字段”填入同一字段 客户.a，只会保留其中一个', { retfield: 'a,a' }],
  ['客户 的“参照窗体”列出的不是其参照对象的数据', { referformid: 'form_refer_product' }],
])('tells designers "%s" of a reference with %j', async (told, changed) => {
  // `changed` comes last and replaces single settings of a reference that is right, so each row of
  // the table shows the effect of one mistake.
  const options = {
    ...{ autorefer: 1, refertype: 'customer', referformid: 'form_refer_customer', keyfield: 'ccode' },
    ...{ referfield: 'ccode,cname', retfield: 'a,b', ...changed },
  }
  // An editable column keeps its settings one level deeper than a control does, under
  // `options.options`.
  const column = { label: '客户', field: 'a', coltype: '', edittype: 'refer', options: { options } }
  // The same reference is tried as a control of its own and as a column. Both have to give the
  // same notice.
  const notices = [
    { type: 'refer', title: '客户', options },
    { type: 'table', cols: [{ ...column, editable: true }] },
  ].map(async (control) => (await save('referring', { list: [control] })).notice)
  expect(await Promise.all(notices)).toEqual([told, told])
  // Without `editable` the column offers no reference to pick from, so even a wrong one is not
  // worth telling.
  expect((await save('referring', { list: [{ type: 'table', cols: [column] }] })).notice).toBe('')
})

it('tells designers once how many records hold what their form refuses from now on', async () => {
  await addDataSet('phones', { cdscode: 'customer', cvoucherno: 'customer' })
  const told = async (regex: string, more = {}) =>
    (await save('phones', { list: [{ type: 'text', field: 'cphone', regex, ...more }] })).notice
  // The stored phone numbers consist of digits and hyphens, so this pattern refuses none of them.
  expect(await told('^[\\d-]+$')).toBe('')
  // No number has 18 digits, but the field is disabled: nobody could correct it, and the pattern
  // is not held against the records.
  expect(await told('^\\d{18}$', { options: { disabled: true } })).toBe('')
  // The same pattern counts once the field can be edited. The number of records must not be 0,
  // which is why the expression starts with `[1-9]`.
  expect(await told('^\\d{18}$')).toMatch(
    /^[1-9]\d*张单据的“[^”]*电话”不符合现在的“验证类型”，更正后才能保存$/,
  )
  // The pattern was already in the stored design, so saving it again has nothing new to tell.
  expect(await told('^\\d{18}$')).toBe('')
})

it('tells designers where a reference fills names into fields that hold codes', async () => {
  await addDataSet('sale', { cdscode: 'order', cvoucherno: 'order' })
  // The two lists are paired by position: the first of `referfield` fills the first of `retfield`.
  // With `cname,cname`, the name would land in `csales`, which holds codes.
  const told = async (referfield: string, retfield: string) => {
    const options = { autorefer: 1, refertype: 'person', keyfield: 'cname', referfield, retfield }
    return (await save('sale', { list: [{ type: 'refer', field: 'csalesname', options }] })).notice
  }
  expect(await told('ccode,cname', 'csales,csalesname')).toBe('')
  expect(await told('cname,cname', 'csales,csalesname')).toBe(
    '业务员编码 中存的是编码，参照的“对应字段”却填入名称等其他内容',
  )
})

it('tells designers which pages and records their links and scripts open without content', async () => {
  // A text is taken as the click script of a button, an object as the whole control. The code
  // contains the type because a stored form cannot change its type by a save.
  const told = async (opening: string | object, formtype = 'form') => {
    const control = typeof opening === 'string' ? { type: 'button', clickevent: opening } : opening
    return (await save(`opening-${formtype}`, { list: [control], formtype })).notice
  }
  const byAddress = (page: string) => `请用 showDialog 的 src 打开 ${page}，否则图表等不会显示`
  // Boards and screens have an address each, `pshow` and `scshow`. The notices differ by that and
  // by the code.
  const [board, wall] = [
    byAddress('#/pshow?formid=sales_board'),
    byAddress('#/scshow?formid=business_screen'),
  ]
  const portal = "showDialog({ id: 'a', name: 'sales_board', type: 'portal' })"
  expect(await told("openDrawer({ id: 'a', name: 'sales_board' })")).toBe(board)
  expect(await told(portal)).toBe(board)
  // The same script is fine in a `data` form and wrong in a `screen`, so the check has to know the
  // type of the form that opens the dialog.
  expect(await told(portal, 'data')).toBe('')
  expect(await told(portal, 'screen')).toBe(board)
  expect(await told({ type: 'table', cols: [{ islink: 1, linkformid: 'business_screen' }] })).toBe(wall)

  // `order` shows one record and needs to be told which. The checks below reach it by a link, a
  // reference, a dialog and an address, and expect the same notice each time.
  const noRecord = '窗体 order 打开后没有单据：参数要有 key，如 {key:row.keyid}，新增时写 {isnew:1}'
  const link = (linkpara?: string) => ({
    type: 'table',
    cols: [{ islink: 1, linkformid: 'order', linkpara }],
  })
  expect(await told(link())).toBe(noRecord)
  expect(await told(link('{ key: row.keyid }'))).toBe('')
  const reference = { linkinto: 1, referviewformid: 'order', reflinkfield: 'ccode' }
  expect(await told({ type: 'refer', options: reference })).toBe(noRecord)
  expect(await told("showDialog({ id: 'a', name: 'order' })")).toBe(noRecord)
  // What `given` holds is not known until the script runs. In doubt the designer is not warned.
  expect(await told("showDialog({ id: 'a', name: 'order', formpara: given })")).toBe('')
  expect(await told("open('#/show?formid=order')")).toBe(noRecord)
  expect(await told("open('#/show?formid=order&key=' + row.keyid)")).toBe('')

  // `isnew` is passed correctly, but the opened form has to act on it. `visit` has no script for
  // that yet, so the fault to tell lies in the other form.
  const begin = "showDialog({ id: 'a', name: 'visit', formpara: { isnew: 1 } })"
  await addDataSet('visit', { cdscode: 'customer', cvoucherno: 'customer' })
  await save('visit')
  expect(await told(begin)).toBe(
    '窗体 visit 打开后不会新增单据，请在其“窗体格式加载后事件”中使用代码模板“打开时新增单据”',
  )
  // The script that runs after loading now adds a record when `isnew` is set, and the notice goes
  // away without a change to the form that opens `visit`.
  const form = { aftervoucherinit: 'if (this.formpara.isnew) await this.addVoucher()' }
  await save('visit', { form })
  expect(await told(begin)).toBe('')
})

it('tells designers which lists go on showing old rows', async () => {
  // `callers` lists customers and `caller` edits one. A fresh record reaches the open list if the
  // form tells of it and the list listens.
  await addDataSet('callers', { ctype: 'datalist', cdscode: 'customers', clistcode: 'customer_list' })
  await addDataSet('caller', { cdscode: 'customer', cvoucherno: 'customer' })
  await save('caller', { list: [{ type: 'button', btnfun: 'save' }] })
  const button = (name: string) => ({
    ...{ type: 'button', clickevent: `showDialog({ id: 'a', name: '${name}', formpara: { key } })` },
  })
  // The first notice is for a list that does not listen, the second for a form that does not tell.
  // Both can hold at once, and then they are joined in this order.
  const isDeaf = '列表不会显示刚保存的单据，请在“窗体格式加载后事件”中使用代码模板“列表随单据更新”'
  const isMute = '窗体 caller 保存后不会通知列表，请在其“保存”按钮中使用代码模板“保存单据”'
  expect((await save('callers', { list: [button('caller')] })).notice).toBe(`${isDeaf}；${isMute}`)
  // The list has not changed and still does not listen, but `order` is opened from it and not
  // `caller`.
  expect((await save('callers', { list: [button('order')] })).notice).toBe('')
  const form = { aftervoucherinit: "this.followRecords('customers')" }
  // Following the records mends the list's half, so the other half is still told.
  expect((await save('callers', { list: [button('caller')], form })).notice).toBe(isMute)
  // The command `save` gives way to a script that tells the lists. Now both halves are there.
  await save('caller', { list: [{ type: 'button', clickevent: 'this.form.tellLists()' }] })
  expect((await save('callers', { list: [button('caller')], form })).notice).toBe('')
})

it('tells designers which filters of a page nothing asks for', async () => {
  // An empty `{town}` makes the first comparison true and lets all rows through, so a town that
  // nobody provides goes unnoticed on the page.
  const sql = "select ccity from vo_customer where ({town}='' or ccity = {town})"
  await addDataSet('towns', { ctype: 'userdef', cdscode: 'towns', csql: sql })
  // `place` is provided by nothing, neither a parameter nor a filter. Its notice belongs to the
  // data set and appears in both checks below, whatever filters the page has.
  const clocksql = "ccity = '{place}'"
  await addDataSet('towns', { ctype: 'datalist', cdscode: 'customers', clistcode: 'customer_list', clocksql })
  const filter = (field: string) => ({ type: 'text', isfilter: 1, field })
  const script = { type: 'button', clickevent: 'this.open(this.form.filterdata.street)' }
  // Three of the four filters have a use: `town` in the query, `street` in the button's script,
  // and `ccity_customers` as the column `ccity` of the data set `customers`. That leaves `city`.
  const list = [...['town', 'city', 'street', 'ccity_customers'].map(filter), script]
  const noParameter = '限定条件中的 place 不是此设计的参数，不会有数据'
  expect(await save('towns', { list })).toMatchObject({
    notice: `没有查询或脚本使用查询条件 city，选择后不起作用；${noParameter}`,
  })
  // The reverse case: with the filter `town` gone, the query waits for a value that the page no
  // longer offers.
  expect(await save('towns', { list: [filter('ccity_customers')] })).toMatchObject({
    notice: `没有查询条件提供查询中的参数 town，选择后仍显示全部；${noParameter}`,
  })
})

it('a restriction that lets nothing through is told by the save of its data set and by that of the page', async () => {
  const told = async (clocksql: string) => {
    const set = { ctype: 'datalist', cdscode: 'customers', clistcode: 'customer_list', clocksql } as const
    // The first call finds no data set and makes one. Later calls pass its `id`, so they change
    // that one and no second restriction gets in the way.
    const id = dataSetsOf(server.db, 'limited')[0]?.id ?? ''
    const { notice } = await addDataSet('limited', { ...set, id })
    // The page shows the same data set, so its save must give the same words.
    expect((await save('limited')).notice).toBe(notice)
    return notice
  }
  const none = '没有数据符合数据集 customers 的限定条件'
  // The last character of the city is doubled, so the condition can be run but finds no row.
  expect(await told("ccity = '青屿市市'")).toBe(none)
  expect(await told("ccity = '{place}'")).toBe('限定条件中的 place 不是此设计的参数，不会有数据')
  // Who asks is known only when the page is open. That the designer's own code finds no customer
  // proves nothing, so there is no notice.
  expect(await told("ccode = '{sys_person}'")).toBe('')
  expect(await told("ccity <> ''")).toBe('')
})

it('tells designers which choices of a filter find nothing, for they send names where codes are stored', async () => {
  const addQuery = (cdscode: string, csql: string) =>
    addDataSet('sellers', { ctype: 'userdef', cdscode, csql })
  // Gives the choices for the filters: `code` is what the orders store and `name` is what a person
  // reads.
  await addQuery('people', "select csales as code, csalesname as name from vo_order_sale where csales <> ''")
  // `{who}` is compared with codes and `:state` with the stored state. These two ways of writing a
  // parameter must both lead the check from the filter to the column.
  await addQuery(
    'orders',
    "select * from vo_order_sale where ({who} = '' or csales = {who}) and cstate = :state",
  )
  // `any` is compared with the code and also searched for in the name, so a name sent by this
  // filter does find rows.
  await addQuery('names', "select * from vo_order_sale where csales = :any or csalesname like '%{any}%'")
  const filter = (field: string, settings: object) => ({
    type: 'select',
    isfilter: 1,
    field,
    options: settings,
  })
  const people = { bremote: 1, datasource: 'people', labelname: 'name' }
  const notice = async (...list: unknown[]) => (await save('sellers', { list })).notice
  // `valuename` decides what a choice sends. Here that is the name, which is right for `any` and
  // finds nothing for `who`.
  const byName = { ...people, valuename: 'name' }
  expect(await notice(filter('who', byName), filter('any', byName))).toMatch(
    /^查询条件\[who\]的选项找不到数据，请检查选项的值或“Value字段”：\[业务员编码\]中存的是“\w+”，不是“.+”/,
  )
  expect(await notice(filter('who', { ...people, valuename: 'code' }))).not.toContain('[who]')
  // Builds fixed choices, in contrast to those read from a data set.
  const given = (...values: string[]) => ({ options: values.map((value) => ({ value, label: value })) })
  await addDataSet('sellers', { ctype: 'datalist', cdscode: 'list', clistcode: 'order_list' })
  // `state` reaches the column through the query's parameter, `cstate_list` through the code of
  // the data set `list`. An empty choice stands for no filter and is not held against it.
  for (const field of ['state', 'cstate_list']) {
    expect(await notice(filter(field, given('', '提交')))).not.toContain(`[${field}]`)
    // One choice that finds nothing is enough for the notice, even beside a good one.
    expect(await notice(filter(field, given('提交', 'Option 1')))).toContain(
      `查询条件[${field}]的选项找不到数据`,
    )
  }
  // The list's query makes something of its own of it.
  expect(await notice(filter('dmonth_list', given('2026-12')))).not.toContain('[dmonth_list]')
  // Where the model knows the possible values, the notice lists their codes, so the designer can
  // correct the choices from it.
  expect(await notice(filter('ctypecode_list', given('Option 1')))).toMatch(
    /可以是：normal、project、sample(；|$)/,
  )
  // Parts are saved by an operation of their own and need the same checks.
  const part = { formid: 'sellers_part', formctl: { list: [{ type: 'imgmenu', datasource: 'nowhere' }] } }
  expect(await call('vue_savedesignmodelpart', part)).toMatchObject({ notice: '图片菜单[nowhere]不存在' })
})

it('opens a form whose data model is gone for its designers alone, and says why', async () => {
  await addDataSet('orphan', { cvoucherno: 'gallery' })
  // No operation stores a data set without its model, so the stored definition is changed behind
  // the server's back.
  lose('orphan', 'gallery')
  await save('orphan')
  const refusal = { bsuc: false, msg: expect.stringContaining('数据模型已不存在') as string }
  expect(await call('vue_getdesignmodel', { formid: 'orphan' }, clerk)).toMatchObject(refusal)
  // A designer has to get in to repair the form. The clerk is refused with the reason, as the page
  // could show no record.
  expect(await call('vue_getdesignmodel', { formid: 'orphan', cache: '0' })).toMatchObject({ bsuc: true })
})

it('offers fields that stand ready for the canvas, also of a data set whose source is gone', async () => {
  await addDataSet('fields', { cdscode: 'order', cvoucherno: 'order' })
  // The code of the list is sent in mixed case and must come back as `order_list`.
  await addDataSet('fields', { cdscode: 'mine', ctype: 'datalist', clistcode: 'Order_List' })
  await addDataSet('fields', { cdscode: 'old', ctype: 'datalist', clistcode: 'stock_list' })
  // The data set `old` was stored while its list existed, which leaves it without a source now. A
  // new one that names an unknown list is refused at once.
  lose('fields', 'stock_list')
  const slip = { cdscode: 'slip', ctype: 'datalist', clistcode: 'stock_lst' } as const
  expect(await addDataSet('fields', slip)).toMatchObject({ bsuc: false, msg: '列表[stock_lst]不存在' })
  // The columns of this query have to be found although nobody has given `{city}` a value.
  const csql = "select ccity, count(*) as orders from vo_order where ccity = '{city}' group by ccity"
  await addDataSet('fields', { cdscode: 'cities', ctype: 'userdef', csql })
  await save('fields')
  const { result } = await call('design_datamodel', { formid: 'fields' })
  const { list } = JSON.parse(result) as { list: DataModelEntry[] }
  // The entries come in the order in which the data sets were added.
  const [order, mine, old, cities] = list
  const head = order?.list[0]?.fields ?? []
  // The customer offers the reference and the fields that it brings along. Each `{}` matches any
  // entry, so these four only fix the length of the list at six.
  expect(head.find(({ field }) => field === 'ccustomer')).toMatchObject({
    HaveChildren: 1,
    Items: [
      {
        type: 'refer',
        field: 'ccustomer',
        options: { refertype: 'customer', keyfield: 'ccode', width: '100%' },
      },
      // Its model takes more than anybody counts.
      { type: 'text', field: 'ccustomername', textlength: '' },
      {},
      {},
      {},
      {},
    ],
  })
  // The state is set by the approval and not typed in, so its field comes as read-only.
  expect(head.find(({ field }) => field === 'cstate')).toMatchObject({ options: { breadonly: true } })
  // The lines of an order come as one table, which also offers fields of the product under names
  // made of both, such as `cproduct$ccategory`.
  expect(order?.list[1]).toMatchObject({
    bhead: '-1',
    required: true,
    fields: [
      {
        type: 'table',
        datasource: 'order_lines',
        extendfields: expect.arrayContaining([
          { field: 'cproduct$ccategory', title: '商品编码.类别' },
        ]) as unknown,
      },
    ],
  })
  expect(mine).toMatchObject({
    listcode: 'order_list',
    list: [{ fields: [{ datasource: 'order_list' }] }, {}],
  })
  // By a column, and by what the list's query asks for.
  for (const field of ['ccity_mine', 'dfrom_mine'])
    expect(mine?.list[1]?.fields).toContainEqual(expect.objectContaining({ field, isfilter: true }))
  // An empty grid and no filters keep the entry in its place, so the designer can still select the
  // data set and mend it.
  expect(old?.list).toMatchObject([{ fields: [{ type: 'table', cols: [] }] }, { fields: [] }])
  expect(order?.list[0]?.given).toEqual(expect.arrayContaining(['ccode', 'ddate']))
  expect(cities?.columns).toEqual(['ccity', 'orders'])
  const sent = JSON.parse((await call('sysrun_formdata', { formid: 'fields' }, clerk)).result) as unknown[]
  // Users get all four data sets, so the one without a source does not stop the form from loading.
  expect(sent).toHaveLength(4)
})

it('offers a price with its cents, also where its model says nothing of decimals', async () => {
  await addDataSet('prices', { cdscode: 'goods', ctype: 'refer', crefertype: 'product' })
  await save('prices')
  const { result } = await call('design_datamodel', { formid: 'prices' })
  const { list } = JSON.parse(result) as { list: DataModelEntry[] }
  const cols = list[0]?.list[0]?.fields[0]?.cols ?? []
  // The price gets two decimals and shows a zero, whereas the stock has no format and is marked as
  // ungrouped.
  expect(cols).toMatchObject(
    expect.arrayContaining([
      expect.objectContaining({ field: 'iprice', viewformatter: '#,###.00', zeroshow: true }),
      expect.objectContaining({ field: 'istock', viewformatter: '', ungrouped: true }),
    ]),
  )
})

it('writes no names into a list’s columns that forms have for its codes, as these may call them otherwise tomorrow', async () => {
  const choice = { value: 'sh', label: '上海' }
  // The form goes in as a file would, with its design at once. The names for `ccity` stand in that
  // design and not in the model, which is the case to be tested.
  storeFormFile(server.db, 'cities', {
    title: '城市',
    datasets: [
      { kind: 'datamodel', code: 'order', model: 'order' },
      { kind: 'datalist', code: 'rows', list: 'order_list' },
    ],
    design: { form: {}, list: [{ type: 'select', field: 'ccity', options: { options: [choice] } }] },
  })
  const { result } = await call('design_datamodel', { formid: 'cities' })
  const grid = (JSON.parse(result) as { list: DataModelEntry[] }).list[1]?.list[0]?.fields[0]
  // The column is there, but its list of names is empty. A name copied into it would go out of
  // date when the form's choices change.
  expect(grid?.cols).toContainEqual(expect.objectContaining({ field: 'ccity', enumarr: [] }))
})

it('gives grids the room that their fields need', async () => {
  await addDataSet('wide', { cdscode: 'rows', ctype: 'datalist', clistcode: 'order_list' })
  await save('wide')
  const { result } = await call('design_datamodel', { formid: 'wide' })
  const grid = (JSON.parse(result) as { list: DataModelEntry[] }).list[0]?.list[0]?.fields[0]
  // Widths may be texts with a unit, so `parseFloat` keeps the number in front.
  const widths = Object.fromEntries(
    (grid?.cols ?? []).map(({ field = '', width }) => [field, parseFloat(String(width))]),
  )
  // From the narrowest to the widest: a flag, a date, an amount, a code and a name. Sorting a copy
  // and comparing shows that each is at least as wide as the one before.
  const order = ['burgent', 'ddate', 'itotal', 'ccode', 'ccustomername'].map((name) => widths[name] ?? 0)
  expect(order).toEqual([...order].sort((a, b) => a - b))
  expect(widths.itotal).toBeGreaterThan(110)
})

it('tells the fields of a reference that is asked for by its type', async () => {
  // One row is enough, since the fields are told beside the rows. No form is named, so they have
  // to come from the type alone.
  const { result } = await call('sysrun_getreferlist', { type: 'customer', psize: 1 })
  expect(JSON.parse(result)).toMatchObject({
    Items: [
      {
        crefertype: 'customer',
        fields: expect.arrayContaining([{ name: 'cname', title: '客户名称' }]) as unknown,
      },
    ],
  })
})

it('gives the rows of a reference list the name under which forms load them', async () => {
  await addDataSet('picked', { cdscode: 'MyGoods', ctype: 'refer', crefertype: 'product' })
  await save('picked')
  const { result } = await call('sysrun_formdata', { formid: 'picked' })
  // `DsCode` keeps the letters of the designer, while the rows carry the name in lower case.
  expect(JSON.parse(result)).toMatchObject([{ DsCode: 'MyGoods', bodyitems: [{ name: 'mygoods' }] }])
})

it('what a data set limits is limited, whatever its form is asked for', async () => {
  // The form itself limits records to those of the person who asks. The list in the same form gets
  // its limit from a condition with `{sys_person}`.
  const limited = { cdscode: 'r', cvoucherno: 'request', cauthtype: 'self' } as const
  await addDataSet('my_requests', limited)
  await addDataSet('my_requests', {
    cdscode: 'l',
    ctype: 'datalist',
    clistcode: 'request_list',
    clocksql: 'cperson = {sys_person}',
  })
  await save('my_requests')
  const head = { cperson: 'sunyue', ctypecode: 'stock' }
  const record = { vo: 'request', head, body: { request_lines: [{ cproduct: 'P0101', iquantity: 1 }] } }
  const { KeyID: key } = (await call('sysrun_savevodata', record, clerk)).result as unknown as {
    KeyID: string
  }
  const read = (caller: typeof clerk) => call('sysrun_voucherdata', { formid: 'my_requests', key }, caller)
  // Both colleagues may open the form, and both name the same key. The record belongs to the
  // clerk, so the other one is refused.
  expect([(await read(clerk)).bsuc, (await read(colleague)).bsuc]).toEqual([true, false])

  const rows = async (formid: string) =>
    (await call('sysrun_getvolistdata', { typeid: 'request_list', formid, limit: '500' }, clerk)).data as {
      cperson: string
    }[]
  // A set drops repeated names. It equals this one if there is at least one row and none of
  // somebody else.
  expect(new Set((await rows('my_requests')).map(({ cperson }) => cperson))).toEqual(new Set(['sunyue']))
  // The same list asked for by its own form shows more than one row, for the limit belongs to the
  // data set and not to the list.
  expect((await rows('request_list')).length).toBeGreaterThan(1)
})

it('refuses conditions that no record meets, because they have the name of what is stored', async () => {
  // These three put one condition into the three places where it can stand: a restriction of a
  // list, a restriction of a model, and the text of a query.
  const list = (clocksql: string) => ({ ctype: 'datalist', clistcode: 'order_list', clocksql }) as const
  const model = (clocksql: string) => ({ cvoucherno: 'order', clocksql })
  const query = (where: string) =>
    ({ ctype: 'userdef', csql: `select o.ccode from vo_order o where ${where}` }) as const
  // A customer that occurs in the orders, so the name is real and merely compared with the field
  // that holds codes.
  const customer = server.db.one<{ name: string }>('select ccustomername as name from vo_order')?.name ?? ''
  // Each pair states a condition by the displayed name and then by the stored value. The pairs
  // cover capitals, `in`, `not like` and a state, where the two differ in ways that are easy to
  // miss.
  for (const [wrong, right] of [
    ["ctypecode = '项目销售'", "ctypecode = 'project'"],
    ["CTYPECODE <> '样品'", "ctypecode <> 'sample'"],
    ["ctypecode in ('normal', '样品')", "ctypecode in ('normal', 'sample')"],
    ["ctypecode not like '%销售%'", "ctypecode not like '%pro%'"],
    ["cstate = '已通过'", "cstate = '通过'"],
    ["cservices = '上门安装'", "cservices = 'install'"],
    [`ccustomer = '${customer}'`, `ccustomername = '${customer}'`],
  ] as const)
    for (const set of [list, model, query]) {
      const told = { bsuc: false, msg: expect.stringContaining('请按存的值比较') as unknown }
      // What is refused is not stored, so the form `named` can serve for each wrong condition. The
      // right ones use their own text as the code of the form, which keeps them apart.
      expect(await addDataSet('named', set(wrong)), wrong).toMatchObject(told)
      expect(await addDataSet(right, set(right)), right).toMatchObject({ bsuc: true })
    }
  // No stored name is mistaken here: a flag and a date are compared with words that they cannot
  // hold, and the last condition asks for a field that the list does not have.
  for (const wrong of ["burgent = '是'", "ddate > '上月'", "nothing = '{city}'"])
    expect(await addDataSet('named', list(wrong)), wrong).toMatchObject({ bsuc: false })
  // Conditions whose values come with the request cannot be judged beforehand. An unknown code
  // such as `other`, or a comparison by `>`, is no proof of a mistaken name either.
  for (const right of [
    "ctypecode = '{type}' or ddate > {from} or ccity = @sys_person",
    "ctypecode = 'other' or ctypecode > '样品'",
  ])
    expect(await addDataSet(right, list(right)), right).toMatchObject({ bsuc: true })
  // The inner query makes a column that merely shares the name of the stored field. Its values are
  // the displayed names, so the comparison is right.
  const renamed = "select * from (select '样品' as ctypecode from vo_order) where ctypecode = '样品'"
  expect(await addDataSet('named', { ctype: 'userdef', csql: renamed })).toMatchObject({ bsuc: true })
})

it('a limit follows the parameters that the form was opened with', async () => {
  const formid = 'by_level'
  // Read from the inside out: a customer passes if the level is the one given and the customer is
  // active. The `not` around an `or` checks that parameters are found deep in a condition.
  const clocksql = "not (clevel <> '{level}' or bactive = 0)"
  await call('vue_saveformpara', { formid, parainfo: { cparaname: 'level', cdefvalue: 'none' } })
  await addDataSet(formid, { cdscode: 'r', cvoucherno: 'customer', clocksql })
  await addDataSet(formid, { cdscode: 'l', ctype: 'datalist', clistcode: 'customer_list', clocksql })
  await save(formid)
  const { result } = await call('sysrun_formdata', { formid }, clerk)
  // The page learns from this which of its parameters it has to send along when it asks for data.
  expect(JSON.parse(result)).toMatchObject([{ LimitParams: ['level'] }, { LimitParams: ['level'] }])

  const [first] = server.db.all<{ keyid: string; clevel: string }>(
    'select keyid, clevel from vo_customer where bactive = 1',
  )
  // Without a level no `limitvalues` are sent, and the server falls back on the default `none`,
  // which fits no customer.
  const ask = (name: string, more: object, level?: string) =>
    call(name, { formid, ...more, ...(level && { limitvalues: { level } }) }, clerk)
  const read = async (level?: string) => (await ask('sysrun_voucherdata', { key: first?.keyid }, level)).bsuc
  // The customer's own level opens the record. Another level and the default do not, although the
  // customer is active in all three cases.
  expect([await read(first?.clevel), await read('other'), await read()]).toEqual([true, false, false])
  const listed = async (level?: string) =>
    (await ask('sysrun_getvolistdata', { typeid: 'customer_list' }, level)).totalCount
  // The list has to agree with the single record: rows for the right level, and a count of 0 for
  // the other two.
  expect([Number(await listed(first?.clevel)) > 0, await listed('other'), await listed()]).toEqual([
    true,
    0,
    0,
  ])

  // Where no form asks, for a save say, the rest of the condition holds.
  const limit = { condition: readLimit(clocksql), defaults: { level: 'none' } }
  const user = { code: 'sunyue', name: '', rights: [], company: '' }
  // No values from a form are passed. The comparison with `{level}` drops out, and `not (… or
  // bactive = 0)` leaves the active customers.
  const { text, values } = limitSql(limit, recordFields(findModel(server.db, 'customer')), user)
  const shown = server.db.all(`select keyid from vo_customer where ${text}`, ...values)
  // If the default `none` were put in here, no customer would pass. If the whole condition were
  // dropped, the inactive ones would appear as well.
  expect(shown).toEqual(server.db.all('select keyid from vo_customer where bactive <> 0'))
})

it('the stored design follows a new code of a data set, and its limit a new name of a parameter', async () => {
  const formid = 'renamed'
  const clocksql = "clevel = '{level}' and ccode <> @level"
  await call('vue_saveformpara', { formid, parainfo: { cparaname: 'level', cdefvalue: 'none' } })
  await addDataSet(formid, { cdscode: 'list', ctype: 'datalist', clistcode: 'customer_list', clocksql })
  // The filter's name stands in braces, behind `@` and as a key of `cparams`, and must change
  // there. The same word as a text value and in the SQL comment is no reference and stays as it
  // is.
  const query = (code: string) => ({
    csql: `select 1 where '{ccity_${code}}' = '' and 'x' <> @ccity_${code} -- ccity_list`,
    cparams: `{ ccity_${code}: 'ccity_list' }`,
  })
  await addDataSet(formid, { cdscode: 'sums', ctype: 'userdef', ...query('list') })
  const filter = (code: string) => ({ type: 'text', isfilter: true, field: `ccity_${code}` })
  // Builds the design that is expected for two given codes, so one function describes the state
  // before and after. With `list` renamed to `date_list`, `since_date_list` has to become
  // `since_date_date_list`, although it already ends in `_date_list`.
  const designed = (list: string, sums: string) => [
    filter(list),
    // It ends like the new code.
    { ...filter(list), field: `since_date_${list}` },
    { type: 'chart', options: { datasource: sums } },
  ]
  const { stamp } = await save(formid, { list: designed('list', 'sums') })
  // A filter that a user has saved also contains the code of the data set and would be lost if it
  // did not follow.
  const kept = (code: string) => [{ name: 'mine', data: [{ name: `ccity_${code}`, value: 'x' }] }]
  await call('saveuserdeffilter', { formid, gridkey: 'g', data: kept('list') }, clerk)

  const sets = async () =>
    JSON.parse((await call('sysrun_getdatacollection', { formid })).result) as DataSetDefinition[]
  const [list] = await sets()
  const rename = (ds: object, cdscode: string) =>
    call('sysrun_savedatacollection', { ds: { ...ds, cdscode } })
  // The answer names the stamp that the design had before the rename, which equals that of the
  // last save. The rename itself has changed the stored design.
  expect(await rename(list ?? {}, 'date_list')).toMatchObject({ design: { before: stamp } })
  // The second data set was not sent, yet its query follows the first one. It is read again before
  // its own rename, since the older copy would write the former names back.
  const [, followed] = await sets()
  expect(followed).toMatchObject(query('date_list'))
  await rename(followed ?? {}, 'totals')
  expect(JSON.parse(await textOf(formid))).toMatchObject({ list: designed('date_list', 'totals') })
  expect(await call('getuserdeffilter', { formid, gridkey: 'g' }, clerk)).toEqual(kept('date_list'))

  const { result } = await call('vue_getformpara', { formid })
  const [parameter] = result as unknown as object[]
  // Spreading the stored parameter keeps its `id`, which makes this a rename and not a new
  // parameter.
  await call('vue_saveformpara', { formid, parainfo: { ...parameter, cparaname: 'rank' } })
  expect((await sets())[0]).toMatchObject({ clocksql: "clevel = '{rank}' and ccode <> @rank" })
  // A page that is still open goes by the former name, and would get the rows of the default.
  const late = { formid, typeid: 'customer_list', limitvalues: { level: 'A' } }
  expect(await call('sysrun_getvolistdata', late, clerk)).toMatchObject({
    bsuc: false,
    msg: '页面的设计已经修改，请重新打开页面',
  })
})

it('a query that cannot run is not stored', async () => {
  const store = (settings: Partial<DataSetDefinition>) =>
    addDataSet('queries', { ctype: 'userdef', ...settings })
  // Queries read the views and not the tables themselves, and the message names the view to use.
  expect(await store({ csql: 'select * from order_lines' })).toMatchObject({
    msg: expect.stringContaining('vb_order_lines') as unknown,
  })
  // The query would run, but there is no data connection with this code.
  expect(await store({ csql: 'select 1', cconncode: 'erp' })).toMatchObject({ bsuc: false })
  // `{city}` has no value when the query is stored. That must not count as a query that cannot
  // run.
  expect(await store({ csql: "select * from vo_order where ccity = '{city}'" })).toMatchObject({ bsuc: true })
})

it('a query reads the data connection that it names, for whoever may open its form', async () => {
  fillConnections(server.folder)
  // Covers what differs between writing a query and running it: a division that must keep its
  // fraction, the person who asks, a parameter in quotation marks and a bare one.
  const csql = `select code, credit, credit / 7 as share, @sys_person as asker from customers
    where city = '{city}' and credit > @least order by code`
  // These defaults apply when the page sends no values, which is the first request below.
  const cparams = "{ city: '云砚市', least: 0 }"
  const store = (settings: Partial<DataSetDefinition>) =>
    addDataSet('outside', { ctype: 'userdef', cconncode: 'trade', csql, cparams, ...settings })
  expect(await store({})).toMatchObject({ bsuc: true })
  await save('outside')
  const ask = (params: object) =>
    call('sysrun_userdefdata', { formid: 'outside', dscode: 'set', params }, clerk)

  // Opens the same file without the server, so the expected rows do not come from the code under
  // test.
  const trade = new Database(connectionFile(server.folder, 'trade'))
  // A view that cannot be read lies in the connected database from now on. Queries that do not use
  // it have to work all the same.
  trade.exec('create view broken as select * from nowhere')
  // `* 1.0` forces a fraction, as SQLite would cut the division of two whole numbers. `asker` is
  // the clerk, who runs the query, and not the designer who stored it.
  const rows = (city: string, least: number) =>
    trade
      .prepare(
        `select code, credit, credit * 1.0 / 7 as share, 'sunyue' as asker from customers
      where city = ? and credit > ? order by code`,
      )
      .all(city, least)
  // Makes sure that the limit takes rows away in the demo data; otherwise the checks below would
  // pass even if `least` were ignored.
  expect(rows('云砚市', 0).length).toBeGreaterThan(rows('云砚市', 300_000).length)
  expect(await ask({})).toMatchObject({ result: rows('云砚市', 0) })
  // Pages send numbers as text, so `'300000'` must be compared as a number.
  expect(await ask({ city: '松澜市', least: '300000' })).toMatchObject({ result: rows('松澜市', 300_000) })
  trade.close()

  // Each row breaks one rule for queries on a connection: tables of the company are not at hand,
  // one `select` is the limit, `readfile` is no function for them, a path is no connection, and
  // the company's own data does not include `people`.
  for (const [settings, msg] of [
    [{ csql: 'select * from vo_order' }, 'vo_order'],
    [{ csql: 'delete from customers returning code' }, '一条 select'],
    [{ csql: "select readfile('/etc/passwd')" }, '[readfile]'],
    [{ cconncode: '../platform' }, '不存在'],
    [{ cconncode: 'company', csql: 'select name from people' }, '不能读取[people]'],
  ] as const)
    expect(await store(settings)).toMatchObject({ msg: expect.stringContaining(msg) as unknown })
})

it('a button that somebody has to grant is closed to others, and so is its command in other forms', async () => {
  // Two buttons carry the command `del`, and both have to be granted. The command is therefore
  // closed to those who hold neither.
  const states = ['b1', 'button_del'].map((target) => ({ target, targetfun: 'del', btnauth: '1' }))
  await addDataSet('notes', { cvoucherno: 'gallery' })
  await save('notes', { btnstatus: states })
  const lines = [{ cbutton: 'b1', cdepartment: '0102' }]
  const grant = { vo: 'button_right', head: { cform: 'notes' }, body: { button_right_lines: lines } }
  // Grants are records like others, but whoever needs one cannot write it.
  expect(await call('sysrun_savevodata', grant, clerk)).toMatchObject({ bsuc: false })
  const rightOf = async (caller: typeof clerk) =>
    (await call('sysrun_formdata', { formid: 'notes' }, caller)).result1 as unknown as {
      cbtnid: string
      bauth: string
    }[]
  // `bauth` is 0 until the grant is stored and 1 afterwards. It goes to the department of the
  // clerk, so the designer who wrote it stays without the right.
  expect(await rightOf(clerk)).toContainEqual({ cbtnid: 'b1', bauth: '0' })
  await call('sysrun_savevodata', grant)
  expect(await rightOf(clerk)).toContainEqual({ cbtnid: 'b1', bauth: '1' })
  expect(await rightOf(designer)).toContainEqual({ cbtnid: 'b1', bauth: '0' })
  const grantTo = (department: string) =>
    server.db.run('update vb_button_right_lines set cdepartment = ?', department)
  // Read as a pattern, `01_2` would fit `0102`, for `_` stands for one character in `like`. A
  // department has to match letter for letter.
  grantTo('01_2')
  expect(await rightOf(clerk)).toContainEqual({ cbtnid: 'b1', bauth: '0' })
  grantTo('0102')
  // They trade names, and the one that was granted takes another one.
  const named = (...names: string[]) => ({
    list: names.map((name, key) => ({ type: 'button', key: `k${key}`, name })),
    btnstatus: names.map((target) => ({ target, targetfun: 'del', btnauth: '1' })),
  })
  await save('notes', named('b1', 'b2'))
  // `k0` was `b1` and becomes `b2`, while `k1` goes the other way. The grant has to move with the
  // button: going by the name, it would now open the wrong one.
  await save('notes', named('b2', 'b1'))
  expect(await rightOf(clerk)).toContainEqual({ cbtnid: 'b2', bauth: '1' })
  expect(await rightOf(clerk)).toContainEqual({ cbtnid: 'b1', bauth: '0' })
  // The granted button takes a name that was not in use before, and keeps its grant.
  await save('notes', named('scrap', 'b1'))
  expect(await rightOf(clerk)).toContainEqual({ cbtnid: 'scrap', bauth: '1' })
  // The request names no form, and still the command is refused to the designer, who has no grant.
  // The clerk holds the one for `k0`, which allows it.
  const removal = { vo: 'gallery', key: 'gallery-1' }
  expect(await call('sysrun_deletevo', removal)).toMatchObject({ bsuc: false })
  expect(await call('sysrun_deletevo', removal, clerk)).toMatchObject({ bsuc: true })
})

it('a parameter keeps its place when it is renamed', async () => {
  const store = (parainfo: object) => call('vue_saveformpara', { formid: 'p', parainfo })
  await store({ cparaname: 'a', cparatitle: 'A', ballownull: true })
  await store({ cparaname: 'b', cparatitle: 'B', ballownull: false })
  const read = async () =>
    (await call('vue_getformpara', { formid: 'p' })).result as unknown as { id: string }[]
  const [first] = await read()
  // The name `b` belongs to the second parameter, so the rename is refused and nothing changes.
  expect(await store({ ...first, cparaname: 'b' })).toMatchObject({ bsuc: false })
  await store({ ...first, cparaname: 'c' })
  // The renamed parameter still comes first. Flags are sent as the texts `True` and `False`.
  expect(await read()).toMatchObject([
    { cparaname: 'c', ballownull: 'True' },
    { cparaname: 'b', ballownull: 'False' },
  ])
})

it('a copy has all that the form has, under a title of its own', async () => {
  // The result is the code of the new form, which is not the name that was sent.
  const { result: copy } = await call('sysrun_copyform', { formid: 'customer_list', newformname: '副本' })
  // The title inside the design is the one difference allowed. The rest is compared whole.
  expect(JSON.parse(await textOf(copy))).toEqual({
    ...(JSON.parse(await textOf('customer_list')) as object),
    form: expect.objectContaining({ title: '副本' }) as unknown,
  })
  const sets = async (formid: string) => (await call('sysrun_formdata', { formid })).result
  // Compares the answers as text, so the order of the data sets counts too.
  expect(await sets(copy)).toBe(await sets('customer_list'))
})

it('tells whoever has copied a list for another form which scripts still open the former one', async () => {
  const copy = async (formid: string, newformname: string) =>
    (await call('sysrun_copyform', { formid, newformname })).result
  // The list page was copied apart from its form, and its scripts go on opening `product` until a
  // designer changes them.
  const [form, page] = [await copy('product', '备件'), await copy('product_list', '备件档案')]
  const opening = "showDialog({ id: 'product', name: "
  // The page opens the form in two places, a button and a row. Cutting the text there gives three
  // pieces, between which the test can put other openings.
  const [start = '', button = '', row = ''] = (await textOf(page)).split(`${opening}'product'`)
  // Each save returns a new stamp, which the next one has to send, so the variable is kept up to
  // date by `saved`.
  let { stamp } = await call('vue_getdesignmodel', { formid: page, cache: '1' })
  async function saved(forButton: string, forRow: string) {
    // `showForm(` is shorthand of this test. It is replaced by the real call, so that
    // `showForm('product'` gives back exactly what was cut out.
    const formctl = [start, forButton, button, forRow, row].join('').replaceAll('showForm(', opening)
    const reply = await call('vue_savedesignmodel', { formid: page, formctl, btnstatus: [], stamp })
    stamp = reply.stamp
    return reply.notice
  }
  const [former, own] = ["showForm('product'", `showForm('${form}'`]
  const notice = '“商品”在本页由不同的表单打开，请检查事件脚本：商品档案（新增商品）、备件（商品档案）'
  // The row opens the copy and the button still opens the former form, which is easily overlooked
  // after copying. Both places are named in the notice.
  expect(await saved(former, own)).toBe(notice)
  // The design is unchanged, so the notice is not repeated.
  expect(await saved(former, own)).toBe('')
  expect(await saved(own, own)).toBe('')
  // Here one script chooses between both forms by the price. A page that does so knows both on
  // purpose, so the difference is not told.
  expect(await saved(former, `showForm(row.iprice > 9 ? '${form}' : 'product'`)).toBe('')
})

it.each<[what: string, list: string, save: string, remove: string, sent: (name: string) => object]>([
  [
    'data set',
    'sysrun_getdatacollection',
    'sysrun_savedatacollection',
    'sysrun_deldatacollection',
    (cdscode) => ({ ds: { formid: 'once', id: '', cdscode, ctype: 'datamodel', cvoucherno: 'order' } }),
  ],
  [
    'parameter',
    'vue_getformpara',
    'vue_saveformpara',
    'vue_delformpara',
    (name) => ({ formid: 'once', paraname: name, parainfo: { cparaname: name } }),
  ],
])(
  'a %s is made once, under its last name, and is gone once deleted',
  async (what, load, keep, remove, sent) => {
    // The tries share `newid` and are told apart by `attempt`, as when a page sends again after a
    // lost answer.
    const attempt = (name: string, count: number) =>
      call(keep, { ...sent(name), newid: what, attempt: count })
    // One of the two operations answers with JSON as text and the other with the rows themselves.
    const stored = async () => {
      const { result } = await call(load, { formid: 'once' })
      return (typeof result === 'string' ? JSON.parse(result) : result) as object[]
    }
    for (const [count, name] of ['first', 'second', 'second'].entries())
      expect(await attempt(name, count + 1)).toMatchObject({ bsuc: true })
    const rows = await stored()
    // One row is left of three tries, and it has the second name.
    expect([rows.length, JSON.stringify(rows).includes('second')]).toEqual([1, true])

    // Deleting what is already gone succeeds as well, because the answer to the first press may
    // have been lost. `ds` is replaced by the stored row, whose `id` the deletion needs;
    // parameters go by their name.
    for (const press of ['first', 'second'])
      expect(await call(remove, { ...sent('second'), ds: rows[0] ?? {} }), press).toMatchObject({
        bsuc: true,
      })
    expect(await stored()).toEqual([])
  },
)

it('designers reach no form that is closed to them', async () => {
  // The right is written straight into the table. `rereadForm` has to follow, or the server would
  // go on using the form that it has read before.
  server.db.run("update forms set rights = 'admin' where id = 'stock_list'")
  rereadForm(server.db, 'stock_list')
  // Reading a form's sources and copying it show its content just as opening it does, so they need
  // the same right.
  for (const name of ['sysrun_getdatacollection', 'vue_getformpara', 'design_datamodel', 'sysrun_copyform']) {
    expect(await call(name, { formid: 'stock_list', newformname: 'x' }), name).toMatchObject({ bsuc: false })
  }
  expect(await save('stock_list')).toMatchObject({ bsuc: false })
  // The way round by a form of the designer's own is closed too: a data set cannot show the list
  // of a form that the designer may not open.
  expect(await addDataSet('own', { ctype: 'datalist', clistcode: 'stock_list' })).toMatchObject({
    bsuc: false,
  })
})
