// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { effectScope, shallowRef } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { placeStyle, sizeStyle } from './box-style'
import { ornamentText } from './decoration/ornament'
import { axisOf } from './capsule/axis'
import { counterText } from './digital/numbers'
import { shareText } from './ring/share'
import { cellsOf, headsOf, isFigure, layoutOf } from './scrolltable/board'
import { useTurns } from '@/components/widgets/widget/turns'

/**
 * Several tests share these rows: a figure stored as text, a plain number and a null. The markup
 * in the first name must come out escaped from an ornament but unchanged from the cells of a
 * scroll table.
 */
const rows = [{ total: '12.5', name: '<b>华东</b>' }, { total: 7 }, { total: null }]

// A template without a mark gets one at its end, so '约' stands before the number. In the fourth
// case 12.5 is rounded to 13, the null counts as 0, and the fourth mark finds no row and leaves
// nothing. '12%' is no number for Number() and is shown as it came.
test.each([
  ['', 2, { total: 1234567.89 }, '1234567.89'],
  ['约', 2, { total: 1234567.89 }, '约1234567.89'],
  ['{nt}\\n{nt}个', 1, rows, '12.5\n7.0个'],
  ['{nt}/{nt}/{nt}/{nt}', 0, rows, '13/7/0/'],
  ['', 0, { total: '12%' }, '12%'],
])('a flip counter with the template "%s" and %i decimals', (content, tofixed, data, text) => {
  expect(counterText({ valuefield: 'total', content, tofixed }, data)).toBe(text)
})

test('a flip counter groups the digits of large figures where its design says so', () => {
  const config = { valuefield: 'total', tofixed: 1, valuesplit: true }
  expect(counterText(config, { total: -1234567.89 })).toBe('-1,234,567.9')
})

test.each([
  [0, '0%'],
  [0.004, '0.4%'],
  [0.000001, '0.01%'],
  [0.2449, '24%'],
  [0.99999, '99.99%'],
  [1, '100%'],
])('a share of %d reads %s', (share, text) => {
  expect(shareText(share)).toBe(text)
})

// The last figure never exceeds the largest value: 10 for 11.3, and 40,000 for 48210.5. A negative
// largest value leaves the zero alone. The tenths up to 0.7 must come without the stray digits of
// binary fractions.
test.each([
  [11.3, ['0', '2', '4', '6', '8', '10']],
  [0.7, ['0', '0.1', '0.2', '0.3', '0.4', '0.5', '0.6', '0.7']],
  [48210.5, ['0', '10,000', '20,000', '30,000', '40,000']],
  [-3, ['0']],
])('the scale up to %d', (largest, texts) => {
  expect(axisOf(largest).map(({ text }) => text)).toEqual(texts)
})

// A figure stays on the scale while its free room is larger than the width a label needs. For each
// such width the zero must remain, and neighbours must stand further apart than that width.
test('figures of a scale go by halves, and those that are left never come closer', () => {
  const scale = axisOf(0.7)
  for (const narrow of [10, 25, 50]) {
    const places = scale.filter(({ free }) => free > narrow).map(({ place }) => place)
    expect(places[0]).toBe(0)
    // The slice drops the first place, so index `at` points to the neighbour before `place` in the
    // full list.
    for (const [at, place] of places.slice(1).entries())
      expect(place - (places[at] ?? 0)).toBeGreaterThan(narrow)
  }
})

test('new data does not begin a pause anew', async () => {
  vi.useFakeTimers()
  const rows = shallowRef([1, 2])
  // The scope owns the effects of the composable, which runs outside a component here, so that
  // stopping it ends them.
  const scope = effectScope()
  const turn = scope.run(() => useTurns(() => (rows.value.length > 1 ? 3000 : undefined)))
  // Four passes of 2 seconds make 8, with a new list after each. Turns fall due at 3 and 6
  // seconds, hence 2. If each list began the pause anew, 3 seconds would never pass and the count
  // would stay at 0.
  for (let second = 0; second < 7; second += 2) {
    await vi.advanceTimersByTimeAsync(2000)
    rows.value = [...rows.value]
  }
  expect(turn?.value).toBe(2)
  scope.stop()
  vi.useRealTimers()
})

// A percentage refers to the parent. Once the box takes the 50%, the drawing must fill it with
// 100%, or it would end up at a quarter. Pixels don't depend on the parent, so the drawing keeps
// them and the box needs no width.
test.each<[ControlDescriptor, box: string | undefined, drawing: string]>([
  [{ width: '50%' }, undefined, '50%'],
  [{ width: '50%', display: 'inline-block' }, '50%', '100%'],
  [{ width: '50%', position: 'absolute' }, '50%', '100%'],
  [{ width: 200, position: 'absolute' }, undefined, '200px'],
])('a widget with %j has a box of %s and a drawing of %s', (config, box, drawing) => {
  expect([placeStyle(config).width, sizeStyle(config).width]).toEqual([box, drawing])
})

const header = [
  { label: '大区', field: 'name', width: '80' },
  { label: '销售额', field: 'total', width: 120 },
]

test('a scroll table has its row numbers and the widths of its designer, where it does not share the room itself', () => {
  const config = { header, index: true, indexHeader: '#', autowidth: false }
  const cells = cellsOf(config, rows.slice(0, 1), false)
  expect(cells).toEqual([['1', '<b>华东</b>', '12.5']])
  expect(headsOf(config)).toEqual(['#', '大区', '销售额'])
  // Each column is written as minmax(calc(…), size). The pattern needs a unit right after the
  // number, so it finds only the upper bound and passes over the font factor.
  const widths = (settings: ControlDescriptor) =>
    layoutOf(settings, cells)['--columns'].match(/[\d.]+(px|fr)/g)
  expect(widths(config)).toEqual(['50px', '80px', '120px'])
  // Shares in fr follow the measured widths of the texts, so only the unit of the first and the
  // number of columns are fixed here.
  expect(widths({ ...config, autowidth: 1 })).toEqual([
    expect.stringContaining('fr'),
    expect.anything(),
    expect.anything(),
  ])
})

// The text with '号' has a digit but characters outside the allowed ASCII set; 'on time' has
// allowed characters but no digit.
test.each([
  ['-1,234.50', true],
  ['2026-12-28 10:30', true],
  ['SO-2026/0012', true],
  ['松澜市 3 号', false],
  ['on time', false],
])('"%s" stays on one line: %s', (text, stays) => {
  expect(isFigure(text)).toBe(stays)
})

// Only the value is escaped, while the markup of the formatter stays. An empty formatter falls
// back to the bare value, and an empty list gives no text at all rather than a lone '%'.
test.each<[ControlDescriptor, unknown, string]>([
  [{ text: '概览' }, rows, '概览'],
  [{ isbind: 1, field: 'name', formatter: '<i>{value}</i>' }, rows, '<i>&lt;b>华东&lt;/b></i>'],
  [{ isbind: 1, field: 'total', formatter: '' }, { total: 3 }, '3'],
  [{ isbind: 1, field: 'total', formatter: '{value}%' }, [], ''],
])('an ornament with %j shows its text', (config, data, text) => {
  expect(ornamentText({ config, bdev: false, rows: data })).toBe(text)
})
