// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { hear } from '@common/heard'
import { say } from '@common/sentence'
import { uploadFile } from '@/lib/files'
import { confirm, toast } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { server } from '@/lib/server'
import { store } from '@/lib/store'
import { keepTable } from '@/lib/translation'
import { batchImport } from './batch-import'
import { edits } from '../edits'
import { references } from '../references'
import { fakeHost } from '../testing'

// Calls to `vi.mock` are hoisted above the imports, so the feature gets the mock too. `uploadFile`
// answers undefined until a test gives it a reply, and `read` takes that for no answer.
vi.mock('@/lib/files', () => ({ uploadFile: vi.fn() }))
vi.mock('@/lib/messages')
// The rest of the module stays real, because the feature needs `accepted` and `Refusal` from it to
// tell a refusal from an answer. Only the call to the server is replaced.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))

/**
 * The rows share one `link_id` and so make one record. That is why 20,001 of them don't raise the
 * question about more than 20,000 records, which counts distinct links and not rows.
 */
const rowsOf = (count: number) => Array.from({ length: count }, (_, index) => ({ link_id: '1', index }))
/**
 * Reduces each call to what the chunk tests compare. It parses `data`, so it throws if one of the
 * calls was sent without any, as a call for the column aliases would be.
 */
const calls = () =>
  vi.mocked(callOperation).mock.calls.map(([name, { data, guid } = {}]) => ({
    name,
    rows: (JSON.parse(String(data)) as unknown[]).length,
    guid,
  }))

/**
 * Opens the import as a form does: the empty type falls back to `customer`, and a page size of 0
 * keeps the 50 that is set. The rows must come after `batchImport`, which empties whatever was
 * read before. An unfinished import that was kept for this type is picked up here as well.
 */
function openHost(count: number) {
  const host = fakeHost([batchImport], { voucherinfo: { voucherno: 'customer', bodys: [], autocode: false } })
  const after = vi.fn()
  host.batchImport('', '', 0, after)
  host.batchimportdata = rowsOf(count)
  return { host, after }
}

// Clearing forgets the calls but keeps the implementations, so the default answer is set again for
// tests that follow one with an answer of its own. The edition is shared state as well and goes
// back to `core`.
beforeEach(() => {
  vi.clearAllMocks()
  server().edition = 'core'
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: [] })
})

// The two counts lie on either side of the chunk size: 20,000 rows fill one chunk, and the next
// row starts a second one that holds it alone.
test.each([
  [20_000, [20_000]],
  [20_001, [20_000, 1]],
])('%i rows go in chunks before the save, which names them', async (count, chunks) => {
  const { host, after } = openHost(count)
  await host.saveBatchImport()
  const sent = calls()
  // The key is made anew for each save, so it can't be written down here. It is taken from the
  // first call, and the others must carry the same one.
  const [{ guid } = {}] = sent
  expect(guid).toBeTruthy()
  // The order counts: the server must have the chunks before the save that names them. That save
  // has `[]` as its data, hence 0 rows.
  expect(sent).toEqual([
    ...chunks.map((rows) => ({ name: 'savebatchImportdatapre', rows, guid })),
    { name: 'savebatchimportdata', rows: 0, guid },
  ])
  expect(host.batchimportdata).toEqual([])
  // The callback gets the rows as they were before the save, although the host's own list is empty
  // by now.
  expect(after.mock.lastCall?.[0]).toHaveLength(count)
})

test('a chunk that fails ends the save, and no row is lost', async () => {
  const { host, after } = openHost(20_001)
  // Only the first call is refused. A second chunk would be accepted by the default answer, so a
  // single call shows that the loop has stopped.
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: false, msg: '空间不足' })
  await host.saveBatchImport()
  expect(calls()).toHaveLength(1)
  expect(toast.warning).toHaveBeenCalledWith('空间不足')
  expect(host.batchimportdata).toHaveLength(20_001)
  expect(after).not.toHaveBeenCalled()
})

test('the other edition gets all rows at once, and rows that failed stay', async () => {
  server().edition = 'framework'
  const failed = [{ link_id: '1', cerror_msg: '重复' }]
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: failed })
  const { host } = openHost(20_001)
  await host.saveBatchImport()
  // No chunks come first here, and `guid` is empty because this edition gets the key as `savekey`.
  expect(calls()).toEqual([{ name: 'savebatchimportdata', rows: 20_001, guid: '' }])
  expect(host.batchimportdata).toEqual(failed)
  // The rows that came back carry a `cerror_msg`, so the second save stops before anything is sent
  // and the count of calls stays at 1.
  await host.saveBatchImport()
  expect(toast.failure).toHaveBeenLastCalledWith('存在不合法数据，请检查')
  expect(callOperation).toHaveBeenCalledTimes(1)
})

test('the remarks on rounded numbers name the rows that are left without the imported records', () => {
  const { host } = openHost(0)
  const remark = { title: '数量', given: '1.26', kept: '1.3' }
  // `saved` must not be 0, or `afterUpload` would forget the earlier import and its links. Without
  // a `key` there is nothing to go on with, so no unfinished import is set.
  host.afterUpload({
    result: [{ link_id: '1' }, { link_id: '1' }, { link_id: '2' }],
    remarks: { rounded: [2, 3].map((row) => ({ ...remark, row })), left: [] },
    earlier: { time: '', saved: 1, links: ['1'] },
  })
  host.dropImported()
  expect(host.batchimportdata).toEqual([{ link_id: '2' }])
  // Remarks count rows from 1. Rows 1 and 2 belong to link 1 and go, and the remark on row 2 goes
  // with them. Row 3 is now the first, so its remark says 1.
  expect(host.importremarks.rounded).toEqual([{ ...remark, row: 1 }])
})

test('a column that is pointed at another field becomes one of that field, with what its file says', () => {
  const { host } = openHost(0)
  // In the first row the file gave `S1`. In the second the server filled in `S2`, which `_filled`
  // records.
  host.afterUpload({
    result: [{ seller: 'S1' }, { seller: 'S2', _filled: { seller: 'S2' } }],
    result1: [{ field: 'seller', title: '人员', type: '参照', reftype: 'person', refflag: 'seller' }],
  })
  const count = { field: 'count', title: '人数', type: '数字', digital: 0 }
  expect(host.pointColumn('seller', count)).toMatchObject({
    edittype: 'number',
    options: { options: { precision: 0 } },
  })
  // `S1` moves along to the new field. `S2` equals what was filled in for the old field, so it
  // belongs to that field and the new cell begins blank.
  expect(host.batchimportdata).toMatchObject([{ count: 'S1' }, { count: '' }])
  // For rows that come back on another page.
  expect(host.tableschama).toMatchObject([{ field: 'count', title: '人员>人数' }])
})

test('a column that is pointed at a field is checked, and asked about where it counts in thousands', async () => {
  const { host } = openHost(0)
  host.afterUpload({
    result: [{ column_1: 1.5, link_id: '1' }],
    result1: [{ field: 'column_1', title: '预算（千元）', type: '文本' }],
  })
  // The answer must be there before the column is pointed, as `pointColumn` starts a check of its
  // own on the next tick.
  vi.mocked(callOperation).mockResolvedValue({
    bsuc: true,
    result: [{ amount: 1.5, link_id: '1' }],
  } as never)
  const target = { field: 'amount', title: '金额', type: '数字' }
  // The first two columns are the table's own; the file's begin with the third.
  const [, , column] = host.tbconfig.cols
  // Does what the table does with the settings it gets back. It has to happen in the same tick:
  // the check reads the labels from the columns and sends those with a `>` in them.
  Object.assign(column ?? {}, host.pointColumn('column_1', target))
  await vi.waitFor(() => expect(callOperation).toHaveBeenCalled())
  const [name, sent] = vi.mocked(callOperation).mock.lastCall ?? []
  expect([name, sent]).toMatchObject(['uploadimportdatacheck', { colref: '预算（千元）>金额' }])

  await vi.waitFor(() => expect(host.countedColumns).toMatchObject([{ field: 'amount', factor: 1000 }]))
  // Forgets the check, so that the expectation below sees only what the save would send.
  vi.mocked(callOperation).mockClear()
  vi.mocked(confirm).mockResolvedValueOnce(false)
  await host.saveBatchImport()
  expect(callOperation).not.toHaveBeenCalled()
  // With no fields to multiply, no file is read again. The open columns are merely noted as
  // decided, which takes them off the list.
  await host.multiplyColumns([])
  expect(host.countedColumns).toEqual([])
})

test('what is wrong with a row is read in the language of the user', async () => {
  store.set('zolva_lang', 'clang1')
  keepTable({ langinfo: [{ cdes: '“{0}”不能为空', clang1: '"{0}" is required' }] })
  const said = say`“${'Weight'}”不能为空`
  const { host } = openHost(1)
  vi.mocked(callOperation).mockResolvedValue(
    hear({ bsuc: true, result: [{ cerror_msg: String(said) }], said: [said] }),
  )
  await host.doRechek()
  // Set back before the expectation, so that a failure here doesn't leave the other language to
  // the tests that follow.
  store.set('zolva_lang', '')
  expect(host.batchimportdata).toEqual([{ cerror_msg: '"Weight" is required' }])
})

test.each(['core', 'framework'] as const)(
  'an import without an answer goes on under its key in the %s edition, also on another page',
  async (edition) => {
    server().edition = edition
    const { host } = openHost(0)
    host.afterUpload({ result: rowsOf(3), goeson: true })
    const sent = () => vi.mocked(callOperation).mock.lastCall?.[1] ?? {}
    // Only the save itself gets no answer. The chunks, which `core` sends first, are accepted, so
    // both editions come as far as the save.
    vi.mocked(callOperation).mockImplementation((name) =>
      name === 'savebatchimportdata'
        ? Promise.reject(new TransportError('lost'))
        : Promise.resolve({ bsuc: true }),
    )
    await host.saveBatchImport()
    const first = sent()
    // This one is turned away because an import is unfinished. The two saves counted below are the
    // first one and the one of `finishImport`.
    await host.saveBatchImport()
    await host.finishImport()
    expect(
      vi.mocked(callOperation).mock.calls.filter(([name]) => name === 'savebatchimportdata'),
    ).toHaveLength(2)
    // The whole request comes again, key included, by which the server can know it for the same
    // import.
    expect(sent()).toEqual(first)

    // A new host stands for the page loaded anew. It has no rows and finds the import only by what
    // was kept for its type.
    const { host: other, after } = openHost(0)
    const failed = [{ link_id: '1', cerror_msg: '重复' }]
    vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: failed, result1: { saved: 2 } })
    await other.finishImport()
    // What was kept has no rows, only the key and the rest of the request. In `framework` the
    // first save had sent them all.
    expect(sent()).toEqual({ ...first, data: '[]' })
    expect([other.batchimportdata, other.importedCount]).toEqual([failed, 2])
    expect(after).toHaveBeenCalledOnce()
    // The answer has ended the import, even though a row failed, so a further host finds none.
    expect(openHost(0).host.unfinishedImport).toBeUndefined()
  },
)

test.each([
  ['core', { guid: 'k' }],
  ['framework', { savekey: 'k' }],
] as const)('an import that another browser began goes on in the %s edition', async (edition, name) => {
  server().edition = edition
  const { host } = openHost(0)
  const earlier = { key: 'k', time: '2026-05-06 08:00:00', saved: 1 }
  // With a `key`, `afterUpload` makes an unfinished import out of the reply at once, and a plain
  // save is refused until the user has decided about it.
  host.afterUpload({ result: rowsOf(3), goeson: true, file: 'f', earlier })
  await host.saveBatchImport()
  expect(callOperation).not.toHaveBeenCalled()
  await host.finishImport()
  // The three rows that were read are not sent: the request is built with an empty list, and the
  // server goes on by the key.
  expect(vi.mocked(callOperation).mock.calls).toEqual([
    ['savebatchimportdata', expect.objectContaining({ ...name, vo: 'customer', data: '[]', file: 'f' })],
  ])
  expect(host.unfinishedImport).toBeUndefined()
})

test('a file whose records are stored is imported again only by who wants that, and asked once', async () => {
  const { host } = openHost(0)
  // There is no `key`, so the server can't go on with it. The rows can only be imported once more,
  // which needs a yes.
  const earlier = { time: '2026-05-06 08:00:00', saved: 3 }
  host.afterUpload({ result: rowsOf(3), goeson: true, file: 'f', earlier })
  vi.mocked(confirm).mockResolvedValueOnce(false)
  await host.saveBatchImport()
  expect(vi.mocked(confirm).mock.lastCall?.[0]).toContain('2026-05-06 08:00:00 导入过 3 张单据')
  expect(callOperation).not.toHaveBeenCalled()

  vi.mocked(confirm).mockResolvedValueOnce(true)
  await host.saveBatchImport()
  expect(vi.mocked(callOperation).mock.lastCall?.[1]).toMatchObject({ file: 'f' })
  // The save has emptied the list, so a row is put in again. The earlier import was forgotten
  // after the yes, so the count of questions stays at 2.
  host.batchimportdata = rowsOf(1)
  await host.saveBatchImport()
  expect(confirm).toHaveBeenCalledTimes(2)
})

test('records begin as if they were added in the form', async () => {
  const field = (name: string, value: unknown) => ({ field: name, title: '', type: 'string', value })
  // Each field shows one case: `sales` has a value to be translated, `active` is blank and takes
  // the default of its switch, `rate` is taken as it stands, and `memo` is blank and must be left
  // out.
  const host = fakeHost([batchImport], {
    voucherinfo: { voucherno: 'customer', bodys: ['lines'], autocode: false },
    transLateValue: (value) => (value === '@@maker' ? '张伟' : value),
    headitems: { sales: field('sales', '@@maker'), active: field('active', '') },
    inputControls: [{ type: 'switch', field: 'active', options: { defaultValue: '1' } }],
    bodyitems: {
      lines: { type: 'datamodel', dscode: '', items: { rate: field('rate', 0.13), memo: field('memo', '') } },
    },
  })
  host.batchimportdata = rowsOf(1)
  await host.saveBatchImport()
  const { defaults } = vi.mocked(callOperation).mock.lastCall?.[1] ?? {}
  expect(JSON.parse(String(defaults))).toEqual({
    head: { sales: '张伟', active: '1' },
    lines: { rate: 0.13 },
  })
})

test('an upload names the columns whose blank cells begin as in the form', async () => {
  const field = (name: string, value: unknown) => ({ field: name, title: '', type: 'string', value })
  const host = fakeHost([batchImport], {
    voucherinfo: { voucherno: 'order', bodys: ['lines'], autocode: false },
    transLateValue: (value) => value,
    headitems: Object.fromEntries(['day', 'kind', 'paid'].map((name) => [name, field(name, 1)])),
    bodyitems: { lines: { type: 'datamodel', dscode: '', items: { rate: field('rate', 0.13) } } },
  })
  const titles = { day: '日期', kind: '类别', paid: '已付', 'lines.rate': '税率', 'lines.amount': '金额' }
  const columns = Object.entries(titles).map(([name, title]) => ({ field: name, title }))
  // The day is blank in the second record, and the rate in two rows. `paid` is missing only in the
  // second row of the first record, which doesn't count for a head field. The amount has a blank
  // cell but nothing to begin with, and the kind, which no row gives, isn't named either.
  host.afterUpload({
    bsuc: true,
    msg: '',
    result: [
      { link_id: '1', day: '2026/12/31', paid: '1', 'lines.amount': 5 },
      // Of a record of several rows, the first one has its head.
      { link_id: '1', 'lines.amount': 6, 'lines.rate': 0.06 },
      { link_id: '2', paid: '1' },
    ],
    result1: Object.fromEntries(columns.entries()),
  })
  // `afterUpload` doesn't wait for the search for these columns, so the result comes later.
  await vi.waitFor(() => expect(host.begunColumns).toEqual(['日期', '税率']))
})

test('an upload names the day that all records get where no column of the file gives one', async () => {
  const item = (field: string) => ({ field, title: '', type: 'string', value: '2026/12/31' })
  const host = fakeHost([batchImport], {
    voucherinfo: { voucherno: 'entry', bodys: ['lines'], autocode: false },
    transLateValue: (value) => value,
    headitems: { day: item('day'), due: item('due'), memo: item('memo') },
    bodyitems: { lines: { type: 'datamodel', dscode: '', items: { day: item('day') } } },
  })
  const due = { field: 'due', title: '到期日', type: '日期' }
  // Of the four fields, only `day` is named: `due` has a column, the lines don't occur in the
  // file, and `memo` is no date. A column titled 交易日期 changes nothing as long as it isn't pointed
  // at the field.
  host.afterUpload({
    bsuc: true,
    msg: '',
    result: [{ link_id: '1', column_1: '20261205' }],
    result1: { 0: { field: 'column_1', title: '交易日期' }, 1: due },
    result2: [
      due,
      { field: 'day', title: '日期', type: '日期' },
      // The file has no lines.
      { field: 'lines.day', title: '明细.日期', type: '日期' },
      { field: 'memo', title: '摘要', type: '文本' },
    ],
  })
  await vi.waitFor(() => expect(host.begunDates).toEqual(['日期 2026-12-31']))
})

test('nothing is imported while the server has not answered for what records begin with', async () => {
  const refer = {
    defaultValue: 'C1',
    refertype: 'customer',
    referfield: 'code,name',
    retfield: 'customer,name',
  }
  // `referfield` and `retfield` pair up by place: `code` goes to `product` and `unit` to `unit`.
  // So the unit of a new line is known only once the server has answered for `P1`.
  const product = { field: 'product', value: 'P1', brefer: '1', reftype: 'product' }
  const items = {
    product: { ...product, referfield: 'code,unit', retfield: 'product,unit' },
    unit: { field: 'unit', value: '' },
  }
  const host = fakeHost([batchImport, edits, references], {
    voucherinfo: { voucherno: 'order', bodys: ['lines'], autocode: false },
    transLateValue: (value) => value,
    inputControls: [{ type: 'refer', field: 'customer', options: refer }],
    // Of lines that no grid shows.
    bodyitems: { lines: { type: 'datamodel', dscode: '', items } },
  })
  host.data.customer = ''
  host.batchimportdata = rowsOf(1)
  // Counts the saves by their exact name. In `core` the chunk goes out before the start values are
  // awaited, so the number of all calls would not do.
  const imports = () =>
    vi.mocked(callOperation).mock.calls.filter(([name]) => name === 'savebatchimportdata').length
  const silent = vi.spyOn(console, 'error').mockImplementation(() => undefined)
  vi.mocked(callOperation).mockImplementation((name) =>
    name === 'sysdesign_refercheck'
      ? Promise.reject(new TransportError('lost'))
      : Promise.resolve({ bsuc: true, result: [] }),
  )
  host.bodyDefaultsLoaded = host.setBodyDefValue()
  await host.saveBatchImport()
  silent.mockRestore()
  // The start values failed before there was a request to save. The row is still there, so the
  // user can simply try again, as the next lines do.
  expect([imports(), host.pending.lost, host.batchimportdata.length]).toEqual([0, [], 1])
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: [{ code: 'P1', unit: '件' }] })
  await host.saveBatchImport()
  expect(imports()).toBe(1)
  const { defaults } = vi.mocked(callOperation).mock.lastCall?.[1] ?? {}
  expect(JSON.parse(String(defaults))).toMatchObject({ lines: { product: 'P1', unit: '件' } })
})

test('the columns of a file may come as a record', () => {
  const { host } = openHost(0)
  host.afterUpload({
    result1: { memo: { field: 'memo', title: '备注' }, code: { field: 'code', title: '编码' } },
  })
  expect(host.tbconfig.cols.slice(2).map(({ field }) => field)).toEqual(['memo', 'code'])
})

test('uploads up to 30 MiB bring rows, columns and fields', async () => {
  const { host } = openHost(0)
  const file = new File([], 'a.xlsx')
  // The file is empty, so its size is feigned: one byte above 30 × 1024 × 1024 = 31,457,280. The
  // limit itself still passes.
  const size = vi.spyOn(file, 'size', 'get').mockReturnValue(31_457_281)
  await host.uploadFile({ file })
  expect(uploadFile).not.toHaveBeenCalled()

  size.mockReturnValue(31_457_280)
  const refer = { reftype: 'product', refflag: 'r', type: '参照' }
  // `code` and `name` share the flag `r` and so make one reference, whose fields are joined in the
  // order of the columns. The one with `linkkey` gives the key field, and `bnull` of `0` forbids a
  // blank.
  vi.mocked(uploadFile).mockResolvedValue({
    bsuc: true,
    result: rowsOf(1),
    result1: [
      { field: 'code', title: '编码', ...refer, referfield: 'ccode', linkkey: '是', bnull: '0' },
      { field: 'name', title: '名称', refflag: 'r', referfield: 'cname' },
      { field: 'price', title: '单价', type: '数字', digital: 2 },
      { field: 'count', title: '数量', type: '数字', digital: 0 },
    ],
  })
  await host.uploadFile({ file })
  expect(host.batchimportvisible).toBe(true)
  // Skips the table's own two columns and, between `code` and `price`, the one for the name.
  const [, , code, , price, count] = host.tbconfig.cols
  expect(code).toMatchObject({
    allownull: false,
    options: { options: { referfield: 'ccode,cname', retfield: 'code,name', keyfield: 'ccode' } },
  })
  expect([price?.viewformatter, count?.viewformatter]).toEqual(['#,###.00', '#,###'])
})
