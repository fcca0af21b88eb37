// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp, defineComponent, h, nextTick, reactive, type App } from 'vue'
import { afterEach, expect, test, vi } from 'vitest'
import type { GridColumn, TableDescriptor } from '@common/design'
import { toast } from '@/lib/messages'
import { writeSheetFile } from '@/lib/workbook/write-sheet'
import { provideHost } from '@/components/host'
import type { FormHost, Row } from '@/components/host/host'
import { fakeHost } from '@/components/host/testing'
import { ZolvaTable, type Grid, type GridProps } from '.'
import { unreadable } from './core/batch'

// Vitest hoists this above the imports, so the grid's export gets the mock. No workbook is
// written, and the export test reads the rows from the mock's last call.
vi.mock('@/lib/workbook/write-sheet', () => ({ writeSheetFile: vi.fn(async () => undefined) }))

// Only what is in sight is drawn.
Object.defineProperty(HTMLElement.prototype, 'clientWidth', { value: 1366 })
// happy-dom lays nothing out, so heights would be 0. The table's body would then take hardly any
// row to be in sight and would never fill up the rest when idle.
Object.defineProperty(HTMLElement.prototype, 'clientHeight', { value: 600 })

/**
 * Holds the table that `show` mounted last, for the cleanup after the test.
 */
let app: App | undefined
// Unmounting comes before the page is emptied, so that the components can still release their
// elements and timers.
afterEach(() => {
  app?.unmount()
  document.body.innerHTML = ''
})

/**
 * `more` is spread last, so it can replace the label or the visibility as well as add to them.
 */
const col = (field: string, more: GridColumn = {}): GridColumn => ({
  field,
  label: field,
  visible: true,
  ...more,
})
const amount = col('n', { viewtype: 'number', edittype: 'number', editable: true, autosum: 1 })

/**
 * Mounts one table over the body `lines` of a fake host and waits for its first drawing. Tests
 * change data through the returned `rows`, steer the table through `grid`, and compare what is
 * drawn by `texts`.
 */
async function show(config: Partial<TableDescriptor>, rows: Row[], items = {}) {
  const host = fakeHost([], {
    formlock: false,
    vostate: 'edit',
    setCurrentRow: vi.fn(),
    bodydeldata: {},
    narrowedBy: () => '',
  } as Partial<FormHost>)
  // The name `lines` has to agree in four places: here, in `bodyitems`, in `data` and in the
  // table's `datasource`.
  host.voucherinfo.bodys = ['lines']
  host.bodyitems.lines = { type: 'datamodel', dscode: 'lines', items }
  host.data.lines = rows
  // Reactive, so that a test can change the design while the table is shown. `config` comes last
  // and wins over the defaults.
  const table = reactive({ type: 'table', name: 'grid', datasource: 'lines', cols: [], ...config })
  const page = document.body.appendChild(document.createElement('div'))
  // A function, because each render must read `host.data.lines` again: some tests put another list
  // in its place.
  const props = () => ({ config: table, pagetype: 'inner', innerdata: host.data.lines }) as GridProps
  app = createApp(
    defineComponent(() => {
      // What is provided reaches only components below, so the host is given in the setup of a
      // parent of the table.
      provideHost(host)
      return () => h(ZolvaTable, props())
    }),
  )
  app.mount(page)
  await nextTick()
  // The mounted table is found under its `name`, so a `config` with another name would leave
  // `grid` undefined.
  const grid = host.tbrefs.grid as Grid
  // The body keeps a `gap` row above and below the lines, standing for those that aren't drawn.
  // They are no lines of the table.
  const lines = () => [...page.querySelectorAll<HTMLTableRowElement>('tbody tr:not(.gap)')]
  // One text per line with its cells parted by `|`. A cell that is merged away gives `-`, while an
  // empty one gives nothing, so `|x|11|` has an empty first and last cell.
  const texts = () =>
    lines().map(({ cells }) => [...cells].map((cell) => (cell.hidden ? '-' : cell.textContent)).join('|'))
  return { host, grid, page, lines, texts, rows: host.data.lines as Row[] }
}

/**
 * A function, so that each test gets rows of its own: several tests write into them.
 */
const goods = () => [
  { a: 'x', b: 1, n: 5 },
  { a: 'y', b: 1, n: 7 },
  { a: 'x', b: 1, n: 6 },
]

test('groups stand for their rows: they open, sum up and select them, and are no records', async () => {
  // The group of x has the sum 11, for which this formula would return 2. The empty last cell
  // expected below shows that it isn't run for groups.
  const grade = { key: 'f', coltype: 'formula', label: '档', displayFormula: 'return item.n > 10 ? 2 : 1' }
  const cols = [{ coltype: 'selection' }, col('a'), amount, grade]
  const { grid, host, lines, texts, rows } = await show({ cols }, goods())
  // `false` leaves the groups closed, so only their own lines are drawn: 5 + 6 = 11 for x, and 7
  // for y.
  grid.displayByGroup(['a'], false)
  await nextTick()
  expect(texts()).toEqual(['|x|11|', '|y|7|'])
  // The first cell holds the box to tick, so the click goes to the second one.
  lines()[0]?.cells[1]?.click()
  await nextTick()
  expect(texts()).toEqual(['|x|11|', '|x|5|1', '|x|6|1', '|y|7|'])
  // Opening a group must neither make it the current row of the host nor start an edit.
  expect([host.setCurrentRow, grid.editedCell]).toEqual([
    expect.toSatisfy((f) => !f.mock.calls.length),
    undefined,
  ])

  // Ticking the group's box reports its two records, not the line of the group.
  lines()[0]?.querySelector('input')?.click()
  await nextTick()
  expect(grid.reportedRows).toEqual([rows[0], rows[2]])

  // The sum follows once `rowWritten` has told the grid of the change: 5 + 10 = 15.
  Object.assign(rows[2] ?? {}, { n: 10 })
  grid.rowWritten(rows[2] ?? {})
  await nextTick()
  await nextTick()
  expect(texts()[0]).toBe('|x|15|')
  grid.displayByGroup([], false)
  await nextTick()
  expect(texts()).toHaveLength(3)
  expect(grid.linePlace(rows[1] ?? {})).toBeUndefined()
})

test('a sort of groups is by their sums, and leaves the rows of the page as they are', async () => {
  // With two rows to a page, the third row with x and 6 is on the next one. The group of x
  // therefore sums up to 5, not 11.
  const { grid, texts } = await show({ cols: [col('a'), amount], pagesize: 2 }, goods())
  grid.displayByGroup(['a'], false)
  grid.tableSortChange({ prop: 'n', order: 'descending' })
  await nextTick()
  expect(texts()).toEqual(['y|7', 'x|5'])
  // Had the sort reached the rows, y with 7 and x with 6 would now be on the page. The sort must
  // also be gone from `sortlist`.
  grid.displayByGroup([], false)
  await nextTick()
  expect([texts(), grid.sortlist]).toEqual([['x|5', 'y|7'], []])
})

test('ticks outlive a turned page, go on from the last one by Shift, and are told when a filter takes them', async () => {
  const hint = vi.spyOn(toast, 'hint')
  const rows = ['x', 'y', 'x', 'y', 'x'].map((a, n) => ({ a, n }))
  const cols = [{ coltype: 'selection' }, { coltype: 'index' }, col('a'), col('n')]
  const { grid, lines, page, texts } = await show({ cols, pagesize: 2 }, rows)
  // The event is built by hand because `click()` of an element can't carry the Shift key.
  const click = (line: number, shiftKey = false) =>
    lines()
      [line]?.querySelector('input')
      ?.dispatchEvent(new MouseEvent('click', { shiftKey, bubbles: true }))
  // This ticks the second row of the first page, from which the Shift click on the next page goes
  // on.
  click(1)
  grid.toPage(2)
  await nextTick()
  expect(texts()).toEqual(['|3|x|2', '|4|y|3'])
  // The last row of page two is the fourth of all, so the range covers the second to the fourth,
  // across the turn of the page.
  click(1, true)
  await nextTick()
  expect([grid.batchRows(), page.querySelector('.picked')?.textContent]).toEqual([
    rows.slice(1, 4),
    expect.stringContaining('3'),
  ])
  expect(hint).not.toHaveBeenCalled()

  // Of the three ticked rows only the third has x. The other two lose their ticks, and the hint
  // has to give their number.
  grid.selectChange({ type: 'a', value: 'x' })
  await nextTick()
  expect([grid.batchRows(), String(hint.mock.lastCall?.[0])]).toEqual([
    [rows[2]],
    expect.stringContaining('2'),
  ])
  // Without ticks a batch takes all rows that pass the filter, here three, though a page shows
  // only two. The note says that the header filter hides 2 rows.
  grid.clearSelection()
  expect([grid.batchRows().length, grid.partNote]).toEqual([3, '表头筛选隐藏了 2 条'])
})

test('the moments of a day are one group where cells show the day', async () => {
  // Each row counts 1, so a group's sum is the number of its rows: two on the first day in spite
  // of different hours.
  const rows = ['2026/05/01 08:00:00', '2026/05/02 08:00:00', '2026/05/01 17:30:00'].map((d) => ({ d, n: 1 }))
  const { grid, texts } = await show({ cols: [col('d', { viewtype: 'date' }), amount] }, rows)
  grid.displayByGroup(['d'], false)
  await nextTick()
  expect(texts()).toEqual(['2026-05-01|2', '2026-05-02|1'])
})

test('a double click on a row runs its click script once, clicks on two rows run it for both', async () => {
  // As browsers do it.
  addEventListener('click', (event) => vi.stubGlobal('event', event), true)
  // The script counts its own runs in the row that was clicked.
  const rowclick = 'row.clicks = (row.clicks ?? 0) + 1'
  const { lines, rows } = await show({ cols: [col('a')], rowclick }, goods())
  // `detail` is the browser's count of clicks in a series. The second event, with 2, ends a double
  // click on the first row and must not run the script again; the third starts anew on another
  // row.
  for (const [line, detail] of [
    [0, 1],
    [0, 2],
    [1, 1],
  ] as const)
    lines()[line]?.cells[0]?.dispatchEvent(new MouseEvent('click', { bubbles: true, detail }))
  expect(rows.map(({ clicks }) => clicks)).toEqual([1, 1, undefined])
  vi.unstubAllGlobals()
})

test('the row of a group has nothing that acts on a record', async () => {
  const tick = col('b', { editable: true, edittype: 'checkbox', options: { options: { truelabel: 1 } } })
  const buttons = { coltype: 'custom', options: { custom: [{ type: 'button', name: 'go', label: 'go' }] } }
  const cols = [col('a'), tick, col('a', { coltype: 'link' }), buttons]
  const { grid, lines, texts, rows } = await show({ cols, select: 'this.seen.push(row)' }, goods())
  // Expanders are left out because groups do have them. A record has three controls: the box, the
  // link and the button.
  const controls = () => lines().map((line) => line.querySelectorAll('input, button:not(.expander)').length)
  grid.displayByGroup(['a'], true)
  await nextTick()
  expect([controls(), texts()[0]]).toEqual([[0, 3, 3, 0, 3], 'x||x|'])
  // Lines are used again for rows of the other kind.
  grid.toggleRowExpansion(grid.groupedRows[0] ?? {})
  await nextTick()
  expect(controls()).toEqual([0, 0, 3])
  const seen: Row[] = []
  // The script's `this` is the grid, so the list has to be there before the tick. The script runs
  // for each record of the group, and not for the group itself.
  Object.assign(grid, { seen }).tickRow(grid.groupedRows[0] ?? {})
  expect(seen).toEqual([rows[0], rows[2]])
})

test('equal neighbours are one cell, within the rows that belong together', async () => {
  // The last two rows both have p but differ in `b`, by which rows belong together, so they must
  // not merge. The zeros in `n` stay apart although that column merges too.
  const rows = ['p', 'p', 'q', 'p', 'p'].map((a, row) => ({ a, b: row < 4 ? 1 : 2, n: 0 }))
  const merged = (field: string) => col(field, { automerge: 1 })
  const { grid, lines, texts } = await show({ cols: [merged('a'), merged('n')], mergeby: 'b' }, rows)
  expect(texts()).toEqual(['p|0', '-|0', 'q|0', 'p|0', 'p|0'])
  expect(lines()[0]?.cells[0]?.rowSpan).toBe(2)
  // The answer has three forms: the cell that reaches over others has their number, a covered one
  // has 0 and 0, and one that stands alone has none.
  const span = (rowIndex: number) =>
    grid.mergeRowMethod({ row: rows[rowIndex] ?? {}, column: { property: 'a' }, rowIndex })
  expect([0, 1, 2].map(span)).toEqual([{ rowspan: 2, colspan: 1 }, { rowspan: 0, colspan: 0 }, undefined])
  // With another value the covered cell must show itself again, without a call that tells the
  // grid.
  Object.assign(grid.pageData[1] ?? {}, { a: 'other' })
  await nextTick()
  expect(texts()[1]).toBe('other|0')
})

test('a row opens to the text that its designer wrote', async () => {
  const cols = [{ coltype: 'expand', template: '<b>{{ row.a }}</b>' }, col('a')]
  // `rowIndex` counts records only. The opened text is a line too, so the third record is the
  // fourth line, and that one must be red.
  const rowstyle = 'if (rowIndex === 2) return "color:red"'
  const { lines, texts } = await show({ cols, rowstyle }, goods())
  lines()[1]?.querySelector('button')?.click()
  await nextTick()
  // The template's content may come later than the next tick, hence the waiting. The opened line
  // has one cell over both columns, and the second is hidden.
  await vi.waitFor(() => expect(texts()).toEqual(['|x', '|y', 'y|-', '|x']))
  expect(lines()[2]?.cells[0]?.colSpan).toBe(2)
  expect(lines().map(({ style }) => style.color)).toEqual(['', '', '', 'red'])
})

test('rows with rows below them', async () => {
  const tree = [
    { id: 1, a: 'top', kids: [{ id: 2, a: 'below' }] },
    { id: 3, a: 'last' },
  ]
  const config = { cols: [col('a')], istree: 1, bexpand: 1, keyfield: 'id', childrenfield: 'kids' }
  const { grid, texts } = await show(config, tree)
  expect(texts()).toEqual(['top', 'below', 'last'])
  // `false` closes the row whatever its state was; without it the call would toggle.
  grid.toggleRowExpansion(tree[0] ?? {}, false)
  await nextTick()
  expect(texts()).toEqual(['top', 'last'])
})

/**
 * Without `bexpand` the rows start closed, on which the export test below relies.
 */
const branching = { istree: 1, keyfield: 'a', childrenfield: 'kids' }

test('a tree follows children that come and go', async () => {
  const { grid, lines, texts, rows } = await show({ cols: [col('a')], ...branching, bexpand: 1 }, [
    { a: 'top' },
  ])
  // The row had no `kids` when it was drawn, so the tree must notice a property that is new.
  const top = Object.assign(rows[0] ?? {}, { kids: [{ a: 'one' }, { a: 'two' }] })
  await nextTick()
  expect([texts(), lines()[0]?.querySelector('.bare')]).toEqual([['top', 'one', 'two'], null])
  grid.setSelection(top.kids)
  await nextTick()
  // The removed child was selected. It must leave the selection as well as the page, so the one
  // child that is left is all that is reported.
  top.kids.pop()
  await nextTick()
  expect([texts(), grid.reportedRows]).toEqual([['top', 'one'], top.kids])
})

test('export and sum have the decimals of the cells, and closed children stand below their parents', async () => {
  // 1.005 is stored slightly too low, so `toFixed(2)` would give 1.00, while the export must have
  // 1.01. The sum takes only the top rows: 10.5 + 2 = 12.5.
  const tree = [
    { a: 'top', n: 10.5, kids: [{ a: 'below', n: 1.005 }] },
    { a: 'last', n: 2 },
  ]
  const items = { n: { field: 'n', dbtype: '数字', precision: 2 } }
  const { grid, page } = await show({ cols: [col('a'), amount], ...branching }, tree, items)
  expect(page.querySelector('tfoot')?.textContent).toBe('合计12.5')
  await grid.doExport()
  const [part] = vi.mocked(writeSheetFile).mock.lastCall?.[1] ?? []
  expect(part?.rows.join(' ')).toBe('top,10.5 below,1.01 last,2')
})

test('a pivoted grid shows, edits and gives back its body', async () => {
  const cols = [col('a'), col('b'), amount]
  // Each value of `b` becomes a column that holds `n`, and rows with the same `a` become one. The
  // field of such a column joins both names, as in `M1$n`.
  const { grid, page, texts, rows } = await show({ cols, bpivot: 1, pivotcol: 'b', pivotcol1: 'n' }, [
    { id: 1, a: 'x', b: 'M1', n: 5 },
    { id: 2, a: 'x', b: 'M2', n: 1 },
    { id: 3, a: 'y', b: 'M1', n: 2 },
  ])
  expect(texts()).toEqual(['x|5|1', 'y|2|'])
  expect([...page.querySelectorAll('tfoot td')].map((cell) => cell.textContent)).toEqual(['合计', '7', '1'])
  Object.assign(grid.pivotData[0] ?? {}, { M1$n: 9 })
  grid.pivotData.splice(1, 1)
  // Values alone must not take the user's edits away.
  Object.assign(rows[0] ?? {}, { a: 'x' })
  // A new array with the same columns makes whatever depends on the columns run again, without a
  // real change.
  grid.config.cols = [...grid.config.cols]
  await nextTick()
  expect(texts()).toEqual(['x|9|1'])
  // `col2row` turns the pivoted rows back into lines with their old ids. The line of y is missing
  // because its pivoted row was removed.
  expect(grid.col2row('lines', 'id')).toMatchObject([
    { id: 1, b: 'M1', n: 9 },
    { id: 2, b: 'M2', n: 1 },
  ])
  // The body itself is still as it was: `col2row` only returns the edited lines.
  expect(rows).toMatchObject([{ n: 5 }, { n: 1 }, { n: 2 }])

  // Neither does a filter, before which they go into the body.
  const [first] = rows
  grid.doFilter((found: Row[]) => found.filter(({ b }) => b !== 'M2'))
  await nextTick()
  expect(texts()).toEqual(['x|9'])
  // The edit is written into the same row object, which is flagged as changed, and the removed
  // line has left the body.
  expect([rows.length, rows[0] === first, first]).toMatchObject([2, true, { n: 9, sys_zolvaflag: '1' }])
  // A filter that returns nothing hides nothing, so the column M2 comes back from the body.
  grid.doFilter(() => undefined)
  await nextTick()
  expect(texts()).toEqual(['x|9|1'])

  // Pasted lines meet the body by their places: the first changes only `n`, the second nothing,
  // and the third becomes a new line without an id, which brings the column M3.
  await grid.setPaseData({ lines: [{ a: '', b: '', n: '4' }, {}, { a: 'z', b: 'M3', n: '6' }] })
  await nextTick()
  expect(texts()).toEqual(['x|4|1|', 'z|||6'])
  expect(grid.col2row('lines', 'id').map(({ id }) => id)).toEqual([1, 2, undefined])
})

const turning = { cols: [col('a'), col('b'), amount], bpivot: 1, pivotcol: 'b', pivotcol1: 'n' }
const months = () => [
  { id: 1, a: 'x', b: 'M1', n: 5, more: 'p' },
  { id: 2, a: 'y', b: 'M1', n: 2, more: 'q' },
]

test.each<[string, (grid: Grid) => unknown]>([
  ['a filter hides its row', (grid) => grid.doFilter((rows: Row[]) => rows.filter(({ a }) => a !== 'x'))],
  ['the user adds a column', (grid) => grid.config.cols.push(col('more', { useradded: true }))],
  ['something changes that a filter reads', (grid) => Object.assign(grid.parent?.data ?? {}, { least: 1 })],
])('an edit of a pivoted row is saved although %s', async (_when, happen) => {
  // The columns are copied because one case pushes into them, which would lengthen the list that
  // other tests share.
  const { grid, host } = await show({ ...turning, cols: [...turning.cols] }, months())
  const { data } = reactive(host)
  // The filter reads `least` through the reactive host, so changing it in the third case makes the
  // filter run again.
  grid.doFilter((rows: Row[]) => rows.filter(({ n }) => Number(n) > Number(data.least ?? 0)))
  Object.assign(grid.pivotData[0] ?? {}, { M1$n: 9 })
  happen(grid)
  await nextTick()
  expect(grid.col2row('lines', 'id')).toMatchObject([
    { id: 1, n: 9 },
    { id: 2, n: 2 },
  ])
})

test('lines without a value to pivot by have their own columns, and columns end with their record', async () => {
  const { host, grid, texts, rows } = await show(turning, [...months(), { id: 3, a: 'x', b: '', n: 4 }])
  const { data } = reactive(host)
  const heads = () => grid.allColumns.map(({ label }) => label).join('|')
  expect([heads(), ...texts()]).toEqual(['a|未填写|M1', 'x|4|5', 'y||2'])
  // Emptying the same list keeps the pivoted columns, while another list, as below, stands for
  // another record and ends them.
  reactive(rows).splice(0)
  await nextTick()
  expect(heads()).toBe('a|未填写|M1')
  data.lines = []
  await nextTick()
  expect(heads()).toBe('a|b|n')
  // No line has a value to pivot by here, so the plain columns stay.
  data.lines = [{ id: 4, a: 'z', b: '', n: 3 }]
  await nextTick()
  expect([heads(), ...texts()]).toEqual(['a|b|n', 'z||3'])
})

test('pivoted rows whose model has lost a field can neither be written nor come and go', async () => {
  const { grid } = await show(turning, months())
  const open = () => [grid.canWriteCell(grid.pivotData[0] ?? {}, 'M1$n'), grid.canChangeRows()]
  expect(open()).toEqual([true, true])
  grid.config.lacksfields = true
  expect(open()).toEqual([false, false])
})

test('pivoted rows on several pages have one sum', async () => {
  const { grid, page, texts } = await show({ ...turning, pagesize: 1 }, months())
  expect([grid.pageCount, texts()]).toEqual([2, ['x|5']])
  // The sum covers both pages, 5 + 2, though only the first row is drawn.
  expect(page.querySelector('tfoot')?.textContent).toBe('合计7')
})

test('what went into the body can be taken back', async () => {
  const { grid } = await show(turning, months())
  // The second turn goes back to the value that was loaded. It must be compared with the 9 now in
  // the body, or 5 would pass for unchanged and be lost.
  for (const n of [9, 5]) {
    Object.assign(grid.pivotData[0] ?? {}, { M1$n: n })
    // There is no filter that would have the rows made anew.
    grid.doFilter(() => undefined)
  }
  expect(grid.col2row('lines', 'id')).toMatchObject([{ id: 1, n: 5 }, { id: 2 }])
})

test('a body whose column to pivot by is missing keeps its rows', async () => {
  const { grid } = await show({ ...turning, pivotcol: 'c' }, months())
  expect(grid.col2row('lines', 'id')).toHaveLength(2)
})

test('a batch edit writes the cells of pivoted rows, and nothing for a mistyped value', async () => {
  const { grid } = await show(turning, months())
  const saved = () => grid.col2row('lines', 'id').map(({ n }) => n)
  grid.setSelCol(grid.batchEditableColumns[0]?.field ?? '')
  // `unreadable` marks an entry that couldn't be read as a value. The batch must then leave 5 and
  // 2 as they are.
  grid.batcheditinfo.value = unreadable
  await grid.batchEdit()
  expect(saved()).toEqual([5, 2])
  grid.batcheditinfo.value = 4
  await grid.batchEdit()
  expect(saved()).toEqual([4, 4])
})

test('an edited row moves to its group, and a script sums numbers', async () => {
  const rows = goods().map((row) => ({ ...row, n: String(row.n) }))
  // The script has no start value, so with texts it would join them to 576. The expected 18 shows
  // that it gets numbers.
  const customsumevent = 'return values.reduce((sum, value) => sum + value)'
  const { grid, page, texts } = await show({ cols: [col('a'), amount], customsumevent }, rows)
  expect(page.querySelector('tfoot')?.textContent).toBe('合计18')
  grid.displayByGroup(['a'], false)
  await nextTick()
  grid.rowWritten(Object.assign(rows[2] ?? {}, { a: 'y' }))
  await nextTick()
  expect(texts()).toEqual(['x|5', 'y|13'])
  // Both rows with 7 form one group, which shows the value they share and not their sum 14. The
  // script's total is 5 + 7 + 7 = 19.
  grid.rowWritten(Object.assign(rows[2] ?? {}, { n: '7' }))
  grid.displayByGroup(['n'], false)
  await nextTick()
  expect([texts(), page.querySelector('tfoot')?.textContent]).toEqual([['|5', '|7'], '合计19'])
})

test('times of day are compared without their dates, in filters and batch conditions alike', async () => {
  const rows = [{ t: '08:00:00' }, { t: '2020-01-01 10:00:00' }, { t: '11:00' }]
  const { grid } = await show({ cols: [col('t', { viewtype: 'time' })] }, rows)
  // The bound has a later date than the second row. Compared with their dates, 10:00 in 2020 would
  // come before 09:00 in 2026 and be filtered out.
  const bound = '2026/05/05 09:00:00'
  grid.selectChange({ type: 't', coltype: 'time', value1: bound })
  expect(grid.tableData).toEqual(rows.slice(1))
  expect(rows.map(({ t }) => grid.doCompare('time', '>=', t, bound))).toEqual([false, true, true])
})

test('a header filters what is here by values or bounds, and shows what holds', async () => {
  const { grid, page, texts } = await show({ cols: [col('a'), amount] }, goods())
  const open = async (place: number) => {
    page.querySelectorAll<HTMLButtonElement>('th button.filter')[place]?.click()
    return vi.waitFor(() => {
      const form = page.querySelector('form')
      if (!form) throw new Error('The filter is closed')
      return form
    })
  }
  const form = await open(1)
  const [low] = form.querySelectorAll('input')
  if (low) low.value = '6'
  // Setting `value` by code fires no events, so both that a user's typing would cause are sent by
  // hand.
  for (const type of ['input', 'change']) low?.dispatchEvent(new Event(type))
  form.dispatchEvent(new Event('submit'))
  await nextTick()
  expect(texts()).toEqual(['y|7', 'x|6'])
  // The form is opened anew and must show the bound that holds, not start empty.
  expect((await open(1)).querySelector('input')?.value).toBe('6')
  page.querySelector<HTMLButtonElement>('form button[type=button]')?.click()
  await nextTick()
  expect([texts().length, grid.headerFilterKey]).toEqual([3, ''])

  // No row matches, so all three are hidden, and the empty table must say so and offer a button
  // that lifts the filter.
  grid.selectChange({ type: 'a', value: 'nobody' })
  await nextTick()
  expect(page.querySelector('.empty')?.textContent).toContain('表头筛选隐藏了 3 条')
  page.querySelector<HTMLButtonElement>('.empty button')?.click()
  await nextTick()
  expect(texts()).toHaveLength(3)
})
