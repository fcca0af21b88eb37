// @vitest-environment happy-dom
import '@/lib/test-page'
import { effectScope, nextTick, reactive } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { GridColumn, TableDescriptor } from '@common/design'
import { toast } from '@/lib/messages'
import { toasts } from '@/lib/testing'
import type { Row } from '@/components/host'
import { rows } from '@/components/host/rows'
import { fakeHost } from '@/components/host/testing'
import type { Widget } from '@/components/widgets/widget'
import { callOperation } from '@/lib/request/operation'
import { copiedCells } from '../core/clipboard-block'
import { createGrid } from '../create-grid'
import type { Grid } from '../grid'
import { dataSetRows } from '../tableview/data-set-rows'

// Messages are mocked as a whole, so tests read warnings from the calls of `toast.warning` or from
// `toasts()`.
vi.mock('@/lib/messages')
// The rest of the module stays real, so replies still pass through its own checks. `callOperation`
// gives undefined until a test sets an answer.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))
// Several tests demand exactly one warning, or none. That holds only if the calls of earlier tests
// are forgotten.
beforeEach(() => vi.clearAllMocks())

/**
 * `more` is spread last, so a test can replace even `edittype`.
 */
const editable = (field: string, more: Partial<GridColumn> = {}): GridColumn => ({
  field,
  editable: 1,
  edittype: 'text',
  ...more,
})
/**
 * Pasted blocks count on this order: from `a` on, the second text of a line falls on `fixed`,
 * which isn't editable, the third on `n` and the fourth on `d`.
 */
const cols = [
  editable('a', { sortable: true }),
  { field: 'fixed' },
  editable('n', { edittype: 'number', viewtype: 'number', viewformatter: '#,###.00' }),
  editable('d', { edittype: 'date', viewtype: 'date' }),
]

/**
 * Opens a grid without drawing it. `design` replaces parts of the table's settings, `members`
 * those of the host, so a test names only what differs.
 */
function open(stored: Row[], design: Partial<TableDescriptor> = {}, members: object = {}) {
  const config = { name: 'grid', datasource: 'lines', cols, ...design } as TableDescriptor
  const items = Object.fromEntries(['a', 'fixed', 'n', 'd'].map((field) => [field, { field }]))
  const host = fakeHost([rows], {
    formlock: false,
    isapproving: false,
    gridControls: [config],
    transLateValue: (value) => value,
    setReferFieldValues: async () => undefined,
    voucherinfo: { voucherno: 'order', bodys: ['lines'], autocode: false },
    bodyitems: { lines: { type: 'datamodel', dscode: 'order', items } },
    ...members,
  })
  host.data.lines = stored
  // The array is read back from the host, as for `lines` below, so the tests look at the same rows
  // the grid writes into.
  const props = reactive({ config, pagetype: 'inner', innerdata: host.data.lines as Row[] })
  // No component is mounted; the scope holds the effects that the grid sets up.
  const grid = effectScope().run(() => createGrid(props, host))
  if (!grid) throw new Error('no grid')
  // Places count in the order of the page, which differs from `lines` once the grid is sorted. The
  // row is looked up at each call, so the same place can give another row later.
  const row = (place: number) => grid.pageData[place] ?? {}
  return { grid, row, lines: host.data.lines as Row[] }
}

const letters = (...texts: string[]): Row[] => texts.map((a) => ({ a, n: 1, fixed: 'x' }))

test('a block goes down and right from its cell, past boxes and numbers of rows, into new rows at the end', async () => {
  const [first, ...others] = cols
  const marks = [{ coltype: 'selection' }, { coltype: 'index' }]
  const { grid, row, lines } = open(letters('1', '2'), {
    cols: [...marks, { ...first, fixed: 'left' }, ...others],
  })
  // The block starts in the second of two rows, so its three lines need two new ones, four in all.
  // "no" falls on `fixed`, which keeps its "x", and "beyond" has no column left.
  await grid.pasteBlock(row(1), 'a', [
    ['p', 'no', '1,234.5', '2024-5-1', 'beyond'],
    ['', '', '', ''],
    ['q', 'no', 'abc', 'never'],
  ])
  // The empty line of the block still takes up a row, but that row isn't flagged as changed. "abc"
  // is no number and leaves null, "never" is no date and leaves an empty text.
  expect(lines).toMatchObject([
    { a: '1' },
    { a: 'p', fixed: 'x', n: 1234.5, d: '2024/05/01', sys_zolvaflag: '1' },
    { sys_zolvaflag: '' },
    { a: 'q', n: null, d: '' },
  ])
  expect(lines).toHaveLength(4)
  // One message names both texts, rather than one message for each cell.
  expect(toast.warning).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('abc、never'), 6000)
})

test('merged cells of a sheet hold for each of their lines, and an amount is counted once', async () => {
  // The plain text has a merged value in its first line only; how far it reaches is told by the
  // rowspans of the HTML. "p" spans two lines, 30 and the date all three.
  const sheet: Record<string, string> = {
    'text/plain': 'p\t\t30\t2024-5-1\r\n\t\t\t\r\nq\t\t\t\r\n',
    'text/html': `<table>
      <tr><td rowspan=2>p</td><td></td><td rowspan=3>30</td><td rowspan=3>2024-5-1</td></tr>
      <tr><td></td></tr>
      <tr><td>q</td><td></td></tr>
    </table>`,
  }
  const { grid, row, lines } = open(letters('1'))
  const copied = copiedCells({ getData: (type: string) => sheet[type] ?? '' } as DataTransfer)
  await grid.pasteBlock(row(0), 'a', copied)
  // Texts and dates are repeated, but the amount becomes 30, 0, 0, so the column still adds up to
  // 30. Repeating it would make 90.
  expect(lines.map(({ a, n, d }) => [a, n, d])).toEqual([
    ['p', 30, '2024/05/01'],
    ['p', 0, '2024/05/01'],
    ['q', 0, '2024/05/01'],
  ])
})

test('quantities beside their codes are named where their column takes none, and amounts that it shows anyway are not', async () => {
  const { grid, row } = open([
    { a: '1', fixed: 'x' },
    { a: '2', fixed: 1200 },
  ])
  // The second text of each line falls on `fixed`. The first row shows "x" there, so 5 would be
  // lost unnoticed; the second holds 1200, which is what "1,200" says.
  await grid.pasteBlock(row(0), 'a', [
    ['p', '5'],
    ['q', '1,200'],
  ])
  // The pattern ends right after the 5, so it also fails if 1,200 is named behind it.
  expect(toast.warning).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/没有录入: 5$/), 6000)
})

test('what people enter while a block is being pasted stays', async () => {
  const { grid, row } = open(letters('1', '2', '3'))
  // Runs while the block is still being written: once the first row changes, 125 is typed into the
  // second. That write changes another row than the first, so it doesn't start itself again.
  grid.cellvaluechanged = async (changed) => {
    if (changed === row(0)) await grid.write(row(1), cols[2] as GridColumn, '125', 'typed')
  }
  await grid.pasteBlock(row(0), 'a', [
    ['p', '', '7'],
    ['q', '', '8'],
    ['r', '', '9'],
  ])
  // Only the typed cell is spared. The same row still takes its "q", and the block goes on with
  // the third row.
  expect([0, 1, 2].map((place) => [row(place).a, row(place).n])).toEqual([
    ['p', 7],
    ['q', 125],
    ['r', 9],
  ])
})

test('of two blocks that are pasted over each other the later one stays', async () => {
  const { grid, row } = open(letters('1', '2', '3'))
  const paste = (...texts: string[]) =>
    grid.pasteBlock(
      row(0),
      'a',
      texts.map((text) => [text]),
    )
  let later: Promise<void> | undefined
  // `??=` starts the second block at the first change and keeps its promise, so later changes
  // don't start another. `void` returns nothing to the grid, so the first block isn't made to wait
  // for the second.
  grid.cellvaluechanged = () => void (later ??= paste('x', 'y', 'z'))
  await paste('p', 'q', 'r')
  // The first block doesn't wait for the second, so the test has to before it looks at the rows.
  await later
  expect([0, 1, 2].map((place) => row(place).a)).toEqual(['x', 'y', 'z'])
})

test.each([
  ['n', '¥1,200.5', 1200.5],
  ['n', '-$3', -3],
  ['n', '12 kg', 12],
  ['n', '1.5万', null],
  ['n', '1,23', null],
  ['n', 'Infinity', null],
  ['d', '2026年5月2日', '2026/05/02'],
])('%s takes what a spreadsheet shows as %s', async (field, text, stored) => {
  const { grid, row, lines } = open(letters('1'))
  // A currency sign or a unit such as kg is dropped, but 万 multiplies by 10,000: taking "1.5万" as
  // 1.5 would be wrong, so the cell becomes null. So it does for "1,23", whose comma separates no
  // thousands. The 1 that the row held before doesn't stay.
  await grid.pasteBlock(row(0), field, [[text]])
  expect(lines[0]?.[field]).toBe(stored)
})

test('a dash in a block of numbers, dates, choices or references is none of them, and no slip', async () => {
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: true, result: [] })
  // `settings`, `choices` and `products` are declared further down. That works in here because the
  // callback runs after the whole module has been evaluated; a table given to `test.each` up here
  // couldn't use them.
  const level = editable('level', { edittype: 'select', ...settings(choices) })
  const code = editable('x', { edittype: 'refer', ...settings(products) })
  const { grid, row, lines } = open(letters('1'), { cols: [...cols, level, code] })
  // A plain hyphen, one between spaces and an en dash all count. The "x" matches what `fixed`
  // shows, so it causes no warning either.
  await grid.pasteBlock(row(0), 'a', [['-', 'x', ' - ', '–', '-', '-']])
  // Only the text column keeps the dash, as a text like any other.
  expect(lines).toMatchObject([{ a: '-', n: null, level: '', x: '' }])
  expect(lines[0]?.d ?? '').toBe('')
  expect(toast.warning).not.toHaveBeenCalled()
})

test('the dates of a block tell together which number is the month', async () => {
  const { grid, row, lines } = open(letters('1', '2'))
  // There is no month 13, so the second date puts the month first, and 1/12 is read as 12 January
  // with it.
  await grid.pasteBlock(row(0), 'd', [['1/12/2026'], ['1/13/2026']])
  expect(lines).toMatchObject([{ d: '2026/01/12' }, { d: '2026/01/13' }])
  expect(toast.warning).not.toHaveBeenCalled()
  // Both dates can be read either way here, so neither is guessed: both cells are emptied, and one
  // message gives the first date as its example.
  await grid.pasteBlock(row(0), 'd', [['1/12/2026'], ['1/11/2026']])
  expect(lines).toMatchObject([{ d: '' }, { d: '' }])
  expect(toast.warning).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/年份.*1\/12\/2026/), 6000)
})

test('sums follow what a script writes into rows that are not drawn', () => {
  const { grid, row } = open(letters('1', '2'), { cols: [{ field: 'n', viewtype: 'number', autosum: 1 }] })
  grid.isPhone = false
  const sum = () => grid.getSummaries({ columns: [{ property: 'n' }] })
  expect(sum()).toEqual(['2'])
  // Assigned straight to the row, past every method of the grid. The sum must go from 1 + 1 = 2 to
  // 1 + 5 = 6 all the same.
  row(1).n = 5
  expect(sum()).toEqual(['6'])
})

test('sorted rows hold their places until the whole block is written', async () => {
  const { grid, row, lines } = open(letters('c', 'b', 'a'))
  // The page now shows a, b, c while `lines` stays c, b, a. So "z" belongs to the last line and
  // "x" to the first.
  grid.tableSortChange({ prop: 'a', order: 'ascending' })
  // If the page were sorted anew after the first value, it would read b, c, z: "y" would then
  // replace "c", "x" would replace "z", and "b" would be left over.
  await grid.pasteBlock(row(0), 'a', [['z'], ['y'], ['x']])
  expect(lines.map(({ a }) => a)).toEqual(['x', 'y', 'z'])
  expect(grid.pageData.map(({ a }) => a)).toEqual(['x', 'y', 'z'])
})

test('a block adds rows to a table view, which belong to no record', async () => {
  const config = { name: 'view', datasource: 'goods', cols } as TableDescriptor
  const list = reactive(letters('1'))
  // The rows come from this keeper and not from the host's record. So the block can grow the list
  // from one row to three although the host is locked.
  const rowkeeper = dataSetRows({ config, rows: list } as unknown as Widget)
  const host = fakeHost([rows], { formlock: true, isapproving: false, gridControls: [] })
  const grid = effectScope().run(() =>
    createGrid({ config, pagetype: 'inner', innerdata: list, rowkeeper }, host),
  )
  await grid?.pasteBlock(list[0] ?? {}, 'a', [['p'], ['q'], ['r']])
  expect(list.map(({ a }) => a)).toEqual(['p', 'q', 'r'])
})

test('a script can stop a block, and a locked record takes nothing', async () => {
  // The script is asked before existing rows too. The first call counts to 1 and lets "p" through,
  // the second counts to 2 and ends the block, so the second row keeps its "2".
  const scripted = open(letters('1', '2'), { beforeaddrow: 'return ++this.asked < 2' })
  Object.assign(scripted.grid, { asked: 0 })
  await scripted.grid.pasteBlock(scripted.row(0), 'a', [['p'], ['q']])
  expect(scripted.lines.map(({ a }) => a)).toEqual(['p', '2'])

  // Here the rows do belong to the record, so its lock holds for the existing row as well as for
  // new ones.
  const locked = open(letters('1'), {}, { formlock: true })
  await locked.grid.pasteBlock(locked.row(0), 'a', [['p'], ['q']])
  expect(locked.lines).toMatchObject([{ a: '1' }])
  expect(toast.warning).toHaveBeenCalledWith('不能增行，多出的内容没有粘贴')
})

test.each([
  ['fill with Caps Lock', 'S', 'E', true],
  ['fill on a Cyrillic keyboard', 'ы', 'у', true],
  ['write where Alt makes letters of them', 'ś', 'ę', false],
  ['write signs and accents', 'ß', 'Dead', false],
])('the keys that fill %s', async (_, start, end, fills) => {
  const { grid, row, lines } = open(letters('1', '2'))
  // `code` names the place of the key and `key` what it writes. Caps Lock and a Cyrillic layout
  // change `key` although no character was meant; with "ś" or "ß" Alt has made a character that
  // somebody wants to type.
  const events = [
    { key: start, code: 'KeyS' },
    { key: end, code: 'KeyE' },
  ].map((key) => new KeyboardEvent('keydown', { ...key, altKey: true, cancelable: true }))
  // Each key acts on the cell that is open at that moment: the first marks the value of the upper
  // row, the second fills down to the lower one. So they have to run one after the other.
  for (const [place, event] of events.entries()) {
    grid.setCellEditable(row(place), 'a')
    await grid.quickKey(event)
  }
  expect(lines.map(({ a }) => a)).toEqual(['1', fills ? '1' : '2'])
  // A key that fills must not reach the browser as well, and one that writes a character has to.
  // The events are made `cancelable`, or `defaultPrevented` would stay false in both cases.
  expect(events.map(({ defaultPrevented }) => defaultPrevented)).toEqual([fills, fills])
})

test('a marked value fills the rows below it, wherever the mark is meanwhile', async () => {
  const { grid, row, lines } = open(letters('3', '1', '2', '4'), { valuechanged: 'row.seen = value' })
  const press = (place: number, key: string) => {
    grid.setCellEditable(row(place), 'a')
    return grid.quickKey(new KeyboardEvent('keydown', { key, altKey: true }))
  }
  await press(0, 's')
  grid.commitCell()
  // The marked "3" moves from the first place to the third, as the page now shows 1, 2, 3, 4.
  grid.tableSortChange({ prop: 'a', order: 'ascending' })
  await nextTick()
  // The first place is above the marked row now, so there is nothing to fill: no cell changes, and
  // one warning says so.
  await press(0, 'e')
  expect(lines.map(({ a }) => a)).toEqual(['3', '1', '2', '4'])
  expect(toast.warning).toHaveBeenCalledOnce()
  // From the third place down to the fourth only the "4" is left to fill. A mark kept as place 0
  // would have overwritten "2" and "3" too. The script leaves `seen` in the filled row alone.
  await press(3, 'e')
  expect(lines.map(({ a, seen }) => [a, seen])).toEqual([
    ['3', undefined],
    ['1', undefined],
    ['2', undefined],
    ['3', '3'],
  ])
})

test('what was entered is taken back as a whole, without what others have written since', async () => {
  const valuechanged = 'row.seen = value; row.n = 5'
  const { grid, row, lines } = open(letters('1', '2', '3'), { valuechanged })
  // Each row is copied by spreading first, since `structuredClone` throws on a reactive proxy.
  const before = structuredClone(lines.map((line) => ({ ...line })))
  await grid.pasteBlock(row(0), 'a', [['x'], ['y']])
  await grid.write(row(2), cols[0] ?? {}, 'z', 'typed')
  // Takes back the "z" only. The next call takes back both rows of the block at once, with the
  // `seen` and `n` that the script wrote for them.
  await grid.undoEntry()
  // Written after the block and by nobody's entry, so it must outlast the undo. It also keeps the
  // first row flagged as changed, while the other rows equal their copies in full.
  row(0).fixed = 'new'
  await grid.undoEntry()
  const [first, ...others] = lines
  expect([{ ...first, fixed: 'x', sys_zolvaflag: undefined }, ...others]).toEqual(before)
  expect(first).toMatchObject({ fixed: 'new', sys_zolvaflag: '1' })
})

test('a quantity that is taken back alone takes its sum along, and leaves what is still being looked up', async () => {
  const number = (field: string, more = {}) =>
    editable(field, { edittype: 'number', viewtype: 'number', ...more })
  const cols = [number('n'), number('price'), number('sum', { formula: '{n}*{price}' }), editable('a')]
  let answer = (): void => undefined
  // The promise for a code ends only when the test calls `answer`, which writes the name. That
  // keeps a look-up open for as long as the test needs it.
  const cellvaluechanged = (row: Row, field: string) =>
    field === 'a' && row.a
      ? new Promise<void>((done) => (answer = () => done(void (row.name = 'found'))))
      : undefined
  const { grid, row, lines } = open([{ n: 1, price: 10, sum: 10, name: '' }], { cols })
  Object.assign(grid, { cellvaluechanged })
  const write = (place: number, value: unknown) => grid.write(row(0), cols[place] ?? {}, value, 'typed')
  await write(0, 2)
  // Only a script has written there since.
  row(0).price = 20
  // `sum` was 10 before the entry, but it is worked out anew and not put back: 1 * 20 = 20, with
  // the price that has changed since.
  await grid.undoEntry({ row: row(0), field: 'n' })
  expect(lines).toMatchObject([{ n: 1, price: 20, sum: 20 }])
  const asked = write(3, 'code')
  await write(0, 3)
  // Not awaited before `answer()`, so the undo begins while the code is still being looked up. It
  // must take back the 3 and leave the code and the name that arrives for it.
  const undone = grid.undoEntry()
  answer()
  await Promise.all([asked, undone])
  expect(lines).toMatchObject([{ a: 'code', name: 'found', n: 1, sum: 20 }])
})

test('a price that a code has brought goes with it, also after another one was entered and taken back', async () => {
  const { grid, row, lines } = open([{ a: 'old', n: 260 }])
  // Entering a code also sets `n` to 380, so one entry changes two cells.
  const cellvaluechanged = (line: Row, field: string) => void (field === 'a' && (line.n = 380))
  Object.assign(grid, { cellvaluechanged })
  await grid.write(row(0), cols[0] ?? {}, 'new', 'typed')
  await grid.write(row(0), cols[2] ?? {}, 350, 'typed')
  // Nothing may change here: 350 was entered later, over the 380 that the code brought.
  await grid.undoEntry({ row: row(0), field: 'a' })
  expect(lines).toMatchObject([{ a: 'new', n: 350 }])
  // Without a cell the latest entry goes first. So 350 gives way to 380, and only the next call
  // takes back the code, which brings back 260 along with "old".
  await grid.undoEntry()
  expect(lines).toMatchObject([{ a: 'new', n: 380 }])
  await grid.undoEntry()
  expect(lines).toMatchObject([{ a: 'old', n: 260 }])
})

test('behind a removed row nothing is taken back', async () => {
  const { grid, row, lines } = open(letters('1', '2'))
  await grid.write(row(0), cols[0] ?? {}, 'x', 'typed')
  // The row that goes is not the one that was written, and still the "x" can't be taken back. It
  // is removed from the array directly, so the tick gives the grid's effects time to run.
  lines.pop()
  await nextTick()
  await grid.undoEntry()
  expect(lines).toMatchObject([{ a: 'x' }])
})

test('a batch edit changes the rows that satisfy its conditions', async () => {
  const days: Row[] = [
    { d: '2024-05-01', n: 10 },
    { d: '2024/05/01', n: '' },
    { d: '2024/05/01', n: 12 },
    { n: 20 },
  ]
  const { grid, lines } = open(days, { batcheditevent: 'this.old = oldrows' })
  await grid.batchEdit()
  expect(toast.warning).toHaveBeenLastCalledWith('请选择修改字段')
  grid.openBatch()
  grid.setSelCol('a')
  grid.batcheditinfo.value = 'new'
  // All conditions have to hold. "2024-05-01" equals "2024/05/01", an empty number is not at least
  // 10, and the last row has no date. The third condition has neither field nor value and is
  // skipped.
  grid.batcheditinfo.filter = [
    { field: 'd', compare: '=', value: '2024/05/01' },
    { field: 'n', compare: '>=', value: 10 },
    { field: '', compare: '=', value: '' },
  ]
  await grid.batchEdit()
  expect(lines.map(({ a }) => a)).toEqual(['new', undefined, 'new', undefined])
  // The script gets the rows as they were before the edit, so the first has no `a` yet.
  expect(Reflect.get(grid, 'old')).toMatchObject([{ n: 10 }, { n: 12 }])
  expect(Reflect.get(grid, 'old')[0]).not.toHaveProperty('a')
  expect([grid.editVisible, toasts().at(-1)]).toEqual([false, ['done', '批改成功']])
})

/**
 * The settings of a column's input lie one level down, under `options.options`.
 */
const settings = (options: object) => ({ options: { options } })
const choice = (label: string, value: string) => ({ label, value })
const results = { options: [choice('合格', 'ok'), choice('不合格', 'ng')] }
/**
 * "拍 照" has a space inside, so splitting a text at its spaces would tear this caption apart.
 */
const flags = { options: [choice('复检', '1'), choice('留样', '2'), choice('拍 照', '3')], multiple: true }

/** The rows hold "ok", "ng" and nothing; a tick, none and nothing; "1,2", "1" and "2". */
test.each<[string, string, unknown, number[]]>([
  ['result', '=', '合格', [0]],
  ['result', '!=', '不合格', [0, 2]],
  ['result', '!=', 'ng', [0, 2]],
  ['passed', '=', '是', [0]],
  ['passed', '!=', '是', [1, 2]],
  ['flags', '=', '复检', [0, 1]],
  ['flags', '!=', '复检', [2]],
  ['flags', '=', '留样、复检', [0]],
  ['n', '>=', '1,000', [1]],
  ['d', '=', '2024年5月1日', [0]],
  ['at', '=', '2024-5-1', [0]],
])('a batch edit reads %s %s %s by its column', async (field, compare, value, expected) => {
  // Conditions take captions as well as codes, and "!=" also fits a row whose cell is empty. With
  // several choices "=" means that the cell holds all those named, in whatever order: "留样、复检" fits
  // "1,2". A day fits any time on it.
  const cols = [
    editable('a'),
    editable('result', { edittype: 'select', ...settings(results) }),
    editable('passed', { edittype: 'checkbox', ...settings({ truelabel: '1', falselabel: '0' }) }),
    editable('flags', { edittype: 'select', ...settings(flags) }),
    editable('n', { edittype: 'number', ...settings({ max: 5 }) }),
    editable('d', { edittype: 'date', viewtype: 'date' }),
    editable('at', { edittype: 'datetime', viewtype: 'datetime' }),
  ]
  const { grid, lines } = open(
    [
      { result: 'ok', passed: 1, flags: '1,2', n: 1, d: '2024-05-01', at: '2024-05-01 08:05:00' },
      { result: 'ng', passed: '0', flags: '1', n: 1000 },
      { flags: '2' },
    ],
    { cols },
  )
  Object.assign(grid.batcheditinfo, { field: 'a', value: 'x', filter: [{ field, compare, value }] })
  await grid.batchEdit()
  // The edit writes "x" into `a`, so the rows with an "x" are those that met the condition.
  expect(lines.flatMap(({ a }, place) => (a === 'x' ? place : []))).toEqual(expected)
})

test('a text column takes nothing but choices where its field holds several of them', async () => {
  const items = { x: { field: 'x', type: 'list' } }
  const cols = [
    editable('x', { enumarr: flags.options.map(({ label, value }) => ({ name: label, code: value })) }),
  ]
  const bodyitems = { lines: { type: 'datamodel' as const, dscode: 'order', items } }
  const { grid, row, lines } = open([{ x: '1' }, { x: '2' }], { cols }, { bodyitems })
  // Must come before the block: it turns the text column into a choice of several, as its field is
  // a list. Without it the captions wouldn't become "1,2".
  await grid.loadChoices()
  await grid.pasteBlock(row(0), 'x', [['复检、留样'], ['没有']])
  expect(lines.map(({ x }) => x)).toEqual(['1,2', ''])
})

test('several picked choices are taken as they are, with what the cell held before', async () => {
  const options = ['红', '黄、绿', '蓝 1'].map((value) => choice(value, value))
  const column = (more = {}) =>
    editable('a', { edittype: 'select', ...settings({ options, multiple: 1, ...more }) })
  const { grid, row, lines } = open([{ a: '旧' }])
  // An array comes from the picker and isn't split, so "黄、绿" stays one choice despite its
  // separator. "旧" is no choice, but it stays because the cell held it before.
  await grid.write(row(0), column(), ['旧', '黄、绿', '红'], 'typed')
  expect(lines[0]?.a).toBe('旧,黄、绿,红')
  // With `bcreate` a value that is no choice is taken too, even one with a space inside.
  await grid.write(row(0), column({ bcreate: 1 }), ['旧', 'New York', '红,蓝 1'], 'typed')
  expect(lines[0]?.a).toBe('旧,New York,红,蓝 1')
  await grid.write(row(0), column(), [], 'typed')
  expect(lines[0]?.a).toBe('')
})

test.each([
  ['fits no row', 'a', '没有符合条件的行'],
  ['names no field', '', '请选择条件的字段'],
])('a batch edit whose condition %s changes nothing and says so', async (_, field, text) => {
  const { grid, lines } = open(letters('1'))
  const filter = [{ field, compare: '=', value: '2' }]
  Object.assign(grid.batcheditinfo, { field: 'a', value: 'x', filter })
  await grid.batchEdit()
  // The whole list of messages is compared, so a second one or a message of success would fail as
  // well.
  expect([lines[0]?.a, toasts()]).toEqual(['1', [['warning', text]]])
})

test('lines count once something was entered, until all of it is deleted again', async () => {
  const cols = [editable('a'), editable('n', { edittype: 'number', viewtype: 'number', autosum: 1 })]
  const items = { a: { field: 'a' }, n: { field: 'n', dbtype: '数字', value: '1' } }
  const bodyitems = { lines: { type: 'datamodel' as const, dscode: 'order', items } }
  const { grid, row, lines } = open([], { cols }, { bodyitems })
  await grid.parent?.addRow?.('grid', 4)
  grid.isPhone = false
  const sums = () => [grid.getSummaries({ columns: [{ property: 'n' }] })[0], grid.doSum(lines, 'n')]
  // Though the model gives `n` the value "1", four untouched lines add up to 0 and not to 4.
  expect(sums()).toEqual(['0', 0])
  await grid.write(row(0), cols[1] as GridColumn, '3', 'typed')
  // The second line gets a text and loses it again, and the entries of the fourth are taken back
  // cell by cell. Both end as lines without entries, so only the 3 of the first is summed.
  await grid.write(row(1), cols[0] as GridColumn, 'x', 'typed')
  await grid.write(row(1), cols[0] as GridColumn, '', 'typed')
  await grid.write(row(3), cols[1] as GridColumn, '5', 'typed')
  await grid.write(row(3), cols[0] as GridColumn, 'x', 'typed')
  await grid.undoEntry({ row: row(3), field: 'a' })
  await grid.undoEntry({ row: row(3), field: 'n' })
  // What the cell doesn't take is no entry.
  await grid.pasteBlock(row(2), 'n', [['abc']])
  expect(sums()).toEqual(['3', 3])
  // No condition is set, and still only the first line takes the value: lines without entries are
  // left out of a batch edit too.
  Object.assign(grid.batcheditinfo, { field: 'a', value: 'all' })
  await grid.batchEdit()
  expect(lines.map(({ a, n }) => [a, n])).toEqual([
    ['all', 3],
    ['', undefined],
    [undefined, undefined],
    [undefined, undefined],
  ])
})

test('a script can cancel a batch edit', async () => {
  const { grid, lines } = open(letters('1'), { batcheditevent1: 'return false' })
  grid.openBatch()
  grid.setSelCol('a')
  await grid.batchEdit()
  // The window stays open, unlike after an edit that went through.
  expect([lines[0]?.a, grid.editVisible]).toEqual(['1', true])
})

test("pasted numbers and formulas keep the model's decimals", async () => {
  const precisions = { typed: 3, plain: 2, target: 2, value: 2, whole: 2 }
  const items = Object.fromEntries(
    Object.entries(precisions).map(([field, precision]) => [field, { field, dbtype: '数字', precision }]),
  )
  const number = (field: string, more = {}) =>
    editable(field, { edittype: 'number', viewtype: 'number', ...more })
  // The format shows no decimals, but the model allows three, so 1.125 is kept as it is. The
  // formulas then work with 2.25 and not with 2.
  const typed = number('typed', { viewformatter: '#,###', targetfield: 'target', formula: '{typed}*2' })
  const value = number('value', { formula: '{typed}*2' })
  const { grid, row, lines } = open(
    [{}],
    {
      cols: [
        typed,
        number('plain'),
        number('target'),
        value,
        { ...value, field: 'whole', viewformatter: '#' },
      ],
    },
    { bodyitems: { lines: { type: 'datamodel', dscode: 'order', items } } },
  )
  await grid.pasteBlock(row(0), 'typed', [['1.125', '4.567']])
  await grid.cellChanged(row(0), typed, row(0).typed)
  // 4.567 is cut to the model's two decimals. `whole` has the formula of `value`, but its format
  // "#" leaves 2 of the 2.25.
  expect(lines).toMatchObject([{ typed: 1.125, plain: 4.57, target: 2.25, value: 2.25, whole: 2 }])
})

test('the children of a tree are changed, deleted and copied with the other rows', async () => {
  const { grid, row, lines } = open(
    [{ a: 'top', kids: [{ a: 'one' }, { a: 'two' }] }],
    { istree: 1, keyfield: 'a', childrenfield: 'kids' },
    { bodydeldata: {} },
  )
  Object.assign(grid.batcheditinfo, { field: 'n', value: 7 })
  await grid.batchEdit()
  // Only the first child is picked, so the delete has to find it inside `kids` and must leave its
  // parent and the other child alone.
  grid.reportedRows = grid.childrenOf(row(0)).slice(0, 1)
  await grid.delRow()
  expect(lines).toMatchObject([{ n: 7, kids: [{ a: 'two', n: 7 }] }])
  grid.reportedRows = [row(0)]
  await grid.copyRow()
  // The copy takes the remaining child along: two rows become four, and each needs an identifier
  // of its own.
  expect(new Set(grid.selectableRows.map(({ sys_zolvaguid }) => sys_zolvaguid)).size).toBe(4)
})

/**
 * "a" is the code of the first choice and the caption of the third. Typed, it counts as the code;
 * pasted, as the caption, which gives "c".
 */
const choices = { options: [choice('甲', 'a'), choice('乙', 'b'), choice('a', 'c')] }
/**
 * The fields pair up by position: `code` goes into `x`, `name` into `name`.
 */
const products = {
  refertype: 'product',
  referfield: 'code,name',
  retfield: 'x,name',
  autorefer: 1,
  autocheck: 1,
}

/** Each with what its cells hold after a text has come in by hand, and by the other ways where these differ. */
test.each<[string, Partial<GridColumn>, string, unknown, Row?]>([
  ['a number', { edittype: 'number', viewformatter: '0.00' }, '1,234.567', 1234.57],
  ['a number that is shown only', { viewtype: 'number' }, '3.5', 3.5],
  ['a share of at most 1', { edittype: 'number', ...settings({ precision: 2, max: 1 }) }, '5', 1],
  ['no number', { edittype: 'number' }, 'abc', 'old', { pasted: null, imported: null }],
  ['a short text', { textlength: 3 }, 'abcd', 'abc'],
  ['a caption', { edittype: 'select', ...settings(choices) }, '乙', 'b', { imported: '' }],
  // Whoever copies a cell pastes what it shows.
  ['a value that is a caption too', { edittype: 'select', ...settings(choices) }, 'a', 'a', { pasted: 'c' }],
  ['no choice', { edittype: 'select', ...settings(choices) }, '丙', 'old', { pasted: '', imported: '' }],
  ['several choices', { edittype: 'select', ...settings(flags) }, '复检、拍 照;2', '1,3,2', { imported: '' }],
  ['several codes', { edittype: 'select', ...settings(flags) }, '2 3', '2,3'],
  [
    'no choice among several',
    { edittype: 'select', ...settings(flags) },
    '复检、没有',
    'old',
    { pasted: '', imported: '' },
  ],
  [
    'a tick',
    { edittype: 'checkbox', ...settings({ truelabel: 'Y', trueview: '是', falselabel: 'N' }) },
    '是',
    'Y',
  ],
  ['a day', { edittype: 'date' }, '2026年5月1日', '2026/05/01'],
  ['a day and its time', { edittype: 'datetime' }, '2026-5-1 9:05', '2026/05/01 09:05:00'],
  ['a code', { edittype: 'refer', ...settings(products) }, 'P1', 'P1'],
  ['an unknown code', { edittype: 'refer', ...settings(products) }, 'P9', '', { inBulk: 'old' }],
])('%s ends as the same value, whichever way it comes', async (_name, more, text, stored, others = {}) => {
  // Answers by the code that is asked for: only P1 exists, and other values give an empty result.
  vi.mocked(callOperation).mockImplementation(async (_operation, { val } = {}) => ({
    bsuc: true,
    result: val === 'P1' ? [{ code: 'P1', name: '桌子' }] : [],
  }))
  const column = editable('x', more)
  // Where a text doesn't fit a number or a choice, typing and a change in bulk keep "old", while a
  // block and an import empty the cell. An unknown code is emptied by typing too, and only the
  // change in bulk keeps the old one.
  const ways = {
    typed: (grid: Grid, row: Row) => grid.write(row, column, text, 'typed'),
    pasted: (grid: Grid, row: Row) => grid.pasteBlock(row, 'x', [[text]]),
    imported: (grid: Grid) => grid.setPaseData({ lines: [{ x: text }] }),
    inBulk(grid: Grid) {
      Object.assign(grid.batcheditinfo, { field: 'x', value: text, filter: [] })
      return grid.batchEdit()
    },
  }
  const ends: Row = {}
  for (const [way, enter] of Object.entries(ways)) {
    // Each way gets a grid and a row of its own, so none starts from what another has left.
    const { grid, row, lines } = open(
      [{ x: 'old', name: '' }],
      { cols: [column, { field: 'name' }] },
      { showDialog: vi.fn() },
    )
    await enter(grid, row(0))
    ends[way] = lines[0]?.x
  }
  // `others` comes last, so it replaces the common value only for the ways it names.
  expect(ends).toEqual({ typed: stored, pasted: stored, imported: stored, inBulk: stored, ...others })
})
