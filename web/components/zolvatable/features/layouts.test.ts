// @vitest-environment happy-dom
import '@/lib/test-page'
import { effectScope, reactive } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { GridColumn, TableDescriptor } from '@common/design'
import { confirm, toast } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { keepSession } from '@/lib/session'
import type { BodyItem, FormHost, Row, RowSource } from '@/components/host/host'
import { fakeHost } from '@/components/host/testing'
import type { ColumnRecord } from '../core/layout'
import { createGrid } from '../create-grid'

vi.mock('@/lib/messages')
// The rest of the module stays real; callOperation alone is replaced, so tests can see what would
// be sent and choose the answer.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))
// Set once for the whole file: clearing mocks forgets their calls but keeps what they answer.
vi.mocked(confirm).mockResolvedValue(true)

beforeEach(() => {
  vi.clearAllMocks()
  // Tests put other answers in place of this one, and clearing doesn't undo that, so the default
  // is set again before each test.
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true })
})

/**
 * Makes new objects on each call, because a grid changes the columns that it is given; a shared
 * array would carry widths from one test into the next. Keys differ from fields on purpose: layout
 * records name a column by its key, as in 'k1' for field a.
 */
const design = (): GridColumn[] => [
  { key: 'k1', field: 'a', label: 'A', width: 100, visible: true },
  { key: 'k2', field: 'b', label: 'B', width: '50%', visible: true, fixed: 'left' },
  { key: 'k3', field: 'c', label: 'C', visible: false },
]

const own: Partial<ColumnRecord> = { useradded: true, originvisible: true, visible: true }

/**
 * Puts the layout where the page keeps it, under 'key_' and the key of the grid, and opens the
 * grid on it. Loading is not awaited: with the layout at hand, the columns have to be arranged by
 * the time this returns, and callers read them at once.
 */
function open(layout?: Partial<ColumnRecord>[], cols = design(), rows: Row[] = [{ a: 1, b: 2 }]) {
  const host = fakeHost([], { loadListData: vi.fn() as FormHost['loadListData'] })
  host.griddefconfig.key_g = JSON.stringify(layout ?? [])
  const config = reactive({
    type: 'table',
    name: 'grid',
    key: 'g',
    datasource: 'list',
    cols,
  }) as TableDescriptor
  const grid = effectScope().run(() => createGrid({ config, pagetype: 'remote', griddata: rows }, host))
  if (!grid) throw new Error('There is no grid')
  void grid.loadLayout()
  // One text for each drawn column: label, width and fixed side. What is missing leaves its spaces
  // behind, so a column with a label alone reads 'C  '.
  const shown = () => grid.columnTree.map(({ label, width, fixed }) => [label, width, fixed ?? ''].join(' '))
  // Reads the data of the latest call of any operation, so it has to be asked while a save is
  // still the last one.
  const stored = () => {
    const [, params] = vi.mocked(callOperation).mock.lastCall ?? []
    return JSON.parse(String(params?.data)) as ColumnRecord[]
  }
  return { grid, host, shown, stored }
}

test('a stored layout arranges the columns before they are drawn; rows get the fields that it adds', () => {
  // B comes first by its sortindex and loses its fixed side, and A is hidden. The record for k3
  // says visible, but the design hides C, and that wins.
  const { shown, host } = open([
    { field: 'k2', visible: true, fixed: '', width: 70, sortindex: 0 },
    { ...own, field: 'u1', key: 'u1', field1: 'x', label: 'X', width: 90, sortindex: 1 },
    { ...own, field: 'u2', key: 'u2', coltype: 'index', label: 'No', width: 40, sortindex: 2 },
    { field: 'k3', visible: true, sortindex: 3 },
    { field: 'k1', visible: false, width: 10, sortindex: 4 },
  ])
  // What the design hides stays hidden.
  expect(shown()).toEqual(['B 70 ', 'X 90 ', 'No 40 '])
  // The given rows hold a and b but no x, which the column u1 shows, so they have to be loaded
  // again, once.
  expect(host.loadListData).toHaveBeenCalledExactlyOnceWith('grid', { start: 1, bsearch: 0 })
})

test('what the user has left alone follows a later design', async () => {
  const { grid, stored } = open()
  // The first number is the new width, the second the old one. The save runs on after the call
  // returns, hence the wait for its message.
  grid.headerDrag(120, 100, { columnKey: 'k1' })
  await vi.waitFor(() => expect(toast.done).toHaveBeenCalled())
  const [a, b, c] = design()
  const later = [{ ...c, visible: true }, { key: 'k4', label: 'D' }, { ...b, width: 80, fixed: '' }, { ...a }]
  // Dragging stored nothing but the width of k1. So A keeps 120, while the order, the shown C, the
  // new D and the changes to B all come from the later design.
  expect(open(stored(), later).shown()).toEqual(['C  ', 'D  ', 'B 80 ', 'A 120 '])
})

test('a hidden column comes back when something has to be entered there', () => {
  const hidden = [{ field: 'k1', visible: false }]
  const { grid, shown } = open(hidden)
  // Field c is hidden by the design and stays so; a is hidden by the layout and comes back.
  for (const field of ['c', 'a']) grid.showAgain(field)
  expect(shown()).toEqual(['A 100 ', 'B 50% left'])
  // Showing the column again is for the moment: the saved record still hides it.
  expect(grid.userdefcolsaved).toMatchObject(hidden)
})

test('a grid in a portal part has the layout of the part, whatever the form around it keeps by the same key', async () => {
  const [form, part] = ['form', 'part'].map((formid) => fakeHost([], { formid })) as [FormHost, FormHost]
  form.griddefconfig.key_g = JSON.stringify([{ field: 'k1', visible: false }])
  part.griddefconfig.key_g = JSON.stringify([{ field: 'k1', visible: true, width: 70 }])
  const config = { type: 'table', name: 'grid', key: 'g', datasource: 'list', cols: design() }
  // The third argument is the part. Both hosts keep a layout under the same key, and width 70
  // shows that the part's was taken; the save has to name the part's formid too, or it would
  // overwrite the form's layout.
  const grid = effectScope().run(() => createGrid({ config }, form, part))
  await grid?.loadLayout()
  expect(grid?.config.cols[0]).toMatchObject({ visible: true, width: 70 })
  await grid?.saveDefData([])
  expect(callOperation).toHaveBeenCalledWith(
    'saveuserdefcolumndata',
    expect.objectContaining({ gridkey: 'g', formid: 'part' }),
  )
})

test('a grid whose page knows no layout of it asks for its own, once; strangers have none', async () => {
  const open = async (host: FormHost) => {
    const config = { type: 'table', name: 'grid', key: 'g', datasource: 'list', cols: design() }
    const grid = effectScope().run(() => createGrid({ config }, host))
    await grid?.loadLayout()
    return grid?.config.cols[0]?.width
  }
  vi.mocked(callOperation).mockResolvedValue([{ field: 'k1', width: 70 }])
  // Without a session the answer of the server, width 70, is not used and the design's 100 stays.
  // This has to be checked before the session is kept below.
  expect(await open(fakeHost([]))).toBe(100)
  keepSession('chenhai', 'token')
  const host = fakeHost([], { formid: 'page' })
  // The second grid opens after the first has finished, on the same host, and has to find the
  // layout without another request.
  expect([await open(host), await open(host)]).toEqual([70, 70])
  expect(callOperation).toHaveBeenCalledExactlyOnceWith('getuserdefcolumndata', {
    gridkey: 'g',
    formid: 'page',
  })
})

// The data source is written 'Lines' and the list 'lines', which have to match. Without a list the
// fields come from the first row, where zolva_totalcount must not be offered as one.
test.each<[string, Record<string, RowSource>, string[]]>([
  [
    'a list, by its name in either case',
    { lines: { type: 'datalist', dscode: 'l', items: { x: { field: 'x' } as BodyItem } } },
    ['x'],
  ],
  ['a query, by its rows', {}, ['a', 'b']],
])('a column of one’s own can show the fields of %s', (_, bodyitems, fields) => {
  const part = fakeHost([], { bodyitems })
  const config = { type: 'table', name: 'grid', datasource: 'Lines', cols: [] }
  const griddata = [{ a: 1, b: 2, zolva_totalcount: 1 }]
  const grid = effectScope().run(() => createGrid({ config, griddata }, fakeHost([]), part))
  expect(grid?.listfields.map(({ field }) => field)).toEqual(fields)
})

test('what is dragged while the layout is missing stores nothing in its place', async () => {
  const config = { type: 'table', name: 'grid', key: 'g', datasource: 'list', cols: design() }
  const grid = effectScope().run(() => createGrid({ config }, null))
  // Fails the first request alone, which is the one for the layout. The grid then doesn't know
  // what is stored, and saving its own state could wipe out a layout that it has not seen.
  vi.mocked(callOperation).mockRejectedValueOnce(new TransportError('lost'))
  await grid?.loadLayout()
  vi.mocked(callOperation).mockResolvedValue([{ field: 'k1', visible: true, width: 70 }])
  // This first save fetches the missing layout and applies it, width 70, instead of storing
  // anything. With the layout known, the next save goes through.
  await grid?.saveDefData([])
  expect(vi.mocked(callOperation).mock.calls.map(([name]) => name)).not.toContain('saveuserdefcolumndata')
  expect(grid?.config.cols[0]).toMatchObject({ width: 70 })
  await grid?.saveDefData([])
  expect(callOperation).toHaveBeenLastCalledWith('saveuserdefcolumndata', expect.anything())
})

// Covers text that can't be parsed, valid JSON that is no array, and no text at all. In each case
// the columns stay as designed.
test.each(['{', '{"a":1}', ''])('a stored text that is no list (%s) counts as none', (text) => {
  const { grid, host, shown } = open()
  host.griddefconfig.key_g = text
  void grid.loadLayout()
  expect(shown()).toEqual(['A 100 ', 'B 50% left'])
})

test('a column hidden by a layout comes back when it is switched on; a script keeps its say', async () => {
  const { grid, shown } = open([{ field: 'k1', visible: false, width: 100, sortindex: 0 }])
  const [, b] = grid.config.cols
  // Stands for a script that hides B directly in the config, past the dialog and the layout.
  if (b) b.visible = false
  grid.setFieldVisible()
  const entry = grid.colstoset?.find(({ key }) => key === 'k1')
  expect(entry?.visible).toBe(false)
  if (entry) entry.visible = true
  await grid.saveDefCols()
  expect(shown()).toEqual(['A 100 '])
  // A is visible with width 100 again, just as designed, so no record is left. That B is hidden
  // must not be stored as a choice of the user.
  expect(grid.userdefcolsaved).toEqual([])
})

test('dragging a border stores one width and reloads nothing', async () => {
  const { grid, host, shown, stored } = open()
  grid.headerDrag(120, 100, { columnKey: 'k1' })
  await vi.waitFor(() => expect(toast.done).toHaveBeenCalledWith('设置成功'))
  // The record holds the changed width and what identifies the column, nothing that the user left
  // alone.
  expect(stored()).toEqual([{ field: 'k1', key: 'k1', width: 120 }])
  // The server takes no more of it than this.
  expect(vi.mocked(callOperation).mock.lastCall?.[1]).toMatchObject({ resized: 'k1' })
  expect(shown()).toEqual(['A 120 ', 'B 50% left'])
  expect(host.loadListData).not.toHaveBeenCalled()
  await grid.clearDefCols()
  expect(confirm).toHaveBeenCalledWith('确定要清除格式吗', '清除格式')
  expect(shown()).toEqual(['A 100 ', 'B 50% left'])
  // The host's copy has to be emptied as well, since a grid opened later on this page reads its
  // layout from there.
  expect(host.griddefconfig.key_g).toBe('[]')
})

test('hiding all columns stores nothing, and a refused save changes nothing', async () => {
  const { grid, shown } = open()
  grid.setFieldVisible()
  for (const column of grid.colstoset ?? []) column.visible = false
  await grid.saveDefCols()
  expect(toast.failure).toHaveBeenCalledWith('不允许全部隐藏列')
  expect(callOperation).not.toHaveBeenCalled()

  vi.mocked(callOperation).mockResolvedValue({ bsuc: false, msg: 'no <b>' })
  // The dialog is still open after the first refusal, so its entries can be changed and saved
  // again.
  for (const column of grid.colstoset?.slice(0, 1) ?? []) column.visible = true
  await grid.saveDefCols()
  // Text from the server is escaped before it is shown: the opening bracket becomes &lt;.
  expect(toast.failure).toHaveBeenLastCalledWith('no &lt;b>')
  // After a refused save both columns are still drawn and the dialog stays open, so the user's
  // choices aren't lost.
  expect([shown().length, grid.fieldVisible]).toEqual([2, true])
})

test('a column of one’s own is checked, shown after the save, edited and deleted', async () => {
  const { grid, host, shown } = open()
  grid.setFieldVisible()
  grid.addCol()
  const faults = [
    [{}, '请选择显示字段'],
    [{ field: 'a' }, '该列已存在'],
    [{ field: 'x', label: ' ' }, '标题不能为空'],
    [{ label: 'A' }, '标题已存在'],
  ] as const
  // Each step adds to what was typed before, so the checks are met one after the other: the last
  // one fails on the title A alone, since field x was accepted by then.
  for (const [typed, fault] of faults) {
    Object.assign(grid.newcol, typed)
    grid.saveCol()
    expect(toast.warning).toHaveBeenLastCalledWith(fault)
  }
  grid.newcol.label = 'X'
  grid.saveCol()
  // Saving the column puts it into the dialog's list and closes its form; the grid draws it after
  // saveDefCols.
  expect([shown().length, grid.addVisible]).toEqual([2, false])
  await grid.saveDefCols()
  expect(shown()).toEqual(['A 100 ', 'B 50% left', 'X 150 '])
  expect(host.loadListData).toHaveBeenCalledOnce()

  grid.setFieldVisible()
  // Looked up anew each time, because the entries may be replaced when the dialog is opened or
  // saved.
  const entry = () => grid.colstoset?.find(({ label }) => label === 'X') ?? {}
  grid.editCol(entry())
  Object.assign(grid.newcol, { coltype: 'formula', displayFormula: 'return 数据列.A + item.b' })
  grid.saveCol()
  await grid.saveDefCols()
  // The formula reads a by its title A and b by its field: 1 + 2 is 3.
  expect(grid.formulaVal(entry().key, { a: 1, b: 2 })).toBe(3)

  await grid.delCol(entry())
  await grid.saveDefCols()
  expect(shown()).toEqual(['A 100 ', 'B 50% left'])
  // Counts over the whole test: the rows were loaded again for x, but neither the formula nor the
  // deletion needs other rows.
  expect(host.loadListData).toHaveBeenCalledOnce()
})

test('columns without keys and of one title keep their own widths', async () => {
  // With neither a key nor a title of its own, each column can be told apart by its field alone.
  // If the records mixed them up, both would get 150.
  const twins = () => ['a', 'b'].map((field) => ({ field, label: 'T', width: 100, visible: true }))
  const { grid, stored } = open(undefined, twins())
  grid.headerDrag(150, 100, grid.config.cols[0] ?? {})
  await vi.waitFor(() => expect(toast.done).toHaveBeenCalled())
  expect(open(stored(), twins()).shown()).toEqual(['T 150 ', 'T 100 '])
})

test('a column of one’s own names its choices as its data source does', () => {
  // In single quotes the ${ is plain text, not a placeholder that JavaScript fills in.
  const kind = '枚举${"code":"in","name":"Stock in"},{"code":"out","name":"Stock out"}'
  const items = { x: { field: 'x', type: 'string', title: 'X' } as BodyItem }
  const list: RowSource = { type: 'datalist', dscode: 'd', items, items1: { x: kind } }
  const config = { type: 'table', name: 'grid', key: 'g', datasource: 'list', cols: design() }
  const host = fakeHost([], { bodyitems: { list } })
  host.griddefconfig.key_g = JSON.stringify([{ ...own, field: 'u1', key: 'u1', field1: 'x', label: 'X' }])
  const grid = effectScope().run(() => createGrid({ config, griddata: [{ x: 'out' }] }, host))
  void grid?.loadLayout()
  // No column of the design shows x, so the name for 'out' can come only through the user's column
  // u1 and the kind that the list gives for x.
  expect(grid?.cellWords({ x: 'out' }, 'x')).toBe('Stock out')
})

test('columns of one’s own stand in the order that the dialog gives them, at once and later', async () => {
  const { grid, shown, stored } = open(
    ['X', 'Y'].map((label) => ({ ...own, field: label, key: label, field1: label, label, width: 90 })),
  )
  grid.setFieldVisible()
  const [x, y] = ['X', 'Y'].map((label) => grid.colstoset?.find((entry) => entry.label === label) ?? {})
  // Swaps the two entries as the dialog does when one is moved. The objects stay the same and
  // their place in the list changes, which is what the save has to turn into an order.
  grid.colstoset = [
    ...(grid.colstoset?.filter((entry) => entry !== x && entry !== y) ?? []),
    y ?? {},
    x ?? {},
  ]
  await grid.saveDefCols()
  const expected = ['A 100 ', 'B 50% left', 'Y 90 ', 'X 90 ']
  // Checks the order twice: in the open grid, and in a new one that knows just the stored records.
  expect([shown(), open(stored()).shown()]).toEqual([expected, expected])
})

test('a column that its user hides filters, sorts and groups no more', async () => {
  const { grid } = open()
  // No row has this value in a, so the filter would leave the table empty if it outlived its
  // column.
  grid.selectChange({ type: 'a', value: 'nothing' })
  for (const prop of ['a', 'b']) grid.tableSortChange({ prop, order: 'ascending' })
  grid.displayByGroup(['a'], false)
  grid.setFieldVisible()
  Object.assign(grid.colstoset?.[0] ?? {}, { visible: false })
  await grid.saveDefCols()
  expect(grid.tableData).toHaveLength(1)
  // Grouping by a ends and its sorting goes, while the sorting by b, which is still shown, stays.
  expect([grid.isGrouped, grid.sortlist]).toEqual([false, [{ property: 'b', direction: 'asc' }]])
})
