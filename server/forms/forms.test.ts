/*
 * Stores small forms on a test server and asks for them as different people, to check what pages
 * are told about designs, data sets, names, drafts, editing and open pages. All tests share the
 * server. Several store "cards" and "customers" anew, so each has to store what it needs before it
 * asks, while "inner" and "entry" are stored once up here. Some tests keep a person's queries busy
 * on purpose with a query that never ends. Others send the tries of one save in the wrong order,
 * since late and repeated requests are what the drafts and the edit lock have to withstand.
 */
import { afterAll, expect, it, vi } from 'vitest'
import type { FormNames } from '../../common/wire/form'
import { requestHeader } from '../../common/request-names'
import { rereadForm } from '../rights/stored-forms'
import { storeFormFile, type DataSet } from '../setup/form-files'
import { startTestServer } from '../testing'

const server = startTestServer()
const { ask, signIn } = server
afterAll(server.stop)
// Names have to be there in time.
server.db.queries.warmUp()

const chenhai = signIn('chenhai')
const zhangwei = signIn('zhangwei')
/**
 * There are two designers because one of them has to find the form taken by the other.
 */
const designer = signIn('sheji')
const otherDesigner = signIn('linfan')

const orders: DataSet = { kind: 'datamodel', code: 'order', model: 'order' }
/**
 * The smallest design that will do, with a single control. Its key "a" matters to the broken form
 * further down, which has this list twice.
 */
const design = { form: {}, list: [{ key: 'a', type: 'text' }] }
// "inner" is for designers alone, and "entry" opens without a session. The tests on rights, drafts
// and editing rely on that difference.
storeFormFile(server.db, 'inner', { title: '内部', rights: 'designer', design })
storeFormFile(server.db, 'entry', { title: '登录', open: true, design })

/**
 * Without headers it asks as somebody who has not signed in.
 */
const call = async (name: string, values: Record<string, string>, headers = {}) =>
  (await ask(name, values, headers)).json<{ bsuc: boolean; msg: string; result: unknown }>()

it('serves a design to those who may open the form, as text that any client can read', async () => {
  const asked = (formid: string, headers = {}) => call('vue_getdesignmodel', { formid, design: '1' }, headers)
  const { result } = await asked('entry')
  const { formcontrols } = result as { formcontrols: string }
  // The design was stored with an empty `form`, so the title in it comes from the form file.
  // formcontrols is JSON within JSON and has to be parsed by itself.
  expect(JSON.parse(formcontrols)).toEqual({ form: { title: '登录' }, list: design.list })
  // Somebody signed in without the right gets a successful answer that says "forbidden". Without a
  // session the same request fails with a message, as asked two lines below.
  expect(await asked('inner', chenhai)).toMatchObject({ bsuc: true, result: 'forbidden' })
  expect(await asked('inner', designer)).toMatchObject({ result: { btnstatus: '[]' } })
  expect(await asked('inner')).toMatchObject({ bsuc: false, msg: '没有登录或登录已失效，请重新登录' })
  expect(await call('sysrun_formdata', { formid: 'inner' }, chenhai)).toMatchObject({ bsuc: false })
})

it('describes the data sets of a form, the rights on its buttons and the layouts of its grids', async () => {
  const datasets: DataSet[] = [orders, { kind: 'script', code: 'own', script: 'return 1' }]
  storeFormFile(server.db, 'orders', {
    title: '订单',
    datasets,
    buttonRights: { button_del: 'admin' },
    design,
  })
  // Two grids are asked for below, g0 and g1, but only g1 has a layout kept.
  const layout = { gridkey: 'g1', formid: 'orders', data: '[{"field":"a"}]' }
  await call('saveuserdefcolumndata', layout, chenhai)
  const data = await call('sysrun_formdata', { formid: 'orders', gkeys: 'g0,g1' }, chenhai)
  // `bauth` is "0" because the button is for administrators and chenhai is none.
  expect(data).toMatchObject({
    result1: [{ cbtnid: 'button_del', bauth: '0' }],
    result2: { g1: '[{"field":"a"}]' },
    result4: expect.arrayContaining([{ cname: 'iprice', iprecision: 2 }]) as unknown,
  })
  const refer = { brefer: '1', reftype: 'product', retfield: 'cproduct,cproductname,cspec,cunit,iprice' }
  // The match allows further properties but no further entries in a list: there have to be exactly
  // two data sets, and one list of lines in the order.
  expect(JSON.parse(data.result as string)).toMatchObject([
    {
      DataType: 'datamodel',
      TargetCode: 'order',
      AutoCode: '1',
      KeyField: 'ccode',
      Items: {
        ddate: { type: 'string', value: '@@date' },
        itotal: { type: 'string', dbtype: 'number' },
        cservices: { type: 'list' },
        cstate: { value: '' },
      },
      bodyitems: [
        {
          name: 'order_lines',
          bempty: '0',
          item: { linekey: { iskey: 1 }, line_sortno: {}, cproduct: refer, iquantity: { dbtype: '数字' } },
        },
      ],
    },
    { DataType: 'script', DsCode: 'own', Script: 'return 1' },
  ])
})

it('tells with a list what forms call the codes in it, also where they find the names in rows', async () => {
  const choices = { bremote: '1', datasource: 'towns', valuename: 'id', labelname: 'name' }
  // This form edits customers and knows what their codes are called. The form "customers" below
  // shows only a list and says nothing about names, so whatever it is told must come from here.
  storeFormFile(server.db, 'cards', {
    title: '客户卡片',
    datasets: [
      { kind: 'datamodel', code: 'customer', model: 'customer' },
      { kind: 'userdef', code: 'towns', sql: ["select 7 as id, '七里镇' as name union select 8, ''"] },
    ],
    design: {
      form: {},
      list: [
        { type: 'select', field: 'ccity', options: choices },
        { type: 'select', field: 'ctrade', options: { options: [{ value: 'toys', label: '玩具' }] } },
        { type: 'time', field: 'csales', options: { timeformat: 'HH:mm' } },
      ],
    },
  })
  const datasets: DataSet[] = [{ kind: 'datalist', code: 'list', list: 'customer_list' }]
  storeFormFile(server.db, 'customers', { title: '客户', datasets, design })
  const { result } = await call('sysrun_formdata', { formid: 'customers' }, chenhai)
  // The query gives the number 7, which becomes the text "7" so that it can be compared with
  // codes. Town 8 has an empty name and is called by its code. For ctrade more names than this one
  // may be found, so only this one is looked for.
  expect(JSON.parse(result as string)).toMatchObject([
    {
      names: {
        ccity: [
          { code: '7', name: '七里镇' },
          { code: '8', name: '8' },
        ],
        ctrade: expect.arrayContaining([{ code: 'toys', name: '玩具' }]) as unknown,
      },
      single: ['clevel'],
      times: { csales: 'HH:mm' },
    },
  ])
})

/**
 * The recursion has no condition that ends it and max needs the last row, so this runs until its
 * time is up and never gives a name.
 */
const endless = 'with recursive n(i) as (select 1 union all select i + 1 from n) select max(i) as id from n'

it('tells no names of hidden rows, none that several rows share, and waits for none', async () => {
  const from = (datasource: string) => ({ bremote: '1', datasource, valuename: 'ccode', labelname: 'cname' })
  // Code 01 has two names within this one query, so neither can be told. Code 02 has one name here
  // and the same one in `ports`, so it stays.
  const towns = "select '01' as ccode, '东镇' as cname union select '01', '西镇' union select '02', '南镇'"
  // Code 03 is called one thing here and another in `lakes`. The two come from different forms,
  // and still neither name may be told.
  const ports = "select '02' as ccode, '南镇' as cname union select '03', '东港'"
  const lakes = "select '03' as ccode, '西湖' as cname"
  // Each of the two queries gets a form of its own, so that names of ccity have to be brought
  // together from three forms.
  for (const [id, sql] of Object.entries({ ports, lakes })) {
    storeFormFile(server.db, id, {
      title: id,
      datasets: [
        { kind: 'datamodel', code: 'customer', model: 'customer' },
        { kind: 'userdef', code: id, sql: [sql] },
      ],
      design: { form: {}, list: [{ type: 'select', field: 'ccity', options: from(id) }] },
    })
  }
  storeFormFile(server.db, 'cards', {
    title: '客户卡片',
    datasets: [
      { kind: 'datamodel', code: 'customer', model: 'customer' },
      { kind: 'datalist', code: 'products', list: 'product_list' },
      { kind: 'userdef', code: 'towns', sql: [towns] },
    ],
    design: {
      form: {},
      list: [
        { type: 'select', field: 'cphone', options: from('product_list') },
        { type: 'select', field: 'ccity', options: from('towns') },
      ],
    },
  })
  const datasets: DataSet[] = [{ kind: 'datalist', code: 'list', list: 'customer_list' }]
  storeFormFile(server.db, 'customers', { title: '客户', datasets, design })
  // Writes a condition into the stored definitions of the product list, so that it shows the
  // product P0102 alone. The doubled quotes are how SQL writes a quote within text.
  const limited = server.db.all<{ form: string }>(
    `update form_data_sets set definition = json_set(definition, '$.clocksql', 'ccode = ''P0102''')
     where definition ->> 'clistcode' = 'product_list' returning form`,
  )
  // The update went past the server straight into the database, so each form that it touched has
  // to be read again before the condition counts.
  for (const { form } of limited) rereadForm(server.db, form)
  const names = async () => {
    const { result } = await call('sysrun_formdata', { formid: 'customers' }, chenhai)
    return (JSON.parse(result as string) as { names: Record<string, unknown> }[])[0]?.names
  }
  // The lists have to match in length. Of all products only the one that the condition lets
  // through has a name, and of the codes 01, 02 and 03 only 02 is left.
  expect(await names()).toMatchObject({
    cphone: [{ code: 'P0102' }],
    ccity: [{ code: '02', name: '南镇' }],
  })

  // Reading the form again makes the server look for its names anew. Otherwise it could answer
  // with those found just now.
  rereadForm(server.db, 'cards')
  const query = { text: endless, values: [] }
  // Two endless queries in chenhai's name take up what one person may run at a time.
  // `catch(String)` turns their failure at the time limit into text, so that it does not fail the
  // test.
  const busy = [1, 2].map(() =>
    server.db.queries.read({ code: 'chenhai' }, query, { mostTime: 4000 }).catch(String),
  )
  expect(await Promise.race([names(), ...busy])).not.toHaveProperty('ccity')
})

it('tells so many names that a list can still be asked for with them', async () => {
  // 900 long names, offered for six fields, make up to 5400 choices. The page sends them all back
  // when it asks for the rows.
  const many = `with recursive n(i) as (select 1 union all select i + 1 from n where i < 900)
    select 'C' || i as id, '云砚科技有限公司第' || i || '分公司' as name from n`
  const options = { bremote: '1', datasource: 'many', valuename: 'id', labelname: 'name' }
  const fields = ['cname', 'ccity', 'ccontact', 'cphone', 'csales', 'csalesname']
  storeFormFile(server.db, 'cards', {
    title: '客户卡片',
    datasets: [
      { kind: 'datamodel', code: 'customer', model: 'customer' },
      { kind: 'userdef', code: 'many', sql: [many] },
    ],
    design: { form: {}, list: fields.map((field) => ({ type: 'select', field, options })) },
  })
  const datasets: DataSet[] = [{ kind: 'datalist', code: 'list', list: 'customer_list' }]
  storeFormFile(server.db, 'customers', { title: '客户', datasets, design })
  const { result } = await call('sysrun_formdata', { formid: 'customers' }, zhangwei)
  // The defaults make a missing list or missing names fail at the expectation below, and not with
  // a type error here.
  const [{ names = {} } = {}] = JSON.parse(result as string) as { names?: FormNames }[]
  expect(names.cname).toHaveLength(900)
  // Gives each field the shape that the list operation takes: the names of cname become { choices:
  // [...] } under "cname".
  const words = Object.entries(names).map(([field, choices]) => [field, { choices }])
  const query = { typeid: 'customer_list', columnwords: JSON.stringify(Object.fromEntries(words)) }
  // An answer with rows shows that the request was accepted in spite of its length.
  expect(await call('sysrun_getvolistdata', query, zhangwei)).toHaveProperty('data')
})

it('looks for names that take long once, not each time that a list is opened', async () => {
  const options = { bremote: '1', datasource: 'slow', valuename: 'id', labelname: 'id' }
  storeFormFile(server.db, 'cards', {
    title: '客户卡片',
    datasets: [
      { kind: 'datamodel', code: 'customer', model: 'customer' },
      { kind: 'userdef', code: 'slow', sql: [endless] },
    ],
    design: { form: {}, list: [{ type: 'select', field: 'ccity', options }] },
  })
  const datasets: DataSet[] = [{ kind: 'datalist', code: 'list', list: 'customer_list' }]
  storeFormFile(server.db, 'customers', { title: '客户', datasets, design })
  // The spy only counts and still lets the queries run.
  const read = vi.spyOn(server.db.queries, 'read')
  const open = () => call('sysrun_formdata', { formid: 'customers' }, zhangwei)
  await open()
  // The first opening can have found no names, as the query never ends. That outcome has to be
  // remembered too, or each opening would wait for the time limit again.
  await open()
  // Opening the form may run other queries as well, so only those with the endless text count.
  const asked = read.mock.calls.filter(([, { text }]) => text === endless)
  expect(asked).toHaveLength(1)
})

// The counterpart of the test before: a search that ran out of time is not repeated, but one that
// never got its turn has to be.
it('looks again for names that nobody could look for, because their reader had too many queries', async () => {
  const options = { bremote: '1', datasource: 'product_list', valuename: 'ccode', labelname: 'cname' }
  storeFormFile(server.db, 'cards', {
    title: '客户卡片',
    datasets: [
      { kind: 'datamodel', code: 'customer', model: 'customer' },
      { kind: 'datalist', code: 'products', list: 'product_list' },
    ],
    design: { form: {}, list: [{ type: 'select', field: 'cphone', options }] },
  })
  const datasets: DataSet[] = [{ kind: 'datalist', code: 'list', list: 'customer_list' }]
  storeFormFile(server.db, 'customers', { title: '客户', datasets, design })
  // The result stays JSON text here, so the expectations below look for the product code anywhere
  // in it.
  const names = async () => (await call('sysrun_formdata', { formid: 'customers' }, chenhai)).result
  const query = { text: endless, values: [] }
  // Both run as chenhai, who also opens the form, because the limit counts by person.
  const busy = [1, 2].map(() =>
    server.db.queries.read({ code: 'chenhai' }, query, { mostTime: 3500 }).catch(String),
  )
  expect(await names()).not.toContain('P0102')
  // Only when both have ended can chenhai's queries get a turn again.
  await Promise.all(busy)
  // Each poll opens the form once more, since the names may come only with a later opening.
  await expect.poll(names).toContain('P0102')
})

it('tells pages that whole numbers have no decimals', async () => {
  const datasets: DataSet[] = [{ kind: 'datamodel', code: 'products', model: 'product' }]
  storeFormFile(server.db, 'products', { title: '商品', datasets, design })
  const { result } = await call('sysrun_formdata', { formid: 'products' }, chenhai)
  // A precision of 0 has to be sent as such. Left out, it would look like a number whose decimals
  // nobody has set.
  expect(JSON.parse(result as string)).toMatchObject([{ Items: { istock: { precision: 0 } } }])
})

// Each case has a single fault: a data set that points to a missing model, one that points to a
// missing list, and a design with the same control twice.
it.each<[string, DataSet[], typeof design]>([
  ['there is no data model "gone"', [{ kind: 'datamodel', code: 'x', model: 'gone' }], design],
  ['there is no list "gone"', [{ kind: 'datalist', code: 'x', list: 'gone' }], design],
  ['two controls have the key "a"', [], { form: {}, list: [...design.list, ...design.list] }],
])('says of a broken form: %s', (fault, datasets, broken) => {
  // Storing is what fails, so a broken form is found before anybody opens it. The text has to be
  // only a part of the message.
  expect(() => storeFormFile(server.db, 'x', { title: 'X', datasets, design: broken })).toThrow(fault)
})

it('keeps drafts and hidden fields for their person alone', async () => {
  // It sends no newid, like a caller that knows nothing of tries. Such a caller keeps the id of a
  // draft that it saves again.
  const keep = async (keyid: string, text: string, person = chenhai) => {
    const values = { vo: 'order', formid: 'entry', keyid, data: JSON.stringify({ text }) }
    return String((await call('sysrun_savetempdata', values, person)).result)
  }
  const id = await keep('', 'one')
  expect(await keep(id, 'two')).toBe(id)
  // The id belongs to chenhai, so for zhangwei no such draft exists. Without a newid that is no
  // error: the content goes into a new draft of zhangwei's own.
  expect(await keep(id, 'foreign', zhangwei)).not.toBe(id)
  const other = await keep('', 'three')

  const drafts = await call('sysrun_loadtempdata', { vo: 'order', formid: 'entry' }, chenhai)
  // There are two, not three: "two" was written over "one", and the draft of zhangwei is not among
  // them.
  expect(drafts.result).toHaveLength(2)
  expect(drafts.result).toContainEqual(
    expect.objectContaining({ id, cdata: '{"text":"two"}', cformid: 'entry' }),
  )
  // The delete matches id and person together, so it removes nothing here and the request is
  // refused. The owner's delete below then still finds the draft.
  expect(await call('sysrun_deletetempdata', { keyid: id }, zhangwei)).toMatchObject({ bsuc: false })
  // A delete answers with the drafts of the same form that are left, so the page need not ask
  // again.
  expect(await call('sysrun_deletetempdata', { keyid: id }, chenhai)).toMatchObject({
    result: [{ id: other }],
  })

  await call('sysrun_saveheadhiddenfield', { formid: 'entry', data: '["a","b"]' }, chenhai)
  await call('sysrun_saveheadhiddenfield', { formid: 'entry', data: '["b"]' }, chenhai)
  // The names are saved as a list and come back as an object with true for each, "b" becoming { b:
  // true }.
  expect(await call('sysrun_getheadhiddenfield', { formid: 'entry' }, chenhai)).toMatchObject({
    result: { b: true },
  })
  expect((await call('sysrun_getheadhiddenfield', { formid: 'entry' }, zhangwei)).result).toEqual({})
})

it('keeps one draft of an edit, whatever comes twice, late or from another window', async () => {
  // The content says which try wrote it, such as "first 3", so the stored text shows which one
  // won.
  const keep = async (newid: string, attempt: number, keyid = '') => {
    const values = { formid: 'order', keyid, newid, attempt: String(attempt) }
    const data = JSON.stringify({ text: `${newid} ${attempt}` })
    return String((await call('sysrun_savetempdata', { ...values, data }, chenhai)).result)
  }
  const stored = async () =>
    ((await call('sysrun_loadtempdata', { formid: 'order' }, chenhai)).result as { cdata: string }[]).map(
      ({ cdata }) => (JSON.parse(cdata) as { text: string }).text,
    )
  const id = await keep('first', 1)
  // Attempt 3 arrives before attempt 2. Both get the same id, but the late one must not put back
  // older content, so "first 3" stays.
  expect([await keep('first', 3), await keep('first', 2), await stored()]).toEqual([id, id, ['first 3']])

  // Opened again.
  const next = await keep('second', 1, id)
  // "first" is known to have made the old id and "other window" sends it as keyid. Either way the
  // row is gone, and the answer says so instead of making a second draft.
  expect([await keep('first', 4), await keep('other window', 1, id)]).toEqual(['gone', 'gone'])
  // This still sends the old id as keyid, but the id that "second" has made counts before it. So
  // the draft is found, and one is left in the end.
  expect([await keep('second', 2, id), await stored()]).toEqual([next, ['second 2']])
})

it('lets one designer at a time edit a form', async () => {
  const form = { formid: 'inner' }
  // "edit 1" and "edit 2" are two tries of the same press, which the last line of this test needs.
  const edit = (attempt: number) =>
    call('sysrun_editform', form, { ...designer, [requestHeader]: `edit ${attempt}` })
  expect(await edit(1)).toMatchObject({ bsuc: true })
  expect(await call('sysrun_editform', form, otherDesigner)).toMatchObject({ msg: '沈若溪正在编辑这张表单' })
  // Somebody who does not hold the form cannot commit it either, which would end the other's edit.
  expect(await call('sysrun_commitform', form, otherDesigner)).toMatchObject({ bsuc: false })
  // The second one is a press after a lost answer.
  for (const press of ['first', 'second'])
    expect(await call('sysrun_commitform', form, designer), press).toMatchObject({ bsuc: true })
  // The commit has let go of the form, so the other designer can take it.
  expect(await call('sysrun_editform', form, otherDesigner)).toMatchObject({ bsuc: true })
  // A late repeat of the first press arrives while the other designer holds the form. It must not
  // win the form back, nor answer with the success of the first try.
  expect(await edit(2)).toMatchObject({ bsuc: false })
})

it('gives the components that forms share, and nothing for an unknown one', async () => {
  const { result } = await call('sysrun_getusertmp', { key: 'order_summary' }, chenhai)
  expect(JSON.parse((result as { ccontent: string }).ccontent)).toMatchObject({ cssname: 'order-summary' })
  // Used as part of a file path, this key would lead out of its folder. It gets the same empty
  // answer as a name that does not exist.
  expect(await call('sysrun_getusertmp', { key: '../order' }, chenhai)).toMatchObject({ result: null })
})

it('gives the data of an open page to strangers, other data to nobody, and that of a suspended page neither', async () => {
  const datasets: DataSet[] = [
    { kind: 'datalist', code: 'goods', list: 'product_list' },
    { kind: 'userdef', code: 'count', sql: ['select count(*) as n from vo_product'] },
  ]
  // Not open yet: the first round below shows that strangers are refused until `open` is set.
  const page = { title: '门户', datasets, design: { form: {}, list: [] } }
  // Three requests without a session: a query of the page, a list by way of the page, and the same
  // list without naming a form. Only the messages are kept, and an empty one means that the
  // request went through.
  const asked = async () => [
    (await call('sysrun_userdefdata', { formid: 'portal', dscode: 'count' })).msg,
    (await call('sysrun_getvolistdata', { formid: 'portal', typeid: 'product_list' })).msg,
    (await call('sysrun_getvolistdata', { typeid: 'product_list' })).msg,
  ]
  const noSession = '没有登录或登录已失效，请重新登录'
  storeFormFile(server.db, 'portal', page)
  expect(await asked()).toEqual([noSession, noSession, noSession])
  storeFormFile(server.db, 'portal', { ...page, open: true })
  // With the page open, the list is also given to the request that names no form.
  expect(await asked()).toEqual(['', '', ''])
  // The page is still open, so this shows that a suspension counts for more than `open`.
  storeFormFile(server.db, 'portal', { ...page, open: true, design: { form: { stopuse: 1 }, list: [] } })
  const suspended = '该功能暂停使用'
  // The form itself is refused with the same message as its data, so a page that is already on
  // screen and one that is just being opened are told the same.
  expect([...(await asked()), (await call('sysrun_formdata', { formid: 'portal' })).msg]).toEqual([
    suspended,
    suspended,
    suspended,
    suspended,
  ])
})
