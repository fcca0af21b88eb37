/*
 * Runs whole imports against one test server: it builds workbooks, uploads them as a browser
 * would, and checks the rows, columns and remarks that come back, then often saves those rows and
 * looks into the database. An upload stores no records; it gives rows with their faults, and a
 * save takes these rows and returns the ones it refused. The server, its forms and its models are
 * shared by the tests and changed in place, so a test that alters them has to put them back. Later
 * tests cover imports that break off, are repeated, or come from a corrected file.
 */
import dayjs from 'dayjs'
import excel from 'exceljs'
import { afterAll, beforeEach, expect, it, onTestFinished } from 'vitest'
import { requestHeader } from '../../common/request-names'
import type { ImportRemarks } from '../../common/wire/import-remarks'
import { findModel } from '../company/company'
import { usesOf } from '../design-reading/design-uses'
import { formsOf } from '../rights/stored-forms'
import { storeFormFile, type FormFile } from '../setup/form-files'
import { startTestServer } from '../testing'
import type { ImportRow } from './check'

/**
 * Started while the module loads, because the forms, the signed-in headers and the address below
 * are taken from it. One database serves the whole run: orders that a test saves are still there
 * for the next, which is why later tests pick the newest order or search for unusual quantities.
 */
const server = startTestServer()
/**
 * These are the live forms that the server reads. Changing an entry's uses or rights takes effect
 * with the next request, without storing a form file, and lasts until the test sets the old value
 * again.
 */
const forms = formsOf(server.db)
/**
 * The requests go out as this user unless a test passes other headers. Orders saved without a
 * salesperson get this user as theirs, and the record log names the same one.
 */
const headers = server.signIn('lina')
/**
 * Port 0 lets the system choose a free one, so runs side by side don't collide. Uploads and
 * templates need this real address because they carry files; the other requests go through the
 * server's own ask.
 */
const base = await server.app.listen({ port: 0, host: '127.0.0.1' })
afterAll(() => server.stop())

/** A further form for the records of a model, as long as the test runs. */
function storeForm(id: string, title: string, model: string, list: unknown[]): void {
  // The dataset takes the model's code as its own, which ties the fields in the list to that
  // model. The list is left untyped, so tests can write just the properties that matter to them.
  const datasets = [{ kind: 'datamodel', code: model, model }]
  storeFormFile(server.db, id, { title, datasets, design: { form: {}, list } } as unknown as FormFile)
  // A form that stayed behind would change later tests: without a form id, a field is demanded
  // only if every form of the model demands it, and the titles of other forms are recognised in
  // sheets as well.
  onTestFinished(() => void forms.delete(id))
}
// Clears before a test rather than after it, so that rows left by a failed test do no harm either.
// It goes by the prefix: customers that a test stores should have codes beginning with NEW, or the
// next run of the same codes meets them as existing.
beforeEach(() => void server.db.run("delete from vo_customer where ccode like 'NEW%'"))

/**
 * The envelope of the answers. What result1 holds depends on the request: for an upload it
 * describes the columns in their order, while a save puts an object such as { saved: 3 } there,
 * which the tests compare without regard to this type.
 */
interface Reply<Result> {
  bsuc: boolean
  msg: string
  result: Result
  result1: Record<string, unknown>[]
}

/**
 * An upload's result has one row for each line that was read, with its faults joined in
 * cerror_msg, which is empty for a sound row. The value in file identifies the upload, and a save
 * that passes it on lets later uploads of the same file be recognised.
 */
interface Uploaded extends Reply<ImportRow[]> {
  file: string
  remarks: ImportRemarks
  /**
   * Present when records of this file were stored before. The key is that of an import which can
   * still be taken up, so it is missing once everything is saved or when the file differs; links
   * name the rows of the new upload that are known already.
   */
  earlier?: { key?: string; saved: number; links: string[] }
}

/**
 * Writes the rows to a real workbook and posts it, so that tests cover the reading of cells too.
 * Numbers, dates, formulas and merged areas arrive as a spreadsheet stores them, not as JSON. The
 * options default to no form, no import class and the usual user.
 */
async function upload(
  model: string,
  rows: unknown[][],
  {
    importClass = '',
    formid = '',
    person = headers,
    merged = [] as string[],
    others = {} as Record<string, unknown[][]>,
    hidden = [] as number[],
    multiplied = '',
  } = {},
): Promise<Uploaded> {
  const workbook = new excel.Workbook()
  const sheet = workbook.addWorksheet('数据')
  sheet.addRows(rows)
  // Merging follows the filling: the areas are given as cell addresses, and of the values in an
  // area the upper left one counts. The tests therefore leave the other cells of an area empty.
  for (const area of merged) sheet.mergeCells(area)
  // Row numbers are those of the sheet and begin with 1 for the first row, titles included. With
  // titles on top, row 5 is thus the fourth row below them.
  for (const row of hidden) sheet.getRow(row).hidden = true
  // These sheets come after the one with the data, which stays the first of the workbook and is
  // the one that gets imported.
  for (const [name, cells] of Object.entries(others)) workbook.addWorksheet(name).addRows(cells)
  const body = new FormData()
  body.set('file', new Blob([await workbook.xlsx.writeBuffer()]))
  body.set('filename', '导入.xlsx')
  const address = `${base}/plat/uploadimportdata1?vo=${model}&class=${importClass}&formid=${formid}&multiplied=${multiplied}`
  return (await (await fetch(address, { method: 'POST', headers: person, body })).json()) as Uploaded
}

/**
 * Sends each value as text, as form fields are. A list becomes its items joined by commas, so ids
 * [1, 2] arrive as "1,2"; rows have to be turned into JSON by the caller, or they would arrive as
 * "[object Object]".
 */
async function ask<Result>(name: string, values: Record<string, unknown>): Promise<Reply<Result>> {
  const texts = Object.entries(values).map(([key, value]) => [key, String(value)])
  return (await server.ask(name, Object.fromEntries(texts) as Record<string, string>, headers)).json()
}

/**
 * Saves rows in a single request, without a key for taking the import up again. The result holds
 * the rows that were refused, so an empty list means that everything was stored.
 */
const save = (vo: string, rows: ImportRow[]) =>
  ask<ImportRow[]>('savebatchimportdata', { vo, data: JSON.stringify(rows), bfast: '0' })

it('reads the template that it gave out, and says what is wrong with which row', async () => {
  const file = await fetch(`${base}/plat/Sysrun_UploadImportData?vo=customer`, { headers })
  const template = await new excel.Workbook().xlsx.load(await file.arrayBuffer())
  const [sheet] = template.worksheets
  // The values of a row in exceljs begin at index 1, and the slice drops the empty place before
  // them. From here on titles count from 0, so the column of a title is its index plus 1.
  const titles = (sheet?.getRow(1).values as string[]).slice(1)
  expect(titles.slice(0, 2)).toEqual(['客户编码', '客户名称'])
  const looks = ['客户编码', '等级', '信用额度', '合作日期'].map((title) => {
    const cell = sheet?.getRow(1).getCell(titles.indexOf(title) + 1)
    const { fgColor } = cell?.fill as excel.FillPattern
    return [cell?.note, fgColor?.argb, sheet?.getColumn(titles.indexOf(title) + 1).numFmt]
  })
  // A demanded column differs from the others in its note and its fill, and a column with choices
  // lists them in its note. The format "@" makes a spreadsheet keep what is typed as text, so that
  // a code such as 001 doesn't lose its zeros.
  expect(looks).toEqual([
    ['必填', 'FF55B54E', '@'],
    ['可填：A 重点、B 普通、C 一般', 'FF409EFF', '@'],
    [undefined, 'FF409EFF', 'General'],
    [undefined, 'FF409EFF', 'yyyy/mm/dd'],
  ])

  // Months count from 0 here, so 4 is May and the expected text is 2024/05/06. UTC keeps the day
  // from moving with the time zone of the machine.
  const since = new Date(Date.UTC(2024, 4, 6))
  const { result, result1 } = await upload('customer', [
    ['客户编码', '客户名称', '信用额度', '合作日期', '启用'],
    ['NEW1', '新客户', '1,000', since, '是'],
    ['NEW1', '重复客户', 5, '2024-05-06', '否'],
    ['C0001', '', '很多', '五月', '也许'],
  ])
  // The columns are described from the model and not from their cells: the type of the credit
  // limit is a number although one cell below holds words. A bnull of "0" marks those that can't
  // be empty.
  expect(result1.map(({ field, type, bnull }) => [field, type, bnull])).toEqual([
    ['ccode', '文本', '0'],
    ['cname', '文本', '0'],
    ['icredit', '数字', '1'],
    ['dsince', '日期', '1'],
    ['bactive', '枚举', '1'],
  ])
  expect(result[0]).toMatchObject({ icredit: 1000, dsince: '2024/05/06', bactive: '1', cerror_msg: '' })
  // Of two rows with one code the first stays sound and the second gets the fault. The last row
  // shows that checking goes on after a fault: its messages come in the order of the columns, and
  // the code that exists already comes at the end.
  expect(result.slice(1).map((row) => row.cerror_msg)).toEqual([
    '客户编码“NEW1”在文件中重复',
    '“客户名称”不能为空；“信用额度”不是有效的数字；“合作日期”不是有效的日期；“启用”没有选项[也许]；客户编码“C0001”已经存在',
  ])
})

it('reads dates however a cell says them', async () => {
  // Spreadsheets count days from 1899-12-30, so a cell with just a time carries that day. By the
  // same count 46147.5 is noon on 2026-05-05, while 20260505 is far too large for a day count and
  // is read by its digits.
  const cells = [new Date(Date.UTC(1899, 11, 30, 8, 30)), '9:05', '2026年5月5日9时30分', 46147.5, 20260505]
  const { result } = await upload('gallery', [['日期时间（空）'], ...cells.map((cell) => [cell])])
  const today = dayjs().format('YYYY/MM/DD')
  expect(result.map((row) => row.datetime_empty)).toEqual([
    `${today} 08:30:00`,
    `${today} 09:05:00`,
    '2026/05/05 09:30:00',
    '2026/05/05 12:00:00',
    '2026/05/05 00:00:00',
  ])
})

it('takes no date from what is none: an empty cell that was looked up, a year, a time, two days, one that may lack its zero', async () => {
  // The last values lie close together. 2026.1 may have been typed as 2026.10, whose zero a number
  // loses, so it could mean January or October; 5.2 could be the 2nd or the 20th of May. 2026.4
  // has one reading, as there is no month 40, and gives 2026/04/01.
  const cells = [
    { formula: 'Z9', result: 0 },
    2026,
    202605,
    0.5,
    '8:30',
    '2027-1-1 至 2027-3-31',
    5.2,
    2026.1,
    2026.4,
  ]
  const { result } = await upload('customer', [
    ['客户编码', '客户名称', '合作日期'],
    ...cells.map((cell, place) => [`NEW${place}`, '甲', cell]),
  ])
  const fault = '“合作日期”不是有效的日期'
  expect(result.map((row) => row.cerror_msg)).toEqual([
    '',
    fault,
    fault,
    fault,
    fault,
    fault,
    fault,
    fault,
    '',
  ])
  // The formula that looked up an empty cell yields 0, which counts as no date at all: the row has
  // no fault and its field is empty, instead of holding the day on which the count of spreadsheets
  // begins.
  expect([result[0]?.dsince, result[8]?.dsince]).toEqual(['', '2026/04/01'])
})

// The other row of the column decides. 25 can't be a month, so 03/25 proves that months come first
// and 25/03 that days do. Beside 03/05 both readings remain possible, and the cell keeps its text
// and gets a fault instead of a guess.
it.each([
  ['03/25/2026', '2026/03/04', ''],
  ['25/03/2026', '2026/04/03', ''],
  ['03/05/2026', '03/04/2026', '“合作日期”可能是两个不同的日期，请先写四位数的年份'],
])('reads 03/04/2026 as the %s beside it', async (other, read, fault) => {
  const { result } = await upload('customer', [
    ['客户编码', '客户名称', '合作日期'],
    ['NEW1', '甲', '03/04/2026'],
    ['NEW2', '乙', other],
  ])
  expect(result[0]).toMatchObject({ dsince: read, cerror_msg: fault })
})

it('reads the names of choices once, also where they are codes of others', async () => {
  const level = findModel(server.db, 'customer').fields.find(({ name }) => name === 'clevel')
  const form = forms.get('customer')
  if (!level || !form) throw new Error('customers have no level, or no form')
  // Both objects belong to the running server, so their old values are held here and set again
  // below. The form's uses are emptied for the time being, which leaves the model's choices as the
  // only ones.
  const [{ choices }, { uses }] = [level, form]
  form.uses = usesOf([])
  // The names are shifted against the codes: the name "1" has the code "0", "2" has "1" and "3"
  // has "2". If a save translated the codes from the upload once more, the "1" that stands for the
  // name "2" would turn into "0".
  level.choices = ['1', '2', '3'].map((name, code) => ({ code: String(code), name }))
  const { result } = await upload('customer', [
    ['客户编码', '客户名称', '等级'],
    ...[1, '2', '3', '0'].map((name, place) => [`NEW${place}`, '甲', name]),
  ])
  expect((await save('customer', result)).result).toEqual([])
  level.choices = choices
  form.uses = uses
  const saved = server.db.all("select clevel from vo_customer where ccode like 'NEW%' order by ccode")
  // The last row gave "0", which is no name here, so it counts as the code itself. The other three
  // have moved by one exactly once, although upload and save both checked them.
  expect(saved.map(({ clevel }) => clevel)).toEqual(['0', '1', '2', '0'])
})

it('reads colours and times of day as the inputs of the forms do', async () => {
  const form = forms.get('customer')
  if (!form) throw new Error('there is no form of customers')
  const { uses } = form
  // The contact becomes a colour and the phone a time of day for this test, though both are plain
  // texts in the model. The input of the form thus decides how a cell is read.
  form.uses = usesOf([
    { type: 'color', field: 'ccontact' },
    { type: 'time', field: 'cphone' },
  ])
  // Half a day is 12:00:00, and 3:05 in the afternoon becomes 15:05:00. A colour of six
  // hexadecimal digits gets its missing "#", while one in rgb notation stays as written.
  const { result, result1 } = await upload('customer', [
    ['客户编码', '客户名称', '联系人', '电话'],
    ['NEW1', '甲', 'ff8800', 0.5],
    ['NEW2', '乙', 'rgb(255, 136, 0)', '下午3:05'],
    ['NEW3', '丙', '橙色', '25:00'],
  ])
  form.uses = uses
  expect(result).toMatchObject([
    { ccontact: '#ff8800', cphone: '12:00:00', cerror_msg: '' },
    { ccontact: 'rgb(255, 136, 0)', cphone: '15:05:00', cerror_msg: '' },
    { cerror_msg: expect.stringMatching(/“联系人”：不是有效的颜色.*“电话”：不是有效的时间/) as string },
  ])
  expect(Object.values(result1)).toMatchObject([{}, {}, { edittype: 'color' }, {}])
  expect(Object.values(result1)[3]).not.toHaveProperty('edittype')
})

it('stores codes for the names of what forms offer, one or several', async () => {
  // The second name contains a comma itself. A cell has to be compared with whole names before it
  // is split at separators, or this choice would fall apart into two unknown ones.
  const options = [
    { value: 'toys', label: '玩具' },
    { value: 'books', label: '图书, 报刊' },
  ]
  // Here the choices are rows of a dataset: valuename is the column whose value is stored,
  // labelname the one that people read. The first takes them from a query written in the form, the
  // second from a list of customers.
  const queried = { bremote: '1', datasource: 'towns', valuename: 'id', labelname: 'name' }
  const listed = { bremote: '1', datasource: 'customer_list', valuename: 'ccode', labelname: 'cname' }
  const form: FormFile = {
    title: '客户卡片',
    datasets: [
      { kind: 'datamodel', code: 'customer', model: 'customer' },
      { kind: 'datalist', code: 'customers', list: 'customer_list' },
      { kind: 'userdef', code: 'towns', sql: ["select 7 as id, '七里镇' as name"] },
    ],
    design: {
      form: {},
      list: [
        { type: 'checkboxgroup', field: 'ctrade', options: { options } },
        { type: 'select', field: 'ccity', options: queried },
        { type: 'select', field: 'cphone', options: listed },
        { type: 'select', field: 'icredit', options: { options: [{ value: 500, label: '小额' }] } },
        { type: 'select', field: 'csales', options: { options } },
        { type: 'switch', field: 'ccontact', options: { trueval: 'Y', falseval: 'N' } },
      ],
    },
  }
  // One for phones, say.
  for (const id of ['offers', 'offers_too']) {
    // The upload below names no form, so both are consulted. Since they offer the same choices, a
    // name has to lead to one code as if there were a single form.
    storeFormFile(server.db, id, form)
    onTestFinished(() => void forms.delete(id))
  }
  const { result } = await upload('customer', [
    ['客户编码', '客户名称', '行业', '城市', '信用额度', '联系人', '业务员编码', '电话'],
    ['NEW1', '甲', '图书, 报刊、玩具', '七里镇', '小额', true, '玩具', '南岭市三叶草办公设备有限公司'],
    ['NEW2', '乙', 'toys', '别处', 1200, '某人'],
    ['NEW3', '丙', '玩具、其他', 0.1 + 0.2, '', ''],
  ])
  expect((await save('customer', result)).result).toEqual([])
  const saved = server.db.all(
    "select ctrade, ccity, icredit, ccontact, csales, cphone from vo_customer where ccode like 'NEW%' order by ccode",
  )
  // Names become codes: "books" comes first as in the cell, though the options begin with "toys".
  // Where one part is unknown the whole text stays as it was. The sum 0.1 + 0.2 ends as "0.3" in a
  // text field, without the digits that binary fractions add.
  expect(saved.map((row) => Object.values(row))).toEqual([
    ['books,toys', '7', 500, 'Y', 'toys', 'C0002'],
    ['toys', '别处', 1200, '某人', '', ''],
    ['玩具、其他', '0.3', null, '', '', ''],
  ])
})

// In the second case the reference to a person also fills the field that holds the key of the
// customer reference. The two then fill each other's keys, and the result must be the same as
// without that circle.
it.each([
  ['', ''],
  [',cposname', ',ctrade'],
])('keeps a salesperson with their own name, whatever references bring along (%s)', async (from, to) => {
  // The two lists of names belong together by position: the first column of the referenced row
  // goes to the first field, and so on. For the customer reference, ccode thus fills ctrade, and
  // the salesperson comes along from the customer's row.
  const refer = (field: string, refertype: string, referfield: string, retfield: string) => ({
    type: 'refer',
    field,
    options: { refertype, referfield, retfield, autorefer: 1, autocheck: 1 },
  })
  storeFormFile(server.db, 'card', {
    title: '客户卡片',
    datasets: [{ kind: 'datamodel', code: 'customer', model: 'customer' }],
    design: {
      form: {},
      list: [
        refer('ctrade', 'customer', 'ccode,csales,csalesname', 'ctrade,csales,csalesname'),
        refer('csales', 'person', `ccode,cname,cdepname${from}`, `csales,csalesname,ccity${to}`),
      ],
    },
  })
  onTestFinished(() => void forms.delete('card'))
  const [known] = server.db.all("select csales, csalesname from vo_customer where ccode = 'C0001'")
  const { result } = await upload('customer', [
    ['客户编码', '客户名称', '行业', '业务员编码', '业务员'],
    ['NEW1', '甲', 'C0001', '', ''],
    ['NEW2', '乙', 'C0001', 'sunyue', ''],
    ['NEW3', '丙', 'C0001', 'nobody', ''],
  ])
  // The first row takes code and name from the customer. Once a row has a code of its own, the
  // name must come from that person; for an unknown code the name stays empty, because the
  // customer's salesperson would be the wrong one beside it.
  expect(result).toMatchObject([
    known,
    { csales: 'sunyue', csalesname: '孙悦', cerror_msg: '' },
    { csales: 'nobody', csalesname: '', cerror_msg: '“业务员编码”[nobody]不存在' },
  ])
  const defaults = JSON.stringify({ head: { ccity: '苏州' } })
  await ask('savebatchimportdata', { vo: 'customer', data: JSON.stringify(result.slice(0, 2)), defaults })
  const { cdepname } =
    server.db.one(
      "select d.name as cdepname from people p join departments d on d.code = p.department where p.code = 'sunyue'",
    ) ?? {}
  // The city is filled by the reference to a person. In the row with its own salesperson that
  // value wins over the default; where the salesperson was merely brought along by the customer,
  // the city remains what the form begins with.
  expect(
    server.db.all("select csales, ccity from vo_customer where ccode like 'NEW%' order by ccode"),
  ).toEqual([
    { csales: known?.csales, ccity: '苏州' },
    { csales: 'sunyue', ccity: cdepname },
  ])
})

it('takes no name for a code while the choices of the forms can not be read', async () => {
  // Stores a form whose towns come from the given query, so a test can choose whether that query
  // works, fails or depends on other fields. The id is free again after the test even if the test
  // deletes it earlier.
  const store = (id: string, sql: string) => {
    const town = { bremote: '1', datasource: 'towns', valuename: 'id', labelname: 'name' }
    storeFormFile(server.db, id, {
      title: '客户卡片',
      datasets: [
        { kind: 'datamodel', code: 'customer', model: 'customer' },
        { kind: 'userdef', code: 'towns', sql: [sql] },
      ],
      design: { form: {}, list: [{ type: 'select', field: 'ccity', options: town }] },
    })
    onTestFinished(() => void forms.delete(id))
  }
  const uploaded = () =>
    upload('customer', [
      ['客户编码', '客户名称', '城市'],
      ['NEW1', '甲', '七里镇'],
      ['NEW2', '乙', ''],
    ])
  const imported = async () => (await uploaded()).result.map(({ ccity, cerror_msg }) => [ccity, cerror_msg])
  store('broken', 'select id, name from towns_of_yesterday')
  // While the choices can't be read nobody can tell whether the text is a name or a code, so
  // storing it could put a name where a code belongs. An empty cell raises no such question and
  // passes.
  expect(await imported()).toEqual([
    ['七里镇', expect.stringContaining('“城市”的选项无法读取：查询语句有误')],
    ['', ''],
  ])
  // Removed before the next form is stored, because the uploads name no form and choices are
  // gathered from all of them.
  forms.delete('broken')
  // The query needs a field of the record, so its rows differ from one record to the next. That is
  // no fault of the file: the column is named in the remarks instead, as one whose names may have
  // stayed unread.
  store('dependent', "select 7 as id, '七里镇' as name where {province} = '1'")
  expect((await uploaded()).remarks.unnamed).toEqual(['城市'])
  forms.delete('dependent')
  store('broken', 'select id, name from towns_of_yesterday')
  // One form can be read and the other can't. The names that are known suffice here: the town is
  // found, its code 7 is stored as text, and neither a fault nor a remark is left.
  store('whole', "select 7 as id, '七里镇' as name")
  expect((await uploaded()).remarks.unnamed).toEqual([])
  expect(await imported()).toEqual([
    ['7', ''],
    ['', ''],
  ])
})

it('reads a yes or no by the names that it has on the pages', async () => {
  const active = findModel(server.db, 'customer').fields.find(({ name }) => name === 'bactive')
  if (!active) throw new Error('Customers are neither active nor inactive')
  // A yes or no has no list of choices of its own in this model, so the names are added to the
  // shared field and deleted afterwards. Ticks and the codes must still be understood beside them.
  active.choices = [
    { code: '1', name: '往来' },
    { code: '0', name: '停用' },
  ]
  onTestFinished(() => void delete active.choices)
  const { result } = await upload('customer', [
    ['客户编码', '客户名称', '启用'],
    ...['往来', '停用', true, '0'].map((text, place) => [`NEW${place}`, '甲', text]),
  ])
  expect(result.map(({ bactive, cerror_msg }) => [bactive, cerror_msg])).toEqual(
    ['1', '0', '1', '0'].map((code) => [code, '']),
  )
})

it('makes one record of the lines that a merged number stands beside', async () => {
  // The merged cell covers the first two lines, and the third has the same number with a blank
  // behind it, so these three are one record. The last line has no number and would be called #5
  // after its place, but the file uses that text itself, hence ##5.
  const { result } = await upload(
    'order',
    [
      ['单据序号', '客户编码', '联系人', '商品编码', '数量'],
      ['A1', 'C0001', '某人', 'P0101', 1],
      ['', 'C0001', '', 'P0102', 2],
      ['A1 ', '', '', 'P0103', 3],
      ['#5', 'C0001', '', 'P0101', 4],
      ['', 'C0001', '', 'P0101', 5],
    ],
    { merged: ['A2:A3'] },
  )
  expect(result.map(({ link_id, cerror_msg }) => [link_id, cerror_msg])).toEqual(
    ['A1', 'A1', 'A1', '#5', '##5'].map((link) => [link, '']),
  )
  // The contact stands in the first line alone. Lines of one record share its head, so the second
  // one shows the same value.
  expect(result[1]?.ccontact).toBe('某人')
  expect((await save('order', result)).result1).toEqual({ saved: 3 })
})

it('counts a merged amount once, and takes a merged price for each line', async () => {
  const { result } = await upload(
    'order',
    [
      ['单据序号', '客户编码', '商品编码', '数量', '单价', '金额'],
      [1, 'C0001', 'P0101', 1, 80, 300],
      ['', '', 'P0102', 1, '', ''],
    ],
    { merged: ['A2:A3', 'E2:E3', 'F2:F3'] },
  )
  // A price holds for each line that its cell spans, but an amount is a sum: repeated, it would
  // make 600 of 300. The first line keeps it and the next gets 0, which also keeps a formula from
  // filling the gap.
  expect(result.map((row) => [row.link_id, row['order_lines.iprice'], row['order_lines.iamount']])).toEqual([
    ['1', 80, 300],
    ['1', 80, 0],
  ])
})

it('holds values to what the form takes: its references, limits and decimals', async () => {
  const { result, result1, remarks } = await upload('customer', [
    ['客户编码', '客户名称', '业务员编码', '业务员', '信用额度', '等级', '电话'],
    ['NEW1', '甲', 'lina', '', 1234.567, 'A 重点', 13800138000],
    ['NEW2', '乙', '', '何俊', '', 'Z', '1380x'],
    ['NEW3', '丙', 'ghost', '', -500],
    ['NEW4', '丁', '', '无名氏', 0],
    ['NEW5', '戊', 'sunyue', '何俊', ''],
  ])
  expect(result1.map(({ type, digital }) => [type, digital]).slice(3)).toEqual([
    ['参照', undefined],
    ['数字', 2],
    ['枚举', undefined],
    ['文本', undefined],
  ])
  // A name alone finds its code and a code its name; where both are given they must belong
  // together. An unknown code or name stays in the row, so its user can see and correct it. The
  // amount 1234.567 is rounded to 1234.57, which is no fault.
  expect(result.map((row) => [row.csales, row.csalesname, row.icredit, row.cerror_msg])).toEqual([
    ['lina', '李娜娜', 1234.57, ''],
    ['hejun', '何俊', '', '“等级”没有选项[Z]；“电话”格式不正确'],
    ['ghost', '', -500, '“业务员编码”[ghost]不存在；“信用额度”不能小于 0'],
    ['', '无名氏', 0, '“业务员”[无名氏]不存在'],
    ['sunyue', '何俊', '', '“业务员编码”[sunyue]与“业务员”[何俊]不符'],
  ])
  expect(result[0]).toMatchObject({ clevel: 'A' })
  // Rows in these remarks count from the first record, so 1 is the second row of the sheet. Both
  // the given and the kept value are named, as rounding changes data without refusing the row.
  expect(remarks).toMatchObject({
    rounded: [{ row: 1, title: '信用额度', given: '1234.567', kept: '1234.57' }],
    left: [],
    unnamed: [],
    sheets: [],
  })
  expect((await save('customer', result)).result).toHaveLength(4)
  expect(server.db.all("select ccode from vo_customer where ccode like 'NEW%'")).toEqual([{ ccode: 'NEW1' }])
})

it('says where a cell names several choices, which pages show by their names', async () => {
  const { result, result1 } = await upload('order', [['附加服务'], ['上门安装、旧物回收']])
  expect(result1).toMatchObject([{ type: '枚举', multiple: true }])
  expect(result).toMatchObject([{ cservices: 'install,recycle' }])
})

// With bcreate people may add words of their own, so the unknown one is accepted. Without it the
// row gets a fault, yet the known part is still translated. Without multiple the cell is one
// choice, and the separator is part of its text.
it.each([
  [{ multiple: 1, bcreate: 1 }, '清洗、上门安装', '清洗,install', ''],
  [{ multiple: 1 }, '清洗、上门安装', '清洗,install', '没有选项[清洗]'],
  [{}, '旧物回收、上门安装', '旧物回收、上门安装', '没有选项[旧物回收、上门安装]'],
])('takes as many choices and as free ones as the form: %o', async (more, given, kept, fault) => {
  const options = {
    ...more,
    options: [
      { value: 'install', label: '上门安装' },
      { value: 'recycle', label: '旧物回收' },
    ],
  }
  // The model has choices for one of them.
  const list = ['cservices', 'cmemo'].map((field) => ({ type: 'select', field, title: field, options }))
  storeForm('own', '单据', 'order', list)
  const { result } = await upload(
    'order',
    [
      ['cservices', 'cmemo'],
      [given, given],
    ],
    { formid: 'own' },
  )
  expect(result).toMatchObject([{ cservices: kept, cmemo: kept }])
  const faults = fault && ['cservices', 'cmemo'].map((field) => `“${field}”${fault}`).join('；')
  expect(result[0]?.cerror_msg).toContain(faults)
})

it('takes no more stars than a form gives', async () => {
  // The limit comes from the input of the form that shows the stars. The messages are searched for
  // this one fault, because the rows have nothing but this column and may be faulty for other
  // reasons.
  const { result } = await upload('gallery', [['评分（空）'], [5], [9]])
  expect(result.map((row) => String(row.cerror_msg).includes('“评分（空）”不能大于 5'))).toEqual([
    false,
    true,
  ])
})

it.each([
  ['a heading', [['客户清单'], ['制表人', '李娜娜'], ['客户编码', '客户名称', '电话', '城市']], ['A1:D1']],
  [
    'upper titles',
    [
      ['', '', '其他', ''],
      ['客户编码', '客户名称', '电话', '城市'],
    ],
    ['C1:D1'],
  ],
  [
    'titles of two rows',
    [
      ['客户编码', '客户名称', '其他', ''],
      ['', '', '手机', '住址'],
    ],
    ['A1:A2', 'B1:B2', 'C1:D1'],
  ],
  [
    'titles of two rows without merged cells',
    [
      ['客户编码', '客户名称', '其他', ''],
      ['', '', '电话', '城市'],
    ],
    [],
  ],
])('finds the titles below %s', async (_what, above, merged) => {
  // The record is added below the titles of each case. Merged areas count from the top of the
  // sheet, so they cover the heading or the titles and not this row.
  const { result, result1 } = await upload('customer', [...above, ['NEW1', '甲', '138001', '云砚市']], {
    merged,
  })
  expect(result1.map(({ title }) => title).slice(0, 2)).toEqual(['客户编码', '客户名称'])
  expect(result).toMatchObject([{ ccode: 'NEW1', cname: '甲', cerror_msg: '' }])
  // Searched among all values and not under one field, because the title above the town differs
  // between the cases. What matters is that the cell below the titles was read as part of the
  // record.
  expect(Object.values(result[0] ?? {})).toContain('云砚市')
})

it('leaves out what stands in a sheet beside its records, and names it', async () => {
  const titles = ['客户编码', '客户名称', '城市', '信用额度']
  // Most of the lines below look like records at first sight. A total is told by its words
  // together with its empty cells: NEW3 has a total's word as its name but also a code, and stays.
  // The line that begins with the word for accounting also stays, since its name and amount are
  // filled.
  const { result, remarks } = await upload(
    'customer',
    [
      titles,
      ['NEW1', '甲', '松澜市', 5],
      ['松澜市 汇总', '', '', 5],
      titles,
      ['NEW2', '乙（已注销）', '北泽市', 6],
      ['NEW3', '合计', '', 7],
      ['合 计', '', '', '18.00'],
      ['注：本表截至年底', '', '', ''],
      ['会计：丙', '丙', '', 8],
      ['过次页', '', '', 26],
      ['其中：零售', '', '', 5],
      ['合计（大写）：贰拾陆元整', '', '', ''],
      ['制表人：孙悦', '', '审核：', '何俊'],
      ['二、零售客户', '', '', ''],
    ],
    { merged: ['A7:C7', 'A8:D8'], hidden: [5] },
  )
  expect(result.map(({ ccode, cerror_msg }) => [ccode, cerror_msg])).toEqual([
    ['NEW1', ''],
    ['NEW3', ''],
    ['会计：丙', ''],
  ])
  // These numbers are rows of the sheet with the titles as row 1, unlike those of rounded values,
  // so that people can find the lines in their file. Hidden rows are given as ranges from first to
  // last.
  expect(remarks.omitted).toEqual({
    hidden: [[5, 5]],
    others: [
      { row: 3, text: '松澜市 汇总' },
      { row: 4, text: '客户编码' },
      { row: 7, text: '合 计' },
      { row: 8, text: '注：本表截至年底' },
      { row: 10, text: '过次页' },
      { row: 11, text: '其中：零售' },
      { row: 12, text: '合计（大写）：贰拾陆元整' },
      { row: 13, text: '制表人：孙悦' },
      { row: 14, text: '二、零售客户' },
    ],
  })
})

it('leaves out the lines that close a ledger, which have a day and a side', async () => {
  const { result, remarks } = await upload('customer', [
    ['电话', '客户名称', '城市', '信用额度'],
    ['2026-12-01', '上月结转', '借', 500],
    ['2026-12-05', '本月房租', '借', 300],
    ['2026-12-31', '结转本月损益', '贷', 300],
    ['2026-12-31', '本月合计', '借', 300],
    [12.31, '本年累计', '平', 88000],
    ['', '过次页', '借', 88000],
    ['', '结转下年', '借', 88000],
  ])
  // Neither a day nor an amount makes a line a record here; the wording decides. The rent of this
  // month and the transfer of its result are real entries and stay, though they share words with
  // the lines that are dropped.
  expect(result.map(({ cname }) => cname)).toEqual(['本月房租', '结转本月损益'])
  const texts = ['上月结转', '本月合计', '本年累计', '过次页', '结转下年']
  expect(remarks.omitted?.others.map(({ text }) => text)).toEqual(texts)
})

it('takes none of the titles that stand below several headings, and says below which', async () => {
  const { result1 } = await upload(
    'customer',
    [
      ['客户编码', '客户名称', '调整前', '', '调整后', ''],
      ['', '', '信用额度', '城市', '信用额度', '电话'],
      ['NEW1', '甲', 5, '云砚市', 9, '138'],
    ],
    { merged: ['A1:A2', 'B1:B2', 'C1:D1', 'E1:F1'] },
  )
  // The credit limit appears below both headings, and nothing tells which of the two is meant.
  // Both columns stay without a field, and their titles say the heading too; the town and the
  // phone occur once and are recognised.
  expect(result1.slice(2, 6).map(({ field, title }) => [field, title])).toEqual([
    ['column_3', '调整前 信用额度'],
    ['ccity', '城市'],
    ['column_5', '调整后 信用额度'],
    ['cphone', '电话'],
  ])
})

it('says what a file counts in, and writes out the columns that its user names before they are rounded', async () => {
  // Two cells of the heading contain the word for unit. One names who made the table, the other
  // the unit of its amounts, and just the second may count.
  const rows = [
    ['恒昌贸易 客户信用表', '', '编制单位：万达', '单位：万元'],
    ['客户编码', '客户名称', '信用额度', '信用天数'],
    ['NEW1', '甲', 12.345678, 30],
  ]
  const plain = await upload('customer', rows)
  expect(plain.remarks.counted).toEqual({ name: '万元', factor: 10_000 })
  expect(plain.result).toMatchObject([{ icredit: 12.35 }])
  const { result, remarks } = await upload('customer', rows, { multiplied: 'icredit,ccode' })
  // Multiplying comes before rounding: 12.345678 times 10,000 is 123,456.78 and needs no rounding
  // any more. The other way round, 12.35 would give 123,500. The code is named as well but is a
  // text, so it stays, and so does the column that has no field.
  expect(result).toMatchObject([{ ccode: 'NEW1', icredit: 123_456.78, column_4: 30 }])
  expect(remarks.rounded).toEqual([])
  const noted = await upload('customer', [...rows.slice(1), ['注：金额单位为千元']])
  expect(noted.remarks.counted).toMatchObject({ name: '千元' })
})

it('knows titles by what they say, unless several are alike', async () => {
  const { result1 } = await upload('customer', [
    ['*客户编码', '客户\n名称', '信用额度（元）', '城 市', '电话（千个）', '地址*', '地 址'],
    ['NEW1', '甲', 5, '松澜市', '1', '2', '3'],
  ])
  // Stars, line breaks, blanks and the unit of money in brackets don't hinder recognition. A phone
  // counted in thousands isn't taken for the phone, and the two addresses are the same once stars
  // and blanks are gone, so neither gets the field.
  expect(result1.map(({ field }) => field)).toEqual([
    'ccode',
    'cname',
    'icredit',
    'ccity',
    'column_5',
    'column_6',
    'column_7',
  ])
})

it('makes one record of the rows with one number, and of those that only add lines', async () => {
  const { result, remarks } = await upload('order', [
    ['订单号', '客户编码', '商品编码', '数量'],
    ['A-1', 'C0001', 'P0101', 1],
    ['A-2', 'C0001', 'P0101', 2],
    ['', '', 'P0102', 3],
    ['A-1', 'C0001', 'P0102', 4],
    ['A-3', 'C0001', 'P0101', 5],
  ])
  // A link made here is "#" and the place of the record's first row. The fourth row returns to #1
  // because its number was seen before, and the third adds a line to the row above it. So five
  // rows make three records.
  expect(result.map(({ link_id, cerror_msg }) => [link_id, cerror_msg])).toEqual(
    ['#1', '#2', '#2', '#1', '#5'].map((link) => [link, '']),
  )
  expect(remarks.joined).toEqual(['A-1 (2)', 'A-2 (2)'])
  expect((await save('order', result)).result1).toEqual({ saved: 3 })
})

it('names the rows that may be one record, where nothing in the file says so', async () => {
  const { result, remarks } = await upload('order', [
    ['客户编码', '商品编码', '数量'],
    ['C0001', 'P0101', 1],
    ['C0002', 'P0101', 2],
    ['C0002', 'P0102', 3],
    ['C0002', 'P0103', 4],
    ['C0001', 'P0101', 5],
  ])
  // Without numbers each row is a record of its own. Rows 2 to 4 have the same customer one after
  // another and are named as a range; the first and the last row share a customer too, but others
  // stand between them.
  expect([new Set(result.map(({ link_id }) => link_id)).size, remarks.alike]).toEqual([5, [[2, 4]]])
  // Two ways in which a user may answer the question: join the rows by customer, or keep every row
  // apart. In both the links now come from the user, so the check must not ask again.
  for (const linkOf of [
    ({ ccustomer }: (typeof result)[number]) => ccustomer,
    (_: unknown, at: number) => at,
  ]) {
    const data = JSON.stringify(result.map((row, at) => ({ ...row, link_id: linkOf(row, at) })))
    expect(await ask('uploadimportdatacheck', { vo: 'order', data })).toMatchObject({
      remarks: { alike: [] },
    })
  }
})

it('names the other sheets that hold something: they are not imported', async () => {
  const cells = [
    ['客户编码', '客户名称'],
    ['NEW1', '甲'],
  ]
  // The second of these sheets has no cells and must not be named. The first has a single value,
  // which is enough to count as holding something.
  const others = { 二月: [['', 5]], 空: [], 三月: cells }
  const { result, remarks } = await upload('customer', cells, { others })
  expect([result.length, remarks.sheets]).toEqual([1, ['二月', '三月']])
})

it('names the numbers of which a sheet has lost the end', async () => {
  // A spreadsheet keeps 15 digits of a number, so a longer one ends in zeros that nobody typed.
  // The same length written as text has kept its digits and passes.
  const { result } = await upload('customer', [
    ['客户编码', '客户名称', '电话'],
    ['NEW1', '甲', 6222021234567890000],
    ['NEW2', '乙', '6222021234567890123'],
  ])
  expect(result.map(({ cerror_msg }) => cerror_msg)).toEqual([
    expect.stringContaining('“电话”的单元格是超过 15 位的数字'),
    '',
  ])
})

it('rounds the fractions of whole numbers and names them, but makes no 0 of a share', async () => {
  const { result, remarks } = await upload('product', [
    ['商品编码', '库存数量'],
    ['NEW1', 2.5],
    ['NEW2', '25%'],
  ])
  // A half is rounded up, so 2.5 becomes 3 and is named in the remarks. The share of 25% is 0.25
  // and would become 0, which loses the value altogether, so it is a fault instead.
  expect(result).toMatchObject([
    { istock: 3 },
    { cerror_msg: expect.stringContaining('“库存数量”不是有效的数字') },
  ])
  expect(remarks.rounded).toEqual([{ row: 1, title: '库存数量', given: '2.5', kept: '3' }])
})

it('names dates that it had to complete, and takes a dash for nothing', async () => {
  const { result, remarks } = await upload('customer', [
    ['客户编码', '客户名称', '合作日期', '信用额度', '启用', '等级', '业务员'],
    ['NEW1', '甲', '2026-12', '-', '√'],
    ['NEW2', '乙', '2026-12-5', 5, '×'],
    ['NEW3', '丙', '—', '', '', '-', '-'],
  ])
  expect(result.map((row) => [row.dsince, row.icredit, row.bactive, row.cerror_msg])).toEqual([
    ['2026/12/01', '', '1', ''],
    ['2026/12/05', 5, '0', ''],
    ['', '', '', ''],
  ])
  // Only the month without a day had to be completed, and the first day was taken. The date
  // 2026-12-5 lacks just a zero, so nothing was added that the file didn't say.
  expect(remarks.completed).toEqual([{ row: 1, title: '合作日期', given: '2026-12', kept: '2026-12-01' }])
})

it('reads what spreadsheets say by themselves: ticks and failed formulas', async () => {
  // An error cell that comes from a formula. The second row below holds an error as the plain
  // value of a cell instead; both ways have to be recognised as a failed cell, not read as text.
  const failed = (error: string) => ({ formula: 'A1', result: { error } })
  const { result } = await upload('customer', [
    ['客户编码', '客户名称', '启用', '信用额度', '业务员'],
    ['NEW1', '甲', { formula: '1=1', result: true }, 1],
    ['NEW2', '乙', false, { error: '#DIV/0!' }],
    ['NEW3', failed('#REF!'), 'FALSE', '', failed('#N/A')],
    ['NEW4', '丁', '', { formula: '80*0.9' }],
  ])
  // A formula without a stored result can't be worked out here, so its user is told to open and
  // save the file first. An error value is a fault even in a column that may be empty, because
  // taking it for empty would drop data.
  expect(result.map(({ bactive, cerror_msg }) => [bactive, cerror_msg])).toEqual([
    ['1', ''],
    ['0', '“信用额度”的单元格是错误值[#DIV/0!]'],
    ['0', '“客户名称”的单元格是错误值[#REF!]；“业务员”的单元格是错误值[#N/A]'],
    ['', '“信用额度”单元格的公式没有计算结果，请用表格软件打开并保存后再导入'],
  ])
})

it('a file may call its columns what its form says, and what the model says', async () => {
  const control = (field: string, title: string, options = {}) => ({
    type: 'text',
    key: field,
    field,
    title,
    options,
  })
  const payments = { options: [{ value: 'cash', label: '现款' }] }
  const list = [
    control('ccustomer', '买主', { required: 1 }),
    { ...control('cpayment', '结算', payments), type: 'select' },
    // What the model calls another field.
    control('cmemo', '付款方式'),
  ]
  storeForm('till', '柜台单', 'order', list)
  // Uploads a single row in the language of this form and returns the fields that the two readings
  // compare. A field that no column names is undefined, which differs from an empty cell.
  const read = async (titles: string[], ...cells: string[]) => {
    const { result } = await upload('order', [titles, cells], { formid: 'till' })
    return ['ccustomer', 'cpayment', 'cmemo', 'cerror_msg'].map((field) => result[0]?.[field])
  }
  const lines = ['商品编码', '数量']
  const own = await read(['买主', '结算', '付款方式', ...lines], 'C0001', '现款', '急', 'P0101', '1')
  // The title of the last column is the model's name for the payment, but this form gives it to
  // the memo. Since the payment has its own title on the form, the form's meaning wins and nothing
  // is doubtful.
  expect(own).toEqual(['C0001', 'cash', '急', ''])
  // The customer is now named as the model does and the payment as the form does. Both are
  // understood in one sheet, so files made before a form renamed its fields can still be read.
  const former = await read(['客户编码', '结算', ...lines], 'C0001', '现款', 'P0101', '1')
  expect(former).toEqual(['C0001', 'cash', undefined, ''])
  const { result } = await upload(
    'order',
    [
      ['买主', ...lines],
      ['', 'P0101', '1'],
    ],
    { formid: 'till' },
  )
  expect(result[0]?.cerror_msg).toContain('买主')
})

it('leaves out a column that is one field in the form and another where the sheet may come from', async () => {
  const titles = { ccode: '客户编码', ccontact: '供方经办人', caddress: '联系人', cphone: '手机' }
  const list = Object.entries(titles).map(([field, title]) => ({ type: 'text', key: field, field, title }))
  storeForm('supplier', '供方', 'customer', list)
  // The form calls the address what the model calls the contact, so that title alone could mean
  // either. The title for the phone exists on this form only: a sheet that has it was made for
  // this form, which settles the matter for the form itself and raises doubt when the sheet is
  // read with another.
  const cases: [formid: string, titles: string[], fields: string[]][] = [
    ['supplier', ['客户编码', '联系人'], ['ccode', '联系人/供方经办人']],
    ['supplier', ['客户编码', '联系人', '送货地址'], ['ccode', '联系人/供方经办人', 'caddress']],
    ['supplier', ['客户编码', '联系人', '手机'], ['ccode', 'caddress', 'cphone']],
    ['supplier', Object.values(titles), Object.keys(titles)],
    ['customer', ['客户编码', '联系人'], ['ccode', 'ccontact']],
    ['customer', ['客户编码', '联系人', '手机'], ['ccode', '联系人/送货地址', 'column_3']],
  ]
  // What somebody has said of one sheet holds for no other.
  const colref = '联系人>联系人'
  // Sends a choice for a column without an import class. Were it remembered for every sheet, the
  // cases below would find the title decided and no longer name both fields.
  await ask('uploadimportdatacheck', { vo: 'customer', formid: 'supplier', data: '[]', colref, class: '' })
  for (const [formid, heads, fields] of cases) {
    const { result1 } = await upload('customer', [heads, heads.map(() => 'NEW1')], { formid })
    // A doubtful column has a list in mayBe in place of a certain field. Joining it gives one text
    // for each column, so certain and doubtful ones can be compared in the same list.
    const read = result1.map(({ field, mayBe }) => (Array.isArray(mayBe) ? mayBe.join('/') : field))
    expect(read, `${formid}: ${heads.join()}`).toEqual(fields)
  }
})

it('demands what each record shows, and gives a title to the field that the form shows', async () => {
  const control = (field: string, more: object) => ({
    type: 'text',
    key: field,
    field,
    title: field,
    ...more,
  })
  const options = { required: 1 }
  const list = [
    control('ccustomer', { title: '客户编码', options }),
    control('cpayment', { title: '付款方式', options, visible: 0 }),
    // What the model calls a field that the form hides.
    control('cmemo', { title: '付款方式' }),
    {
      type: 'card',
      key: 'card',
      visibleformula: "return this.form.data.cmemo === '展会'",
      cols: [control('ddelivery', { title: '进场日期', options })],
    },
  ]
  storeForm('fair', '展会', 'order', list)
  // The last one stands on this form alone.
  const titles = ['客户编码', '付款方式', '商品编码', '数量', '进场日期']
  const { result, remarks } = await upload('order', [titles, ['C0001', '婚礼', 'P0101', 1]], {
    formid: 'fair',
  })
  // The form demands the payment but hides it, so its absence is no fault, and its title goes to
  // the memo that the form shows. The date is demanded on a card that appears for another memo
  // than this one, so it may stay empty here as well.
  expect(result).toMatchObject([{ cmemo: '婚礼', cerror_msg: '' }])
  expect(remarks.unasked).toEqual(['进场日期'])
})

it('keeps months and weeks as their first day, in heads and in lines, also where a text holds them', async () => {
  const date = (field: string, options: object) => ({
    type: 'date',
    key: field,
    field,
    title: field,
    options,
  })
  // In a table the options of the input lie one level deeper than on the form: the outer ones
  // belong to the column, the inner ones to the calendar in its cells.
  const cell = { field: 'ddelivery', label: '周', edittype: 'date', editable: 1, allownull: true }
  const cols = [{ ...cell, options: { options: { viewtype: 'week' } } }]
  const list = [
    date('ddelivery', { datetype: 'month' }),
    date('ddate', {}),
    date('cmemo', { datetype: 'month' }),
    { type: 'table', key: 'lines', datasource: 'order_lines', cols },
  ]
  storeForm('months', '账期', 'order', list)
  // The same day once as a date cell and once as text; both must give the same result. It is a
  // Sunday, the last day of a week that begins on Monday, so the week is kept as 2027/05/24 and
  // the month as 2027/05/01.
  const [day, text] = [new Date(Date.UTC(2027, 4, 30)), '2027-05-30']
  const titles = ['ddelivery', 'ddate', 'cmemo', '商品编码', '数量', '周']
  const rows = [day, text].map((given) => [given, given, given, 'P0101', 1, given])
  const { result } = await upload('order', [titles, ...rows], { formid: 'months' })
  const head = { ddelivery: '2027/05/01', ddate: '2027/05/30', cmemo: '2027/05/01' }
  const kept = { ...head, 'order_lines.ddelivery': '2027/05/24' }
  expect(result).toMatchObject([kept, kept])
})

it('names the widest of the gaps between the file and formulas first, and none where a number is missing', async () => {
  const titles = ['客户编码', '商品编码', '数量', '单价', '金额']
  const rows = [
    [3, 10, 29.99],
    ['', 10, 90],
    [3, 10, 300],
  ].map((figures) => ['C0001', 'P0101', ...figures])
  const { remarks } = await upload('order', [titles, ...rows], { formid: 'order' })
  // The product is 30. The third row is off by 270 and the first by 0.01, so the third comes
  // first. The second row has no quantity, so there is nothing to compare its amount with.
  expect(remarks.differing?.map(({ row, given }) => [row, given])).toEqual([
    [3, '300'],
    [1, '29.99'],
  ])
})

it('names what stays empty in some records only', async () => {
  const { remarks } = await upload('order', [
    ['单据序号', '客户编码', '商品编码', '数量', '订单金额'],
    [1, 'C0001', 'P0101', 3, 780],
    [2, 'C0001', 'P0101', 1, ''],
  ])
  // The total is given for one record and missing for another. A column that is filled somewhere
  // is thus still named when a record leaves it empty.
  expect(remarks.left).toEqual(['订单金额'])
})

// A grid can write the same formula in two ways: on the column that it fills, or on a column that
// triggers it, with the target named beside it. Both have to give equal results.
it.each([
  [{ field: 'iamount', formula: '{iquantity}*{iprice}' }],
  [{ field: 'iquantity', formula: '{iquantity}*{iprice}', targetfield: 'iamount' }, { field: 'iamount' }],
])('computes lines as the grid does, and names what only scripts would compute', async (...columns) => {
  const form = forms.get('order')
  if (!form) throw new Error('there is no form of orders')
  const { uses } = form
  const cols = columns.map((column) => ({ viewtype: 'number', viewformatter: '#,###.00', ...column }))
  const { formulas } = usesOf([{ type: 'table', datasource: 'order_lines', cols }])
  // Only the formulas are replaced. The links of the form stay, and from them follows which fields
  // its scripts would write, as the order's total below.
  form.uses = { ...uses, formulas }
  const { result, remarks } = await upload('order', [
    ['单据序号', '客户编码', '商品编码', '数量', '单价', '金额'],
    [0, 'C0001', 'P0101', 3, 33.335, ''],
    [0, 'C0001', 'P0101', 3, 10, 25],
    [1, 'C0001', 'P0101', 1, '', ''],
  ])
  // The file's own amount of 25 is kept although 3 times 10 is 30; the difference is merely named.
  // The total of the order is written by a script of the form, which doesn't run in an import, so
  // it is named as left empty.
  expect(remarks.differing).toEqual([{ row: 2, title: '金额', given: '25', kept: '30' }])
  expect(remarks.left).toEqual(['订单金额'])
  const blank = await upload('order', [
    ['客户编码', '商品编码', '数量', '金额'],
    ['C0001', 'P0101', '', ''],
  ])
  expect(blank.remarks.left).toEqual(['订单金额'])
  expect((await save('order', result)).result).toEqual([])
  form.uses = uses
  const lines = server.db.all(
    `select l.iamount, l.headid from vb_order_lines l order by l.linekey desc limit 3`,
  )
  // Newest line first. The line without a price takes the product's price of 260. In the first
  // line the price is rounded before it is multiplied: 33.335 becomes 33.34, and three times that
  // is 100.02.
  expect(lines.map(({ iamount }) => iamount)).toEqual([260, 25, 100.02])
  expect(new Set(lines.map(({ headid }) => headid)).size).toBe(2)
  const log = server.db.all(
    'select kind, text, person from record_log where record_key = ?',
    lines[0]?.headid ?? '',
  )
  expect(log).toEqual([{ kind: 'add', text: '批量导入', person: 'lina' }])
})

it('takes a customer by code alone, who must be offered and fit what else the file says', async () => {
  const { result } = await upload('order', [
    ['单据序号', '客户编码', '客户名称', '城市', '联系人', '商品编码', '数量'],
    [1, 'C0001', '', '', '某人', 'P0101', 1],
    [2, 'C0001', '别的公司', '', '', 'P0101', 1],
    [3, 'C0012', '', '', '', 'P0101', 1],
    [4, '', '', '云砚市', '', 'P0101', 1],
    [5, '', '云砚市木棉里文具用品有限公司', '', '', 'P0101', 1],
    [6, '', '无名公司', '', '', 'P0101', 1],
    [7, 'c0001', '', '', '', 'p0101', 1],
  ])
  expect(result[0]).toMatchObject({ ccity: '云砚市', ccontact: '某人' })
  expect(result[6]).toMatchObject({ ccustomer: 'C0001', ccity: '云砚市', 'order_lines.cproduct': 'P0101' })
  // The code decides, and what the file says beside it must agree. A town can't tell which
  // customer is meant, but a full name can. An unknown name gives two faults, since the code that
  // it should have led to is missing too. Codes are found in small letters as well.
  expect(result.map((row) => row.cerror_msg)).toEqual([
    '',
    '“客户名称”[别的公司]与“客户编码”[C0001]不符',
    '“客户编码”[C0012]不存在',
    '“客户编码”不能为空',
    '',
    '“客户名称”[无名公司]不存在；“客户编码”不能为空',
    '',
  ])
  expect(result[4]).toMatchObject({ ccustomer: 'C0001' })
})

it('saves what is sound and gives the rest back', async () => {
  const { result } = await upload('customer', [
    ['客户编码', '客户名称'],
    ['NEW1', '甲'],
    ['NEW2', ''],
    ['NEW3', '丙'],
  ])
  const saved = await save('customer', result)
  // A faulty row doesn't hold back the others of its import: two are stored, and just the one
  // without a name returns with its message, ready to be corrected and sent again.
  expect(saved.result).toMatchObject([{ ccode: 'NEW2', cerror_msg: '“客户名称”不能为空' }])
  expect(server.db.all("select ccode from vo_customer where ccode like 'NEW%'")).toHaveLength(2)
})

// A record passes if the query finds a row. The first one fails once the name exists, so the
// second of two equal names is refused only because the first is already stored when its turn
// comes. The second query ends in a comment, which must not swallow anything that is put behind
// it.
it.each([
  ['select 1 where not exists (select 1 from vo_customer where cname = {cname})', ['NEW1']],
  ["select 1 from vo_product where {cname} <> '乙' -- ;", ['NEW2']],
])('imported records are held to the queries of business rules, each by itself: %s', async (sql, refused) => {
  const rules = [{ linktype: 'sql', sql }]
  const graph = { nodeList: [{ meta: { prop: 'sqlvalidate', title: '更名', data: { rules } } }] }
  const rule = ['new_customers', 'rules', '', 'customer', JSON.stringify(graph)]
  server.db.run('insert into flow_maps (code, kind, title, model, graph) values (?, ?, ?, ?, ?)', ...rule)
  // The rule holds for customers in general. If it remained, it would refuse records of later
  // tests, many of which store customers with equal names.
  onTestFinished(() => void server.db.run("delete from flow_maps where code = 'new_customers'"))
  const rows = ['甲', '甲', '乙', '丙'].map((name, place) => [`NEW${place}`, name])
  const { result } = await upload('customer', [['客户编码', '客户名称'], ...rows])
  const failed = refused.map((ccode) => ({ ccode, cerror_msg: '不符合业务规则“更名”' }))
  expect((await save('customer', result)).result).toMatchObject(failed)
  expect(server.db.all("select cname from vo_customer where ccode like 'NEW%'")).toHaveLength(3)
})

// The head and the lines both have a field with this title, and its neighbours decide: beside the
// product's name it is the amount of the line, after the number of the request it is the total.
// Where it appears twice, each one goes by its own place.
it.each([
  [['申请单号', '预计金额', '商品名称', '预计金额'], { itotal: 30, 'request_lines.iamount': 20 }],
  [['申请单号', '备注', '商品名称', '预计金额'], { cmemo: '30', 'request_lines.iamount': 20 }],
  [['商品名称', '数量', '申请单号', '预计金额'], { 'request_lines.iquantity': 30, itotal: 20 }],
])(
  'takes a title that head and lines share for the one among whose columns it stands: %j',
  async (titles, row) => {
    const { result } = await upload('request', [titles, ['R1', 30, '订书机', 20]])
    expect(result).toMatchObject([row])
  },
)

it('makes one record of the rows with one number, filled from references and defaults', async () => {
  const [product] = server.db.all<{ ccode: string; cname: string }>(
    'select ccode, cname from vo_product limit 2',
  )
  const { result } = await upload('order', [
    ['单据序号', '客户编码', '商品编码', '数量', '单价'],
    [1, 'C0001', product?.ccode, 2, 9.5],
    [1, '', product?.ccode, 3, ''],
    [2, 'C9999', product?.ccode, 1, 1],
    [3, 'C0001', '', '', ''],
  ])
  // The second row may leave the customer empty because it belongs to the record of the first. The
  // last record has a customer but no line, and the fault names the missing table.
  expect(result.map((row) => row.cerror_msg)).toEqual([
    '',
    '',
    '“客户编码”[C9999]不存在',
    '“订单明细”不能为空',
  ])
  const count = () => server.db.one<{ count: number }>('select count(*) as count from vo_order')?.count ?? 0
  const before = count()
  expect((await save('order', result.slice(0, 2))).result).toEqual([])
  expect(count()).toBe(before + 1)
  const order = server.db.one('select * from vo_order order by rowid desc limit 1')
  // Neither the type nor the salesperson stands in the file. Without defaults from a form, the
  // order begins with those of its model, and the number is made while saving.
  expect(order).toMatchObject({ ccustomer: 'C0001', ctypecode: 'normal', csales: 'lina' })
  expect(order?.ccode).toMatch(/^SO\d+$/)
  const lines = server.db.all('select * from vb_order_lines where headid = ?', order?.keyid ?? '')
  expect(lines).toMatchObject([
    { cproductname: product?.cname, iquantity: 2, iprice: 9.5 },
    { cproductname: product?.cname, iquantity: 3 },
  ])
})

it('gives the template in the language of the page, and reads it in every one', async () => {
  const file = await fetch(`${base}/plat/Sysrun_UploadImportData?vo=order&lang=clang1`, { headers })
  const [sheet] = (await new excel.Workbook().xlsx.load(await file.arrayBuffer())).worksheets
  const titles = (sheet?.getRow(1).values as string[]).slice(1)
  expect(titles).toEqual(expect.arrayContaining(['Record no.', 'Order type', 'Urgent', 'Lines.Remarks']))
  // The upload says nothing of a language, and one service is even written in another than its
  // title. Titles and names of choices are therefore looked for in all languages at once.
  const { result, result1 } = await upload('order', [
    [
      'Record no.',
      'Customer code',
      'Services',
      'Urgent',
      'Product code',
      'Quantity',
      'Lines.Remarks',
      '价钱',
    ],
    [7, 'C0001', 'Installation, 旧物回收', 'Yes', 'P0101', 2, 'x', 5],
  ])
  expect(result1.map(({ field }) => field).slice(0, 2)).toEqual(['link_id', 'ccustomer'])
  expect(result).toMatchObject([
    { link_id: '7', cservices: 'install,recycle', burgent: '1', 'order_lines.cmemo': 'x', column_8: 5 },
  ])
  // A column whose field is chosen by hand comes as the file says it.
  const data = JSON.stringify(result.map((row) => ({ ...row, burgent: 'yes', _pointed: true })))
  // The mark tells the check that a column has just been given its field, so the raw "yes" still
  // has to be read. The services were translated before and must come through a second reading
  // unchanged.
  expect(await ask('uploadimportdatacheck', { vo: 'order', data })).toMatchObject({
    result: [{ cservices: 'install,recycle', burgent: '1', cerror_msg: '' }],
  })
})

it('leaves empty fields at what their form begins with', async () => {
  const { result } = await upload('order', [
    ['单据序号', '客户编码', '付款方式', '商品编码', '数量', '订单明细.备注'],
    [1, 'C0001', '', 'P0101', 1, ''],
    [1, '', '', 'P0102', 1, '急'],
  ])
  // What the form begins with, sorted by the head and by each table of lines. These values apply
  // where the file has an empty cell or no column; the second line keeps its own remark.
  const defaults = { head: { cpayment: 'cash', burgent: '1' }, order_lines: { cmemo: '新' } }
  const sent = { vo: 'order', data: JSON.stringify(result), defaults: JSON.stringify(defaults) }
  expect(await ask('savebatchimportdata', sent)).toMatchObject({ bsuc: true, result: [] })
  const order = server.db.one('select * from vo_order order by rowid desc limit 1')
  // The type is empty although the model begins with one: when a form sends its defaults they hold
  // as a whole, and what it doesn't name stays empty.
  expect(order).toMatchObject({ cpayment: 'cash', burgent: 1, ctypecode: '' })
  const lines = server.db.all('select * from vb_order_lines where headid = ?', order?.keyid ?? '')
  expect(lines.map(({ cmemo }) => cmemo)).toEqual(['新', '急'])
})

/** The server ends while it saves the given record: whatever that request does from then on fails. */
async function endServerAt(ccode: string, work: () => Promise<unknown>): Promise<void> {
  // The trigger makes the database refuse this one record, so the save fails in its midst.
  // Portions that were stored before it remain, which is the state that a server leaves behind
  // when it stops.
  server.db.script(`create trigger ended before insert on vo_customer when new.ccode = '${ccode}'
    begin select raise(abort, 'ended'); end`)
  try {
    expect(await work()).not.toMatchObject({ bsuc: true })
  } finally {
    // Dropped even if the expectation fails, because the tests go on to save the same record and
    // would otherwise be stopped again.
    server.db.script('drop trigger ended')
  }
}

/**
 * Sorted by code as text. This equals the order of newCodes, whose numbers all have four digits,
 * so the two lists can be compared directly.
 */
const stored = () =>
  server.db
    .all<{ ccode: string }>("select ccode from vo_customer where ccode like 'NEW%' order by 1")
    .map(({ ccode }) => ccode)

it('takes codes in wide letters for those of the keyboard', async () => {
  const { result } = await upload('customer', [
    ['客户编码', '客户名称'],
    ['Ｃ０００１', '甲'],
    ['ＷＩＤＥ１', '乙（集团）'],
  ])
  const [known, unknown] = result
  expect(known?.cerror_msg).toBe('客户编码“C0001”已经存在')
  await save('customer', unknown ? [unknown] : [])
  // The code was stored in plain letters, but the name keeps its wide brackets: codes and
  // references are brought to one form because records are found by them, while other texts stay
  // as typed.
  expect(server.db.list("select cname from vo_customer where ccode = 'WIDE1'")).toEqual(['乙（集团）'])
  const orders = await upload('order', [
    ['客户编码', '商品编码', '数量', '单价'],
    ['Ｃ０００２', 'Ｐ０１０１', 1, 2],
  ])
  expect(orders.result[0]).toMatchObject({ ccustomer: 'C0002', cerror_msg: '' })
})

const newCodes = (count: number) => Array.from({ length: count }, (_, place) => `NEW${1000 + place}`)

it('goes on where an import broke off, and gives the same answer as often as it is asked', async () => {
  const codes = newCodes(1800)
  const rows = codes.map((ccode) => ({ ccode, cname: ccode === 'NEW1003' ? '' : '甲' }))
  // Sends the rows ahead in two parts under one guid; nothing is stored yet. The final request can
  // then be empty, since the server adds what it has collected under that guid.
  for (const data of [rows.slice(0, 1000), rows.slice(1000)])
    await ask('savebatchImportdatapre', { vo: 'customer', data: JSON.stringify(data), guid: 'g' })
  const final = (data = '[]') => ask('savebatchimportdata', { vo: 'customer', data, guid: 'g' })
  await endServerAt('NEW2500', () => final())
  const before = stored().length
  // NEW2500 is the 1501st row, and one row before it is faulty, so at most 1499 can be stored. At
  // least one portion must have been kept, or going on would not differ from beginning anew.
  expect(before).toBeGreaterThanOrEqual(500)
  expect(before).toBeLessThan(1500)

  // Somebody else takes a code meanwhile.
  await save('customer', [{ ccode: 'NEW2700', cname: '乙', link_id: '1', cerror_msg: '' }])
  const sound = codes.filter((code) => code !== 'NEW1003')
  // Two requests run at the same time and a third comes after them. None may store a record twice,
  // and each has to give the whole answer, including the faults found before the break.
  const answers = [...(await Promise.all([final(), final()])), await final()]
  expect(stored()).toEqual(sound)
  for (const answer of answers) {
    // Of 1800 rows one has no name, and one code was taken by somebody else in the meantime. That
    // leaves 1798 saved by this import, although 1799 of its codes are in the database.
    expect(answer).toMatchObject({
      bsuc: true,
      result: [
        { ccode: 'NEW1003', cerror_msg: '“客户名称”不能为空' },
        { ccode: 'NEW2700', cerror_msg: expect.stringContaining('已经存在') as string },
      ],
      result1: { saved: sound.length - 1 },
    })
  }
  // The guid belongs to an import that is finished. Other rows under the same one are refused as a
  // whole, instead of being answered as if they were the old ones.
  expect(await final(JSON.stringify([{ ccode: 'NEW9', cname: '丙' }]))).toMatchObject({ bsuc: false })
  expect(stored()).toEqual(sound)
})

it('waits for another program that holds the database, and stores everything once', async () => {
  const codes = newCodes(900)
  const data = JSON.stringify(codes.map((ccode) => ({ ccode, cname: '甲' })))
  const saved = ask('savebatchimportdata', { vo: 'customer', data, savekey: 'held' })
  // Waits for the first portion without blocking: the server runs in this same process and gets on
  // with its work between the rounds. After that the import is under way but not finished, as the
  // count below confirms.
  while (!stored().length) await new Promise((goOn) => setImmediate(goOn))
  const before = stored().length
  const release = server.holdDatabase()
  await new Promise((goOn) => setTimeout(goOn, 200))
  const during = stored().length
  release()
  // Nothing was written while the other program held the database, and the request didn't fail
  // either. The import then goes on from there, and the list at the end shows that no portion was
  // stored twice.
  expect(during).toBe(before)
  expect(before).toBeLessThan(codes.length)
  expect(await saved).toMatchObject({ bsuc: true, result: [], result1: { saved: codes.length } })
  expect(stored()).toEqual(codes)
})

it('tells who uploads a file again what was imported from it, however its client lost the answer', async () => {
  const codes = newCodes(900)
  const table = [['客户编码', '客户名称'], ...codes.map((ccode) => [ccode, '甲'])]
  const { file, earlier, result } = await upload('customer', table)
  expect(earlier).toBeUndefined()
  // Without rows the request only names the import by its key, so the server has to take them from
  // what it kept of the first attempt. The file is passed along so that a later upload can be
  // connected with it.
  const final = (savekey: string, rows: ImportRow[] = []) =>
    ask<ImportRow[]>('savebatchimportdata', { vo: 'customer', data: JSON.stringify(rows), savekey, file })
  await endServerAt('NEW1700', () => final('first', result))

  const again = async () => (await upload('customer', table)).earlier
  expect(await again()).toMatchObject({ key: 'first' })
  expect((await upload('customer', table, { person: server.signIn('sunyue') })).earlier).toBeUndefined()
  const grown = [...table, ['NEW1999', '乙']]
  const earlierOfGrown = (await upload('customer', grown)).earlier
  expect(earlierOfGrown).toMatchObject({ saved: stored().length })
  // A file with one more row isn't the same import, so it can't be taken up by its key. Its user
  // still learns how many of its records are stored.
  expect(earlierOfGrown).not.toHaveProperty('key')

  // Somebody else takes a code meanwhile: its row is still to be given back.
  await save('customer', [{ ccode: 'NEW1899', cname: '乙', link_id: '1', cerror_msg: '' }])
  await final('first')
  // The code taken in the meantime is that of the last row, so 899 of 900 are saved. The key
  // remains, because there is still a row to give back that its user may never have seen.
  expect(await again()).toMatchObject({ key: 'first', saved: 899 })
  const failed = (await final('first')).result
  expect(failed).toMatchObject([{ ccode: 'NEW1899' }])
  // The corrected row is saved under a key of its own but for the same file. It completes the
  // import, so the next upload reports 900 and offers nothing to take up.
  await final(
    'corrected',
    failed.map((row) => ({ ...row, ccode: 'NEW1900' })),
  )
  const whole = await again()
  expect(whole).toMatchObject({ saved: 900 })
  expect(whole).not.toHaveProperty('key')
})

it('knows the records of a file that was corrected in its middle, until they are deleted', async () => {
  const header = ['单据序号', '客户编码', '商品编码', '数量', '价钱']
  // The quantities are unusual numbers, so they identify these orders among those of other tests.
  // The last column has no field in the model and must not hinder the comparison of files.
  const line = (number: number, count: number) => [number, 'C0001', 'P0101', count, 'x']
  const first = await upload('order', [header, line(1, 4711), line(2, 4712), line(2, 4713), line(3, 4714)])
  expect(first.earlier).toBeUndefined()
  // What is corrected before the save doesn't matter.
  expect(
    (
      await save(
        'order',
        first.result.map((row) => ({ ...row, ccontact: '某人' })),
      )
    ).result,
  ).toEqual([])

  // An order is new, one was changed, and all have other numbers.
  const corrected = [
    header,
    line(1, 4799),
    line(2, 4711),
    line(3, 4712),
    line(3, 9),
    line(4, 4714),
    line(5, 4714),
  ]
  const again = async () => (await upload('order', corrected)).earlier
  // Records are known by what they contain, not by their numbers. The orders now called 2 and 4
  // equal the former 1 and 3; the former 2 was changed. The order called 5 repeats 4, but one was
  // stored, so it counts as new.
  expect(await again()).toMatchObject({ saved: 2, links: ['2', '4'] })
  server.db.run(
    'delete from vo_order where keyid in (select headid from vb_order_lines where iquantity between 4711 and 4714)',
  )
  expect(await again()).toBeUndefined()
})

it('fills in anew what belongs to a customer and a product whose codes are corrected, but keeps what the file says', async () => {
  const { result } = await upload('order', [
    ['客户编码', '电话', '商品编码', '数量', '单价'],
    ['C0001', '555 555', 'P0101', 5811, ''],
  ])
  // Only the codes are changed, as a user would do in the table of rows; names and contact filled
  // in for the old codes are still there. The save must tell these from the file's own values, or
  // the old name would contradict the new code.
  const corrected = result.map((row) => ({ ...row, ccustomer: 'C0002', 'order_lines.cproduct': 'P0102' }))
  expect((await save('order', corrected)).result).toEqual([])
  const [stored] = server.db.all(
    `select ccustomername, ccontact, o.cphone, cproductname, iprice
     from vo_order o join vb_order_lines on headid = o.keyid where iquantity = 5811`,
  )
  const [meant] = server.db.all(
    `select c.cname as ccustomername, ccontact, '555 555' as cphone, p.cname as cproductname, iprice
     from vo_customer c, vo_product p where c.ccode = 'C0002' and p.ccode = 'P0102'`,
  )
  // The phone is the one from the file, while the names, the contact and the price belong to the
  // corrected customer and product. The price cell was empty in the file, so it too follows the
  // new product.
  expect(stored).toEqual(meant)
})

it('knows the records of a file whose columns were pointed at fields after its first upload', async () => {
  const line = (contact: string, count: number) => ['C0001', contact, 'P0101', count, 'x']
  const header = ['客户编码', '找谁', '商品编码', '数量', '价钱']
  const importClass = 'pointed'
  const { result } = await upload('order', [header, line('甲', 4811), line('乙', 4812)], { importClass })
  // Does what the page does when a user points a column at a field: the value moves there, and the
  // old place is emptied. The file itself still has the old title, so its next upload must be
  // compared by way of the remembered column.
  const pointed = result.map((row) => ({ ...row, ccontact: row.column_2, column_2: null, _pointed: true }))
  const check = { vo: 'order', data: JSON.stringify(pointed), colref: '找谁>联系人', class: importClass }
  const checked = await ask<ImportRow[]>('uploadimportdatacheck', check)
  expect((await save('order', checked.result)).result).toEqual([])

  const corrected = [header, line('甲', 4811), line('丙', 4812), line('乙', 4812)]
  const { earlier, result: again } = await upload('order', corrected, { importClass })
  // The new row stands between two known ones. Links are made from the place of a row, so the
  // third row has another link than at first and is recognised by its content.
  expect(earlier?.links).toEqual([again[0]?.link_id, again[2]?.link_id])
})

it('takes the same rows without a name for one import until that is over', async () => {
  // Neither a key nor a guid is sent, so equal content is all that connects the requests. The
  // second one finishes the first; the third begins a new import, in which all 900 codes exist
  // already and are refused.
  const data = JSON.stringify(newCodes(900).map((ccode) => ({ ccode, cname: '甲' })))
  const final = () => ask('savebatchimportdata', { vo: 'customer', data })
  await endServerAt('NEW1700', final)
  expect(await final()).toMatchObject({ bsuc: true, result: [], result1: { saved: 900 } })
  expect(stored()).toHaveLength(900)
  expect((await final()).result).toHaveLength(900)
})

it('loses no rows that were sent ahead, however many imports begin, and saves none when some were refused', async () => {
  const ahead = (guid: string, data: string) => ask('savebatchImportdatapre', { vo: 'customer', data, guid })
  const final = (guid: string) => ask('savebatchimportdata', { vo: 'customer', data: '[]', guid })
  // The name contains a line separator, which JSON allows within a text. Rows that are kept until
  // the final request must not be split at it.
  const row = (ccode: string) => JSON.stringify([{ ccode, cname: '甲\u2028乙' }])
  await ahead('whole', row('NEW1'))
  // Many other imports begin between the two parts of this one and are never finished. They must
  // not push out what was collected for it.
  for (let other = 0; other < 25; other++) await ahead(`other ${other}`, row('NEW9'))
  await ahead('whole', row('NEW2'))
  expect(await final('whole')).toMatchObject({ bsuc: true, result: [] })

  // The part in the middle is no valid JSON and gets lost. Saving the other two would hide that
  // rows are missing, so the import is refused as a whole, and it stays refused when more rows
  // follow under its guid.
  for (const data of [row('NEW3'), '[{', row('NEW4')]) await ahead('broken', data)
  expect((await final('broken')).msg).toContain('部分数据没有收到')
  await ahead('broken', row('NEW5'))
  const again = await ask('savebatchimportdata', { vo: 'customer', data: row('NEW6'), guid: 'broken' })
  expect(again).toMatchObject({ bsuc: false })
  expect(server.db.all("select ccode from vo_customer where ccode like 'NEW%' order by 1")).toEqual([
    { ccode: 'NEW1' },
    { ccode: 'NEW2' },
  ])
})

it('keeps rows once that a browser sends ahead again', async () => {
  const data = JSON.stringify([{ ccode: 'NEW1', cname: '甲' }])
  // The same name for both requests marks the second as a repetition, as when a browser got no
  // answer to the first. Without it the row would be kept twice, and its code would count as a
  // duplicate in the file.
  const named = { ...headers, [requestHeader]: 'ahead-1 1' }
  for (let time = 0; time < 2; time++)
    await server.ask('savebatchImportdatapre', { vo: 'customer', data, guid: 'unheard' }, named)
  const final = await ask('savebatchimportdata', { vo: 'customer', data: '[]', guid: 'unheard' })
  expect(final).toMatchObject({ result: [], result1: { saved: 1 } })
})

it('reads long workbooks without breaking a character, and refuses a row that is too long', async () => {
  // Each of these characters takes three bytes in UTF-8, so in a file of this size the pieces in
  // which it is read end within characters. The number at the end of a name makes a lost or moved
  // row visible.
  const names = Array.from({ length: 3000 }, (_, place) => [`${'很长的客户名称'.repeat(10)}${place}`])
  const { result } = await upload('customer', [['客户名称'], ...names])
  expect(result.map(({ cname }) => [cname])).toEqual(names)
  expect((await upload('customer', [['客户名称'], ['长'.repeat(400_000)]])).msg).toBe(
    '数据量过大，请分次导入',
  )
})

it('adds no records for those who may not add them', async () => {
  const form = forms.get('customer')
  if (!form) throw new Error('there is no form of customers')
  const { buttonRights } = form
  // The right to add is given to a role that the signed-in user lacks. Importing has no button of
  // its own here: it is held to the one that adds single records.
  form.buttonRights = { button_add: 'admin' }
  const data = JSON.stringify([{ ccode: 'NEW1', cname: '甲' }])
  expect(await ask('savebatchimportdata', { vo: 'customer', data })).toMatchObject({
    bsuc: false,
    msg: expect.stringContaining('权限') as string,
  })
  form.buttonRights = buttonRights
})

it('refuses rows with a value for a field that the model has lost since they were read', async () => {
  server.db.script("alter table vo_customer add column cfax text not null default ''")
  onTestFinished(() => server.db.script('alter table vo_customer drop column cfax'))
  const row = { cname: '甲', cstate: '正常', cerror_msg: '' }
  // An empty value for the lost field loses nothing, so that row is stored. The other one has a
  // value that could not be kept, and dropping it silently would change the record, so the row is
  // refused with the name of the field.
  const { result } = await save('customer', [
    { ...row, link_id: '1', ccode: 'NEW1', cfax: '' },
    { ...row, link_id: '2', ccode: 'NEW2', cfax: '5550' },
  ])
  expect(result).toMatchObject([{ ccode: 'NEW2', cerror_msg: expect.stringContaining('“cfax”') as string }])
  expect(server.db.all("select ccode from vo_customer where ccode like 'NEW%'")).toEqual([{ ccode: 'NEW1' }])
})

it('remembers which field a column was pointed at', async () => {
  const file = [
    ['客户编码', '客户名称', '手机, 座机', '地点'],
    ['NEW1', '甲', '138', '云砚市'],
  ]
  expect((await upload('customer', file, { importClass: 'a' })).result1[2]).toMatchObject({
    field: 'column_3',
  })
  // Pairs of a title and a field's title, separated by commas. The first title has a comma of its
  // own, so the text can't simply be split at each of them.
  const colref = '手机, 座机>电话,地点>城市'
  await ask('uploadimportdatacheck', { vo: 'customer', data: '[]', colref, class: 'a' })
  const { result, result1 } = await upload('customer', file, { importClass: 'a' })
  expect(result1[2]).toMatchObject({ field: 'cphone', title: '手机, 座机>电话' })
  expect(result[0]).toMatchObject({ cphone: '138', ccity: '云砚市' })
  // Another file has a column of that name.
  const other = [...(file[0] ?? []), '城市']
  const { result1: others } = await upload('customer', [other, ['NEW1', '甲', '138', '旧', '新']], {
    importClass: 'a',
  })
  // The remembered choice gives way where the sheet has a column with the field's own title: the
  // town is read from that one, and the column that was pointed at it before stays without a
  // field. The phone has no such rival and is still recognised.
  expect(others.slice(2, 5).map(({ field }) => field)).toEqual(['cphone', 'column_4', 'ccity'])

  const mappings = () => ask<{ id: number }[]>('sysrun_getbatchcolalias', { vo: 'customer', flag: 'a' })
  const { result: known } = await mappings()
  expect(known).toMatchObject([
    { cfieldtitle: '电话', cfieldtitle1: '手机, 座机' },
    { cfieldtitle: '城市', cfieldtitle1: '地点' },
  ])
  await ask('sysrun_delbatchcolalias', { ids: known.map(({ id }) => id) })
  expect((await mappings()).result).toEqual([])
})

it('refuses what is no workbook', async () => {
  const body = new FormData()
  // The content is plain text and no file name is sent, so the refusal has to come from the bytes
  // themselves. The answer is an ordinary reply with a message, which the page can show.
  body.set('file', new Blob(['a,b']))
  const address = `${base}/plat/uploadimportdata1?vo=customer`
  const answer = await fetch(address, { method: 'POST', headers, body })
  expect(await answer.json()).toMatchObject({ bsuc: false, msg: '文件类型不正确' })
})
