// @vitest-environment happy-dom
import '@/lib/test-page'
import { effectScope, reactive } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { GridColumn } from '@common/design'
import { setToday } from '@/kit/today'
import { toast } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import { toasts } from '@/lib/testing'
import type { Row } from '@/components/host'
import { rows } from '@/components/host/rows'
import { fakeHost } from '@/components/host/testing'
import { createGrid } from '../create-grid'

// Vitest hoists both calls above the imports, so the grid gets the mocked modules too. The
// operation module keeps its other exports; only the look-up itself is replaced.
vi.mock('@/lib/messages')
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))

/**
 * The reference in code pairs referfield with retfield by position: cname of the product found
 * goes into name. None of these columns sets editable, so the tests that need typed-in cells bring
 * their own columns.
 */
const cols: GridColumn[] = [
  {
    field: 'code',
    edittype: 'refer',
    options: {
      options: {
        refertype: 'product',
        referfield: 'ccode,cname',
        retfield: 'code,name',
        autorefer: 1,
        autocheck: 1,
      },
    },
  },
  { field: 'name' },
  { field: 'price', viewtype: 'number', viewformatter: '#,###.00' },
  { field: 'due', viewtype: 'time' },
  { field: 'kind', edittype: 'select', options: { options: { options: [{ label: '甲', value: 1 }] } } },
]

/**
 * Builds a grid over the lines of a fake record. By default the import is checked and the record
 * is open; stored gives the lines that are there before it.
 */
function open({ stored = [] as Row[], importcheck = true, formlock = false, columns = cols }) {
  const config = { name: 'grid', datasource: 'lines', cols: columns }
  const fields = ['id', 'code', 'name', 'price', 'due', 'kind']
  const items = Object.fromEntries(fields.map((field) => [field, { field, iskey: Number(field === 'id') }]))
  const host = fakeHost([rows], {
    importcheck,
    formlock,
    isapproving: false,
    gridControls: [config],
    bodydeldata: {},
    // Values pass unchanged, so the expectations show what the import itself has made of them.
    transLateValue: (value) => value,
    voucherinfo: { voucherno: 'order', bodys: ['lines'], autocode: false },
    bodyitems: { lines: { type: 'datamodel', dscode: 'order', items } },
  })
  // This has to come before the props, which read the lines from the host right away.
  host.data.lines = stored
  const props = reactive({ config, pagetype: 'inner', innerdata: host.data.lines as Row[] })
  // Outside a component the scope owns the grid's watchers and computed values. Its run may return
  // undefined by type, which the next line rules out.
  const grid = effectScope().run(() => createGrid(props, host))
  if (!grid) throw new Error('no grid')
  return {
    host,
    // The key must match the datasource in the config, or setPaseData finds no rows and returns
    // without a word.
    paste: (given: Row[]) => grid.setPaseData({ lines: given }),
    // Read anew at each call, so that rows added or replaced by the import are seen.
    shown: () => host.data.lines as Row[],
  }
}

// Clearing drops the recorded calls but not the implementations, so the answer is set again for
// each test: P1 is a known product, and any other value finds nothing.
beforeEach(() => {
  vi.clearAllMocks()
  vi.mocked(callOperation).mockImplementation(async (_name, { val } = {}) => ({
    bsuc: true,
    result: val === 'P1' ? [{ ccode: 'P1', cname: '椅子' }] : [],
  }))
})

test('rows go over those there are, then into new ones; references fill their fields', async () => {
  const { paste, shown } = open({ stored: [{ id: 1, code: 'P0', name: '旧', price: 1, kind: 1 }] })
  // One stored row meets three lines, so two rows are added. The blank kind and the empty due are
  // skipped before writing and appear in no warning.
  await paste([
    { code: 'P1', price: '1,200.5', due: '2024-05-06 07:08', kind: '甲', sys_zolvaflag: '1' },
    { code: 'P1', price: 'abc', due: '', kind: '1' },
    { code: 'P9', price: 2, due: 'x', kind: ' ' },
  ])
  // The select goes by the value of its option: '1' becomes 1, while the label 甲 counts as not
  // found and leaves the cell empty. An unknown code such as P9 is emptied as well.
  expect(shown()).toMatchObject([
    { id: 1, code: 'P1', name: '椅子', price: 1200.5, due: '2024/05/06 07:08:00', kind: '' },
    { code: 'P1', name: '椅子', price: null, kind: 1 },
    { code: '', price: 2, due: '' },
  ])
  // Only the first line brought this flag, and no column has that field, so its value comes from
  // the writing and not from the workbook.
  expect(shown().map((row) => row.sys_zolvaflag)).toEqual(['1', '1', '1'])
  // Faults are gathered over the whole import into one message of each kind: abc comes from the
  // second line and x from the third.
  expect(toasts().map(([, text]) => text)).toEqual([
    expect.stringMatching(/不是有效的值.*abc、x/),
    expect.stringMatching(/没有找到.*甲、P9/),
  ])
  // One question for each value, however often it is there.
  expect(callOperation).toHaveBeenCalledTimes(2)
})

test('days over the new year are named: without their year they are taken for this one', async () => {
  setToday('2026/12/28')
  const { paste, shown } = open({})
  await paste([
    { price: 1, due: '12/30' },
    { price: 2, due: '1/5' },
  ])
  // Both days get the year 2026. 12/30 lies two days ahead and passes silently; 1/5 lands almost a
  // year back, so it alone is named.
  expect(shown().map(({ due }) => due)).toEqual(['2026/12/30 00:00:00', '2026/01/05 00:00:00'])
  expect(toasts()).toEqual([['warning', expect.stringMatching(/已按今年填入: 1\/5$/), 6000]])
})

test('amounts that their lines work out otherwise are named', async () => {
  const amount = { field: 'kind', formula: '{price}*2', viewtype: 'number' } as const
  const { paste, shown } = open({ columns: [{ field: 'price', editable: true, edittype: 'number' }, amount] })
  await paste([
    { price: 5, kind: 9 },
    { price: 1, kind: 2 },
  ])
  // Both amounts are computed: 5*2 gives 10, so the 9 of the workbook is lost and named; 1*2 gives
  // the 2 that was pasted, so nothing is said of it.
  expect(shown().map((row) => row.kind)).toEqual([10, 2])
  expect(toasts()).toEqual([['warning', expect.stringMatching(/没有录入: 9$/), 6000]])
})

test('without checks the rows replace the old ones, which the next save deletes', async () => {
  const old = { id: 1, code: 'P0' }
  const { host, paste, shown } = open({ stored: [old], importcheck: false })
  await paste([{ code: 'P9' }, { code: 'P8' }])
  expect(shown().map((row) => row.code)).toEqual(['P9', 'P8'])
  // The old row isn't just dropped: it moves to the deleted rows of its source, from which the
  // save learns of it.
  expect(host.bodydeldata.lines).toMatchObject([old])
  expect(callOperation).not.toHaveBeenCalled()
})

test('neither a refused look-up nor a lost connection ends the import, and no name of another code stays', async () => {
  const { paste, shown } = open({ stored: [{ id: 1, code: 'P1', name: '椅子' }] })
  // Answers the first question only, that for P0. P1 then gets the usual answer, which shows that
  // the import went on after the refusal.
  vi.mocked(callOperation).mockResolvedValueOnce({ bsuc: false, msg: '无此参照' })
  await paste([{ code: 'P0' }, { code: 'P1' }])
  expect(shown()).toMatchObject([
    { code: 'P0', name: '' },
    { code: 'P1', name: '椅子' },
  ])
  expect(toasts()).toEqual([['warning', '无此参照', 6000]])
  // Forgets the warning of the first import, so that the count below is that of the second alone.
  vi.mocked(toast.warning).mockClear()

  vi.mocked(callOperation).mockRejectedValueOnce(new TransportError('lost'))
  await paste([{ code: 'P2' }, { code: 'P3' }])
  // After the lost connection P3 keeps its code, though the mock knows no such product and an
  // answered look-up would have emptied it. The 椅子 of the former P1 must not stay beside it.
  expect(shown()).toMatchObject([
    { code: 'P2', sys_zolvaflag: '1' },
    { code: 'P3', name: '' },
  ])
  expect(toast.warning).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('保存时会再核对'), 6000)
})

test('a locked record stays as it is, and a failure tells its row', async () => {
  const locked = open({ stored: [{ code: 'P0' }], formlock: true })
  await locked.paste([{ code: 'P9' }])
  expect(locked.shown()).toMatchObject([{ code: 'P0' }])
  expect(toast.warning).toHaveBeenCalledWith('单据不在编辑状态，不能导入数据')

  const { paste, shown } = open({})
  // The getter throws when the import reads the cell. It stands in the second line because the
  // first one's keys choose the columns; the row before it stays written.
  const faulty = {
    get name(): string {
      throw new Error('坏了')
    },
  }
  await paste([{ name: '一' }, faulty])
  expect(toast.warning).toHaveBeenCalledWith('导入中断，行号 2: 坏了')
  expect(shown()[0]).toMatchObject({ name: '一' })
})

test('what depends on other cells follows them, whatever the workbook says of it', async () => {
  vi.mocked(callOperation).mockResolvedValue({
    bsuc: true,
    result: [{ ccode: '101', cname: '椅子', cprice: 9 }],
  })
  const settings = {
    refertype: 'product',
    referfield: 'ccode,cname,cprice',
    retfield: 'code,name,price',
    autorefer: 1,
  }
  const number: GridColumn = { editable: 1, edittype: 'number' }
  const { paste, shown } = open({
    columns: [
      { field: 'price', ...number },
      { field: 'code', editable: 1, edittype: 'refer', options: { options: settings } },
      { field: 'name' },
      { field: 'qty', ...number },
      { field: 'amount', viewtype: 'number', formula: '{qty}*{price}' },
    ],
  })
  await paste([{ price: 5, code: '101', name: '旧', qty: 3, amount: 1 }])
  // The price 5 of the workbook wins over the 9 of the product, but the name, which cannot be
  // edited, follows the reference. The amount is worked out as 3*5 = 15, not taken as 1.
  expect(shown()).toMatchObject([{ price: 5, code: '101', name: '椅子', qty: 3, amount: 15 }])
  // The price of a line is its own as long as its product stays, however the workbook writes its code.
  for (const code of ['101', 101, ' 101 ']) await paste([{ code, name: '旧', qty: 4 }])
  // A repeated look-up that filled the price again would give 9 and an amount of 36; with the
  // price kept it is 4*5 = 20.
  expect(shown()).toMatchObject([{ price: 5, code: '101', name: '椅子', qty: 4, amount: 20 }])
})

// Each case has a title, the pasted line, the expected row and, in the last one, the code stored
// before. There the code is unchanged, so the new name decides and brings code 2; where both are
// new, the code wins over the name.
test.each([
  ['its own store', { store: 'S9', code: '1' }, { code: '1', store: 'S9' }],
  [
    'its own store beside two codes of a product',
    { store: 'S9', bar: 'B1', code: '1' },
    { code: '1', store: 'S9' },
  ],
  [
    'a contact beside the maker who brings another',
    { maker: 'M1', contact: 'K2' },
    { maker: 'M1', contact: 'K2', phone: '22' },
  ],
  [
    'a code beside the name of another',
    { name: '桌子', code: '2' },
    { code: '2', name: '椅子', store: 'S2' },
  ],
  ['a new name beside the old code', { name: '椅子', code: '1' }, { code: '2', name: '椅子' }, '1'],
])('a line from a workbook keeps %s, wherever that column stands', async (_, given, expected, code = '') => {
  const lists: Record<string, Row[]> = {
    product: [
      { code: '1', bar: 'B1', name: '桌子', store: 'S1' },
      { code: '2', bar: 'B2', name: '椅子', store: 'S2' },
    ],
    store: [{ store: 'S9' }],
    maker: [{ maker: 'M1', contact: 'K1', phone: '11' }],
    contact: [{ contact: 'K2', phone: '22', maker: 'M1' }],
  }
  // Matches exactly on the field asked for, so a product can be found by its code, bar or name.
  vi.mocked(callOperation).mockImplementation(async (_name, { refertype, field, val } = {}) => ({
    bsuc: true,
    result: lists[String(refertype)]?.filter((one) => one[String(field)] === val),
  }))
  // The same names serve as source and target fields, so each reference fills the columns called
  // like its own fields.
  const refer = (field: string, refertype: string, fields: string): GridColumn => ({
    field,
    editable: true,
    edittype: 'refer',
    options: { options: { refertype, referfield: fields, retfield: fields, autorefer: 1, autocheck: 1 } },
  })
  const columns = [
    refer('store', 'store', 'store'),
    refer('name', 'product', 'code,name,store'),
    refer('bar', 'product', 'bar,code,store'),
    refer('code', 'product', 'code,bar,name,store'),
    refer('maker', 'maker', 'maker,contact,phone'),
    refer('contact', 'contact', 'contact,phone,maker'),
  ]
  const { paste, shown } = open({ columns, stored: [{ id: 1, code, name: code && '桌子', store: '' }] })
  await paste([given])
  expect(shown()).toMatchObject([expected])
})
