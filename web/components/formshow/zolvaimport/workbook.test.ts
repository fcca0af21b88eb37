// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import excel from 'exceljs'
import type { CellContent } from '@common/cell-content'
import type { GridColumn, TableDescriptor } from '@common/design'
import { writeSheet } from '@common/sheet'
import { getDate } from '@/lib/format/dates'
import { saveFile } from '@/lib/files/save'
import { toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { store } from '@/lib/store'
import { keepTable } from '@/lib/translation'
import type { Row } from '@/components/host'
import { tickText } from '@/components/zolvatable/core/captions'
import { cellText } from '@/components/zolvatable/core/cell-text'
import { columnTree, leafColumns } from '@/components/zolvatable/core/columns'
import { cellWriter, exportHead, exportParts } from '@/components/zolvatable/core/export-sheet'
import { createImporter, type Importer } from './importer'
import { readRows } from './read-rows'

// Nothing is downloaded: the tests take the template from the arguments of this mock.
vi.mock('@/lib/files/save', () => ({ saveFile: vi.fn() }))
vi.mock('@/lib/messages')
// Only the request is replaced. The real check of the reply still runs on the answers made up
// here.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))

/**
 * What a test passes in more comes last and so overrides the defaults.
 */
const column = (field: string, label: string, more: GridColumn = {}): GridColumn => ({
  field,
  label,
  visible: true,
  editable: true,
  allownull: true,
  ...more,
})
const grid = (datasource: string, cols: GridColumn[]): TableDescriptor => ({
  name: datasource,
  datasource,
  cols,
})

/**
 * The label 数量 stands twice and is told apart by its upper header alone. The hidden column shares
 * its heading with code, is missing from the template, and still gets the value of that heading.
 * An underscore inside 计划_一 is no fault, since only a leading one is.
 */
const lines = [
  column('code', '编码', { allownull: false, width: 150 }),
  column('hidden', '编码', { visible: false }),
  column('planned', '数量', { parentlabel: '计划_一', edittype: 'number' }),
  column('due', '日期', { parentlabel: '计划_一', edittype: 'date' }),
  column('done', '数量', { parentlabel: '实际', edittype: 'number' }),
]
/**
 * These stay the same when a test passes other columns. Columns with further field names, such as
 * price, are read from a sheet, but they come neither into the template nor into the preview.
 */
const fields = lines.map(({ field = '', label = '' }) => ({
  calias: 'lines',
  cfieldname: field,
  cdescription: label,
  cdbtype: '',
}))

/**
 * The form has a grid for lines but none for notes, so both kinds of template sheet are covered.
 * The metadata is already loaded, or has failed, when this returns.
 */
async function importer(
  cols = lines,
  { stored = [] as Row[], importcheck = true, faults = [] as string[] } = {},
) {
  // Answers each request of a test, except one for which a single rejection was queued before.
  vi.mocked(callOperation).mockResolvedValue({
    bsuc: true,
    result: fields,
    result1: [
      { calias: 'lines', ctabtitle: '明细' },
      { calias: 'notes', ctabtitle: '说明' },
    ],
  })
  const form = {
    data: { lines: stored },
    gridControls: [grid('lines', cols)],
    importcheck,
    remotedata: {},
    dataRules: { faults: new Set(faults) },
  }
  const found = createImporter(form, { formid: 'f', title: '订单' })
  await found.loadMeta()
  return found
}

/**
 * Reads the last saved file back with another library, so call doExport first.
 */
async function template(): Promise<excel.Workbook> {
  const [name, content] = vi.mocked(saveFile).mock.lastCall ?? []
  expect(name).toBe('订单.xlsx')
  return new excel.Workbook().xlsx.load(await (content as Blob).arrayBuffer())
}
const fileOf = async (workbook: excel.Workbook) => new File([await workbook.xlsx.writeBuffer()], 'a.xlsx')

/** What the notes with this text name. */
const told = ({ notes }: Importer, part: string) => notes.find(({ text }) => text.includes(part))?.names

// Forgets earlier calls, so that lastCall and the checks for no call at all concern the current
// test.
beforeEach(() => vi.clearAllMocks())

test('a template that was filled in comes back as rows of the grid', async () => {
  const imported = await importer()
  await imported.doExport()
  const workbook = await template()
  const sheet = workbook.getWorksheet('明细')
  // The library counts columns from 1, which explains the first undefined. The second is column A,
  // whose label has no upper header.
  expect(sheet?.getRow(1).values).toEqual([undefined, undefined, '计划_一', '计划_一', '实际'])
  // Only equal neighbours are merged: 计划_一 covers two columns, 实际 stands alone.
  expect(sheet?.model.merges).toEqual(['B1:C1'])
  // Green marks the label of the required column. Its cell in the upper row stays blue, like the
  // labels of optional columns.
  const fills = ['A1', 'A2', 'B2'].map((cell) => sheet?.getCell(cell).fill)
  const [blue, green] = [{ argb: 'FF409EFF' }, { argb: 'FF55B54E' }]
  expect(fills).toMatchObject([{ fgColor: blue }, { fgColor: green }, { fgColor: blue }])
  expect(sheet?.getCell('A2').font).toMatchObject({ size: 10, bold: true })
  sheet?.addRow(['A1', 5, new Date(Date.UTC(2023, 2, 15)), '1,200'])
  sheet?.addRow([])
  // Rich text is joined, a formula counts by its stored result, and 45000 is the serial number of
  // the same day as the date above. The text in the number column stays for the user to see. The
  // blank row before gives no record.
  sheet?.addRow([{ richText: [{ text: 'A' }, { text: '2' }] }, { formula: '1+1', result: 2 }, 45000, 'abc'])

  await imported.choose_file(await fileOf(workbook))
  const due = '2023/03/15'
  // One heading 编码 fills both code and hidden, since a single heading is for all columns that have
  // it.
  expect(imported.arrbodydata.lines).toEqual([
    { code: 'A1', hidden: 'A1', planned: 5, due, done: 1200, sys_zolvaflag: '1' },
    { code: 'A2', hidden: 'A2', planned: 2, due, done: 'abc', sys_zolvaflag: '1' },
  ])
  expect(imported.tables).toMatchObject([{ title: '明细', datasource: 'lines' }])
})

// The file brings 2 rows and the form holds 3. Writing over touches the first 2, deleting takes
// all 3.
test.each([
  ['writes over', true, '明细 1–2'],
  ['deletes', false, '明细 1–3'],
])('the preview names the lines that the import %s', async (_, importcheck, replaced) => {
  const workbook = new excel.Workbook()
  workbook.addWorksheet('明细').addRows([['编码'], ['A1'], ['A2']])
  const file = await fileOf(workbook)
  const cols = [column('code', '编码')]
  const stored = [{ code: 'B1' }, { code: 'B2' }, { code: 'B3' }]
  const imported = await importer(cols, { stored, importcheck })
  await imported.choose_file(file)
  expect(told(imported, '已有的行')).toEqual([replaced])

  // A prepared row with nothing in it is no line, so neither way of importing has anything to
  // name.
  const ready = { code: '', sys_zolvaflag: '' }
  const fresh = await importer(cols, { stored: [ready], importcheck })
  await fresh.choose_file(file)
  expect(told(fresh, '已有的行')).toEqual([])
})

test('whoever imports a sheet that counts in thousands says which columns are written out', async () => {
  const numbers = { edittype: 'number', viewtype: 'number' } as const
  const imported = await importer([column('code', '编码'), column('done', '金额', numbers)])
  const workbook = new excel.Workbook()
  // The unit stands above the header, not in the heading of the column. It counts only because the
  // column is one of numbers.
  workbook.addWorksheet('明细').addRows([
    ['', '单位：千元'],
    ['编码', '金额'],
    ['A1', 1.1],
  ])
  await imported.choose_file(await fileOf(workbook))
  // The first reading leaves the number as written and asks. After the answer the file is read
  // again, and 1.1 × 1000 gives 1100 with no further question.
  expect(imported.arrbodydata.lines).toMatchObject([{ code: 'A1', done: 1.1 }])
  expect(imported.countedColumns).toMatchObject([{ field: 'lines.done', title: '金额', factor: 1000 }])
  await imported.multiplyColumns(['lines.done'])
  expect(imported.arrbodydata.lines).toMatchObject([{ code: 'A1', done: 1100 }])
  expect(imported.countedColumns).toEqual([])
})

test('names are no values while the choices that they stand for did not come', async () => {
  // The source towns is remote, is among the faults and has no rows in remotedata. All three are
  // needed for the column to be left out.
  const town = { bremote: '1', datasource: 'towns', valuename: 'id', labelname: 'name' }
  const cols = [
    column('code', '编码'),
    column('done', '城市', { edittype: 'select', options: { options: town } }),
  ]
  const imported = await importer(cols, { faults: ['towns'] })
  const workbook = new excel.Workbook()
  workbook.addWorksheet('明细').addRows([
    ['编码', '城市'],
    ['A1', '七里镇'],
  ])
  await imported.choose_file(await fileOf(workbook))
  // The field is missing altogether, so the town's name can't pass for its code. Its heading is
  // known all the same, and therefore isn't named among those without a field.
  expect(imported.arrbodydata.lines).toEqual([{ code: 'A1', sys_zolvaflag: '1' }])
  expect([told(imported, '没有加载成功'), told(imported, '没有对应的字段')]).toEqual([['城市'], []])
})

// With as many headings as columns each column takes its own, in order. The shared heading of code
// and hidden in the first test is the other case.
test('columns with one header each keep their own values', async () => {
  const imported = await importer([column('code', '备注'), column('done', '备注')])
  await imported.doExport()
  const workbook = await template()
  workbook.getWorksheet('明细')?.addRow(['一', '二'])
  await imported.choose_file(await fileOf(workbook))
  expect(imported.arrbodydata.lines).toMatchObject([{ code: '一', done: '二' }])
})

test('fields that did not come are asked for again with the template', async () => {
  // Queued before the importer is made, so it meets loadMeta. The export then asks again and gets
  // the normal reply, because a failed request isn't kept.
  vi.mocked(callOperation).mockRejectedValueOnce(new Error('网络中断'))
  const imported = await importer()
  expect(toast.note).toHaveBeenCalledWith('网络中断')
  await imported.doExport()
  // The second sheet is there although its body has no grid.
  expect((await template()).worksheets.map(({ name }) => name)).toEqual(['明细', '说明'])
})

test('a label that begins with "_" stops the template', async () => {
  // One faulty label is enough: the user is told, and no file is saved.
  await (await importer([column('code', '_编码')])).doExport()
  expect(saveFile).not.toHaveBeenCalled()
  expect(toast.warning).toHaveBeenCalledWith('列名 [_编码] 不允许以下划线开头')
})

test('a strange sheet or file leaves what was read before', async () => {
  const imported = await importer()
  // Set by hand, to stand for an earlier reading that must survive.
  imported.arrbodydata = { lines: [{ code: 'kept' }] }
  const workbook = new excel.Workbook()
  workbook.addWorksheet('别的')
  // The first file is a proper workbook whose empty sheet fits no body, the second is no workbook.
  // Each fails in its own way, and file goes back to what it was, here undefined.
  for (const file of [await fileOf(workbook), new File(['x'], 'a.xls')]) await imported.choose_file(file)
  expect(imported.arrbodydata).toEqual({ lines: [{ code: 'kept' }] })
  expect(imported.file).toBeUndefined()
})

/**
 * Rows without merged cells, in the form that readRows takes.
 */
const below = (...cells: CellContent[][]) => cells.map((row) => ({ cells: row, repeated: [] }))
/**
 * A time without a day, as a sheet has it: its day 0 is 30 December 1899.
 */
const halfPastEight = new Date(Date.UTC(1899, 11, 30, 8, 30))
/**
 * A time alone is read as a time of the current day.
 */
const today = getDate(Date.now())

// In a date column 2026.1 may mean January or October, whose zero a number loses, so both readings
// are given back for the user to decide. 2026.4 can only be April. A 0 is no date and becomes
// blank, 0.75 is three quarters of a day, and 0.1 + 0.2 loses its binary remainder. What can't be
// read, such as 3000000 as a date, comes back unchanged.
test.each([
  ['2024-05-06', 'date', '2024/05/06'],
  ['2024-05-06 7:08', 'datetime', '2024/05/06 07:08:00'],
  [45000.5, 'datetime', '2023/03/15 12:00:00'],
  ['五月', 'datetime', '五月'],
  ['2026年5月4日 9:00', 'datetime', '2026/05/04 09:00:00'],
  ['2026年5月4日9时30分', 'datetime', '2026/05/04 09:30:00'],
  ['下午 3：05', 'time', `${today} 15:05:00`],
  [20260504, 'date', '2026/05/04'],
  [3_000_000, 'date', 3_000_000],
  [0, 'date', ''],
  [2026, 'date', 2026],
  [2026.1, 'date', '2026.1/2026.10'],
  [2026.4, 'date', '2026/04/01'],
  [0.5, 'date', 0.5],
  ['¥1,200.50', 'number', 1200.5],
  ['abc', 'number', 'abc'],
  [0.1 + 0.2, 'text', 0.3],
  ['9:05', 'datetime', `${today} 09:05:00`],
  [halfPastEight, 'time', `${today} 08:30:00`],
  [0.75, 'time', `${today} 18:00:00`],
  [halfPastEight, 'text', '08:30:00'],
  [undefined, 'number', ''],
  [7, 'text', 7],
  [new Date(Date.UTC(2023, 2, 15)), 'text', '2023/03/15'],
] as const)('the cell %j in a column of kind %s', (cell, kind, expected) => {
  // Only place 0 belongs to a column, so the second cell must have no effect.
  const places = new Map([[column('x', 'X', { edittype: kind }), 0]])
  const [row] = readRows(below([cell, 'more']), places)
  // Compared with its type, so a 7 in a text column has to stay a number.
  expect(row?.x).toBe(expected)
})

test('a column takes years, months and the texts of its choices as they stand in the sheet', () => {
  // The labels are 1 and 2, the values 0 and 1. A cell with the number 1 could mean either, and
  // the expected 0 shows that the label decides.
  const options = ['1', '2'].map((label, value) => ({ label, value }))
  const places = new Map([
    [column('year', '', { edittype: 'date', options: { options: { viewtype: 'year' } } }), 0],
    [column('month', '', { edittype: 'date', options: { options: { viewtype: 'month' } } }), 1],
    [column('kind', '', { edittype: 'select', options: { options: { options } } }), 2],
  ])
  // Here 2026 is a year and gives its first day, while the plain date column above leaves it
  // alone. 202605 gives the first day of May.
  const [row] = readRows(below([2026, 202605, 1]), places)
  expect(row).toMatchObject({ year: '2026/01/01', month: '2026/05/01', kind: 0 })
})

test('a date with a day above 12 tells how its column is written', () => {
  const places = new Map([[column('d', '', { edittype: 'date' }), 0]])
  // By itself 3/4/2026 could be March or April. 25/3/2026 can only have the day first, and that
  // settles the order for the whole column: 3 April.
  const rows = readRows(below(['3/4/2026'], ['25/3/2026']), places)
  expect(rows.map(({ d }) => d)).toEqual(['2026/04/03', '2026/03/25'])
})

test('of two columns that show one field, the first one that is filled counts', () => {
  const places = new Map([
    [column('d', 'Day', { edittype: 'date' }), 0],
    [column('d', 'Month', { edittype: 'date' }), 1],
  ])
  // In the first row both cells are filled and the full date wins over the month. In the second
  // the day is blank, so the month fills the field with its first day.
  const rows = readRows(below(['2026-5-17', '2026-05'], [undefined, '2026-05']), places)
  expect(rows.map(({ d }) => d)).toEqual(['2026/05/17', '2026/05/01'])
})

test('a title may take both rows of the header', async () => {
  const imported = await importer()
  const workbook = new excel.Workbook()
  const sheet = workbook.addWorksheet('明细')
  sheet.addRows([
    ['编码', '计划_一', '', '实际'],
    ['', '数量', '日期', '数量'],
    ['A1', 5, '2026-05-06', 4],
  ])
  // The label 编码 stands in the upper row alone and reaches down over the lower one. It must still
  // be found as a label, beside columns that have an upper header.
  for (const area of ['A1:A2', 'B1:C1']) sheet.mergeCells(area)
  await imported.choose_file(await fileOf(workbook))
  expect(imported.arrbodydata.lines).toMatchObject([{ code: 'A1', planned: 5, due: '2026/05/06', done: 4 }])
})

test('a list of goods is read below its heading, without its total and what a filter hides', async () => {
  const imported = await importer([column('code', '编码'), column('done', '数量', { edittype: 'number' })])
  const workbook = new excel.Workbook()
  // No body has this name, so the headings must lead the sheet to lines. A title stands above
  // them, and they carry a star and a unit that the grid's labels lack.
  const sheet = workbook.addWorksheet('采购清单')
  sheet.addRows([
    ['采购清单', ''],
    ['*编码', '数量（个）'],
    ['A1', 5],
    ['A2', 6],
    ['合计', 11],
  ])
  sheet.mergeCells('A1:B1')
  // Row 4 of the sheet is the one with A2. The notes give rows as the sheet numbers them, so the
  // total is row 5.
  sheet.getRow(4).hidden = true
  await imported.choose_file(await fileOf(workbook))
  expect(imported.arrbodydata.lines).toMatchObject([{ code: 'A1', done: 5 }])
  expect([told(imported, '隐藏'), told(imported, '合计')]).toEqual([['4'], ['5. 合计']])
})

test('a merged amount counts once, a merged code or price for each line', async () => {
  // The reference lists code and price in retfield, and these two hold for each line of a merged
  // area. The amount isn't listed and counts once.
  const options = { options: { retfield: 'code,price' } }
  const imported = await importer([
    column('code', '编码', { edittype: 'refer', options }),
    column('price', '单价', { edittype: 'number' }),
    column('sum', '金额', { edittype: 'number' }),
    column('note', '备注'),
  ])
  const workbook = new excel.Workbook()
  const sheet = workbook.addWorksheet('明细')
  sheet.addRows([
    ['编码', '单价', '金额', '备注'],
    [7, 80, 300, 'a'],
    ['', '', '', 'b'],
  ])
  for (const area of ['A2:A3', 'B2:B3', 'C2:C3']) sheet.mergeCells(area)
  await imported.choose_file(await fileOf(workbook))
  // The second line gets 0, so that the amounts still add up to 300. It has to be 0 and not blank,
  // since a blank could be computed anew.
  expect(imported.arrbodydata.lines).toMatchObject([
    { code: 7, price: 80, sum: 300, note: 'a' },
    { code: 7, price: 80, sum: 0, note: 'b' },
  ])
})

test('failed formulas, those without a result and cut numbers are named with their cells', async () => {
  const imported = await importer([column('code', '编码'), column('done', '数量', { edittype: 'number' })])
  const workbook = new excel.Workbook()
  const failed = { formula: '1/0', result: { error: '#DIV/0!' } }
  // Three cells without a usable value: a formula that failed, one saved without its result, and a
  // number of 19 digits, of which a sheet keeps 15.
  workbook.addWorksheet('明细').addRows([
    ['编码', '数量'],
    ['A1', failed],
    ['A2', { formula: '80*0.9' }],
    [6222021234567890000, 1],
  ])
  await imported.choose_file(await fileOf(workbook))
  expect(['错误值', '没有计算结果', '15 位'].map((part) => told(imported, part))).toEqual([
    ['B2: #DIV/0!'],
    ['B3'],
    ['A4'],
  ])
  // The values become blank but the rows stay, so the user can fill them in.
  expect(imported.arrbodydata.lines).toMatchObject([{ done: '' }, { done: '' }, { code: '' }])
})

test('cells with other numbers than the form works out are named, unless a reference may still bring the price', async () => {
  const number = { edittype: 'number' } as const
  const columns = [
    column('qty', '数量', number),
    column('price', '单价', number),
    column('amount', '金额', {
      viewtype: 'number',
      viewformatter: '#,###.00',
      editable: false,
      formula: '({qty}||0)*{price}',
    }),
  ]
  const found = await importer(columns)
  const workbook = new excel.Workbook()
  // Row 2 gives 10 × 260 = 2600 instead of 2340, and row 5 gives 16 instead of 0. In row 3 both
  // 0.9999 and 1 are written 1.00 with two decimals, so nothing is named. Row 4 has no price yet,
  // and row 6 no amount to compare.
  workbook.addWorksheet('明细').addRows([
    ['数量', '单价', '金额'],
    [10, 260, 2340],
    [3, 1 / 3, 0.9999],
    [1, undefined, 5],
    [2, 8, 0],
    [2, 8, undefined],
  ])
  await found.choose_file(await fileOf(workbook))
  expect(told(found, '表单计算')).toEqual(['C2: 2340 → 2600', 'C5: 0 → 16'])
})

test('columns that are not imported are named, unless they are empty', async () => {
  const imported = await importer([
    column('code', '编码'),
    column('done', '数量'),
    column('x', '图', { edittype: 'image' }),
  ])
  const workbook = new excel.Workbook()
  const sheet = workbook.addWorksheet('明细')
  // 备注 has no values below it and isn't named. 图 is known to the grid, but a text can't be taken
  // for a file. The last column has a value without a heading, so its letter E stands for it.
  sheet.addRows([
    ['编码', '数量 (千个)', '备注', '图', ''],
    ['A1', 5, '', 'png', '另'],
  ])
  await imported.choose_file(await fileOf(workbook))
  expect(told(imported, '没有对应的字段')).toEqual(['数量 (千个)', '图', 'E'])
  // No heading was matched with done, so the row doesn't have the field at all.
  expect(imported.arrbodydata.lines).toEqual([{ code: 'A1', sys_zolvaflag: '1' }])
})

test('templates have the language of the page, and are read in every one', async () => {
  const words = { 明细: 'Lines', 编码: 'Code', 数量: 'Quantity', 计划_一: 'Plan', 实际: 'Done', 日期: 'Date' }
  const langinfo = Object.entries(words).map(([cdes, clang1]) => ({ cdes, clang1 }))
  keepTable({ langset: [{ clangdef1: 'English' }], langinfo })
  // Set before the export, which writes sheet names and headings in the language of the page.
  store.set('zolva_lang', 'clang1')
  const imported = await importer()
  await imported.doExport()
  const workbook = await template()
  const sheet = workbook.getWorksheet('Lines')
  expect(sheet?.getRow(2).values).toEqual([undefined, 'Code', 'Quantity', 'Date', 'Quantity'])
  // The gap leaves the date empty and keeps 7 in the fourth column.
  sheet?.addRow(['A1', 5, , 7])
  // The same English file is read with the page in English and then in Chinese, as headings are
  // compared in every language.
  for (const language of ['clang1', 'zh']) {
    store.set('zolva_lang', language)
    await imported.choose_file(await fileOf(workbook))
    expect(imported.arrbodydata.lines).toMatchObject([{ code: 'A1', planned: 5, done: 7 }])
    // Emptied, so that the second round can't pass with the rows of the first.
    imported.arrbodydata = {}
  }
})

test('a sheet that the grid exported comes back as the values that it showed', async () => {
  const choices = {
    options: {
      options: [
        { label: '<b>急</b>', value: 1 },
        { label: '缓', value: 2 },
      ],
    },
  }
  const tick = { options: { truelabel: '1', falselabel: '0', trueview: '要' } }
  // Between them the columns need markup taken out of a label, a tick turned back into its value,
  // names turned back into codes, and a formatted number and date. One upper header gives the
  // sheet a second header row. None of the fields is in the metadata, so the headings are matched
  // with the grid's columns alone.
  const cols = [
    column('urgent', '紧急', { edittype: 'select', options: choices }),
    column('gift', '赠品', { edittype: 'checkbox', options: tick }),
    column('kind', '种类', {
      editable: false,
      enumarr: [
        { code: 'a', name: '甲' },
        { code: 'b', name: '乙' },
      ],
    }),
    column('price', '单价', {
      parentlabel: '金额',
      edittype: 'number',
      viewtype: 'number',
      viewformatter: '#,###.00',
    }),
    column('due', '日期', { edittype: 'date', viewtype: 'date', viewformatter: 'YYYY年M月D日' }),
  ]
  const rows = [
    { urgent: 1, gift: '1', kind: 'b', price: 1234.5, due: '2026/05/04' },
    { urgent: 2, gift: '0', kind: 'a,b', price: 0, due: '2026/12/31' },
  ]
  // Builds the sheet with the grid's own export functions, so a change on either side that breaks
  // the way back shows here.
  const columns = leafColumns(columnTree(cols)).map((leaf) => {
    const {
      column,
      column: { field = '' },
    } = leaf
    const write = cellWriter(column)
    // A checkbox shows its own wording, here 要 for a tick, where other columns show their cell
    // text.
    const shown =
      column.edittype === 'checkbox' ? (value: unknown) => tickText(column, value) : cellText(column)
    return { ...leaf, digits: 2, cellOf: (row: Row) => write(row[field], shown(row[field])) }
  })
  const pieces: Uint8Array<ArrayBuffer>[] = []
  const writer = writeSheet(
    exportHead(columns, (text) => text),
    (bytes) => pieces.push(new Uint8Array(bytes)),
  )
  for (const part of exportParts(rows, columns)) writer.add(part)
  // Must come after the last part and before the file is put together from the pieces.
  writer.finish()

  const imported = await importer(cols)
  await imported.choose_file(new File(pieces, 'a.xlsx'))
  expect(told(imported, '没有对应的字段')).toEqual([])
  // The stored values are expected and not the shown texts: 1 for the label 急, "a,b" for two
  // names, and 1234.5 without its separator.
  expect(imported.arrbodydata.lines).toEqual(rows.map((row) => ({ ...row, sys_zolvaflag: '1' })))
})
