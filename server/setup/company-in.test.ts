/*
 * Runs sample companies, written as JSON files into a new folder, through one start or several,
 * and checks what the database holds afterwards. Between two starts the tests change files through
 * `write` or `remove`, or change rows with SQL as people and designers would. Tables and views of
 * the models are there once `start` returns, while `prepareCompany` has to follow before people,
 * menu, pages and first records are looked at. Data passes from one start to the next through the
 * folder, so a second start sees what the first one left behind.
 */
import { expect, it, onTestFinished } from 'vitest'
import { walkControls, type FormDesign } from '../../common/design'
import { findModel } from '../company/company'
import { modelsIn } from '../company/source'
import type { Db } from '../core/database'
import { decide } from '../flows/decisions'
import type { Flow, NodeSettings } from '../flows/flow'
import { publishFlow, submit } from '../flows/runs'
import { readRecord, refuseLost, saveRecord } from '../records/store'
import { formsOf } from '../rights/stored-forms'
import { newFolder } from './company-testing'
import { prepareCompany } from './prepare'
import { slipsIn } from './slips'

/**
 * Gives the top controls of a stored page. An id without a row fails in `JSON.parse`, since the
 * text to read would then be "undefined".
 */
const designOf = (db: Db, id: string) =>
  (JSON.parse(String(db.one('select design from forms where id = ?', id)?.design)) as FormDesign).list

/**
 * `more` is spread last, so it can replace the type or the title as well as add to them:
 * `text('n', { type: 'integer' })` is no text field any more.
 */
const text = (name: string, more = {}) => ({ name, title: name, type: 'text', ...more })
/**
 * Also serves as the content of other model files, such as models/tool.json and models/spare.json,
 * because nothing in it depends on the name of its file.
 */
const loan = { title: 'Loan', key: 'ccode', fields: [text('ccode'), text('cdevice')] }
/**
 * A company that starts without a fault. Tests spread it and replace single paths, so a change
 * here reaches nearly all of them. Ana may design and Ben has no rights of his own, which the
 * expected rights further down rely on.
 */
const files = {
  'models/loan.json': loan,
  'lists/loan_list.json': { title: 'Loans', model: 'loan' },
  'rows/loan.json': [{ ccode: 'EL1', cdevice: 'Camera' }],
  'company/people.json': [
    { code: 'ana', name: 'Ana', rights: 'user,designer' },
    { code: 'ben', name: 'Ben' },
  ],
}

// The second start must add what is new in the files without undoing what was entered after the
// first: a password, a record, and the account of somebody who is no longer listed.
it('keeps what people have entered when models, people and menus change', async () => {
  const { write, start } = newFolder()
  write(files)
  const first = start()
  expect(await prepareCompany(first.db, '', new Date())).toMatchObject({ people: ['ana', 'ben'] })
  // Stands for a person who has chosen a password; the second start must not put the one for a new
  // person in its place.
  first.db.run("update people set password = 'own', demo_password = 0 where code = 'ana'")
  first.db.run("insert into vo_loan (keyid, ccode, cdevice) values ('2', 'EL2', 'Drill')")
  first.db.close()

  const person = { code: 'eva', name: 'Eva', rights: 'designer' }
  // `slice(0, 1)` keeps Ana and drops Ben, and the loan gets a third field. The folder "list"
  // instead of "lists" is on purpose: it is to be reported as a slip and must not stop the start.
  write({
    'models/loan.json': { ...loan, fields: [...loan.fields, { ...text('idays'), type: 'integer' }] },
    'company/people.json': [...files['company/people.json'].slice(0, 1), person],
    'company/menu.json': [
      { code: '1001', name: 'G', items: [{ code: 'loan', name: 'Loans', page: '#/show?formid=loan_list' }] },
    ],
    'list/slip.json': {},
  })
  const { db } = start()
  // Names just the people added by this start, so Ana, who was there before, is missing from the
  // result.
  expect(await prepareCompany(db, '', new Date())).toMatchObject({ people: ['eva'] })
  // EL1 from the rows file is there once, not twice, and EL2 has survived the new column. Both
  // have null in `idays`, as nobody has entered a value yet.
  expect(db.all('select ccode, cdevice, idays from vo_loan order by ccode')).toEqual([
    { ccode: 'EL1', cdevice: 'Camera', idays: null },
    { ccode: 'EL2', cdevice: 'Drill', idays: null },
  ])
  // The comparison is made in SQL, which gives 1 or 0, so the expected rows need not hold the
  // stored password of a new person.
  const people = db.all("select code, rights, password = 'own' as own, password = '' as closed from people")
  // Ben's row stays, but with no rights and an empty password, which the query calls closed. Eva's
  // file says "designer" alone; "user" is added to it.
  expect(people).toEqual([
    { code: 'ana', rights: 'user,designer', own: 1, closed: 0 },
    { code: 'ben', rights: '', own: 0, closed: 1 },
    { code: 'eva', rights: 'user,designer', own: 0, closed: 0 },
  ])
  expect(db.all("select id from forms where id like 'loan%' order by id")).toEqual([
    { id: 'loan' },
    { id: 'loan_list' },
  ])
  expect(slipsIn(db)).toEqual([expect.stringContaining('list/slip.json')])
  db.close()
})

// The view `lent` of the model `loan` is read as `vo_loan_lent`. It has to follow the condition in
// the file at the next start, and a query on it must count as a query on the model, whose rights
// then apply.
it('gives queries the views that the models have now, and closes them with their model', () => {
  const { write, start } = newFolder()
  const codes = (condition: string) => {
    write({ ...files, 'models/loan.json': { ...loan, rights: 'admin', views: { lent: condition } } })
    const { db, company } = start()
    // The folder keeps its records from one call of `codes` to the next, so the second call meets
    // the same keys; "or ignore" lets it pass.
    db.run(
      "insert or ignore into vo_loan (keyid, ccode, cdevice) values ('1', 'EL1', 'Camera'), ('2', 'EL2', 'Drill')",
    )
    const sql = 'select ccode from vo_loan_lent'
    const found = [db.all(sql), modelsIn(sql, company.models).map(({ code }) => code)]
    db.close()
    return found
  }
  // The condition ends in an SQL line comment, which must not swallow whatever follows the
  // condition in the statement that creates the view.
  expect(codes("cdevice = 'Camera' -- alone")).toEqual([[{ ccode: 'EL1' }], ['loan']])
  expect(codes("cdevice <> 'Camera'")).toEqual([[{ ccode: 'EL2' }], ['loan']])
  // The model has no field `idays`, so `start` itself throws and names the file; there is no
  // database to close then.
  expect(() => codes('idays > 3')).toThrow(/models\/loan\.json: .*idays/)
})

// A page made from a model or list is made again when its file changes. What somebody has set by
// hand stays: rights, a page from the forms folder, and a design with a saver.
it('lets made pages follow their model, and tells which designed ones ask for what is gone', async () => {
  const { write, start } = newFolder()
  const page = { code: 'loan', name: 'Loans', page: '#/show?formid=loan_list' }
  write({ ...files, 'company/menu.json': [{ code: '1001', name: 'G', items: [page] }] })
  // Databases stay open until the test has finished, because an earlier one is used again after
  // later starts: `designed` still takes an update further down.
  const restart = async () => {
    const { db } = start()
    await prepareCompany(db, '', new Date())
    onTestFinished(() => {
      db.close()
    })
    return db
  }
  // Tells whether the stored record form has an input for the field. It gives undefined, not
  // false, when there is no form "loan".
  const asksFor = (db: Db, field: string) =>
    formsOf(db)
      .get('loan')
      ?.uses.inputs.some((input) => input.field === field)

  await restart()
  write({ 'models/loan.json': { ...loan, fields: [text('ccode'), text('cdevice'), text('cplace')] } })
  const designed = await restart()
  expect(asksFor(designed, 'cplace')).toBe(true)

  const rightsOf = (db: Db, form: string) => formsOf(db).get(form)?.rights
  const given = { title: 'Loans', model: 'loan', rights: 'designer' }
  write({ 'lists/loan_list.json': given })
  const closed = await restart()
  expect(rightsOf(closed, 'loan_list')).toBe('designer')
  // The rights in the file stay "designer" and its title alone changes next. So the new title must
  // not bring the old rights back over "admin".
  closed.run("update forms set rights = 'admin' where id = 'loan_list'")
  write({ 'lists/loan_list.json': { ...given, title: 'All loans' } })
  expect(rightsOf(await restart(), 'loan_list')).toBe('admin')

  const titleOf = async () => formsOf(await restart()).get('loan_list')?.title
  // A form file with the name of the list takes the place of the page made from the list, and a
  // later change to the list file must not win it back.
  write({ 'forms/loan_list.json': { title: 'Drawn by hand', design: { form: {}, list: [] } } })
  expect(await titleOf()).toBe('Drawn by hand')
  write({ 'lists/loan_list.json': { ...given, title: 'Every loan' } })
  expect(await titleOf()).toBe('Drawn by hand')

  // With a saver the page counts as designed, so it keeps its input for `cplace` when the model
  // loses that field. The slip tells the designer instead.
  designed.run("update forms set saver = 'ana' where id = 'loan'")
  write({ 'models/loan.json': loan })
  const db = await restart()
  expect(asksFor(db, 'cplace')).toBe(true)
  expect(slipsIn(db)).toEqual([expect.stringContaining('"cplace"')])
  const model = findModel(db, 'loan')
  // Entering a value for a field that the model has lost must be refused, or the value would
  // vanish unnoticed. An empty one loses nothing and passes; the bare call `save('')` would fail
  // the test by throwing.
  const save = (cplace: string) => {
    refuseLost(db, model, { head: { ccode: 'EL3', cplace }, bodies: {}, deleted: {} })
  }
  expect(() => save('here')).toThrow('cplace')
  save('')
})

/**
 * Builds a flow without branches. Steps get the ids n0, n1 and so on and the names "Step 0", "Step
 * 1", which the expected slips quote. `data` comes after `ipasscount`, so a step can ask for
 * another count.
 */
const flowThrough = (...steps: NodeSettings[]): Flow => {
  const nodeList: Flow['nodeList'] = [
    { id: 'start', meta: { prop: 'start' } },
    ...steps.map((data, at) => ({
      id: `n${at}`,
      meta: { prop: 'approval' as const, desc: `Step ${at}`, data: { ipasscount: 1, ...data } },
    })),
    { id: 'end', meta: { prop: 'end' } },
  ]
  // `slice(1)` leaves out the start, so `at` points to the node before the one in hand. Two steps
  // give start to n0, n0 to n1 and n1 to end: three links for four nodes.
  const linkList = nodeList.slice(1).map(({ id }, at) => ({ startId: nodeList[at]?.id ?? '', endId: id }))
  return { nodeList, linkList }
}

// The flows are published while everything they name exists. Then the files lose a model, a field,
// a body, a choice, a department and a person, and the next start has to name every spot left
// behind.
it('names the flows that the files have left behind, and lets no record pass by them', async () => {
  const { write, remove, restart } = newFolder()
  const [ana, ben] = files['company/people.json']
  const moods = ['calm', 'wild'].map((code) => ({ code, name: code }))
  const team = text('cteam', { value: '@@depname' })
  const lines = { name: 'parts', title: 'Parts', fields: [text('cpart')] }
  const departments = ['D1', 'D2'].map((code) => ({ code, name: code }))
  write({
    'models/loan.json': {
      ...loan,
      flow: true,
      fields: [...loan.fields, text('cplace'), text('cmood', { choices: moods }), team],
      bodies: [lines],
    },
    'models/spare.json': { ...loan, flow: true },
    'company/departments.json': departments,
    'company/people.json': [ana, { ...ben, position: 'Keeper', rights: 'user,admin' }],
  })
  const before = await restart()
  const now = new Date()
  const row = (more: object) => ({ and: 'and', compare: "='*'", ...more })
  const [asksAna, asksSubmitter] = [{ pertype: '2', veryperson: [{ copercode: 'ana' }] }, { pertype: '1' }]
  // Publishes the flow before submitting, since the record is to go by the flow in force at that
  // moment. A later publication does not move it to the new one.
  const send = (code: string, flow: Flow) => {
    const model = findModel(before, code)
    publishFlow(before, model, flow, now)
    before.run(`insert into vo_${code} (keyid, ccode) values ('1', 'EL1')`)
    submit(before, model, { key: '1', form: code, urgent: false }, { person: 'ana', now })
  }
  send('spare', flowThrough(asksAna))
  // The second step is entered on a condition about `cplace`. The record stays at the first step,
  // so this condition is still to be judged after the field has gone.
  send('loan', flowThrough(asksAna, { ...asksSubmitter, incond: "cplace = 'here'" }))
  // Each step names something that the next files drop, in a different place: a person's
  // condition, an entry condition, a role, a filter on people, a row of a guided condition, and an
  // editable field.
  const current = flowThrough(
    { pertype: '2', veryperson: [{ copercode: 'ana' }, { copercode: 'ben', cond: "cmood = 'wild'" }] },
    { pertype: '3', veryrole: [{ cposcode: 'Keeper' }], incond: "cteam in ('D1', 'D2')" },
    { pertype: '8', verygroup: [{ cgroupcode: 'admin' }] },
    { pertype: '6', cond: "cdepcode = 'D2' or cdepcode like '%2' or copername = '{cplace}'" },
    {
      ...asksSubmitter,
      incondguide: 'guide',
      arrincond: [row({ field: 'cpart', value: 'x', head: '0', table: 'parts' })],
      editinfo: [{ FieldName: 'cplace', IsHead: '是' }],
    },
  )
  publishFlow(before, findModel(before, 'loan'), current, now)
  // Proves that the slips found later come from the changed files and not from the way the flows
  // are built.
  expect(slipsIn(before)).toEqual([])
  before.close()

  remove('models/spare.json')
  // Without Ben nobody has the position "Keeper" or the role "admin" either, so dropping one
  // person makes three slips. The choices keep "calm" and the departments keep D1, so names that
  // still exist must go unreported.
  write({
    'models/loan.json': {
      ...loan,
      flow: true,
      fields: [...loan.fields, text('cmood', { choices: moods.slice(0, 1) }), team],
    },
    'company/departments.json': departments.slice(0, 1),
    'company/people.json': [ana],
  })
  const db = await restart()
  // Shortens a slip to what is missing, the file and the node. A slip worded differently does not
  // match and stays whole, which is why some entries below look for a part of the text.
  const named = slipsIn(db).map(
    (line) =>
      /names the (.*), which (.*) has no more, at the node "(.*)"/.exec(line)?.slice(1).join(' | ') ?? line,
  )
  // The order counts: first the model that has gone, then the current flow step by step, then the
  // earlier flow. "%2" matched D2 alone, so with D1 left it matches nothing. D1 in the same list
  // as D2 is not named.
  expect(named).toEqual([
    expect.stringContaining('no models/spare.json any more, but 1 record'),
    'person "ben" | company/people.json | Step 0',
    'choice "wild" | models/loan.json | Step 0',
    'position "Keeper" | company/people.json | Step 1',
    expect.stringContaining('the value "D2", which its field can\'t hold any more, at the node "Step 1"'),
    'role "admin" | company/people.json | Step 2',
    'department "D2" | company/departments.json | Step 3',
    expect.stringContaining('names a code like "%2", which there is none of, at the node "Step 3"'),
    'field "cplace" | models/loan.json | Step 3',
    'body "parts" | models/loan.json | Step 4',
    'field "cplace" | models/loan.json | Step 4',
    // By the flow that a record took before.
    'field "cplace" | models/loan.json | Step 1',
  ])
  // Answers for Ana at the first step, where the record has been waiting since before the files
  // changed.
  const answer = (action: 'agree' | 'back') => {
    decide(db, { version: '2', node: 'n0' }, { action, memo: '', signature: '' }, { person: 'ana', now })
  }
  // Agreeing would lead on to Step 1, whose entry condition asks for the lost `cplace`. It must
  // stop with a message that names step and field, not treat the condition as met or unmet.
  expect(() => answer('agree')).toThrow(/“Step 1”的入口条件.*cplace.*请联系流程设计人员/)
  // Sending the record back needs no entry condition, so it works, and with the same version and
  // node: the refused answer has not moved the record.
  answer('back')
  db.close()
})

// The first start builds the table with `ccode` as its key. Naming another field as key afterwards
// has to stop the next start.
it('says which entry no longer fits the data', () => {
  const { write, start } = newFolder()
  write(files)
  start().db.close()
  write({ 'models/loan.json': { ...loan, key: 'cdevice' } })
  expect(start).toThrow('"key" in models/loan.json')
})

it('numbers and rounds the first records as their model says, and names those that share a key', async () => {
  const { write, start } = newFolder()
  const numbering = { prefix: 'L', digits: 2 }
  // The second entry brings its own number, which is the very one that counting would give first.
  const rows = [{ cdevice: 'Camera', fvalue: 29.005 }, { ccode: 'L20270101' }, { cdevice: 'Drill' }]
  const fields = [...loan.fields, { name: 'fvalue', title: 'Value', type: 'number', precision: 2 }]
  write({
    'models/loan.json': { ...loan, fields, numbering },
    'rows/loan.json': rows,
    'models/tool.json': loan,
  })
  const { db } = start()
  // Months count from 0, so this is 31 January 2027. The numbers are made of the prefix, year,
  // month and two digits; the day plays no part.
  await prepareCompany(db, '', new Date(2027, 0, 31))
  // Ordering by rowid gives the order in which the rows were put in, here that of the file.
  const numbers = db.all('select ccode from vo_loan order by rowid').map(({ ccode }) => ccode)
  // 01 is taken by the second entry, although it comes after the first, so Camera gets 02 and
  // Drill 03.
  expect(numbers).toEqual(['L20270102', 'L20270101', 'L20270103'])
  // 29.005 has no exact binary form and is stored slightly below itself. Rounding that stored
  // value plainly to two places would give 29, not 29.01.
  expect(db.one("select fvalue from vo_loan where cdevice = 'Camera'")).toEqual({ fvalue: 29.01 })
  db.close()

  // `start` accepts these rows; the shared key comes to light when `prepareCompany` takes them in.
  // The message counts entries from 1, so the two with "A" are 1 and 3.
  write({ 'models/spare.json': loan, 'rows/spare.json': [{ ccode: 'A' }, { ccode: 'B' }, { ccode: 'A' }] })
  const second = start().db
  await expect(prepareCompany(second, '', new Date())).rejects.toThrow(
    /rows\/spare\.json: entries 1 and 3 .*"A"/,
  )
  second.close()
})

/**
 * An address may carry more than the id of a form: "loan&isnew=1" becomes
 * "#/show?formid=loan&isnew=1".
 */
const menuOf = (...pages: [code: string, address: string][]) => ({
  'company/menu.json': [
    {
      code: '1001',
      name: 'G',
      items: pages.map(([code, address]) => ({ code, name: address, page: `#/show?formid=${address}` })),
    },
  ],
})
const recordPage = {
  title: 'Loan',
  datasets: [{ kind: 'datamodel', code: 'loan', model: 'loan' }],
  design: { form: {}, list: [] },
}
/**
 * The list and the model now both lay claim to the form id "loan".
 */
const sameName = { 'lists/loan.json': { title: 'Loans', model: 'loan' } }

// The record form must keep the id "loan" and the list move to "loan-list", whatever was there
// before: nothing, a running company, or a form designed for the records.
it.each([
  ['at the first start', {}],
  ['later', menuOf(['a', 'loan_list'])],
  ['and the company has designed it', { 'forms/loan.json': recordPage }],
])('keeps the form of records when a list has the name of their model %s', async (_, before) => {
  const { write, start } = newFolder()
  const restart = async (contents: Record<string, unknown>) => {
    write(contents)
    const { db } = start()
    await prepareCompany(db, '', new Date())
    const pages = db.all("select page from menu where page like '%loan%' order by code")
    // The slash parts lists from models: `['/', 'loan']` is a form for records alone, `['loan',
    // '/']` a page that shows the list alone.
    const forms = new Map([...formsOf(db)].map(([id, { lists, models }]) => [id, [...lists, '/', ...models]]))
    db.close()
    return { pages: pages.map(({ page }) => String(page).replace('#/show?formid=', '')), forms }
  }
  // Just the case with a menu goes through a start without the clash. The others put their files
  // down, if they have some, so that the clash is there at the very first start.
  if ('company/menu.json' in before) await restart({ ...files, ...before })
  else write(before)
  for (const entries of [
    [['a', 'loan']],
    [
      ['a', 'loan'],
      ['b', 'loan&isnew=1'],
    ],
  ] as [string, string][][]) {
    const { pages, forms } = await restart({ ...files, ...sameName, ...menuOf(...entries) })
    // The menu entry that meant the list is led to its new name, while the one with "isnew=1"
    // opens a new record and has to stay with the record form. The second round repeats this on a
    // folder already settled.
    expect(pages).toEqual(['loan-list', 'loan&isnew=1'].slice(0, entries.length))
    expect(forms.get('loan')).toEqual(['/', 'loan'])
    expect(forms.get('loan-list')).toEqual(['loan', '/'])
  }
})

// Starts the company as usual, then turns its tables back into an earlier state with SQL, and
// checks that the next start carries layouts, filters, favourites and parameters over.
it('takes over what people and designers have made of the pages of an earlier version', async () => {
  const { write, restart } = newFolder()
  write({
    ...files,
    'lists/other_list.json': { title: 'Others', model: 'loan' },
    ...menuOf(['11', 'loan_list'], ['12', 'other_list']),
  })
  const earlier = await restart()
  // Its keys were counted on each page, and no form stood beside them.
  const column = (key: string, field: string) => ({ key, field, visible: true })
  // Both pages get this same grid, so the key "k7" alone does not tell which page a stored layout
  // or filter belongs to.
  const grid = {
    type: 'table',
    key: 'k7',
    name: 'loan_list',
    cols: [column('k8', 'ccode'), column('k9', 'cdevice')],
  }
  const design = JSON.stringify({ form: {}, list: [grid] })
  // The empty saver leaves `loan_list` a made page, which may be made again with new keys.
  // `other_list` belongs to Ana and must keep its design and "k7".
  earlier.run(
    "update forms set design = ?, saver = iif(id = 'loan_list', '', 'ana') where id in ('loan_list', 'other_list')",
    design,
  )
  earlier.run("update taken_files set content = 'earlier user' where path = 'first/loan_list'")
  earlier.run("delete from taken_files where path = 'forms of grids'")
  // Here `field` holds the key of a column, not the name of a field: k9 is `cdevice` and k8 is
  // `ccode`.
  const layout = JSON.stringify([
    { field: 'k9', visible: false, width: 70 },
    { field: 'k8', visible: true, width: 90 },
  ])
  // This layout names no form, while the next one already belongs to `other_list`. The first must
  // therefore go to `loan_list` without overwriting the second.
  earlier.run("insert into grid_layouts (person, grid, layout) values ('ana', 'k7', ?)", layout)
  earlier.run(
    "insert into grid_layouts (person, grid, form, layout) values ('ana', 'k7', 'other_list', '[]')",
  )
  earlier.run(
    `insert into filter_solutions (id, person, grid, shared, solution) values ('s', 'ana', 'k7', 1, '{"gridkey":"k7"}')`,
  )
  earlier.run("insert into menu_use (person, menu, favourite) values ('ana', '11', 1), ('ana', '12', 0)")
  earlier.run(
    `insert into form_parameters (id, form, name, definition, saver)
     values ('p', 'loan_list', 'place', '{"cparaname":"place"}', 'ana')`,
  )
  earlier.close()

  // Code 12 passes from one page to the other, so what was kept under a code has to follow the
  // page. Taking the codes as they stand would swap the favourite.
  write(menuOf(['12', 'loan_list'], ['01', 'other_list']))
  const db = await restart()
  const [made] = [...walkControls(designOf(db, 'loan_list'))].filter(({ type }) => type === 'table')
  const keyOf = (field: string) => made?.cols?.find((one) => one.field === field)?.key
  const layouts = db.all<{ form: string; grid: string; layout: string }>(
    'select form, grid, layout from grid_layouts order by form',
  )
  expect(layouts.map(({ form, grid: key }) => [form, key])).toEqual([
    ['loan_list', made?.key],
    ['other_list', 'k7'],
  ])
  // The old column keys are replaced by those of the new page, in the same order and with their
  // widths. `visible` remains where it is false and is dropped where it is true.
  expect(layouts.map((one) => JSON.parse(one.layout) as unknown)).toEqual([
    [
      { field: keyOf('cdevice'), key: keyOf('cdevice'), visible: false, width: 70 },
      { field: keyOf('ccode'), key: keyOf('ccode'), width: 90 },
    ],
    [],
  ])
  // One filter without a form becomes two, as both pages had the grid "k7". The key inside the
  // stored solution is changed along with it.
  expect(db.all("select form, solution ->> 'gridkey' as grid from filter_solutions order by form")).toEqual([
    { form: 'loan_list', grid: made?.key },
    { form: 'other_list', grid: 'k7' },
  ])
  // The favourite has moved from 11 to 12 with `loan_list`. The use of `other_list` has gone to
  // code 01, which is kept as "own01".
  expect(db.all('select menu, favourite from menu_use order by menu')).toEqual([
    { menu: '12', favourite: 1 },
    { menu: 'own01', favourite: 0 },
  ])
  expect(formsOf(db).get('loan_list')?.parameters).toEqual([{ cparaname: 'place' }])
  db.close()
})

it('lets new records begin with nothing, with several choices, or with what a macro stands for', () => {
  const { write, start } = newFolder()
  const choices = ['a', 'b'].map((code) => ({ code, name: code }))
  const first = [
    { type: 'list', choices, value: 'a,b' },
    { choices, value: '' },
    { type: 'flag', value: 'true' },
    { length: 3, value: '@@maker' },
  ]
  write({
    ...files,
    'models/loan.json': {
      ...loan,
      fields: [...loan.fields, ...first.map((more, at) => text(`c${at}`, more))],
    },
  })
  // Nothing is compared here; a refused value would make `start` throw and so fail the test.
  start().db.close()
})

it('gives no function what people made of one that has left the menu', async () => {
  const { write, start } = newFolder()
  const restart = async (...items: [code: string, name: string, page: string][]) => {
    write({
      ...files,
      'company/menu.json': [
        { code: '1001', name: 'G', items: items.map(([code, name, page]) => ({ code, name, page })) },
      ],
    })
    const { db } = start()
    await prepareCompany(db, '', new Date())
    return db
  }
  const earlier = await restart(
    ['11', 'A', '#/a'],
    ['12', 'B', '#/b'],
    ['13', 'C', '#/c'],
    ['14', 'D', '#/d'],
  )
  // B gets no use of its own, so a row under B's later code 11 could have come from A alone.
  for (const menu of ['11', '13', '14'])
    earlier.run("insert into menu_use (person, menu, favourite) values ('ana', ?, 1)", menu)
  earlier.close()
  // A has gone and B takes over its code, so A's favourite is dropped. C's moves from 13 to 12
  // with its page, and D keeps its own, since code and name are the same although the page is new.
  const db = await restart(['11', 'B', '#/b'], ['12', 'C', '#/c'], ['14', 'D', '#/new'])
  expect(db.all('select menu from menu_use order by menu')).toEqual([{ menu: '12' }, { menu: '14' }])
  db.close()
})

// The list had the id "stock" to itself until a model of that name came. Its page moves to
// "stock-list", and the layouts that people keep must move with it.
it('moves what people keep for the page of a list along when the records of a new model take its name', async () => {
  const { write, restart } = newFolder()
  write({ ...files, 'lists/stock.json': { title: 'Stock', model: 'loan' }, ...menuOf(['a', 'stock']) })
  const gridIn = (db: Db, id: string) =>
    [...walkControls(designOf(db, id))].find(({ type }) => type === 'table')?.key
  const earlier = await restart()
  const grid = String(gridIn(earlier, 'stock'))
  earlier.run("insert into grid_layouts (person, grid, form, layout) values ('ana', ?, 'stock', '[]')", grid)
  earlier.close()
  write({ 'models/stock.json': loan, ...menuOf(['a', 'stock'], ['b', 'stock&isnew=1']) })
  const db = await restart()
  // The key is read from the moved page again, so the check holds whether or not the grid gets a
  // new one.
  expect(db.all('select form, grid from grid_layouts')).toEqual([
    { form: 'stock-list', grid: gridIn(db, 'stock-list') },
  ])
  db.close()
})

it('opens submitted and audited records again when their model has no approval or audit any more', () => {
  const { write, start } = newFolder()
  write({ ...files, 'models/loan.json': { ...loan, flow: true, audit: true } })
  const first = start().db
  // Stands for a record that has passed approval and been audited, written straight into the
  // columns that "flow" and "audit" bring along.
  first.run("insert into vo_loan (keyid, ccode, cstate, cvery) values ('1', 'EL1', '通过', 'Ana')")
  first.close()
  write(files)
  const { db } = start()
  const model = findModel(db, 'loan')
  const head = { keyid: '1', cdevice: 'Drill' }
  // Saving would throw if the record still counted as closed, and without a flow nobody could ever
  // open it again.
  saveRecord(
    db,
    model,
    { head, bodies: {}, deleted: {} },
    { person: 'ana', company: '', now: new Date(), businessDate: '' },
  )
  expect(readRecord(db, model, '1')?.head).toMatchObject(head)
  expect(readRecord(db, model, '1')?.head).not.toHaveProperty('cstate')
  expect(slipsIn(db).join()).toMatch(/no "flow" any more.*no "audit" any more/)
  db.close()
})

// Each row puts one faulty file into a company that is otherwise in order. A content given as a
// string is JSON that can't be read, broken in its second line. Entries count from 1, so `cdevice`
// is entry 2.
it.each<[file: string, content: unknown, fault: string]>([
  ['models/loan.json', '{ "title": "Loan",\n  "key" }', 'line 2'],
  [
    'models/loan.json',
    { ...loan, fields: [text('ccode'), text('cdevice', { type: 'string' })] },
    'entry 2 ("cdevice"), "type"',
  ],
  [
    'models/loan.json',
    { ...loan, fields: [text('ccode', { refer: { type: 'device', from: 'ccode', to: 'ccode' } })] },
    '"device"',
  ],
  ['models/Loan.json', loan, '"Loan"'],
  ['models/loan.json', { ...loan, bodies: [{ name: 'cdevice', title: 'D', fields: [] }] }, '"cdevice"'],
  ['models/loan.json', { ...loan, bodies: [{ name: 'head', title: 'H', fields: [] }] }, '"head"'],
  ['models/loan.json', { ...loan, fields: [text('ccode'), text('constructor')] }, '"constructor"'],
  [
    'models/loan.json',
    {
      ...loan,
      fields: [text('ccode'), text('n', { type: 'integer', choices: [{ code: 'low', name: 'L' }] })],
    },
    '"low"',
  ],
  ...[
    { type: 'integer', value: 1.5 },
    { type: 'flag', value: 'yes' },
    { length: 3, value: 'long' },
    { type: 'list', choices: [{ code: 'a', name: 'A' }], value: 'a,b' },
  ].map((more): [string, unknown, string] => [
    'models/loan.json',
    { ...loan, fields: [text('ccode'), text('cfirst', more)] },
    'field "cfirst": its "value"',
  ]),
  ['models/loan_of_maker.json', loan, '"loan_of_maker"'],
  ['lists/loanList.json', { title: 'Loans', model: 'loan' }, '"loanList"'],
  ['refers/person.json', { title: 'Members', model: 'loan' }, 'another name'],
  ['lists/loan_list.json', { title: 'Loans', modell: 'loan' }, '"modell"'],
  ['lists/loan_list.json', { title: 'Loans', model: 'loans' }, '"loans"'],
  ['lists/loan_list.json', { title: 'Loans', model: 'loan', condition: 'cname = 1' }, 'cname'],
  ['refers/loan.json', { title: 'L', fields: [text('keyid')], sql: ['select key from vo_loan'] }, 'key'],
  ['rows/loan.json', [{ ccode: 'EL1', dreturn: '31.12.2026' }], 'dreturn'],
  ['company/departments.json', [{ code: '1', name: 'One', head: 'x' }], '"x"'],
  [
    'company/departments.json',
    [
      { code: '1', name: 'One', parent: '2' },
      { code: '2', name: 'Two', parent: '1' },
    ],
    '"1" is below itself',
  ],
  ['company/people.json', [{ code: 'ana', name: 'Ana', department: 'x' }], '"x"'],
  ['company/people.json', [{ code: 'a&b', name: 'Ana' }], '"a&b"'],
  ['company/menu.json', [{ code: 'abcd', name: 'A', items: [{ code: 'abcd', name: 'B' }] }], '"abcd"'],
  ['company/mobile-menu.json', [{ id: 'a', text: 'A', children: [], rights: 'boss' }], '"boss"'],
])('says what is wrong in %s: %j', (file, content, fault) => {
  const { write, start } = newFolder()
  // The faulty file comes last, so it replaces a good one at the same path or is added beside the
  // others.
  write({ ...files, [file]: content })
  expect(start).toThrow(expect.objectContaining({ message: expect.stringContaining(fault) as string }))
  // The message must name the file as well as the fault. This is a second start on the same
  // folder, so the first failure must not have let the fault through.
  expect(start).toThrow(file)
})
