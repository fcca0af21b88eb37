// @vitest-environment happy-dom
import '@/lib/test-page'
import { effectScope, nextTick, reactive } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { GridColumn, TableDescriptor } from '@common/design'
import { isLine } from '@/lib/lines'
import { confirm } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { compileScript } from '@/lib/scripts/compile'
import { TransportError } from '@/lib/request/failure'
import { toasts } from '@/lib/testing'
import type { Row } from '@/components/host'
import { previews } from '@/components/host/previews'
import { keepCopiesInPlace } from '@/components/host/record/sort-numbers'
import { references } from '@/components/host/references'
import { rows } from '@/components/host/rows'
import { addLaterScripts } from '@/components/host/scripts'
import { fakeHost } from '@/components/host/testing'
import { createGrid } from '../create-grid'

vi.mock('@/lib/messages')
// Just callOperation is replaced; the rest of the module stays real.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

/**
 * P3 is known but has no price, which differs from a code that is missing here: the look-up finds
 * a record with null for the one, and an empty list for the other.
 */
const prices: Record<string, number | null> = { P1: 5, P2: 7, P3: null, P4: 9 }
const pause = (time: number) => new Promise((resolve) => setTimeout(resolve, time))

/** The list of products takes its time. */
beforeEach(() => {
  vi.clearAllMocks()
  // This answer is set before each test; a test that queues a reply or a failure of its own
  // changes the next call alone.
  vi.mocked(callOperation).mockImplementation(async (_operation, { val } = {}) => {
    // The tests count on these 20 ms: after pause(5) a look-up is still out, after pause(40) it
    // has been answered.
    await pause(20)
    // Codes are found in either case, and the reply has them in capitals, so p1 comes back as P1.
    const code = String(val).toUpperCase()
    return { bsuc: true, result: code in prices ? [{ code, price: prices[code] }] : [] }
  })
})

/**
 * A number column that is open for entries, with two decimals, unless the caller overrides it. The
 * decimals matter where 10 / 3 is expected as 3.33.
 */
const column = (field: string, more: Partial<GridColumn> = {}): GridColumn => ({
  field,
  editable: 1,
  edittype: 'number',
  viewtype: 'number',
  viewformatter: '0.00',
  ...more,
})
const product = (more: object = {}) => {
  // The two lists belong together by position: the record's code goes into product, its price into
  // price. A test that fills another column has to change retfield.
  const options = { refertype: 'product', referfield: 'code,price', retfield: 'product,price', autorefer: 1 }
  return column('product', {
    edittype: 'refer',
    viewtype: 'text',
    options: { options: { ...options, ...more } },
  })
}
const byFormula = [
  column('price'),
  column('qty'),
  column('amount', { editable: 0, formula: '{price}*{qty}' }),
]
/**
 * A function, so that tests which write into the line don't share it.
 */
const order = () => [{ product: 'P1', price: 5, qty: 2, amount: 10 }]

/** An order with its lines, whose amounts follow from their products. */
function open(stored: Row[], design: Partial<TableDescriptor> = {}) {
  const config = {
    name: 'grid',
    datasource: 'lines',
    cols: [product(), ...byFormula],
    addrowcount: 1,
    ...design,
  }
  // The fields of the record are derived from the columns; a test that needs a field without a
  // column adds it to the items itself.
  const items = Object.fromEntries(config.cols.map(({ field = '' }) => [field, { field }]))
  const host = fakeHost([rows, references, previews], {
    formlock: false,
    isapproving: false,
    gridControls: [config as TableDescriptor],
    transLateValue: (value) => value,
    voucherinfo: { voucherno: 'order', bodys: ['lines'], autocode: false },
    bodyitems: { lines: { type: 'datamodel', dscode: 'order', items } },
  })
  host.data.lines = stored
  // Read back from the host instead of using the argument, so that the tests look at the same
  // lines that the grid is given.
  const lines = host.data.lines as Row[]
  const props = reactive({ config: config as TableDescriptor, pagetype: 'inner' as const, innerdata: lines })
  // The grid sets up watchers outside of a component, and the scope is what collects them.
  const grid = effectScope().run(() => createGrid(props, host))
  if (!grid) throw new Error('There is no grid')
  grid.isPhone = false
  host.tbrefs.grid = grid
  // The row is looked up by its place on the page at the time of the call, so a later call may
  // meet another row at the same place. The promise is returned for tests that want to wait, and
  // others leave it running on purpose.
  const enter = (field: string, value: unknown, way: 'typed' | 'picked' = 'typed', place?: 'row', at = 0) =>
    grid.write(grid.pageData[at] ?? {}, grid.columnsByField[field] ?? {}, value, way, { place })
  const told = () => lines.map((line) => [line.product, line.price, line.qty, line.amount])
  return { host, grid, props, lines, enter, told }
}

test.each<[string, (line: Row) => Row]>([
  ['copies', (line) => ({ ...line })],
  ['stores and reads', (line) => JSON.parse(JSON.stringify(line)) as Row],
])('what is known of a line outlives a script that %s it', async (_, copy) => {
  const { host, props, enter } = open([...order(), { l_sortno: 15 }, { l_sortno: 20 }])
  const items = { ...host.bodyitems.lines?.items, l_sortno: { field: 'l_sortno', issort: 1 } }
  Object.assign(host.bodyitems.lines ?? {}, { items })
  const lines = () => host.data.lines as Row[]
  // Puts copies in the place of the lines, as a script would, and lets the grid follow. Whatever
  // was remembered by the identity of a row object is lost here, unless it is carried over to the
  // copy.
  const renew = async () => {
    host.data.lines = lines().map(copy)
    props.innerdata = lines()
    await nextTick()
  }
  await nextTick()
  await enter('price', '4')
  const answer = enter('product', 'P2')
  // The look-up of P2 is still out when the lines are replaced, so its price of 7 has to arrive in
  // the copy and not in the row that asked.
  await pause(5)
  await renew()
  await answer
  expect(lines()[0]).toMatchObject({ product: 'P2', price: 7 })

  // The 6 was agreed for P2. The unknown code comes in between, and when P2 returns after the
  // copying, the 6 has to return with it and not the 7 of the list.
  await enter('price', '6')
  await enter('product', 'unknown')
  await renew()
  await enter('product', 'P2')
  expect(lines()[0]).toMatchObject({ product: 'P2', price: 6 })

  await host.copyRow('grid', lines().slice(1, 2))
  await host.addRow('grid', 1)
  Object.assign(lines()[4] ?? {}, { qty: 3 })
  await nextTick()
  await renew()
  keepCopiesInPlace(lines(), 'l_sortno')
  expect(lines().map((line) => line.l_sortno)).toEqual([undefined, 15, 16, 20, 30])
  // The quantity was all that this line held, so it stops being a line although it has a sort
  // number.
  await enter('qty', '', 'typed', undefined, 4)
  expect(lines().map(isLine)).toEqual([true, true, true, true, false])
})

test('who clicks the button for new lines writes on in the first of them', async () => {
  const { grid, lines } = open([{ product: 'P1' }])
  await grid.addRow(new Event('click'))
  // The editor has to stand in the new line, which has index 1 here, at the first column that can
  // be edited.
  expect([grid.editedCell?.field, lines.indexOf(grid.editedCell?.row ?? {})]).toEqual(['product', 1])
})

test('what a script gives a new line is completed, also while the user is typing into it', async () => {
  const { host, grid, lines, enter, told } = open([], {
    afteraddrow: 'for (const row of rows) Object.assign(row, { product: "P1", qty: 1 })',
  })
  await grid.addRow()
  await host.pending.settled()
  // The look-up and the formula have run for what the script gave, yet the row is no line, because
  // nobody has entered anything.
  expect([told(), lines.map(isLine)]).toEqual([[['P1', 5, 1, 5]], [false]])
  lines.length = 0
  void grid.addRow()
  // The look-up for the script's P1 is still under way when the quantity is typed. The 3 has to
  // outlast the script's 1, and the amount becomes 5 * 3 = 15.
  await pause(5)
  void enter('qty', '3')
  expect(await host.pending.settled()).toBe('whole')
  expect(told()).toEqual([['P1', 5, 3, 15]])
})

test('the script after adding rows completes what was pasted, and overwrites none of it', async () => {
  const { host, grid, lines, told } = open([...order(), { product: 'P2', price: 7, qty: 4, amount: 28 }], {
    afteraddrow: `for (const row of rows) {
      row.seen = row.qty
      Object.assign(row, { price: 0, qty: 1 })
      row.product ??= 'P2'
    }`,
  })
  // The first two rows of the block meet lines that are there, the other four need new ones. Empty
  // pieces write nothing: the first line keeps its quantity of 2 and takes just the new product
  // with its price.
  const block = [['P2', '', ''], ['P1', '', '8'], ['P1', '', '9'], ['', '', ''], ['', '6', '3'], ['P2']]
  await grid.pasteBlock(grid.pageData[0] ?? {}, 'product', block)
  expect(await host.pending.settled()).toBe('whole')
  // The script writes a price of 0 and a quantity of 1 into the new lines, but loses against what
  // was pasted or looked up: 9 stays in the third line, 6 and 3 in the fifth. In the fourth, where
  // nothing was pasted, its P2 brings 7 and the quantity is 1.
  expect(told()).toEqual([
    ['P2', 7, 2, 14],
    ['P1', 5, 8, 40],
    ['P1', 5, 9, 45],
    ['P2', 7, 1, 7],
    ['P2', 6, 3, 18],
    ['P2', 7, 1, 7],
  ])
  // The script ran for the four new lines alone, and found the pasted quantities 9 and 3 already
  // in place.
  expect(lines.map(({ seen }) => seen)).toEqual([undefined, undefined, 9, undefined, 3, undefined])
  // The fourth line holds nothing but what the script gave, so it counts as none.
  expect(lines.map(isLine)).toEqual([true, true, true, false, true, true])
})

test('codes that are pasted into new lines beat the default of these, whose look-up comes in between', async () => {
  const { host, grid, told } = open(order())
  // The two lines that are added begin with P2, whose look-up must not put a price of 7 beside the
  // pasted P1.
  Object.assign(host.bodyitems.lines?.items.product ?? {}, { value: 'P2' })
  await grid.pasteBlock(grid.pageData[0] ?? {}, 'product', [['P1'], ['P1'], ['P1']])
  expect(await host.pending.settled()).toBe('whole')
  expect(told().map(([code, price]) => [code, price])).toEqual(Array(3).fill(['P1', 5]))
})

test('scripts that sum up hear of what comes into entered lines beside the user', async () => {
  const valuechanged = `this.parent.data.heard.push(field)
    this.parent.data.total = this.parent.columnSum('grid', 'amount')`
  const pasted = open(order(), { valuechanged, afteraddrow: 'for (const row of rows) row.qty ??= 1' })
  pasted.host.data.heard = []
  await pasted.grid.pasteBlock(pasted.grid.pageData[0] ?? {}, 'product', [['P1'], ['P2'], ['P1']])
  await pasted.host.pending.settled()
  // The stored line has 2 * 5 = 10, the added ones have the script's quantity of 1 and bring 7 and
  // 5, which makes 22.
  expect(pasted.host.data.total).toBe(22)
  // One call for each of the two added lines: the quantities came from a script, and the sum would
  // be wrong if nobody heard of them.
  expect((pasted.host.data.heard as string[]).filter((field) => field !== 'product')).toEqual(['qty', 'qty'])

  const typed = open([], { valuechanged, afteraddrow: 'for (const row of rows) row.product = "P1"' })
  typed.host.data.heard = []
  // The look-up for the script's P1 fails at first, so the price is still missing while the
  // quantity is typed.
  vi.mocked(callOperation).mockRejectedValueOnce(new TransportError('lost'))
  await typed.grid.addRow()
  await typed.enter('qty', '3')
  expect(await typed.host.pending.settled()).toBe('whole')
  // The product is heard of after the quantity, because the line had to be entered first. The
  // total of 3 * 5 = 15 shows that the lost look-up was made up for.
  expect(typed.host.data).toMatchObject({ total: 15, heard: ['qty', 'product'] })
})

// Runs the code templates that are offered to the writers of scripts, with their example names
// replaced by the fields of this order. The changes go through typing, copying, undoing, deleting
// and adding by a script, and the total has to be right after each of them.
test('the code templates keep the total in the head right, whatever becomes of the lines', async () => {
  const [classes = []] = Object.values(
    import.meta.glob<{ items: { funname: string; example: string }[] }[]>(
      '/server/company/standard/company/snippets.json',
      {
        eager: true,
        import: 'default',
      },
    ),
  )
  const snippets = classes.flatMap(({ items }) => items)
  const names = {
    order_lines: 'lines',
    iamount: 'amount',
    iquantity: 'qty',
    iprice: 'price',
    itotal: 'total',
  }
  // A name that isn't found gives an empty script, and then the totals below fail.
  const template = (name: string) => {
    const { example = '' } = snippets.find(({ funname }) => funname === name) ?? {}
    return Object.entries(names).reduce((text, [from, to]) => text.replaceAll(from, to), example)
  }
  const { host, grid, enter } = open([...order(), ...order()], { valuechanged: template('计算金额并合计') })
  Object.assign(host, { vostate: 'edit', bodydeldata: {} })
  addLaterScripts(host, {
    watchs: [{ field: 'data.lines.length', code: template('增删行后合计'), deep: true }],
  })
  // The watcher on the number of lines runs with the next tick, and its script may take longer;
  // the total is read after both.
  const total = async () => {
    await nextTick()
    await host.pending.settled()
    return host.data.total
  }
  await enter('qty', '3')
  // 3 * 5 = 15 in the first line and 10 in the second.
  expect(await total()).toBe(25)
  grid.reportedRows = [grid.pageData[0] ?? {}]
  await grid.copyRow()
  // The copied line brings another 15, and undoing or deleting takes the same 15 away again.
  expect(await total()).toBe(40)
  await grid.undoEntry()
  expect(await total()).toBe(25)
  await grid.copyRow()
  await grid.delRow()
  expect(await total()).toBe(25)
  // The tick may be out of sight by then.
  expect(toasts().at(-1)).toEqual(['done', '已删除第 1 行'])
  grid.reportedRows = [...grid.pageData]
  await grid.delRow()
  expect(await total()).toBe(0)
  await host.addRow('grid', 1, -1, ([line]) => Object.assign(line ?? {}, { product: 'P2', qty: 2 }))
  // The lines are gone by now, so the total is that of the new line alone, 2 * 7 = 14.
  expect(await total()).toBe(14)
})

test('a line that a script begins by its product is one, and a script that follows lines adds one to each', async () => {
  const { host, lines, told } = open([])
  await host.addRow('grid', 2)
  // Written by a script and not by a user, so the look-up has to be asked for. It also makes the
  // row a line, while its neighbour stays none.
  Object.assign(lines[0] ?? {}, { product: 'P1' })
  await host.setReferFieldValues(false, ['product'], 'grid', lines.slice(0, 1))
  expect([told()[0]?.slice(0, 2), lines.map(isLine)]).toEqual([
    ['P1', 5],
    [true, false],
  ])

  const valuechanged = `if (field === 'product')
    await this.parent.addRow('grid', 1, -1, ([line]) => (line.product = 'P2'))`
  const gifts = open(order(), { valuechanged })
  await gifts.enter('product', 'P3')
  await gifts.host.pending.settled()
  // One gift and no more: the P2 that the script writes must not start the script again, or lines
  // would be added without end.
  expect(gifts.lines.map(({ product }) => product)).toEqual(['P3', 'P2'])
})

test('a code that nobody knows keeps no record from its save when its line is gone', async () => {
  const { host, lines, enter } = open([...order(), ...order()], {
    cols: [product({ autocheck: 1 }), ...byFormula],
  })
  // Neither code is in the list. The look-up of P8 fails, that of P9 is still out when its line is
  // removed, and both must leave the save free to go on, which the answer "whole" stands for.
  vi.mocked(callOperation).mockRejectedValueOnce(new TransportError('lost'))
  await enter('product', 'P8')
  lines.shift()
  void enter('product', 'P9')
  await pause(5)
  lines.shift()
  expect(await host.pending.settled()).toBe('whole')
})

test('an amount goes with the price that a lost look-up has emptied', async () => {
  const { host, enter, told } = open(order())
  vi.mocked(callOperation).mockRejectedValueOnce(new TransportError('lost'))
  await enter('product', 'P3')
  // The 5 belonged to P1 and goes at once, although no answer has come, and the amount falls to 0
  // with it. The later look-up finds P3 without a price, so nothing changes.
  expect(told()).toEqual([['P3', null, 2, 0]])
  expect(await host.pending.settled()).toBe('whole')
  expect(told()).toEqual([['P3', null, 2, 0]])
})

test('of two quick picks the last one counts, with all that it brings', async () => {
  const { enter, told } = open(order(), {
    cols: [product({ droprefer: 1 }), ...byFormula],
    beforrefer: 'await new Promise((go) => setTimeout(go, row.product === "P1" ? 30 : 1))\nreturn "1=1"',
  })
  const pick = (code: string) =>
    enter('product', { value: code, label: code, data: { code, price: prices[code] } }, 'picked')
  const first = pick('P1')
  await pause(5)
  await Promise.all([first, pick('P2')])
  expect(told()).toEqual([['P2', 7, 2, 14]])
})

test('a code that is refused late takes nothing along that was entered since', async () => {
  const { enter, told } = open(order(), {
    beforrefer:
      'if (row.product === "P2") return "1=1"\nawait new Promise((go) => setTimeout(go, 60))\nreturn false',
  })
  const first = enter('product', 'P3')
  await enter('product', 'P2')
  // The refusal has to leave P2 with 7 * 3 = 21.
  await Promise.all([first, enter('qty', '3')])
  expect(told()).toEqual([['P2', 7, 3, 21]])
})

test.each<[string, Partial<TableDescriptor>, unknown[]]>([
  ['set back', { valuechanged: "if (field === 'qty' && value > 10) row.qty = 10" }, ['P1', 5, 10, 50]],
  ['emptied', { valuechanged: "if (field === 'qty' && value > 10) row.qty = ''" }, ['P1', 5, null, 0]],
  [
    'taken back after a question',
    { valuechanged: "const before = 2; if (field === 'qty' && !(await null)) row.qty = before" },
    ['P1', 5, 2, 10],
  ],
  ['cheapened by another field', { valuechanged: 'row.price = 4' }, ['P1', 4, 25, 100]],
  ['with an amount of its own', { valuechanged: 'row.amount = 7; row.qty = 10' }, ['P1', 5, 10, 7]],
])('an amount follows a quantity that a script has %s', async (_, scripts, line) => {
  // The sum is taken at the end of the same script, so the formula must have run for what the
  // script wrote before columnSum reads the amounts.
  const total = "; this.parent.data.total = this.parent.columnSum('grid', 'amount')"
  const { host, enter, told } = open(order(), { valuechanged: `${scripts.valuechanged}${total}` })
  await enter('qty', '25')
  // The total has to equal the amount of the single line. In the last case the script's own 7
  // stays, although 5 * 10 would be 50.
  expect([told(), host.data.total]).toEqual([[line], line.at(-1)])
})

test('a formula that writes into another field runs for whatever changes its own', async () => {
  // The formulas write in both directions, price and quantity into the amount and the amount into
  // the price, so they would chase each other if a written target started its own formula again.
  const target = { formula: '{price}*{qty}', targetfield: 'amount' }
  const back = { formula: '{amount}/{qty}', targetfield: 'price' }
  const cols = [product(), column('price', target), column('qty', target), column('amount', back)]
  const { enter, told } = open(order(), { cols })
  await enter('product', 'P2')
  expect(told()).toEqual([['P2', 7, 2, 14]])
  await enter('qty', '3')
  await enter('amount', '10')
  // 10 / 3 gives a price of 3.33, and the amount stays at the entered 10: a second round would
  // make it 3 * 3.33 = 9.99.
  expect(told()).toEqual([['P2', 3.33, 3, 10]])
})

test('a row that was given up stays as it was, whatever is still at work on it', async () => {
  const { grid, enter, told } = open(order(), {
    afterrefer: 'await new Promise((go) => setTimeout(go, 60))\nrow.price = 99',
  })
  vi.mocked(confirm).mockResolvedValue(true)
  grid.showRowDetail(grid.pageData[0] ?? {})
  await nextTick()
  void enter('product', 'P2', 'typed', 'row')
  // After 40 ms the look-up has brought P2 and its 7, but the script behind it sleeps for 60 ms
  // more.
  await pause(40)
  expect(told()).toEqual([['P2', 7, 2, 14]])
  expect(await grid.giveUpRow()).toBe(true)
  // The script has woken up by now, and its 99 must not reach the row that was given up.
  await pause(60)
  expect(told()).toEqual([['P1', 5, 2, 10]])
})

type Opened = ReturnType<typeof open>

test.each([
  ['P2', 7],
  ['own services', 90],
])(
  'the price of a free text stays when its words are corrected, and goes with it for %s',
  async (code, price) => {
    // The second round doesn't wait for the look-up of the free text before the price is typed,
    // and the outcome has to be the same.
    for (const isQuick of [false, true]) {
      const { host, enter, told } = open(order())
      const text = enter('product', 'own service')
      if (!isQuick) await text
      void enter('price', 90)
      await enter('product', code)
      await host.pending.settled()
      // Another wording is still the same service and keeps 90; P2 is a product with a price of
      // its own and brings 7.
      expect(told()).toEqual([[code, price, 2, price * 2]])
    }
  },
)

test.each([
  ['P1', 6],
  ['P2', 7],
])('below a code that was deleted, %s has the price %d', async (code, price) => {
  const { enter, told } = open(order())
  for (const [field, value] of Object.entries({ price: 6, product: '' })) await enter(field, value)
  // The price goes with its product, but what was agreed for P1 is remembered: P1 finds its 6
  // again, while P2 gets the 7 of the list.
  expect(told()[0]).toEqual(['', null, 2, 0])
  await enter('product', code)
  expect(told()).toEqual([[code, price, 2, price * 2]])
})

test('a price that was pasted beside an unknown code stays for the right one, and goes with the next', async () => {
  const { grid, enter, told } = open(order())
  checkCodes(grid)
  await grid.pasteBlock(grid.pageData[0] ?? {}, 'product', [['NIX', '44', '3']])
  // The code is refused and the cell emptied, yet the 44 was meant for whatever product belongs
  // there, so it stays.
  expect(told()).toEqual([['', 44, 3, 132]])
  await enter('product', 'P2')
  expect(told()).toEqual([['P2', 44, 3, 132]])
  await enter('product', 'P1')
  // With P2 the 44 has found its product, so the next one brings its own price again: 5 * 3 = 15.
  expect(told()).toEqual([['P1', 5, 3, 15]])
})

test('a quantity in packs is one only for a line that counts in these', async () => {
  const { grid, enter, told } = open([
    { qty: 1, unit: '把' },
    { qty: 1, unit: '箱' },
    { qty: 1, unit: '打' },
  ])
  // A unit behind the number is accepted where it is the line's own, with or without a space. It
  // isn't converted: three dozen stay 3 in a line that counts in dozens.
  for (const [at, text] of ['3把', '3箱', '3 打'].entries()) await enter('qty', text, 'typed', undefined, at)
  expect(told().map(([, , qty]) => qty)).toEqual([3, 3, 3])
  await grid.pasteBlock(grid.pageData[0] ?? {}, 'qty', [['4打'], ['4包'], ['4打']])
  // The first two pasted units differ from those of their lines and leave the cell empty instead
  // of a number with the wrong meaning.
  expect(told().map(([, , qty]) => qty)).toEqual([null, null, 4])
})

test('a quantity in another measure or another unit of the lines is none', async () => {
  const unit = column('unit', {
    editable: 0,
    edittype: '',
    viewtype: 'text',
    enumarr: [
      { code: 'kg', name: 'kg' },
      { code: '6', name: 'Crate of 6' },
    ],
  })
  const { grid, enter, told } = open([{ unit: 'kg' }, { unit: '6' }, { unit: 'm' }], {
    cols: [unit, ...byFormula],
  })
  const entered = async (text: string) => {
    // The cell is emptied before each entry; otherwise a refused text could pass for a number that
    // was left from the round before.
    for (const at of grid.pageData.keys())
      for (const value of ['', text]) await enter('qty', value, 'typed', undefined, at)
    return told().map(([, , qty]) => qty ?? null)
  }
  expect(await entered('3 kg')).toEqual([3, null, null])
  expect(await entered('3kg')).toEqual([3, null, null])
  // Grams aren't turned into kilograms: 500 g is refused even in the line that counts in kg.
  expect(await entered('500 g')).toEqual([null, null, null])
  // The unit is recognised by the name that the column lists for the code 6, also in the plural,
  // and the number is not multiplied by 6.
  expect(await entered('2 crates')).toEqual([null, 2, null])
  // A currency is no unit of quantity that could contradict the line, so the number is taken in
  // all three lines.
  expect(await entered('3 EUR')).toEqual([3, 3, 3])
})

test('a price that one code has brought makes room for that of another', async () => {
  // A second column that looks up products and writes into the same price. The 5 of P1 was looked
  // up and not agreed, so the 7 of P2 may replace it.
  const contract = { ...product({ retfield: 'contract,price' }), field: 'contract' }
  const { enter, told } = open([{ qty: 2 }], { cols: [product(), contract, ...byFormula] })
  await enter('product', 'P1')
  await enter('contract', 'P2')
  expect(told()).toEqual([['P1', 7, 2, 14]])
})

/** Scripts ask the server for the prices of two products, which have other ones there, and nobody waits for the answer. */
const asksLate = `if (field === 'product') fetch('/' + value).then((answer) => answer.text())
  .then((price) => Object.assign(row, { price: Number(price), seen: value }))`

/** The list takes no free text, and opens for one. */
function checkCodes(grid: Opened['grid']): void {
  Object.assign(grid.columnsByField.product?.options?.options ?? {}, { autocheck: 1 })
  // The list would open for a refused code; here it does nothing, so the cell just stays empty.
  Object.assign(grid, { openCellRefer: async () => undefined })
}

// Each case has a course of entries with an undo, the line that is expected afterwards and, where
// needed, a script. The line starts as P1, 5, 2, 10.
test.each<[string, (opened: Opened) => unknown, unknown[], string?]>([
  [
    'a wrong code, while it is looked up, and the right one is typed at once',
    ({ enter, grid }) => [enter('product', 'P3'), grid.undoEntry(), enter('product', 'P2'), enter('qty', 4)],
    ['P2', 7, 4, 28],
  ],
  [
    'a code that nobody knows',
    async ({ enter, grid }) => {
      checkCodes(grid)
      await enter('product', 'NIX')
      // One step back has to undo both the typed code and the emptying that followed its refusal.
      await grid.undoEntry()
    },
    ['P1', 5, 2, 10],
  ],
  [
    'a code that its list writes in another way',
    async ({ enter, grid }) => {
      // The rewriting from p2 to P2 is part of the same entry: one step back leads to P1 and not
      // to the p2 that was typed.
      const reply = { bsuc: true, result: [{ code: 'P2', price: 7 }] }
      vi.mocked(callOperation).mockResolvedValueOnce(reply)
      await enter('product', 'p2')
      await grid.undoEntry()
    },
    ['P1', 5, 2, 10],
  ],
  [
    'another product, where the one before was typed again below an agreed price',
    async ({ enter, grid }) => {
      // Typing p1 over P1 changes no product, so the agreed 6 stays, and it is what the undo has
      // to bring back instead of 5.
      for (const [field, value] of Object.entries({ price: 6, product: 'p1' })) await enter(field, value)
      await enter('product', 'P2')
      await grid.undoEntry()
    },
    ['P1', 6, 2, 12],
  ],
  [
    'another price, after lines were removed',
    async ({ enter, grid }) => {
      await enter('product', 'P2')
      await enter('price', 6)
      // Earlier entries can't be taken back any more, but the 6 remains the state from which the
      // next one starts.
      grid.forgetEntries()
      await enter('price', 60)
      await grid.undoEntry()
    },
    ['P2', 6, 2, 12],
  ],
  [
    'a correction, with a price below the unknown code that stays for the next one',
    async ({ enter, grid }) => {
      // A free text would have a price of its own.
      checkCodes(grid)
      await enter('product', 'NIX')
      await enter('product', 'P1')
      await grid.undoEntry()
      await enter('price', 44)
      await enter('product', 'P2')
    },
    ['P2', 44, 2, 88],
  ],
  [
    'a price, while its new product is looked up',
    ({ enter, grid }) => [enter('product', 'P2'), enter('qty', 9), enter('price', 55), grid.undoEntry()],
    ['P2', 7, 9, 63],
  ],
  [
    'a price that was typed before the answer for its new product',
    async ({ enter, grid }) => {
      // The 55 is typed while the price of P2 is on its way. Taking it back has to show the 7 that
      // has come since, and not the 5 of the product before.
      await Promise.all([enter('product', 'P2'), enter('qty', 9), enter('price', 55)])
      await grid.undoEntry()
    },
    ['P2', 7, 9, 63],
  ],
  [
    'a quantity whose script is still at work when a product comes',
    async ({ enter, grid }) => {
      // The script makes three requests of 20 ms in a row, so it is still running when the answer
      // for P2 arrives. Undoing the quantity must leave the product and its 7, which came during
      // that time, alone.
      await Promise.all([enter('product', 'P2'), enter('qty', 3)])
      await grid.undoEntry()
    },
    ['P2', 7, 2, 14],
    "if (field === 'qty') for (let round = 0; round < 3; round++) await fetch('/')",
  ],
  [
    'a quantity, the product that has come behind it, and the price before both',
    async ({ enter, grid }) => {
      await enter('price', 6)
      await Promise.all([enter('product', 'P2'), enter('qty', 3)])
      // Three entries, three steps back: the quantity, then the product with its price, then the
      // agreed 6.
      for (let rest = 3; rest; rest--) void grid.undoEntry()
    },
    ['P1', 5, 2, 10],
  ],
  [
    'the correction of a code that nobody has had an answer for',
    async ({ enter, grid }) => {
      // P3 overtakes P2 before there is an answer, yet the undo has to leave P2 with its 7, which
      // the line has not shown before.
      await Promise.all([enter('product', 'P2'), enter('product', 'P3')])
      await grid.undoEntry()
    },
    ['P2', 7, 2, 14],
  ],
  [
    'a product below which a price was agreed, whatever scripts still fetch',
    async ({ enter, grid, host }) => {
      await enter('price', 6)
      await enter('product', 'P2')
      // The script has put 70 into the line by now, and the undo has to remove that as well and
      // return to the agreed 6.
      await host.pending.settled()
      await grid.undoEntry()
    },
    ['P1', 6, 2, 12],
    asksLate,
  ],
  [
    'a product while its script is still fetching',
    ({ enter, grid }) => enter('product', 'P2').then(() => grid.undoEntry()),
    ['P1', 5, 2, 10],
    asksLate,
  ],
  [
    'an import, with what scripts have made of it',
    async ({ grid, host }) => {
      // An import counts as one entry, together with the look-up and the late answer of the
      // script.
      await grid.setPaseData({ lines: [{ product: 'P2', qty: 9 }] })
      await host.pending.settled()
      await grid.undoEntry()
    },
    ['P1', 5, 2, 10],
    asksLate,
  ],
])('taken back: %s', async (_, course, expected, valuechanged) => {
  // The server's prices of 50 and 70 differ from the 5 and 7 of the list, so a late answer that
  // slips through shows in the result.
  vi.stubGlobal('fetch', async (address: string) => {
    await pause(20)
    return new Response(address === '/P1' ? '50' : '70')
  })
  const opened = open(order(), { valuechanged })
  // A course returns a promise or an array of them. After the await, flat puts both into one list,
  // so the entries that were left running are waited for, too.
  await Promise.all([await course(opened)].flat())
  await opened.host.pending.settled()
  expect(opened.told()).toEqual([expected])
  // Back at P1, nothing that the script wrote for the other product may be left, not even in a
  // field without a column.
  if (expected[0] === 'P1') expect(opened.lines[0]?.seen).toBeUndefined()
})

test('pasted lines that are taken back are none, whatever a script gives new lines', async () => {
  const { host, grid, lines } = open(order(), { afteraddrow: 'for (const row of rows) row.qty = 1' })
  await grid.pasteBlock(grid.pageData[0] ?? {}, 'product', [['P2'], ['P2'], ['P3']])
  await host.pending.settled()
  await grid.undoEntry()
  // The two added rows are still there, but the script's quantity alone doesn't make lines of
  // them.
  expect(lines.map(isLine)).toEqual([true, false, false])
})

test('a number that Ctrl+Z brings back into a line is one that its save takes along', async () => {
  const { host, grid, lines, enter } = open([])
  await host.addRow('grid', 1, 0, () => undefined)
  for (const quantity of [3, 5]) await enter('qty', quantity)
  await grid.undoEntry()
  await host.pending.settled()
  // The undo leads back to 3 and not to an empty row, so the row has to go on counting as a line.
  expect([lines[0]?.qty, lines.map(isLine)]).toEqual([3, [true]])
})

test.each<[string, (opened: Opened) => unknown]>([
  [
    'Delete',
    ({ grid }) => grid.emptyCells({ rows: grid.pageData, columns: [column('price'), column('qty')] }),
  ],
  ['another product, before the default one has brought its price', ({ enter }) => enter('product', 'P1')],
])('a line that has begun with defaults is as it was entered, without %s', async (_, act) => {
  const opened = open([])
  const { host, grid, told, enter } = opened
  for (const [field, value] of [
    ['product', 'P2'],
    ['qty', 1],
  ] as const)
    Object.assign(host.bodyitems.lines?.items[field] ?? {}, { value })
  await host.addRow('grid', 2, 0, () => undefined)
  await grid.write(grid.pageData[1] ?? {}, column('price'), 9, 'typed')
  // Nobody waits here, so the look-up for the default P2 is still out when the cells are emptied
  // or the product is replaced.
  void enter('qty', 9)
  await act(opened)
  await host.pending.settled()
  await grid.undoEntry()
  await host.pending.settled()
  // The undo brings back the typed 9 in both lines, and beside it what the defaults give: a price
  // of 7 in the first line and a quantity of 1 in the second.
  expect(told()).toEqual([
    ['P2', 7, 9, 63],
    ['P2', 9, 1, 9],
  ])
})

test.each<[string, (opened: Opened) => unknown]>([
  ['Ctrl+Z', ({ grid }) => grid.undoEntry()],
  ['Delete', ({ grid }) => grid.emptyCells({ rows: grid.pageData, columns: grid.allColumns })],
])('a line that %s has given up is none, and begins again with all its defaults', async (_, giveUp) => {
  const opened = open([])
  const { host, lines, enter, told } = opened
  Object.assign(host.bodyitems.lines?.items.product ?? {}, { value: 'P2' })
  await host.addRow('grid', 1, 0, () => undefined)
  // The second round shows that the row is as good as new: P2 and its 7 are there again, with 4 *
  // 7 = 28.
  for (const quantity of [3, 4]) {
    await enter('qty', quantity)
    await host.pending.settled()
    expect(told()).toEqual([['P2', 7, quantity, quantity * 7]])
    await giveUp(opened)
    await host.pending.settled()
    expect(lines.map(isLine)).toEqual([false])
  }
})

test('what a script writes after an entry was taken back stays', async () => {
  vi.stubGlobal('fetch', async () => new Response('1'))
  const { host, grid, lines, enter } = open(order(), { valuechanged: "await fetch('/')" })
  await enter('qty', 3)
  await grid.undoEntry()
  await host.pending.settled()
  // The undone entry had a script at work in the same line. What keeps its late writing out must
  // have ended by now, or the 99 of this new script would be lost.
  const body = "this.data.lines[0].price = 99; await fetch('/')"
  const button = compileScript({ owner: 'b', name: 'click', async: true, host, body })
  await host.pending.during(() => button?.())
  await host.pending.settled()
  expect(lines[0]?.price).toBe(99)
})

test('a script sums a pivoted column as it stands on the page', async () => {
  const cols = [column('who', { edittype: 'text', viewtype: 'text' }), column('month'), column('qty')]
  const { host, grid } = open(
    [
      { who: 'A', month: 1, qty: 5 },
      { who: 'A', month: 2, qty: 1 },
      { who: 'B', month: 1, qty: 3 },
    ],
    {
      cols,
      bpivot: 1,
      pivotcol: 'month',
      pivotcol1: 'qty',
      valuechanged: "this.parent.data.total = this.parent.columnSum('grid', 'qty')",
    },
  )
  const [first, second] = grid.pageData
  const cell = grid.allColumns.find(({ field }) => field === '1$qty') ?? {}
  await grid.write(first ?? {}, cell, '100', 'typed')
  // The cell of A for month 1 goes from 5 to 100, and with the 1 of month 2 and the 3 of B that
  // makes 104.
  expect(host.data.total).toBe(104)
  // Two rows may be alike for a moment.
  await grid.write(second ?? {}, cols[0] ?? {}, 'A', 'typed')
  // B has become a second A. The rows must not be merged or counted twice while they look the
  // same.
  expect(host.data.total).toBe(104)
})

test('amounts follow in pivoted rows, and empty cells stay no lines', async () => {
  const { grid } = open(
    [
      { product: 'A', price: 5, month: 1, qty: 2, amount: 10 },
      { product: 'B', price: 1, month: 2, qty: 3, amount: 3 },
    ],
    {
      cols: [product(), column('month'), ...byFormula],
      bpivot: 1,
      pivotcol: 'month',
      pivotcol1: 'qty,amount',
    },
  )
  const write = (row: number, field: string, value: string) =>
    grid.write(
      grid.pageData[row] ?? {},
      grid.allColumns.find((one) => one.field === field) ?? {},
      value,
      'typed',
    )
  // A had nothing in month 2, so this entry adds a line to the record. The emptied cell of B two
  // steps below takes one away.
  await write(0, '2$qty', '4')
  await write(0, 'price', '6')
  await write(1, '2$qty', '')
  grid.reportedRows = grid.pageData.slice(0, 1)
  await grid.delRow()
  await nextTick()
  expect(grid.pageData).toHaveLength(1)
  await grid.undoEntry()
  // The new price of 6 reaches both months of A, with 2 * 6 = 12 and 4 * 6 = 24. B has no quantity
  // left in either month and gives no line.
  expect(grid.col2row('lines', '')).toMatchObject([
    { product: 'A', month: 1, qty: 2, amount: 12 },
    { product: 'A', month: 2, qty: 4, amount: 24 },
  ])
})

test('what a script gives a new pivoted row makes no line, and comes along once one is entered', async () => {
  const text = { edittype: 'text', viewtype: 'text' } as const
  const cols = [column('who', text), column('unit', text), column('month'), column('qty')]
  const stored = { who: 'A', unit: 'kg', month: 1, qty: 5 }
  const { grid } = open([stored], {
    cols,
    bpivot: 1,
    pivotcol: 'month',
    pivotcol1: 'qty',
    addrowcount: 3,
    afteraddrow: "for (const row of rows) Object.assign(row, { unit: 'kg', '1$qty': 2 })",
  })
  await nextTick()
  await grid.addRow()
  // The new rows already have a unit and a quantity from the script, but the record still consists
  // of the stored line.
  expect(grid.col2row('lines', '')).toMatchObject([stored])
  await grid.write(grid.pageData[2] ?? {}, cols[0] ?? {}, 'B', 'typed')
  // Once B is typed, the script's values count for that row; the other new rows still give
  // nothing.
  expect(grid.col2row('lines', '')).toMatchObject([stored, { who: 'B', unit: 'kg', month: 1, qty: 2 }])
})

test.each<[string, (opened: Opened) => unknown, unknown[], number]>([
  ['a price is typed first', ({ enter }) => enter('price', '99'), ['P2', 99, undefined, null], 0],
  ['a quantity is typed', ({ enter }) => enter('qty', '3'), ['P2', 7, 3, 21], 21],
  [
    'prices are pasted',
    ({ grid }) =>
      grid.pasteBlock(grid.pageData[0] ?? {}, 'price', [
        ['90', '1'],
        ['91', '2'],
      ]),
    ['P2', 90, 1, 90],
    272,
  ],
  [
    'a script enters a product and asks what it brings',
    async ({ host, lines }) => {
      Object.assign(lines[0] ?? {}, { product: 'P1', qty: 2 })
      await host.setReferFieldValues(false, ['product'], 'grid', lines.slice(0, 1))
    },
    ['P1', 5, 2, 10],
    10,
  ],
  [
    'what was typed is taken back',
    async ({ host, enter }) => {
      await enter('qty', '3')
      await host.pending.settled()
      await enter('qty', '')
    },
    [undefined, undefined, null, 0],
    0,
  ],
])(
  'a line that stood ready has its default product and the right total when %s',
  async (_, act, line, total) => {
    const sum = "this.parent.data.total = this.parent.columnSum('grid', 'amount')"
    const opened = open([], { valuechanged: sum })
    const { host, told } = opened
    // Three rows stand ready with P2 before something is entered; the case itself acts on the
    // first or, when pasting, on the first two.
    Object.assign(host.bodyitems.lines?.items.product ?? {}, { value: 'P2' })
    await host.addRow('grid', 3, 0, () => undefined)
    await host.pending.settled()
    await act(opened)
    await host.pending.settled()
    // Pasting gives 90 * 1 + 91 * 2 = 272 across two lines. The row that nobody enters must not
    // add to the total, and where no sum has been taken, 0 is assumed.
    expect([told()[0], host.data.total ?? 0]).toEqual([line, total])
  },
)

/**
 * The values a random course types: a known code in both cases, another one, an unknown one and an
 * empty text, with prices that are in no list.
 */
const entries = { product: ['P1', 'p1', 'P2', 'NIX', ''], price: [88, 44, ''], qty: [3, 8, ''] }
const cells = Object.keys(entries) as (keyof typeof entries)[]
type Line = Record<keyof typeof entries, unknown> & {
  /** What the line had with its last product, since that has gone. */
  former?: Pick<Line, 'product' | 'price'> | undefined
  /** A price was entered for the product that is to come. */
  hasPrice?: boolean
}

/** What a person expects of a line that holds something, after an entry: all begin with the same defaults. */
function expected(line: Line | undefined, cell: keyof typeof entries, value: unknown, start: Line) {
  const held = line ?? start
  // Returns the same object when nothing changes, by which the caller knows that there is no entry
  // to take back.
  if (held[cell] === value && (line || !value)) return line
  const next = { ...held, [cell]: value }
  // A price below an unknown or empty code is meant for the product that is still to come.
  if (cell === 'price') next.hasPrice = !(String(held.product) in prices) && value !== ''
  if (cell === 'product') {
    const product = String(value).toUpperCase()
    // While no known product stands in the line, the last one is remembered with its price. From
    // P2 at 44 an emptied code leads to a blank price; P2 then brings back 44, while P1 brings 5.
    const { former = held, hasPrice } = held
    const isText = held.product && !(String(held.product) in prices)
    const isKnown = product in prices
    const isBack = isKnown && product === former.product
    // A known code brings its price unless one is waiting for it; the price of a free text doesn't
    // wait, except where the product before returns. An unknown code empties the price, unless it
    // was typed for what is to come.
    if (isKnown ? !hasPrice || (isText && !isBack) : !hasPrice)
      next.price = isBack ? former.price : (prices[product] ?? '')
    Object.assign(next, { product, former: isKnown ? undefined : former, hasPrice: !isKnown && hasPrice })
  }
  // A row that has nothing beyond its defaults is no line any more.
  return cells.every((name) => next[name] === '' || next[name] === start[name]) ? undefined : next
}

test.each([
  ['', '', ''],
  ['', 10, 2],
  ['P4', 9, 2],
])('lines that begin with "%s", %s and %s are what people expect, also after Ctrl+Z', async (...given) => {
  const [product, price, qty] = given
  const start = { product, price, qty }
  async function course(seed: number): Promise<void> {
    // The numbers follow from the seed, so a course that fails can be run again with the same
    // steps.
    let state = seed
    const pick = <One>(...from: One[]) => {
      state = (Math.imul(state, 1103515245) + 12345) & 0x7fffffff
      // The lowest bits of such a generator repeat after a few rounds, so they are shifted away
      // before one of the choices is taken.
      return from[(state >> 8) % from.length] as One
    }
    const { host, grid, lines } = open([])
    // For a default product the price isn't set as a default: the 9 of P4 has to come from its
    // look-up.
    for (const [name, value] of Object.entries(product ? { product, qty } : start))
      if (value) Object.assign(host.bodyitems.lines?.items[name] ?? {}, { value })
    await host.addRow('grid', 1, 0, () => undefined)
    const [row = {}] = grid.pageData
    const told = () =>
      lines.filter(isLine).map((line) => [...cells.map((cell) => line[cell] ?? ''), line.amount || 0])
    const before: (Line | undefined)[] = []
    let line: Line | undefined
    const steps: unknown[] = []
    // One course in three doesn't wait between its steps and is compared just once, at its end.
    const isHasty = seed % 3 === 0
    for (let rest = 8; rest; rest--) {
      const act = pick('type', 'type', 'type', 'empty', 'undo')
      const cell = pick(...cells)
      const value = act === 'type' ? pick<unknown>(...entries[cell]) : ''
      const emptied = pick(cells, [cell])
      steps.push([act, act === 'empty' ? emptied : cell, value])
      const held = line
      let done: unknown
      if (act === 'undo') {
        done = grid.undoEntry()
        // The length decides and not the popped value, because undefined is a proper state here:
        // the row was no line before that entry.
        if (before.length) line = before.pop()
      } else {
        const columns = (act === 'type' ? [cell] : emptied).map((name) => grid.columnsByField[name] ?? {})
        done =
          act === 'type'
            ? grid.write(row, columns[0] ?? {}, value, 'typed')
            : grid.emptyCells({ rows: [row], columns })
        for (const name of act === 'type' ? [cell] : emptied) line = expected(line, name, value, start)
        // Emptying several cells is one entry, so the state before it is kept once, however many
        // cells were walked through.
        if (line !== held) before.push(held)
      }
      if (isHasty) {
        // Both pauses are shorter than the 20 ms of a look-up, so the next step can overtake an
        // answer.
        await pause(pick(0, 15))
        continue
      }
      await done
      await host.pending.settled()
      const amount = Number(line?.price) * Number(line?.qty)
      // The message lists the steps so far, without which a failing course could hardly be
      // understood. Blank prices and quantities count as 0 in the amount.
      expect(told(), JSON.stringify(steps)).toEqual(
        line ? [[...cells.map((name) => line?.[name]), amount]] : [],
      )
    }
    // Eight steps make at most eight entries, so this many undos lead back to the start, where
    // nothing counts as a line.
    for (let rest = 8; rest; rest--) await grid.undoEntry()
    await host.pending.settled()
    expect(told(), JSON.stringify(steps)).toEqual([])
  }
  await Promise.all(Array.from({ length: 40 }, (_, seed) => course(seed + 1)))
})

test('lines that were added by mistake go before the entries that were there', async () => {
  const { enter, grid, lines, told } = open(order())
  await enter('qty', 3)
  await grid.addRow(new Event('click'))
  expect(lines).toHaveLength(2)
  await grid.undoEntry()
  // The added line is the later entry and goes first; the quantity of 3 is still there and needs a
  // second step.
  expect(told()).toEqual([['P1', 5, 3, 15]])
  await grid.undoEntry()
  expect(told()).toEqual([['P1', 5, 2, 10]])
})
