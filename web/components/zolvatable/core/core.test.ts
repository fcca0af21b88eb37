/*
 * Checks the rules by which a grid lays out its columns, writes cells as text, sorts, filters and
 * adds up rows, and walks between editable cells. Plain column and row literals go straight into
 * the functions, so no component is mounted. Many cases pin down one idea from several sides: a
 * stored value counts as what its cell shows, whether it is sorted, filtered or compared. The rows
 * and columns declared between the tests are shared by those below them, and some tests shadow
 * them with their own.
 */
import { expect, test } from 'vitest'
import { columnsByField, type GridColumn } from '@common/design'
import { cellText } from './cell-text'
import { columnWidth, columnTree, flagsByField, leafColumns, shareRoom } from './columns'
import { firstColumn, nextColumn } from './edit-walk'
import { conditionTest } from './batch'
import type { Comparison } from './compare'
import { filteredRows } from './filter'
import { compareRows, designedOrder, sortedRows } from './order'
import { measureValue } from './pivot'
import { rowHeights } from './row-heights'
import { sumOf } from './sums'

/**
 * Runs the tree and its flattening together, so an expected list covers hidden columns, grouping
 * and order at once.
 */
const names = (columns: readonly GridColumn[]) =>
  leafColumns(columnTree(columns)).map(({ column }) => column.field)

test('columns of one upper header gather where its first one stands, in the order of the layout', () => {
  const columns: GridColumn[] = [
    { field: 'a', parentlabel: 'P', width: '30%' },
    { field: 'b' },
    { field: 'c', parentlabel: 'P', width: 100 },
    { field: 'gone', visible: false, parentlabel: 'P', width: 10 },
    { field: 'first', colindex: -1 },
  ]
  // Without a colindex a column's place is its index, so -1 comes before a at 0. Then c moves up
  // to a, ahead of b, and the hidden column is dropped.
  expect(names(columns)).toEqual(['first', 'a', 'c', 'b'])
  // The group's width is summed over all columns of its label, the hidden one included: 30 + 100 +
  // 10 = 140. A single "%" among them makes the sum a percentage.
  expect(columnTree(columns)[1]).toMatchObject({ parentlabel: 'P', width: '140%' })
})

test('flexible columns share the free room by their numbers; without room they can still be read', () => {
  const widths = [100, '100%', '50%'].map(columnWidth)
  // The fixed 100 leaves 300 for weights of 100 and 50, hence 200 and 100.
  expect(shareRoom(widths, 400)).toEqual([100, 200, 100])
  // With no room each column falls back to its least width: 100% still asks for 100 pixels, while
  // 50% is raised to the default of 80.
  expect(shareRoom(widths, 0)).toEqual([100, 100, 80])
  // Of the 400 left, 10% would get 40, which is below 80. It takes its 80 and leaves the sharing,
  // so the other gets all of the remaining 320.
  expect(shareRoom([300, '10%', '90%'].map(columnWidth), 700)).toEqual([300, 80, 320])
})

test('a link to a record leaves the settings of a field to the column that edits it', () => {
  const bound = { field: 'a', editable: true, autosum: true }
  const columns = [bound, { field: 'a', coltype: 'link' }]
  // Compared by identity: the later link column of the same field must not replace the one that is
  // edited, or its autosum would be lost.
  expect(columnsByField(columns).a).toBe(bound)
  expect(flagsByField(columns, 'autosum')).toEqual({ a: true })
})

// Each entry holds a column, the stored value, the expected text and, in one case, a precision.
// That one, 1.005 to two decimals, needs care because its binary form lies just below the half,
// and toFixed(2) gives 1.00. Texts that are no valid date, such as 2026/2/30, must come back
// unchanged.
test.each<[GridColumn, unknown, unknown, number?]>([
  [{ viewtype: 'number', viewformatter: '#,###.00' }, 1234.5, '1,234.5'],
  [{ viewtype: 'number', viewformatter: '#,###.00', zeroshow: 1 }, 1234.5, '1,234.50'],
  [{ viewtype: 'number', viewformatter: '#,###' }, '1234.5', '1,235'],
  [{ viewtype: 'number', viewformatter: '.00' }, 1.5, '2'],
  [{ viewtype: 'number', viewformatter: '#,###' }, 1.005, '1.01', 2],
  [{ viewtype: 'number' }, 0, '0'],
  [{ viewtype: 'number' }, '', ''],
  [{ viewtype: 'date', viewformatter: '' }, '2024/03/05', '2024-03-05'],
  [{ viewtype: 'date', viewformatter: 'YYYY' }, 'soon', 'soon'],
  [{ viewtype: 'date' }, '2026/2/30', '2026/2/30'],
  [{ viewtype: 'date', viewformatter: 'M月D日' }, '5-1', '5月1日'],
  [{ viewtype: 'date' }, Date.UTC(2024, 2, 5, 12), '2024-03-05'],
  [{ viewtype: 'time' }, '2024/03/05 08:07:06', '08:07:06'],
  [{ viewtype: 'number', viewformatter: '', ungrouped: true }, 2026, '2026'],
  [{ viewtype: 'time', viewformatter: '' }, '08:07', '08:07:00'],
  [{ viewtype: 'datetime', viewformatter: '' }, '2024/03/05 08:07:06', '2024-03-05 08:07'],
  [{ enumarr: [{ code: 'a', name: 'Alpha' }] }, 'a ', 'Alpha'],
  [{ enumarr: [{ code: '1', name: 'One' }] }, 1, 'One'],
  [
    {
      enumarr: [
        { code: 'a', name: 'Alpha' },
        { code: 'b', name: 'Beta' },
      ],
    },
    'b,a',
    'Beta、Alpha',
  ],
  [{ enumarr: [{ code: 'a', name: 'Alpha' }] }, 'a, or not', 'a, or not'],
  [{ enumarr: [{ code: 'a', name: 'Alpha' }] }, 'a,own', 'Alpha、own'],
  [{ isSingle: true, enumarr: [{ code: '10', name: 'Ten' }] }, '10,5 mm', '10,5 mm'],
  [{}, '[["east","town"],["west"]]', 'east / town、west'],
  [
    { edittype: 'select', editable: true, options: { options: { options: [{ value: 1, label: 'One' }] } } },
    '1',
    'One',
  ],
  [{ edittype: 'select', options: { options: { options: [{ value: 1, label: 'One' }] } } }, '1', '1'],
  [
    {
      edittype: 'select',
      editable: true,
      options: { options: { multiple: 1, options: [{ value: 1, label: 'One' }] } },
    },
    'own,1',
    'own、One',
  ],
  [
    {
      edittype: 'select',
      editable: true,
      enumarr: [{ code: '2', name: 'Two' }],
      options: { options: { options: [{ value: 1, label: '2' }] } },
    },
    1,
    '2',
  ],
])('%j shows %j as %j', (column, value, shown, precision) => {
  expect(cellText(column, precision)(value)).toBe(shown)
})

/**
 * The text '10' would stand before 2 if compared as text, and the two rows with 2 leave the
 * decision to the second header.
 */
const rows = [
  { n: 2, t: 'b' },
  { n: '10', t: 'a' },
  { n: '', t: 'b' },
  { n: 2, t: 'a' },
]
const columns: GridColumn[] = [{ field: 'n', viewtype: 'number' }, { field: 't' }]

test('rows sort by several headers, numbers as numbers', () => {
  const sorted = sortedRows(
    rows,
    [
      { property: 'n', direction: 'asc' },
      { property: 't', direction: 'desc' },
    ],
    columnsByField(columns),
  )
  expect(sorted.map(({ n, t }) => `${n}${t}`)).toEqual(['b', '2b', '2a', '10a'])
})

test('months are in their order, and amounts with commas count in sums', () => {
  const rows = ['10月 1,200.50', '9月 -85', '1月 12%'].map((text) => {
    const [month, amount] = text.split(' ')
    return { month, amount }
  })
  // No column settings are passed, so the order of months has to come from the texts themselves;
  // compared by character, 10月 would precede 1月.
  const sorted = sortedRows(rows, [{ property: 'month', direction: 'asc' }], {})
  expect(sorted.map(({ month }) => month)).toEqual(['1月', '9月', '10月'])
  // 1,200.50 - 85 = 1115.5, so "12%" adds nothing.
  expect(sumOf(rows, 'amount')).toBe(1115.5)
})

test('an amount that a query has written with commas is compared and added up as the number that it is', () => {
  const rows = ['1,200.50', '85', 900, ''].map((n) => ({ n }))
  const column = { field: 'n', viewtype: 'number', sortinfo: 'desc' }
  // Keeps the rows that meet a batch condition, by default "more than 900"; the argument overrides
  // parts of it.
  const asked = (condition: object) =>
    rows.filter((row) =>
      conditionTest({ field: 'n', compare: '>', value: '900', ...condition }, column, 2)?.(row),
    )
  const sorted = sortedRows(rows, [{ property: 'n', direction: 'desc' }], { n: column })
  const found = [
    sorted,
    designedOrder(rows, [column], true),
    filteredRows(rows, { n: { type: 'n', coltype: 'number', value1: 900 } }, String),
    asked({}),
    asked({ compare: '=', value: '1200.5' }),
  ]
  expect(found.map((some) => some.map(({ n }) => n))).toEqual([
    ['1,200.50', 900, '85', ''],
    ['1,200.50', 900, '85', ''],
    ['1,200.50', 900],
    ['1,200.50'],
    ['1,200.50'],
  ])
  // The comparison itself ignores the column's "desc": it sorts ascending, which puts the largest
  // amount at index 3.
  expect([...rows].sort((a, b) => compareRows(a, b, column))[3]?.n).toBe('1,200.50')
  expect(measureValue(rows, 'n', false)).toBe(2185.5)
})

test('in the order of the designer empty values stand last while rows are edited', () => {
  const order = (direction: string, emptyLast: boolean) =>
    designedOrder(rows, [{ field: 'n', viewtype: 'number', sortinfo: direction }], emptyLast).map(
      ({ n }) => n,
    )
  expect(order('desc', true)).toEqual(['10', 2, 2, ''])
  expect(order('asc', true)).toEqual([2, 2, '10', ''])
  // Outside editing an empty number sorts as the lowest, so ascending order puts it first.
  expect(order('asc', false)).toEqual(['', 2, 2, '10'])
})

test('header filters: an empty cell is 0 for numbers, and neither before nor after a date', () => {
  // Filters one-field rows and returns the values left. The field's name is also the filter's
  // type, so choosing 'n', 'd', 'at' or 't' matters.
  const left = (field: string, filter: object, values: unknown[]) =>
    filteredRows(
      values.map((value) => ({ [field]: value })),
      { [field]: { type: field, ...filter } },
      (row) => String(row[field]),
    ).map((row) => row[field])
  expect(left('n', { coltype: 'number', value1: 0, value2: 10 }, ['', 5, 11])).toEqual(['', 5])
  const shown = { coltype: 'number', digits: 2, value1: 33.33, value2: 33.33 }
  // With two digits 33.3333 is shown as 33.33 and lies within the range; 33.34 does not.
  expect(left('n', shown, [33.3333, 33.34])).toEqual([33.3333])
  expect(left('d', { coltype: 'date', value1: '2024/1/2' }, ['', '2024-01-02 08:00', '2024-01-01'])).toEqual([
    '2024-01-02 08:00',
  ])
  expect(left('d', { coltype: 'date', value2: '2024/1/2' }, ['', null, '2024-01-02', '2024-01-03'])).toEqual([
    '2024-01-02',
  ])
  // Midnight at both ends without a unit means the whole day, so 23:59:59 is still inside and the
  // next midnight is not.
  const day = { coltype: 'datetime', value1: '2024/01/01 00:00:00', value2: '2024/01/01 00:00:00' }
  expect(left('at', day, ['2024-01-01 23:59:59', '2024-01-02 00:00:00'])).toEqual(['2024-01-01 23:59:59'])
  // With the unit "minute" the same value at both ends covers 08:07:00 to 08:07:59.
  const minute = {
    coltype: 'datetime',
    unit: 'minute',
    value1: '2026-05-17 08:07',
    value2: '2026-05-17 08:07',
  }
  const times = ['2026-05-17 08:06:59', '2026-05-17 08:07:00', '2026-05-17 08:07:45', '2026-05-17 08:08:00']
  expect(left('at', minute, times)).toEqual(times.slice(1, 3))
  // Case and outer blanks are ignored, but an accent still makes another letter.
  expect(left('t', { value: ' ärger ' }, ['Ärger', 'Arger'])).toEqual(['Ärger'])
  expect(left('t', { value: 'o’n' }, ["O'Neil", 'Oneil'])).toEqual(["O'Neil"])
  expect(left('t', { value: '10' }, [100, 'x', 210])).toEqual([100, 210])
  // Ticked values must match as a whole, unlike typed text, which is found anywhere: 10 does not
  // select 100 here.
  expect(left('t', { arrsel: [10] }, ['10', 100])).toEqual(['10'])
  expect(left('t', { value: 'project' }, ['Project sale', 'Retail'])).toEqual(['Project sale'])
})

const typed = { field: 'f', viewformatter: '#.00' }
const minutes = { field: 'f', viewtype: 'date', viewformatter: 'YYYY-MM-DD HH:mm' }
test.each<[GridColumn, unknown, unknown]>([
  [{ ...typed, viewtype: 'number' }, 33.3333, 33.33],
  [{ ...typed, viewtype: 'date' }, '2026-05-03', '2026-05'],
  [{ field: 'f', viewtype: 'datetime' }, '2026-05-03 21:00:17', '2026-05-03 21:00'],
  [{ ...minutes, edittype: 'datetime' }, '2026-05-03 21:00:17', '2026/05/03 21:00:00'],
  [{ ...typed, edittype: 'date', options: { options: { viewtype: 'month' } } }, '2026-05-03', '2026/05/01'],
])('in batch conditions on %j, %s is what people mean by %s', (column, own, value) => {
  const meets = (compare: Comparison) =>
    conditionTest({ field: 'f', compare, value }, column, 2)?.({ f: own })
  // When the stored value counts as equal to the wanted one, "=" and "<=" hold while "!=" and ">"
  // fail. For example, 2026-05 stands for the whole month, so May 3 is neither different from it
  // nor after it.
  expect((['=', '<=', '!=', '>'] as const).map(meets)).toEqual([true, true, false, false])
})

test('in batch conditions a missing date is neither before nor after another', () => {
  const isBefore = (column: GridColumn, compare: Comparison, own: unknown) =>
    conditionTest({ field: 'f', compare, value: '2026-12-02' }, column, 2)?.({ f: own })
  const date: GridColumn = { field: 'f', viewtype: 'date', edittype: 'date' }
  expect(['', null, '2026-12-01'].map((own) => isBefore(date, '<=', own))).toEqual([false, false, true])
  expect(['', '2026-12-01'].map((own) => isBefore(minutes, '<', own))).toEqual([false, true])
})

test('in batch conditions a time counts where cells show it', () => {
  const condition = { field: 'f', compare: '>', value: '2026-05-03 09:00' } as const
  const row = { f: '2026-05-03 17:00:00' }
  const isLater = (column: GridColumn) => conditionTest(condition, column, 2)?.(row)
  // The first column shows minutes, so 17:00 is after 09:00. The second shows only days, and both
  // times fall on the same one.
  expect([minutes, { field: 'f', viewtype: 'date' }].map(isLater)).toEqual([true, false])
})

test('Enter goes to the next editable column, and never to the first column of the next row', () => {
  const editable = { editable: true, edittype: 'text' as const }
  const [a = {}, plain = {}, b = {}, c = {}] = [
    { field: 'a', ...editable },
    { field: 'plain' },
    { field: 'b', parentlabel: 'P', ...editable },
    // Another column of the first one's field.
    { field: 'a', parentlabel: 'P', ...editable },
  ] satisfies GridColumn[]
  const entries = columnTree([a, plain, b, c])
  // Although c shares its field with a, it is found at its own place; a search by field would find
  // a and lead back to b. Nothing follows c, and plain is neither editable nor in a group, so
  // neither has a next column.
  expect([a, b, c, plain].map((column) => nextColumn(entries, column))).toEqual([b, c, undefined, undefined])
  expect(firstColumn(entries)).toBe(b)
  // The only column listed is also the first, which is left out even though it is editable.
  expect(firstColumn(entries.slice(0, 1))).toBeUndefined()
})

test('a long list knows where its rows begin when some are higher', () => {
  const heights = rowHeights(100_000, 36)
  heights.set(2, 50)
  heights.set(99_999, 100)
  // Row 3 begins at 72 + 50 = 122. The top of the index behind the last row is the total height:
  // 3,600,000 + 14 + 64.
  expect([heights.top(2), heights.top(3), heights.top(100_000)]).toEqual([72, 122, 3_600_078])
  // Passed to map unbound, so at must work without its this and ignore the further arguments. A
  // position below the list gives the last row.
  expect([0, 35, 36, 121, 122, 1e9].map(heights.at)).toEqual([0, 0, 1, 2, 3, 99_999])
  // Going back from 50 to 36 reports a change, and row 3 moves up to 3 × 36 = 108.
  expect(heights.set(2, 36)).toBe(true)
  expect(heights.top(3)).toBe(108)
})
