// @vitest-environment happy-dom
import '@/lib/test-page'
import { effectScope, nextTick, reactive } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { GridColumn, TableDescriptor } from '@common/design'
import { saveFile } from '@/lib/files/save'
import { toast } from '@/lib/messages'
import { writeSheetFile } from '@/lib/workbook/write-sheet'
import { rows } from '@/components/host/rows'
import type { FormHost, Row, RowSource } from '@/components/host/host'
import type { ListOptions, ListResult } from '@/components/host/lists'
import { fakeHost } from '@/components/host/testing'
import { createGrid } from '../create-grid'
import type { GridProps } from '../grid'

vi.mock('@/lib/messages')
vi.mock('@/lib/files/save')
vi.mock('@/lib/workbook/write-sheet', () => ({ writeSheetFile: vi.fn(async () => new Blob()) }))
// Forgets the calls but keeps the implementations: writeSheetFile still answers with a Blob, and
// `lastCall` can't come from an earlier test.
beforeEach(() => vi.clearAllMocks())

const amount: GridColumn = { field: 'n', label: 'n', viewtype: 'number', autosum: 1, sortable: true }
/**
 * Counts from `from` up to but not including `to`: numbered(2, 4) gives the rows with n 2 and 3,
 * keyed '2' and '3'.
 */
const numbered = (from: number, to: number): Row[] =>
  Array.from({ length: to - from }, (_, place) => ({ keyid: String(from + place), n: from + place }))

/** A grid that shows one page of a list of five rows, or all lines of a record. */
function open(
  design: Partial<TableDescriptor> = {},
  type: RowSource['type'] | 'userdef' = 'datalist',
  members = {},
) {
  const isList = type !== 'datamodel'
  // Reactive, as tests change the page size, the page kind or the kind of sums later and the grid
  // has to follow. `design` is spread last, so a case can also take a default away, as with
  // `totalcount: undefined`.
  const config = reactive({
    name: 'grid',
    datasource: 'lines',
    cols: [{ ...amount }],
    pagesize: 2,
    pagetype: isList ? 'remote' : 'inner',
    ...(isList && { totalcount: 5 }),
    ...design,
  }) as TableDescriptor
  // Without an implementation it never calls back, and a grid that waits for its rows would wait
  // forever. Tests that export must give it one first.
  const loadListData = vi.fn<FormHost['loadListData']>()
  // A 'userdef' source has no entry in `bodyitems`. That is what makes wholeList show the query on
  // one page instead of fetching it in parts.
  const host = fakeHost([rows], {
    formlock: false,
    isapproving: false,
    gridControls: [config],
    remotefilter: {},
    transLateValue: (value) => value,
    setReferFieldValues: async () => undefined,
    voucherinfo: { voucherno: '', bodys: isList ? [] : ['lines'], autocode: false },
    bodyitems: type === 'userdef' ? {} : { lines: { type, dscode: 'lines', items: { n: { field: 'n' } } } },
    loadListData,
    narrowedBy: () => '城市: 松澜市',
    ...members,
  } as Partial<FormHost>)
  host.data.lines = numbered(0, isList ? 2 : 5)
  // Read anew at each call, so that it takes the rows the host has now and hands them over under
  // the prop that belongs to the page kind.
  const given = () =>
    config.pagetype === 'remote'
      ? { pagetype: 'remote', griddata: host.data.lines as Row[] }
      : { pagetype: 'inner', innerdata: host.data.lines as Row[] }
  const props = reactive({ config, ...given() }) as GridProps
  const grid = effectScope().run(() => createGrid(props, host))
  if (!grid) throw new Error('no grid')
  host.tbrefs.grid = grid
  // Replaces the rows as a new answer would: first in the host, then in the props. Await it, since
  // the grid's watchers have run only after the tick.
  const send = (sent: Row[]) => {
    host.data.lines = sent
    Object.assign(props, given())
    return nextTick()
  }
  return { grid, host, loadListData, send }
}

const seen = (list: readonly Row[]) => list.map(({ n }) => n)

// The second value, where given, overrides the page kind for sorting. The last case is the
// exception: lines of a record are sorted by the grid even if the design says 'remote'.
test.each([
  ['remote', undefined, 'datalist', 'server'],
  ['remote', 'inner', 'datalist', 'grid'],
  ['remote', undefined, 'userdef', 'server'],
  ['inner', undefined, 'datalist', 'grid'],
  ['inner', 'remote', 'refer', 'server'],
  ['inner', 'remote', 'datamodel', 'grid'],
] as const)('pages of kind %s, sorted %s, of a %s: the %s sorts', (pagetype, sorttype, type, who) => {
  const { grid, loadListData } = open({ pagetype, ...(sorttype && { sorttype }) }, type)
  grid.tableSortChange({ prop: 'n', order: 'descending' })
  const sort = [{ property: 'n', direction: 'desc' }]
  if (who === 'server') expect(loadListData).toHaveBeenCalledWith('grid', { sort, bsearch: '1', start: 1 })
  else expect(loadListData).not.toHaveBeenCalled()
  // The rows start at 0 in rising order and the mock brings no others, so a first value other than
  // 0 means that the grid itself has sorted.
  const isSorted = seen(grid.pageData)[0] !== 0
  expect(isSorted).toBe(who === 'grid')
  expect(grid.partNote).toBe(who === 'grid' && pagetype === 'remote' ? '仅排序本页的 2 条，共 5 条' : '')
})

test('a filter over one page of a list says so, and the sums do too', () => {
  const { grid } = open()
  grid.isPhone = false
  const sums = () => grid.getSummaries({ columns: [{}, { property: 'n' }] })
  expect([grid.partNote, sums()]).toEqual(['', ['本页合计', '1']])
  grid.currentPage = 2
  // Neither 0 nor 1 reaches 7, so both rows of the page are hidden. The pager still counts the
  // whole list: five rows at two a page make three pages.
  grid.selectChange({ type: 'n', coltype: 'number', value1: 7 })
  expect([grid.pageData, grid.emptyText, grid.partNote]).toEqual([
    [],
    '表头筛选隐藏了 2 条',
    '仅筛选本页的 2 条，共 5 条',
  ])
  expect([grid.currentPage, grid.pageCount]).toEqual([2, 3])
  grid.config.summarytype = 'server'
  expect(sums()[1]).toBe('N/A/N/A')
  grid.isPhone = true
  grid.resetChange({ type: 'n' })
  grid.config.summarytype = 'client'
  grid.displayByGroup(['n'], false)
  expect(grid.partNote).toBe('仅分组本页的 2 条，共 5 条')
  // On a phone the label and the sum share one cell. The filter has been reset, so the sum is 0 +
  // 1 again.
  expect(sums()).toEqual(['本页合计 n: 1'])
})

/** Answers as the server does, with as many rows as it is asked for at a time. */
function serve(grid: { config: TableDescriptor }, total: number, most = Infinity) {
  return (_name: string, { start = 1 }: ListOptions = {}, done?: (result?: ListResult) => void) => {
    // The size has to be read during the call, not in the microtask: `load` puts the former page
    // size back as soon as loadListData returns. `most` caps it, so 20,000 rows asked for with a
    // cap of 2 still come in twos.
    const size = Math.min(Number(grid.config.pagesize), most)
    const data = numbered((start - 1) * size, Math.min(start * size, total))
    queueMicrotask(() => done?.({ bsuc: true, data: JSON.stringify({ data, totalCount: total }) }))
  }
}

/**
 * Reads what was last handed to the sheet writer, the first cell of each row across all parts;
 * without a call it gives an empty list.
 */
async function exported(): Promise<unknown[]> {
  const [, parts = []] = vi.mocked(writeSheetFile).mock.lastCall ?? []
  return [...parts].flatMap((part) => part.rows.map(([n]) => n))
}

test('an export has all rows of the list that the filters leave, and leaves the page as it is', async () => {
  const { grid, host, loadListData } = open()
  const kept = { start: 3, where: 'x' }
  host.remotefilter.lines = kept
  // A host may have its own idea of how many rows come at a time.
  loadListData.mockImplementation(serve(grid, 5, 2))
  grid.selectChange({ type: 'n', coltype: 'number', value1: 1 })
  await grid.doExport()
  expect(await exported()).toEqual([1, 2, 3, 4])
  const [head] = vi.mocked(writeSheetFile).mock.lastCall ?? []
  expect(head?.notes?.lines).toEqual(['城市: 松澜市', 'n: >= 1'])
  // Five rows in twos take three answers: 0 and 1, 2 and 3, then 4. The filter drops only the 0
  // and doesn't shorten the loading.
  expect(loadListData).toHaveBeenCalledTimes(3)
  expect([grid.config.pagesize, host.remotefilter.lines, seen(grid.boundRows)]).toEqual([2, kept, [0, 1]])
})

test('paper gets what only the page knows: its formulas, and which rows of all pages its headers leave', async () => {
  const formula = { key: 'f', coltype: 'formula', label: '双倍', displayFormula: 'return item.n * 2' }
  const { grid, loadListData } = open({ cols: [{ coltype: 'index' }, { ...amount }, formula] })
  grid.setFormulaCol()
  loadListData.mockImplementation(serve(grid, 5, 2))
  expect(await grid.rowsForPaper()).toMatchObject({ total: 5, filter: '' })
  grid.selectChange({ type: 'n', coltype: 'number', value1: 3 })
  const { rows = [], ...more } = (await grid.rowsForPaper()) ?? {}
  // Once a header filter is set, `total` counts the rows it leaves, 3 and 4, and no longer the
  // five of the list.
  expect([seen(rows), more]).toEqual([[3, 4], { total: 2, filter: 'n: >= 3' }])
  expect(grid.textsForPaper(formula, rows)).toEqual({ keys: ['3', '4'], texts: ['6', '8'], isNumber: true })
})

test("a query of the designer's own is exported whole too, and then shows the former page", async () => {
  const { grid, loadListData, send } = open({}, 'userdef')
  // Such a query answers without data: its rows arrive through the props, so `done` must wait for
  // `send`. The first call asks for 5 rows from page 1, the second for 2 from page 2, which brings
  // back 2 and 3.
  loadListData.mockImplementation((_name, { start = 1 } = {}, done) => {
    const size = Number(grid.config.pagesize)
    void send(numbered((start - 1) * size, Math.min(start * size, 5))).then(() => done?.({ bsuc: true }))
  })
  grid.currentPage = 2
  await grid.doExport()
  expect([await exported(), seen(grid.boundRows)]).toEqual([
    [0, 1, 2, 3, 4],
    [2, 3],
  ])
})

// A failed answer ends the export without a file or a further warning. No result, or a success
// without rows, falls back to the page on screen and warns that it is only a part.
test.each([
  ['a list that fails', { bsuc: false, msg: 'no' }, 0, 0, {}],
  ['a host that loads no pages', undefined, 1, 1, {}],
  ['a big screen', { bsuc: true }, 1, 1, { pagetype: 'inner', totalcount: undefined, listcount: 5 }],
] as const)('%s never exports a part as the whole', async (_case, result, files, warnings, design) => {
  const { grid, loadListData } = open(design)
  loadListData.mockImplementation((_name, _options, done) => done?.(result))
  await grid.doExport()
  expect(saveFile).toHaveBeenCalledTimes(files)
  expect(vi.mocked(toast.warning).mock.calls.flat()).toEqual(warnings ? ['仅导出本页的 2 条，共 5 条'] : [])
})

test('the grid goes to lines that anybody adds, and no header filter hides them', async () => {
  const { grid, host } = open({}, 'datamodel')
  await host.addRow('grid', 3)
  await nextTick()
  // The first of the three new lines is the sixth, so it stands on page 3 beside the fifth.
  expect([grid.currentPage, grid.pageData.length]).toEqual([3, 2])
  // This filter, set after the lines were added, hides them, as they have no n. The line added
  // next is spared and shows up as undefined beside the 4.
  grid.selectChange({ type: 'n', coltype: 'number', value1: 4 })
  expect(seen(grid.pageData)).toEqual([4])
  await host.addRow('grid', 1)
  await nextTick()
  expect(seen(grid.pageData)).toEqual([4, undefined])

  // Lines that a block fills are sorted when it is whole.
  grid.clearFilter()
  grid.tableSortChange({ prop: 'n', order: 'descending' })
  // While this is above zero the grid stays on page 1. Once it is back at 0, the filled line is
  // sorted in: 4, 3, 2, 1, 0.5, 0 puts it on page 3.
  host.massWrites = 1
  const added = (await host.addRow('grid', 1))?.at(-1)
  await nextTick()
  expect(grid.currentPage).toBe(1)
  Object.assign(added ?? {}, { n: 0.5 })
  grid.rowsVersion++
  host.massWrites = 0
  await nextTick()
  expect(seen(grid.pageData)).toEqual([0.5, 0])
})

test('rows that are sent again are still selected and under the cursor, others are not', async () => {
  const { grid, send } = open({ cols: [{ coltype: 'selection' }, amount] })
  const heard = vi.fn()
  grid.selectionchange1 = heard
  const [, second] = grid.pageData
  grid.toggleRowSelection(second ?? {})
  grid.setCurrentRow(second)
  // Ticking the row may be reported; only calls caused by the rows coming again are to count.
  heard.mockClear()
  // New objects with the same keys but other values: the selection has to follow the key '1',
  // whose n is now 11.
  await send(numbered(0, 2).map((row) => ({ ...row, n: Number(row.n) + 10 })))
  expect([seen(grid.reportedRows), grid.highlightedRow?.n, heard.mock.calls]).toEqual([[11], 11, []])
  await send(numbered(2, 4))
  expect([grid.reportedRows, grid.pageData.some(grid.isHighlighted)]).toEqual([[], false])
})

test.each([
  [
    'its identity',
    { identity: 'line' },
    [{ line: 1 }, { line: 2 }],
    [{ line: 2 }, { line: 3 }],
    [true, false],
  ],
  ['its page', {}, [{}, {}], [{}, {}], [false, false]],
])('a line that reads like others is known by %s', async (_by, source, first, next, ticked) => {
  // All lines share one key and one value, so only `identity` or the place on the page can tell
  // them apart.
  const lines = (list: Row[]) => list.map((row) => ({ ...row, keyid: 'r', n: 1 }))
  const bodyitems = { lines: { type: 'datalist', dscode: 'lines', items: {}, ...source } }
  const { grid, send } = open({ shownpage: 1 }, 'datalist', { bodyitems })
  await send(lines(first))
  grid.toggleRowSelection(grid.pageData[1] ?? {})
  await send(lines(first))
  expect(grid.pageData.map(grid.isSelected)).toEqual([false, true])
  grid.config.shownpage = 2
  await send(lines(next))
  expect(grid.pageData.map(grid.isSelected)).toEqual(ticked)
})

test('the current line is one of the record that is shown', async () => {
  const items = { keyid: { field: 'keyid', iskey: 1 } }
  const bodyitems = { lines: { type: 'datamodel', dscode: 'lines', items } }
  const cols = [{ ...amount }, { field: 'what' }]
  const { grid, host, send } = open({ cols, pagesize: 9 }, 'datamodel', { bodyitems })
  grid.setCurrentRow(grid.pageData[1])
  // Its first save.
  host.data.keyid = 'a'
  await nextTick()
  await send(numbered(0, 5))
  // The record had no key before, so gaining one is not a change of record: the second line stays
  // current, now as the object that was sent.
  expect([grid.highlightedRow?.n, host.currentrow === grid.pageData[1]]).toEqual([1, true])
  ;(host.data.lines as Row[]).splice(1, 1)
  await nextTick()
  expect(host.currentrow).toEqual([])

  // A new line gets its key with the save, and is gone when it is given up.
  const add = async () => {
    ;(host.data.lines as Row[]).push({ what: 'new' })
    await nextTick()
    grid.setCurrentRow(grid.pageData.at(-1))
  }
  await add()
  await send([...numbered(0, 5), { keyid: 'n', what: 'new' }])
  expect(host.currentrow).toMatchObject({ keyid: 'n' })
  // A second line that reads like the saved one, but is missing from the next answer. The row with
  // key 'n' was there before, so it must not be taken for this one.
  await add()
  await send([...numbered(0, 5), { keyid: 'n', what: 'new' }])
  expect(host.currentrow).toEqual([])

  grid.setCurrentRow(grid.pageData[0])
  // The same lines under another record key: equal keys and values must not carry the current line
  // over.
  host.data.keyid = 'b'
  await send(numbered(0, 5))
  expect(host.currentrow).toEqual([])
})
