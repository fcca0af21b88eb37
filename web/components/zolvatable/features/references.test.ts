// @vitest-environment happy-dom
import '@/lib/test-page'
import { effectScope } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { GridColumn } from '@common/design'
import { isLine } from '@/lib/lines'
import { followHands } from '@/kit/fields/hands'
import { alertBox, toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { toasts } from '@/lib/testing'
import type { DialogEntry } from '@/components/dialogs/dialogs'
import type { ReferRequest, Row } from '@/components/host'
import { countUnchanged, isEntered } from '@/components/host/record/changes'
import { fakeHost } from '@/components/host/testing'
import { createGrid } from '../create-grid'
import type { GridProps } from '../grid'

// Mocked without a factory, so the tests read what the user was told from the recorded calls of
// `toast` and `alertBox`.
vi.mock('@/lib/messages')
// The rest of the module stays real; just the request to the server is replaced, and each test
// decides what the list answers.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))

/**
 * Its price of 5 differs from the 1 that the rows start with, so a price taken from the list can
 * be told from one left alone.
 */
const product = { code: 'P1', name: '桌子', price: 5 }

/**
 * `options` go over the reference's settings, `scripts` over the grid's design and `props` over
 * its props. They are spread last, so a test can replace even `cols` or `griddata`. The row handed
 * back is the second of three: index 1 in requests, row 2 in messages.
 */
function setUp(options: Row = {}, scripts: Row = {}, props: Partial<GridProps> = {}) {
  const settings = {
    refertype: 'Product',
    referfield: 'code,price',
    retfield: 'product,price',
    keyfield: 'code',
    autorefer: 1,
    ...options,
  }
  const column: GridColumn = {
    field: 'product',
    key: 'c1',
    label: '商品',
    editable: true,
    edittype: 'refer',
    options: { options: settings },
  }
  const host = fakeHost([], {
    showDialog: vi.fn(),
    dialogitems: [],
    draweritems: [],
    isapproving: false,
    formlock: false,
  })
  const griddata: Row[] = ['a', 'b', 'c'].map((name) => ({ product: name, price: 1, product$name: '' }))
  const config = { name: 'lines', datasource: 'lines', cols: [column], ...scripts }
  // A grid is made here without a component, so the scope stands in as the owner of its computed
  // values and watchers.
  const grid = effectScope().run(() => createGrid({ config, griddata, pagetype: 'all', ...props }, host))
  const row = grid?.tableData[1]
  if (!grid || !row) throw new Error('There is no grid')
  // The value is in the row before `cellChanged` runs, which then keeps, replaces or empties it.
  // The promise is handed back so that a test can also act while the lookup is under way.
  const type = async (value: string) => {
    row.product = value
    await grid.cellChanged(row, column, value)
  }
  return {
    host,
    grid,
    column,
    row,
    type,
    opened: () => vi.mocked(host.showDialog).mock.calls.map(([d]) => d),
  }
}

beforeEach(() => {
  // Clearing forgets the recorded calls but not the answers that a test has set, so the default
  // answer has to be given again before each test.
  vi.clearAllMocks()
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: [product] })
})

/**
 * The price of 1 is the one from `setUp`: nothing was looked up, so nothing was filled in or
 * emptied.
 */
const typed = { product: 'x', price: 1 }
/**
 * A code without a single match empties what the reference fills. The cases that keep the typed
 * text put `x` back over the empty product.
 */
const emptied = { product: '', price: null, product$name: '' }
test.each<[string, Row, Row, Row[], Row, number]>([
  ['that the list knows', {}, {}, [product], { product: 'P1', price: 5, product$name: '桌子' }, 0],
  ['that it does not know', {}, {}, [], { ...emptied, product: 'x' }, 0],
  ['that two rows bear', {}, {}, [product, { ...product, price: 6 }], { ...emptied, product: 'x' }, 1],
  ['that it has to know', { autocheck: 1 }, {}, [], emptied, 1],
  ['where a script forbids it', {}, { beforrefer: 'return false' }, [product], emptied, 0],
  ['that nobody looks up', { autorefer: 0 }, {}, [product], typed, 0],
])('a typed value %s', async (_, options, scripts, rows, expected, count) => {
  // With `product` twice in the answer the code is ambiguous: `x` stays, the price is emptied and
  // the list opens once for the user to choose. An empty answer opens it just where `autocheck` is
  // set.
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: rows })
  const { row, type, opened } = setUp(options, scripts)
  await type('x')
  expect(row).toMatchObject({ ...expected, sys_zolvaflag: '1' })
  // The list may open after `cellChanged` has resolved, hence the wait.
  await vi.waitFor(() => expect(opened()).toHaveLength(count))
})

/** The list knows no such code, or the server doesn't answer for it. */
test.each([[[]], [undefined]])(
  'one code for many rows leaves a row as it is that does not take it, with all that follows: %j',
  async (result) => {
    // An undefined result also makes `bsuc` false, which is the failed request. Both cases must
    // end alike, with the row untouched.
    vi.mocked(callOperation).mockResolvedValue({ bsuc: !!result, result })
    const { grid, row } = setUp({ autocheck: 1 }, { valuechanged: 'row.heard = value' })
    grid.config.cols.push({ field: 'twice', formula: '{price} * 2' })
    // 2 is what the formula gives for the price of 1, so the row is consistent before the edit,
    // and a formula left standing on an emptied price would show.
    Object.assign(row, { twice: 2 })
    const before = { ...row }
    Object.assign(grid.batcheditinfo, { field: 'product', value: 'P9', filter: [] })
    await grid.batchEdit()
    // The script would leave `heard` on the row, and the lookup an emptied price. Equality with
    // the copy shows that both were taken back. The 3 in the message stands for the three rows
    // that were to get the one code.
    expect(row).toEqual(before)
    expect(toast.warning).toHaveBeenLastCalledWith('以下内容不能填入，单元格没有修改: P9 … (3)', 6000)
  },
)

test.each<[string, Row, string]>([
  ['typed', { autocheck: 1 }, 'typed'],
  ['typed where a script forbids it', {}, 'typed'],
  ['pasted', { autocheck: 1 }, 'pasted'],
])('a refused code makes no line, whatever follows from it: %s', async (_, options, way) => {
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: [] })
  // Without `autocheck` it is the script that refuses the code, so the second case gets to the
  // same end by another way.
  const beforrefer = options.autocheck ? '' : 'return false'
  const { grid, column, row } = setUp(options, {
    beforrefer,
    valuechanged: 'row.amount = (row.price || 0) * 2',
  })
  Object.assign(row, { product: '', sys_zolvaflag: '' })
  // The row is made blank first and then counted as unchanged, so that `isEntered` below tells
  // what came after this point.
  countUnchanged([row])
  if (way === 'typed') await grid.write(row, column, 'P9', 'typed')
  else await grid.pasteBlock(row, 'product', [['P9']])
  expect([row.product, isLine(row)]).toEqual(['', false])
  const items = Object.fromEntries(['product', 'price', 'amount'].map((field) => [field, { field }]))
  // The amount that the script worked out from a refused code must not count as an entry, or the
  // blank row would become a line. The price of 3 set afterwards does count, which shows that the
  // row can still become one.
  expect(isEntered(items, row)).toBe(false)
  row.price = 3
  expect(isEntered(items, row)).toBe(true)
})

test('scripts hear of a code that was pasted in small letters as the list writes it', async () => {
  const { grid, row } = setUp({}, { valuechanged: 'row.heard = [...(row.heard || []), value]' })
  await grid.pasteBlock(row, 'product', [['p1']])
  // The script runs twice for this paste, and both times it gets `P1`, not the `p1` that was
  // pasted.
  expect(row).toMatchObject({ product: 'P1', price: 5, heard: ['P1', 'P1'] })
})

test('a price stays that was typed while codes were being pasted, the last of them for its line', async () => {
  const { grid, row } = setUp()
  const price: GridColumn = { field: 'price', editable: true, edittype: 'number' }
  grid.config.cols.push(price)
  // The 7 is written into the second line while the first lookup is still unanswered. The answer
  // then brings 5 for both lines, and must fill just the one that nobody has touched.
  vi.mocked(callOperation).mockImplementationOnce(async () => {
    await grid.write(row, price, '7', 'typed')
    return { bsuc: true, result: [product] }
  })
  const [first = {}] = grid.tableData
  await grid.pasteBlock(first, 'product', [['P1'], ['P1']])
  expect([first, row]).toMatchObject([
    { product: 'P1', price: 5 },
    { product: 'P1', price: 7 },
  ])
})

test('a code that is typed while its column is being filled down stays', async () => {
  const { grid, row, column } = setUp()
  vi.mocked(callOperation).mockImplementation(async (_name, { val: code } = {}) => {
    // Typing `P2` starts a lookup of its own, which comes back to this mock. The test for `a`
    // keeps that one from typing again without end.
    if (code === 'a') await grid.write(row, column, 'P2', 'typed')
    return { bsuc: true, result: [{ ...product, code }] }
  })
  await grid.writeMany('filledDown', async (write) => {
    // The write into the second row is overtaken by the typed `P2` and must give way, while the
    // third row still gets its `a`.
    for (const below of grid.tableData.slice(1)) await write(below, column, 'a')
  })
  expect(grid.tableData.map((line) => line.product)).toEqual(['a', 'P2', 'a'])
})

/** What the line holds, what the list has for "p1", and what becomes of a price that the user has changed. */
test.each([
  ['P1', 'P1', 7],
  ['P2', 'P1', 5],
  ['P1', 'p1', 5],
])('a line of %s that "p1" is pasted into, which is %s, has the price %i', async (held, code, price) => {
  // A line that already holds `P1` keeps its changed price of 7 when the list answers `P1`. A line
  // of `P2` gets a new product and so the price of 5. An answer of `p1` differs from the held `P1`
  // by its case, and that counts as another product too.
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: [{ ...product, code }] })
  const { grid, row } = setUp()
  Object.assign(row, { product: held, price: 7 })
  await grid.pasteBlock(row, 'product', [['p1']])
  expect(row).toMatchObject({ product: code, price })
  // Recognizing the same product must not cost a second request.
  expect(callOperation).toHaveBeenCalledOnce()
})

test.each([
  ['keeps its product beside a name that nobody has', '书桌', 1, 'P1', '没有修改: 书桌'],
  ['keeps it where names may be others, too', '书桌', 0, 'P1', '没有修改: 书桌'],
  ['keeps it without a name', null, 1, 'P1', undefined],
  ['follows the name of another product, and says so', '椅子', 1, 'P2', '已按名称更换: 第2行椅子'],
])('a line whose code is pasted again %s', async (_, name, autocheck, product, told) => {
  const lists = { referfield: 'code,name', retfield: 'product,name', autocheck: 1 }
  const { grid, column, row } = setUp(lists)
  // The second column refers the other way round, from the name to the code, so the two pasted
  // cells of a line can contradict each other.
  const own = { ...lists, referfield: 'name,code', retfield: 'name,product', autocheck }
  const options = { ...(column.options?.options as Row), ...own }
  grid.config.cols.push({ ...column, field: 'name', key: 'c2', options: { options } })
  // Just one name is known, and `P1` would be answered with nothing as well. A line that keeps
  // `P1` therefore has it from before, not from an answer.
  vi.mocked(callOperation).mockImplementation(async (_name, { val } = {}) => ({
    bsuc: true,
    result: val === '椅子' ? [{ code: 'P2', name: '椅子' }] : [],
  }))
  Object.assign(row, { product: 'P1', name: '桌子' })
  await grid.pasteBlock(row, 'product', [['P1', name]])
  expect(row).toMatchObject({ product, name: product === 'P1' ? '桌子' : '椅子' })
  // Where `told` is undefined, no message may have come: the last toast is then undefined too.
  expect(toasts().at(-1)?.[1]).toEqual(told && expect.stringContaining(told))
})

test('pasted codes are looked up side by side, and written one after the other', async () => {
  const asked: unknown[] = []
  const { grid } = setUp({}, { beforrefer: 'return "bactive=1"', valuechanged: 'this.heard.push(value)' })
  Object.assign(grid, { heard: [] })
  vi.mocked(callOperation).mockImplementation(async (_name, { val: code } = {}) => {
    asked.push(code)
    // No answer comes before all three codes have been asked for. Lookups that waited for each
    // other would hang here until the wait times out.
    await vi.waitUntil(() => asked.length === 3)
    return { bsuc: true, result: [{ ...product, code }] }
  })
  await grid.pasteBlock(grid.tableData[0] ?? {}, 'product', [['P3'], ['P1'], ['P2']])
  // The script may hear of a code more than once, so repeats are dropped and the order of first
  // hearing is compared. It is the order of pasting, which sorting would change.
  expect([...new Set(Reflect.get(grid, 'heard') as string[])]).toEqual(['P3', 'P1', 'P2'])
  expect(grid.tableData.map((row) => row.product)).toEqual(['P3', 'P1', 'P2'])
})

test('the list for an unknown code leaves the keyboard to whoever is writing elsewhere, and says so', async () => {
  followHands()
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: [] })
  const { grid, type, opened } = setUp({ autocheck: 1 })
  const other = document.body.appendChild(document.createElement('input'))
  other.focus()
  await type('x')
  // A save that is clicked before the list has come would store the line without its code.
  expect(await grid.pending.settled()).toBe('rejected')
  expect(opened()).toHaveLength(1)
  for (const code of ['y', 'z']) {
    // The next number is written before the answer, or soon after it.
    if (code === 'y') other.dispatchEvent(new Event('input', { bubbles: true }))
    // Input elsewhere, before or after the code, shows that the user has gone on writing. The list
    // would take the keyboard away, so a message comes instead and the count of opened lists stays
    // at one.
    await type(code)
    other.dispatchEvent(new Event('input', { bubbles: true }))
    await vi.waitFor(() => expect(toasts().at(-1)?.[1]).toBe(`“${code}” 不是可选的内容，请重新选择`))
  }
  await type('question')
  // No input event follows this code. That the focused element now counts as a dialog is enough to
  // hold the list back.
  other.role = 'dialog'
  await vi.waitFor(() => expect(toasts().at(-1)?.[1]).toContain('“question”'))
  expect(opened()).toHaveLength(1)
  // Left in the page, the focused element would still hold the keyboard in the tests that follow.
  other.remove()
})

test('an unknown code leaves the list alone that is open for another row, and is told', async () => {
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: [] })
  const { host, type, opened } = setUp({ autocheck: 1 })
  // The id is made of `form_` and the column's key, so this entry is the list of the same column,
  // already open for some other row.
  host.dialogitems.push({ id: 'form_c1', visible: true } as DialogEntry)
  await type('x')
  await vi.waitFor(() => expect(toast.warning).toHaveBeenCalledWith('商品 [x] 不存在，行号 2', 6000))
  expect(opened()).toEqual([])
})

test.each([
  ['another price', 7, {}, [product]],
  ['the same price', 1, {}, [product]],
  ['no price', null, {}, [product]],
  ['a price for an unknown code', 7, { autocheck: 1 }, []],
])('what the user enters while a code is looked up stays: %s', async (_, price, options, result) => {
  const { grid, row, type } = setUp(options)
  const column: GridColumn = { field: 'price', editable: true, edittype: 'number' }
  vi.mocked(callOperation).mockImplementation(async () => {
    // The price is written before the answer arrives. Writing 1 over 1 or emptying the cell counts
    // as an entry as well, so comparing values alone wouldn't be enough to protect it.
    await grid.write(row, column, price, 'typed')
    return { bsuc: true, result }
  })
  await type('P1')
  expect(row).toMatchObject({ product: result.length ? 'P1' : '', price })
})

test.each([0, 1])(
  'so does what is typed while the script before it waits, droprefer %i',
  async (droprefer) => {
    // `await null` lets the script give way for a moment, and the price of 7 below is set in that
    // gap.
    const { grid, column, row } = setUp({ droprefer }, { beforrefer: 'await null' })
    row.product = 'P1'
    // With `droprefer` the change brings the chosen record along as `data`; otherwise it is the
    // bare code, which has to be looked up.
    const check = grid.cellChanged(row, column, droprefer ? { value: 'P1', data: product } : 'P1')
    row.price = 7
    await check
    expect(row).toMatchObject({ product: 'P1', price: 7, product$name: '桌子' })
  },
)

test.each<[string, Row, Row[], unknown]>([
  ['a new price', {}, [product], 10],
  ['the same price', {}, [{ ...product, price: 1 }], 'mine'],
  ['an emptied price', { autocheck: 1 }, [], 0],
  [
    'not what it brings itself',
    { referfield: 'code,price,name', retfield: 'product,price,twice' },
    [product],
    '桌子',
  ],
])('formulas follow what a reference changes, before its script: %s', async (_, options, rows, twice) => {
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: rows })
  const { grid, row, type } = setUp(options, { afterrefer: 'row.seen = row.twice' })
  grid.config.cols.push({ field: 'twice', formula: '{price} * 2' })
  // No formula gives this text, so it shows whether the formula ran: 5 * 2 makes 10, an unchanged
  // price leaves `mine`, and an emptied one makes 0. Where the reference fills `twice` itself, its
  // name must not be overwritten with 10.
  row.twice = 'mine'
  await type('P1')
  // `seen` is copied by `afterrefer`, so it equals the final value only if the formulas were done
  // before that script.
  expect(row).toMatchObject({ twice, seen: twice })
})

test('the list opens for the row that asked, and its scripts hear of every row written', async () => {
  const { grid, column, row, opened } = setUp(
    {},
    {
      afterrefer: 'row.after = refertype + field',
      valuechanged: 'row.changed = value',
    },
  )
  await grid.openCellRefer(row, column)
  await grid.openCellRefer(row, column)
  // The second opening for the same row finds the list as it was and needs no reload.
  expect(opened().map(({ reload }) => reload)).toEqual([true, false])
  expect(opened()[0]).toMatchObject({
    id: 'form_c1',
    name: 'form_refer_Product',
    formpara: { bhead: false, refervue: grid, rowindex: 1, gridname: 'lines', fromtmp: '0' },
  })
  // Nothing was picked here, so `valuechanged` gets the value the row already has, the `b` from
  // `setUp`.
  await grid.afterRefer('Product', row, 'product', '0')
  expect(row).toMatchObject({ after: 'Productproduct', changed: 'b' })
})

test('a late answer and a column outside its own reference write nothing', async () => {
  const { row, type } = setUp()
  const check = type('x')
  // `type` has put `x` into the row before it first waits, so `y` replaces it while the lookup
  // runs. The answer for `x` no longer fits the row and is dropped, with its price.
  row.product = 'y'
  await check
  expect(row).toMatchObject({ product: 'y', price: 1 })

  // The column's own field `product` is missing from `retfield`, so the answer couldn't be written
  // back to the cell that asked. The user is told once, and the row keeps what was typed.
  const faulty = setUp({ retfield: 'other,price' })
  await faulty.type('x')
  expect(faulty.row).toMatchObject(typed)
  expect(alertBox).toHaveBeenCalledExactlyOnceWith('参照回写字段定义不正确')
})

const named = (name: string, more: Row = {}): Row => ({ product: name, ...more })
const byName = { field: 'product', visible: true, sortinfo: 'desc' }
test.each<[string, Row, Row[], string[] | undefined]>([
  [
    'in the designed order, over pages',
    { cols: [byName], pagesize: 2 },
    [...'abcd'].map((name) => named(name)),
    undefined,
  ],
  [
    'in groups',
    { cols: [{ field: 'kind' }] },
    [named('c', { kind: 1 }), named('a', { kind: 2 }), named('b', { kind: 1 })],
    ['kind'],
  ],
  [
    'from a child, and on from the last child of a page',
    { istree: 1, keyfield: 'product', childrenfield: 'below', bexpand: 1, pagesize: 1 },
    [named('d', { below: [named('c'), named('b')] }), named('a')],
    undefined,
  ],
])('picks go into the rows that the user sees below the cell: %s', async (_, config, rows, groups) => {
  // Two of the cases replace `cols`, so the grid's own design then lacks the reference, and the
  // column is handed to `openCellRefer` directly.
  const { grid, column, opened } = setUp(
    {},
    { pagesize: 100, ...config },
    { pagetype: 'inner', innerdata: rows },
  )
  if (groups) grid.displayByGroup(groups, true)
  await grid.openCellRefer(grid.cellRows.find(({ product }) => product === 'c') ?? {}, column)
  const { griddata, rowindex } = opened()[0]?.formpara as ReferRequest
  // `rowindex` points at the asking row within the list handed over. Sorted downwards, `abcd`
  // becomes `dcba`, and from `c` on that is `cba`, although a page of two ends after `c`.
  const below = (griddata as Row[]).slice(rowindex)
  expect(below.map(({ product }) => product).join('')).toBe('cba')
})

test.each<[string, Row, Row, Row | undefined, string[]]>([
  ['by its own column', { keyfield: 'other' }, {}, { field: 'code', con: '' }, ['after', 'P1 10']],
  ['although a script says no', {}, { beforrefer: 'return false' }, { con: 'false' }, ['after', 'P1 10']],
  ['by nobody', { autorefer: 0 }, {}, undefined, ['x 2']],
])(
  "in a row's form a value is looked up %s, and the value change follows",
  async (_, options, scripts, asked, heard) => {
    const { grid, column, row } = setUp(options, {
      afterrefer: "row.heard.push('after')",
      valuechanged: "row.heard.push(value + ' ' + row.twice)",
      ...scripts,
    })
    // The formula needs both the product and the price: 5 * 2 gives the 10 heard after a lookup,
    // and the untouched price of 1 gives the 2 heard without one.
    grid.config.cols.push({ field: 'price' }, { field: 'twice', formula: '"{product}" ? {price} * 2 : 0' })
    Object.assign(row, { product: 'x', heard: [] })
    grid.rowEditClick(row)
    await grid.inputChanged('product', column)
    // In a row's form `return false` doesn't stop the lookup as it does in a cell: it goes out as
    // the condition `false`. Where nobody looks up, the empty list demands that no request was
    // made.
    expect(vi.mocked(callOperation).mock.calls.map(([, request]) => request)).toMatchObject(
      asked ? [asked] : [],
    )
    // The order matters as well: `afterrefer` comes first, and the value change then already sees
    // the new code and the recalculated formula.
    expect(row.heard).toEqual(heard)
  },
)
