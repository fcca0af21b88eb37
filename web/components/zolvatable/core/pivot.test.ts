/*
 * Checks the way from body lines to pivoted rows and back. Rows are built from lines, written into
 * directly, and turned into the lines that a save would store. Edits are found by comparing each
 * row with the copy kept when it was made, so nothing has to report a change. While the pivot
 * column has no values, rows keep the body's own fields instead of keys such as M1$qty.
 */
import { expect, test } from 'vitest'
import type { GridColumn } from '@common/design'
import type { Row } from '@/components/host/host'
import { buildPivot, editedLines, pivotColumns, pivotEdits, pivotPlan } from './pivot'

const columns: GridColumn[] = [
  { field: 'goods', label: '货物' },
  { field: 'place', label: '地点' },
  { field: 'month', label: '月份' },
  // Nobody types it, and yet it is a number.
  { field: 'qty', label: '数量', viewtype: 'number' },
  { field: 'note', label: '备注' },
]

/**
 * What a test writes into the returned rows is seen by the next saved(). With only qty as a
 * measure, note becomes part of the identity.
 */
function pivot(lines: Row[], measures = ['qty', 'note'], cols = columns) {
  const plan = pivotPlan(cols, 'month', measures)
  if (!plan) throw new Error('There is no plan')
  const pivoted = buildPivot(lines, plan)
  /** Lines that stay as they are by their ids, and the others whole. */
  const saved = () =>
    editedLines(lines, pivotEdits(pivoted, plan, 'id')).map((row) => (lines.includes(row) ? row.id : row))
  return { ...pivoted, plan, saved }
}

const line = (id: number, goods: string, month: unknown, qty: unknown, place = ''): Row => ({
  id,
  goods,
  place,
  month,
  qty,
})

// The line with id 6 stays apart from 4 and 5 although goods and place joined read "abc" in each:
// the identity is a JSON list, not one run of text.
test('values become columns, and rows that tell apart only by them one row', () => {
  const { rows, plan, values } = pivot(
    [
      line(1, 'A', 'M1', 5),
      line(2, 'A', 'M1', 3),
      line(3, 'A', 'M2', 1),
      line(4, 'ab', 'M1', 0.1, 'c'),
      line(5, 'ab', 'M1', 0.2, 'c'),
      line(6, 'a', 'M1', 7, 'bc'),
    ],
    ['qty'],
  )
  expect(rows).toMatchObject([
    { goods: 'A', M1$qty: 8, M2$qty: 1 },
    { goods: 'ab', M1$qty: 0.3, M2$qty: null },
    { goods: 'a', M1$qty: 7 },
  ])
  const shown = pivotColumns(
    columns,
    plan,
    new Map([...values.keys(), '10', '9'].map((value) => [value, value])),
  )
  // The first three are goods, place and note. Values are sorted as text, which puts 10 before 9,
  // and a single measure becomes the parent header.
  expect(shown.slice(3).map(({ field, parentlabel, label }) => [field, parentlabel, label])).toEqual([
    ['10$qty', '数量', '10'],
    ['9$qty', '数量', '9'],
    ['M1$qty', '数量', 'M1'],
    ['M2$qty', '数量', 'M2'],
  ])
})

/**
 * Goods A has two lines in M1, one without a month and one in M3 without a measure: its row holds
 * 8 in M1$qty, 9 in $qty and null in M3$qty.
 */
const stock = (): Row[] => [
  { ...line(1, 'A', 'M1', 5), lot: 'p', note: 'x', sys_zolvaguid: 'g1' },
  { ...line(2, 'A', 'M1', 3), lot: 'q', note: 'y' },
  { ...line(3, 'A', 'M2', 1), lot: 'r' },
  line(4, 'B', 'M1', 2),
  line(5, 'A', '', 9),
  line(6, 'A', 'M3', null),
  { ...line(7, '', '', null), sys_zolvaflag: '' },
]

const changed = (row: Row) => ({ ...row, sys_zolvaflag: '1' })

test.each<[string, (rows: Row[]) => unknown, unknown[]]>([
  ['nothing is written', () => undefined, [1, 2, 3, 4, 5, 6, 7]],
  [
    'a cell is changed: its lines become one, which keeps what else it holds',
    ([a = {}]) => (a.M1$qty = 9),
    [changed({ id: 1, qty: 9, note: 'x', lot: 'p', sys_zolvaguid: 'g1' }), 3, 4, 5, 6, 7],
  ],
  [
    'a text is changed: the numbers stay added up',
    ([a = {}]) => (a.M1$note = 'z'),
    [{ qty: 8, note: 'z' }, 3, 4, 5, 6, 7],
  ],
  [
    'a line without a value is changed',
    ([a = {}]) => (a.$qty = 8),
    [1, 2, 3, 4, changed({ id: 5, qty: 8 }), 6, 7],
  ],
  ['a cell is emptied', ([a = {}]) => Object.assign(a, { M1$qty: '', M1$note: null }), [3, 4, 5, 6, 7]],
  [
    'empty cells are filled, with a line or without',
    ([a = {}, b = {}]) => [(a.M3$qty = 4), (b.M2$qty = 6)],
    [1, 2, 3, 4, 5, changed({ id: 6, qty: 4 }), 7, changed({ id: null, goods: 'B', month: 'M2', qty: 6 })],
  ],
  [
    'a row gets another identity, and what comes with it',
    ([, b = {}]) => Object.assign(b, { goods: 'C', goodsid: 3 }),
    [1, 2, 3, changed({ id: 4, goods: 'C', goodsid: 3, month: 'M1', qty: 2 }), 5, 6, 7],
  ],
  [
    'identity and cell are changed',
    ([a = {}]) => Object.assign(a, { goods: 'C', M1$qty: 1 }),
    [
      { id: 1, goods: 'C', qty: 1 },
      { id: 3, goods: 'C', qty: 1, lot: 'r' },
      4,
      { id: 5, goods: 'C', qty: 9 },
      { id: 6, goods: 'C' },
      7,
    ],
  ],
  ['a row is deleted', (rows) => rows.splice(0, 1), [4, 7]],
  [
    'rows have no measure yet',
    (rows) => [((rows[2] ?? {}).goods = 'D'), rows.push({ goods: 'E' }, {}, {})],
    [1, 2, 3, 4, 5, 6, changed({ id: 7, goods: 'D' }), changed({ id: null, goods: 'E' })],
  ],
])('the lines of the body when %s', (_what, write, expected) => {
  const lines = stock()
  const { rows, saved } = pivot(lines)
  // The copy is taken after pivoting, because buildPivot itself writes sys_keyvalue into the
  // lines; from here on they must stay untouched.
  const before = structuredClone(lines)
  write(rows)
  // A save that was refused asks again.
  const sent = saved()
  expect(sent).toMatchObject(expected)
  // An added line derives its sys_zolvaguid from its row and value; a fresh one each time would
  // make these differ.
  expect(saved()).toEqual(sent)
  expect(lines).toEqual(before)
})

test('two rows must not become the same', () => {
  const { rows, saved } = pivot(stock())
  // Identities are compared trimmed, so "A " collides with the first row's "A".
  Object.assign(rows[1] ?? {}, { goods: 'A ' })
  expect(saved).toThrow('存在重复行，请检查')
})

test('days of one month share a cell and keep their dates', () => {
  const month = { field: 'month', viewtype: 'date', viewformatter: 'YYYY-MM' }
  const { rows, saved } = pivot(
    [line(1, 'A', '2026-01-05', 5), line(2, 'A', '2026-01-20', 3), line(3, 'B', '2026-02-01', 1)],
    ['qty'],
    columns.map((column) => (column.field === 'month' ? month : column)),
  )
  const [a = {}, b = {}] = rows
  expect(a).toMatchObject({ '2026-01$qty': 8, '2026-02$qty': null })
  Object.assign(b, { '2026-01$qty': 4, '2026-02$qty': 2 })
  // The first date met for a month stands for it: the new January line of B takes 2026-01-05,
  // while its February line keeps its own date.
  expect(saved()).toMatchObject([
    1,
    2,
    { id: 3, month: '2026-02-01', qty: 2 },
    { id: null, month: '2026-01-05', qty: 4 },
  ])
})

test('while no value has a column, rows are read and written as the body has them', () => {
  const { rows, saved } = pivot([
    line(1, 'A', '', 4),
    { ...line(2, 'A', null, 6), note: 'x' },
    line(3, 'B', '', 1),
    { ...line(4, '', '', null), sys_zolvaflag: '' },
  ])
  expect(rows).toMatchObject([{ goods: 'A', qty: 10, note: 'x' }, { goods: 'B', qty: 1 }, { qty: null }])
  const [a = {}, b = {}, empty = {}] = rows
  // The month is a common field here, so it goes into both lines of A, whose 4 and 6 stay apart.
  a.month = 'M1'
  b.qty = 2
  Object.assign(empty, { goods: 'C', month: 'M1', qty: 5 })
  // A second A is no duplicate, because the month is compared too.
  rows.push({ goods: 'A', month: 'M2', qty: 1 }, { goods: 'D', qty: 2 })
  expect(saved()).toMatchObject([
    { id: 1, month: 'M1', qty: 4 },
    { id: 2, month: 'M1', qty: 6 },
    { id: 3, month: '', qty: 2 },
    { id: 4, goods: 'C', month: 'M1', qty: 5 },
    { id: null, goods: 'A', month: 'M2', qty: 1 },
    // It lacks its month: who checks the record has to see it.
    { id: null, goods: 'D', month: undefined, qty: 2 },
  ])
})

test('a new line takes along what the references of its row have filled', () => {
  const references = [{ field: 'goods', fills: ['goods', 'name', 'price', 'qty'] }]
  // Of the filled fields only name and price are taken along: goods is identity and qty a measure.
  const plan = pivotPlan(columns, 'month', ['qty'], references)
  const lines = [
    { ...line(1, 'A', 'M1', 5), name: 'Lens', price: 97, lot: 'p' },
    { ...line(2, 'A', 'M2', 5), name: 'Lens', price: 95, lot: 'p' },
    line(3, 'B', 'M3', 1),
  ]
  if (!plan) throw new Error('There is no plan')
  const pivoted = buildPivot(lines, plan)
  // M3 has a column only through B, so A has no line there and needs a new one.
  Object.assign(pivoted.rows[0] ?? {}, { M3$qty: 9 })
  const [added] = pivotEdits(pivoted, plan, 'id').added
  expect(added).toMatchObject({ id: null, goods: 'A', month: 'M3', qty: 9, name: 'Lens' })
  // The lines don't agree on it, or it belongs to each of them.
  expect(added).not.toHaveProperty('price')
  expect(added).not.toHaveProperty('lot')
})
