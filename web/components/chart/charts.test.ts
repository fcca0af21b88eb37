// @vitest-environment happy-dom
import '@/lib/test-page'
import { init, use } from 'echarts/core'
import { SVGRenderer } from 'echarts/renderers'
import { expect, test, vi } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import { barParts } from '@/kit/chart/parts/bar'
import { gaugeParts } from '@/kit/chart/parts/gauge'
import { pieParts } from '@/kit/chart/parts/pie'
import { radarParts } from '@/kit/chart/parts/radar'
import { scatterParts } from '@/kit/chart/parts/scatter'
import { sunburstParts } from '@/kit/chart/parts/sunburst'
import { treeParts } from '@/kit/chart/parts/tree'
import { store } from '@/lib/store'
import { keepTable } from '@/lib/translation'
import { funnelParts } from '@/kit/chart/parts/funnel'
import { drawBars } from './bar'
import type { Draw } from './drawing'
import { drawFunnel } from './funnel'
import { drawGauge } from './gauge'
import { keptWhole } from './labels'
import { drawPie } from './pie'
import { drawRadar } from './radar'
import { drawScatter } from './scatter'
import { drawSunburst } from './sunburst'
import { steadyColours } from './steady-colours'
import { textWidth, wrapped } from './texts'
import { tickText } from './ticks'
import { drawTranslated } from './translated'
import { drawTree } from './tree'

/**
 * Only what the tests read of an option. The cast in draw() checks nothing, so charts without axes
 * simply lack these fields when the tests run. Value axes are a list for bars, but a single object
 * for a scatter chart, whose test casts `yAxis` once more.
 */
interface Drawn {
  grid: object
  xAxis: { data: string[]; min: (extent: object) => number; max: (extent: object) => number }
  yAxis: { name?: string; max: (extent: object) => number }[]
  series: Record<string, unknown>[]
}

/**
 * Runs a drawing with the settings that most tests share. `options` come last and can replace the
 * data set. It passes no width and drops `note`, so tests that need either one call the drawing
 * themselves. The name 'chart' turns up in logged messages.
 */
function draw(drawing: Draw, options: object, rows: unknown, bdev = false) {
  const config: ControlDescriptor = { name: 'chart', options: { datasource: 'rows', ...options } }
  const { option, pointAt } = drawing({ config, rows, bdev })
  return { option: option as unknown as Drawn, pointAt }
}

/**
 * Month 2 occurs twice, and the amounts are a number, a text with three decimals and a text that
 * is no number. So one list covers grouping, rounding and gaps.
 */
const sales = [
  { month: '2', region: 'A', amount: 1 },
  { month: '10', region: 'A', amount: '2.345' },
  { month: '2', region: 'B', amount: 'n/a' },
]
/**
 * Series come from the values of a field here, and not from a list in `seriesvalue`.
 */
const automatic = { auto: true, seriesfield: 'region', valuefield: 'amount' }

test('a series for each value has a point in every category, and the rows stay as they are', () => {
  // The copy has to be made before drawing. Compared with itself, a changed list would still pass,
  // and later tests draw from the same rows.
  const before = structuredClone(sales)
  const { option, pointAt } = draw(drawBars, { xfield: 'month', series: automatic }, sales)
  expect(option.xAxis.data).toEqual(['2', '10'])
  // Region B has one row, for month 2, and its 'n/a' is no number. For month 10 it has no row at
  // all. Both give null, so each series keeps as many points as there are categories.
  expect(option.series.map(({ name, data }) => [name, data])).toEqual([
    ['A', [1, 2.35]],
    ['B', [null, null]],
  ])
  // Scripts get the rounded number in the row as well, though the row in `sales` keeps its text
  // '2.345'.
  expect(pointAt?.(0, 1)).toEqual({ value: 2.35, row: { month: '10', region: 'A', amount: 2.35 } })
  expect(sales).toEqual(before)
})

test('two people of one name have a bar each, with the amounts as they were written', () => {
  const people = ['张伟 128,000', '李娜 96000', '张伟 74,000'].map((text) => {
    const [name, amount] = text.split(' ')
    return { name, amount }
  })
  const { option, pointAt } = draw(drawBars, { xfield: 'name', seriesvalue: [{ field: 'amount' }] }, people)
  // Rows of one name stand next to each other, so the third row comes before the second. An index
  // counts bars as they are drawn: number 1 is the bar of 74,000, and pointAt has to follow that
  // order and not the order of the rows.
  expect([option.xAxis.data, option.series[0]?.data]).toEqual([
    ['张伟', '张伟', '李娜'],
    [128000, 74000, 96000],
  ])
  expect(pointAt?.(0, 1)).toMatchObject({ value: 74000, row: { name: '张伟' } })
})

test('a funnel names the stages below 0, which are none, and ends with those that have no value', () => {
  const rows = [100, -40, null, 60].map((amount) => ({ name: `阶段 ${amount}`, amount }))
  const config = { options: { datasource: 'rows', xfield: 'name', yfield: 'amount' } }
  const { option, note, pointAt } = drawFunnel({ config, rows, bdev: false })
  // Four rows give three stages: -40 is left out and only named in the note, while null becomes
  // '-' and goes to the end.
  expect((option as unknown as Drawn).series[0]?.data).toMatchObject([
    { value: 100 },
    { value: 60 },
    { value: '-' },
  ])
  expect(note).toContain('阶段 -40')
  // Index 1 is the fourth row, since -40 is gone and null has moved behind 60.
  expect(pointAt?.(0, 1)).toMatchObject({ row: rows[3] })
})

// At a width of 600, eight bars have at most 75 pixels each, less than the 132 that eleven
// characters of 12 pixels would take. Two bars have up to 300 each, so that their names can stay
// whole.
test.each([
  [['松澜市麦浪食品有限公司', '北泽', '张三', '李四', '王五', '赵六', '孙七', '周八'], '松澜市…'],
  // They would all read alike.
  [['2026年1月1日', '2026年1月2日', '2026年1月3日', '4', '5', '6', '7', '8'], '2026年1月1日'],
  [['1–30 days overdue', 'Not due yet'], '1–30 days overdue'],
])('long names end where all bars can be named, unless that makes them alike: %j', (names, shown) => {
  const config = { options: { xfield: 'name', seriesvalue: [{ field: 'amount' }] } }
  const rows = names.map((name) => ({ name, amount: 1 }))
  const { option } = drawBars({ config, rows, bdev: false, width: 600 })
  const { axisLabel } = (option as unknown as { xAxis: { axisLabel: { formatter(name: string): string } } })
    .xAxis
  expect(axisLabel.formatter(names[0] ?? '')).toBe(shown)
})

test('a pie says which amounts are no part of it, and names keep their colours', () => {
  const config = { name: 'chart', options: { xfield: 'name', yfield: 'amount' } }
  // One instance serves both drawings below, because it remembers which name had which colour. A
  // new one for each drawing would begin again with red.
  const coloursOf = steadyColours()
  const drawn = (...amounts: [string, number][]) => {
    const rows = amounts.map(([name, amount]) => ({ name, amount }))
    const { option, note } = drawPie({
      config,
      rows,
      bdev: false,
      // Ignores the palette that the drawing may pass, so that the expected colours depend on
      // these three alone.
      coloursOf: (names) => coloursOf(names, ['red', 'green', 'blue']),
    })
    return [option?.color, note]
  }
  // Only two colours come back for three rows: the refund of -300 is no slice and uses none up.
  expect(drawn(['收入', 500], ['退货', -300], ['其他', 200])).toEqual([
    ['red', 'green'],
    expect.stringContaining('退货'),
  ])
  // 其他 keeps green and 收入 keeps red although their order is reversed. 服务 is new and gets blue, the
  // first colour that is still free. With nothing left out, the note is an empty text and not
  // undefined.
  expect(drawn(['其他', 3], ['服务', 2], ['收入', 1])).toEqual([['green', 'blue', 'red'], ''])
})

// The names made below tell side and place: R1 is a right axis at place 1. With left, right, left,
// a series of L2 is expected at 0, the first axis on its side, and not at 2. A name that no axis
// has leads to 0 too.
test.each([
  [['right', 'left'], 'R0', 0],
  [['right', 'left'], 'L1', 1],
  [['left', 'right', 'left'], 'R1', 1],
  [['left', 'right', 'left'], 'L2', 0],
  [['left'], 'none', 0],
  [[], 'L0', 0],
])('with axes %j a series of %s stands against number %i', (positions, seriesname, index) => {
  const yaxis = positions.map((position, place) => ({
    name: `${position === 'right' ? 'R' : 'L'}${place}`,
    position,
  }))
  const seriesvalue = [{ field: 'amount', charttype: 'bar', seriesname, linecolor: 'red' }]
  const { option } = draw(drawBars, { xfield: 'month', yaxis, seriesvalue }, sales)
  expect(option.series[0]?.yAxisIndex).toBe(index)
  // Without any axis in the settings one is drawn all the same, hence the 1 in place of 0.
  expect(option.yAxis.length).toBe(positions.length || 1)
})

// Runs once upright and once with the axes swapped, which must change only the order of the
// coordinates and the axis that carries the average.
test.each([false, true])(
  'marks in piles name values of their series, and each axis has its own piles',
  (xtoy) => {
    const rows = [
      { month: '1', sum: 10, count: 1, rate: 0.5 },
      { month: '2', sum: 1, count: 5, rate: 0.2 },
    ]
    const marks = { showmax: true, showmin: true, showavg: true }
    const seriesvalue = [
      { field: 'sum' },
      { field: 'count', ...marks },
      { field: 'rate', seriesname: 'right' },
    ]
    const yaxis = [{ name: 'left' }, { name: 'right', position: 'right' }]
    const { option } = draw(drawBars, { xfield: 'month', stack: true, xtoy, yaxis, seriesvalue }, rows)
    const [sum, count, rate] = option.series
    // Coordinates are a category and the end of a part in its pile. Turned bars have them the
    // other way round.
    const place = (index: number, end: number) => (xtoy ? [end, index] : [index, end])
    // A mark shows the value of its own series but stands at the height of the pile. The largest
    // count is 5 in month 2, where the pile ends at 1 + 5 = 6. The smallest is 1 in month 1, where
    // it ends at 10 + 1 = 11. The average is that of the counts, (1 + 5) / 2 = 3.
    expect(count).toMatchObject({
      markPoint: {
        data: [
          { value: 5, coord: place(1, 6) },
          { value: 1, coord: place(0, 11) },
        ],
      },
      markLine: { data: [{ [xtoy ? 'xAxis' : 'yAxis']: 3 }] },
    })
    // The rate belongs to the right axis. In one pile with the sums it would be added to numbers
    // of another scale.
    expect([count?.stack === sum?.stack, rate?.stack === sum?.stack]).toEqual([true, false])
  },
)

test('marks have commas, room beside the plot, and no more digits than the values', () => {
  // Switches are written as 1 here and as true in the test before; both have to work. `digital` is
  // the number of decimals.
  const marks = { showmax: 1, showavg: 1, digital: 1, charttype: 'line' }
  const rows = [1300, 2000.28].map((amount, month) => ({ month, amount }))
  const settings = { xfield: 'month', gridright: 8, seriesvalue: [{ field: 'amount', ...marks }] }
  const { option } = draw(drawBars, settings, rows)
  const [{ markPoint, markLine, labelLayout } = {}] = option.series as {
    markPoint?: { label: { formatter: (mark: object) => string } }
    markLine?: { label: { formatter: (mark: object) => string } }
    labelLayout?: (label: object) => { fontSize?: number }
  }[]
  expect(markPoint?.label.formatter({ value: 2000.3 })).toBe('2,000.3')
  // With one decimal the values are 1300 and 2000.3, whose mean is 1650.15. It must not show the
  // second decimal, which neither value has.
  expect(markLine?.label.formatter({ value: 1650.15 })).toBe('1,650.2')
  // The settings ask for 8 pixels, but the figure of the average needs more beside the plot.
  expect((option.grid as { right: number }).right).toBeGreaterThan(40)
  // Index 1 holds the maximum and so has the pin. A font size of 0 hides its label, while
  // undefined leaves the label of index 0 as it is.
  const label = { rect: { width: 50 }, labelRect: { x: 50, width: 40 }, align: 'center' }
  // Where the pin stands, the label would lie below it.
  expect([0, 1].map((dataIndex) => labelLayout?.({ ...label, dataIndex }).fontSize)).toEqual([undefined, 0])
})

test('in a pile a figure stays in its part or is left out', () => {
  const settings = { xfield: 'month', stack: true, seriesvalue: [{ field: 'amount', charttype: 'bar' }] }
  const { option } = draw(drawBars, settings, [{ month: '1', amount: 1 }])
  const { labelLayout } = option.series[0] as { labelLayout: (label: object) => { fontSize?: number } }
  // Widths and heights of parts, for a label of 60 by 12. It fits into 80 by 20, but 80 by 10 is
  // too low. In a part 20 wide it has room only along the height: 90 is enough for its 60 pixels,
  // 50 is not.
  const sizes = [
    [80, 20],
    [80, 10],
    [20, 90],
    [20, 50],
  ].map(([width, height]) => {
    const rect = { x: 50, y: 50, width, height }
    const labelRect = { x: 50, y: 50, width: 60, height: 12 }
    return labelLayout({ rect, labelRect, align: 'center', dataIndex: 0 }).fontSize
  })
  expect(sizes).toEqual([undefined, 0, undefined, 0])
})

test('bubbles are as large as their values in pixels, or in relation to the largest', () => {
  const sizesOf = (...sizes: number[]) => {
    const rows = sizes.map((size, x) => ({ x, y: 1, size }))
    const fields = { xfield: 'x', yfield: 'y', otherfield: 'size', sizefield: 'size' }
    const [{ symbolSize, data } = {}] = draw(drawScatter, fields, rows).option.series as {
      symbolSize?: (point: unknown) => number
      data?: unknown[]
    }[]
    // Stands in for the library, which calls `symbolSize` with each point to learn its diameter.
    return data?.map((point) => symbolSize?.(point))
  }
  // Small values are taken as pixels, as they are.
  expect(sizesOf(12, 80)).toEqual([12, 80])
  // The largest value gets 60 pixels. A quarter of it gets half the diameter, 60 × √(10,000 /
  // 40,000) = 30, so that areas and not widths compare as the values do. Below 0 there is no
  // bubble.
  expect(sizesOf(10_000, 40_000, -5)).toEqual([30, 60, 0])
})

test('categories that are translated alike stay apart, and scripts know each by its own name', () => {
  // Both levels become 'Normal' in the column clang1, which the next statement chooses as the
  // language.
  keepTable({
    langset: [{ clangdef1: 'English' }],
    langinfo: ['普通', '标准'].map((cdes) => ({ cdes, clang1: 'Normal' })),
  })
  store.set('zolva_lang', 'clang1')
  const rows = [
    { level: '普通', amount: 1 },
    { level: '标准', amount: 2 },
  ]
  const config = { options: { xfield: 'level', seriesvalue: [{ field: 'amount' }] } }
  const { option, stored } = drawTranslated(drawBars, { config, rows, bdev: false })
  // Reset before the expectations, so that one that fails leaves no foreign language to later
  // tests. It also shows that `stored` finds the original names after the language has changed.
  store.set('zolva_lang', '')
  const { xAxis, series } = option as unknown as Drawn
  expect(series[0]?.data).toEqual([1, 2])
  expect(xAxis.data.map(stored)).toEqual(['普通', '标准'])
})

test('names stand for codes, in the order of these, and scripts get the codes', () => {
  // Codes 1 and 3 share a name. Their bars must neither merge nor give scripts the wrong code.
  const names: Record<string, string> = { '1': '新建', '2': '处理中', '3': '新建' }
  // `note` and `memo` hold the same words as names of states, but as plain text. Turning names
  // back into codes must leave these two fields alone.
  const rows = [3, 2, 1].map((state) => ({ state, note: '新建', memo: '处理中', amount: state }))
  const series = { auto: true, seriesfield: 'note', valuefield: 'amount' }
  const config = { options: { xfield: 'state', series } }
  const words = (field: unknown, value: unknown) => (field === 'state' ? names[String(value)] : value)
  const { option, stored, pointAt } = drawTranslated(drawBars, { config, rows, bdev: false }, words)
  const { xAxis, series: drawn } = option as unknown as Drawn
  // Names that read alike may differ by zero-width spaces. Without these they are compared as
  // people see them.
  expect(xAxis.data.map((name) => name.replaceAll('\u200b', ''))).toEqual(['新建', '处理中', '新建'])
  // Codes of categories come back as texts, though the rows hold numbers.
  expect(xAxis.data.map(stored)).toEqual(['1', '2', '3'])
  expect(drawn[0]?.data).toEqual([1, 2, 3])
  // The whole row has to match: `state` is the number 1 again, and `note` and `memo` keep their
  // words.
  expect(stored(pointAt?.(0, 0))).toEqual({ value: 1, row: rows[2] })

  const slices = { options: { xfield: 'state', yfield: 'amount' } }
  const pie = drawTranslated(drawPie, { config: slices, rows, bdev: false }, words)
  // A pie keeps the order of the rows, so its first slice is state 3. Its `name` is the code as
  // text, and the row is the one from the data set.
  expect(pie.stored(pie.pointAt?.(0, 0))).toEqual({ name: '3', value: 3, row: rows[0] })

  // A slice without a name needs words on the screen, but scripts must get the empty name that the
  // row has.
  const nameless = [{ state: '', amount: 1 }]
  const whole = drawTranslated(drawPie, { config: slices, rows: nameless, bdev: false })
  expect(whole.pointAt?.(0, 0)).toMatchObject({ name: '（空）' })
  expect(whole.stored(whole.pointAt?.(0, 0))).toEqual({ name: '', value: 1, row: nameless[0] })
})

test('bounds of a scatter chart are expressions, and the data decide where one fails', () => {
  const rows = [{ x: 1, y: -10 }]
  // The first expression is fine, the second can't be parsed, and the third gives a word where a
  // number is needed.
  const bounds = { xmax: 'value.max * 2', xmin: 'value.(', ymax: '"none"' }
  const { option, pointAt } = draw(drawScatter, { xfield: 'x', yfield: 'y', ...bounds }, rows)
  // Passed to the functions by hand, so it need not agree with the row above.
  const extent = { min: -10, max: -5 }
  // `xmax` gives -5 × 2 = -10. `xmin` fails, so the smallest value, -10, takes its place.
  expect([option.xAxis.max(extent), option.xAxis.min(extent)]).toEqual([-10, -10])
  // With no usable bound the axis ends a little above the largest value, -5.
  expect((option.yAxis as unknown as Drawn['xAxis']).max(extent)).toBe(-4.5)
  // Points of a scatter chart reach scripts as a list with the row at its end, and not as an
  // object with `value` and `row`.
  expect(pointAt?.(0, 0)).toEqual([1, -10, rows[0]])
})

test('each class of bubbles can be told apart where no colours were chosen for it', () => {
  const rows = ['a', 'b', 'c', 'd'].map((name, x) => ({ name, x }))
  const settings = { xfield: 'x', yfield: 'x', classfield: 'name', rangecolor: [{ color1: 'red' }] }
  const styles = draw(drawScatter, settings, rows).option.series.map(({ itemStyle }) => itemStyle)
  // Bubbles are filled with a gradient. Only its first colour is compared; the empty object
  // accepts any second one.
  const filled = (color: string) => ({ color: { colorStops: [{ color }, {}] } })
  expect(styles.slice(0, 2)).toMatchObject([filled('red'), filled('rgb(251, 118, 123)')])
  // The others have the colours of all charts, each its own.
  expect(styles.slice(2)).toEqual([{}, {}])
})

test('roots of a tree stand side by side, and a funnel says what it lacks', () => {
  const { option } = draw(drawTree, {}, [{ name: 'a' }, { name: 'b' }, { name: 'c' }])
  // Each of the three trees gets 33% of the width: 100 - 0 - 67, 100 - 33 - 34 and 100 - 66 - 1.
  expect(option.series.map(({ left, right }) => [left, right])).toEqual([
    ['0%', '67%'],
    ['33%', '34%'],
    ['66%', '1%'],
  ])
  // Keeps the expected message out of the output of the tests, and has to be undone below so that
  // later errors are printed again.
  const log = vi.spyOn(console, 'error').mockReturnValue()
  // `yfield` is missing, so there is no option, and the message names the chart and the missing
  // setting.
  expect(draw(drawFunnel, { xfield: 'name' }, sales).option).toBeUndefined()
  expect(log).toHaveBeenCalledWith('图形[chart]值字段未设定')
  log.mockRestore()
})

test('a legend as high as the plot has a side of its own, however long its names are', () => {
  const companies = Array.from({ length: 5 }, (_, index) => ({
    month: '1',
    region: `${index}`.repeat(99),
    amount: 1,
  }))
  const gridOf = (orient: string, rows: object[]) =>
    draw(drawBars, { xfield: 'month', series: automatic, legend: { show: true, orient } }, rows).option.grid
  // Five entries of 12 × 2 pixels end at 120, below the 50 that are free above the plot. So the
  // legend takes a side: text cut at 132, 34 for mark and space, and 10 from the edge make 176.
  expect(gridOf('vertical', companies)).toMatchObject({ left: 176 })
  expect(gridOf('horizontal', companies)).not.toHaveProperty('left')
  // Two entries end at 48 and fit above the plot, so nothing is taken from its left.
  expect(gridOf('vertical', companies.slice(0, 2))).not.toHaveProperty('left')
})

// The title takes 16 × 1.3 + 6, rounded to 27. A legend at 0 would cover it and moves below: 27 +
// 16 × 1.5 + 10 = 61. One at 350 lies in the lower half of the 400 pixels that a chart is high by
// default, and leaves 400 - 350 + 10 = 60 at the bottom.
test.each([
  [
    { orient: 'horizontal', top: 0 },
    { top: 61, bottom: 0 },
  ],
  [
    { orient: 'horizontal', top: 350 },
    { top: 27, bottom: 60 },
  ],
  [
    { orient: 'vertical', left: 10 },
    { left: 92, right: 0 },
  ],
  [
    { orient: 'vertical', left: 700 },
    { left: 0, right: 110 },
  ],
])('title and a legend at %j leave the pie %j', (legend, expected) => {
  const options = { xfield: 'month', yfield: 'amount', title: { show: true, text: '销售额' } }
  const config: ControlDescriptor = { options: { ...options, legend: { show: true, ...legend } } }
  // Three characters of 16 pixels and 34 for mark and space make a vertical legend 82 wide. At 10
  // from the left it takes 92. At 700, in the right half of 800, it takes 800 - 700 + 10 = 110.
  const rows = [{ month: '十二月', amount: 1 }]
  const { option } = drawPie({ config, rows, bdev: false, width: 800 })
  expect(option?.series).toMatchObject([expected])
})

test('names make way for figures in labels', () => {
  const label = { show: true, position: 'center', formatter: '{b}:{c}' }
  const config: ControlDescriptor = {
    options: { datasource: 'rows', xfield: 'name', yfield: 'amount', series: { label } },
  }
  const rows = [{ name: '很长的名称'.repeat(9), amount: 99999999999.99 }]
  const { option } = drawFunnel({ config, rows, bdev: false, width: 345 })
  const [funnel] = option?.series as unknown as [{ label: { formatter: (point: object) => string } }]
  // Only the name may lose characters. A figure that is cut would read as another, smaller one.
  expect(funnel.label.formatter({ name: rows[0]?.name, value: rows[0]?.amount })).toMatch(
    /^很长的名称.*…:99,999,999,999\.99$/,
  )
})

// `x` is the left edge of the label for every alignment. From 380 a width of 60 reaches 440, which
// is 44 beyond 396. From -20 it needs 24 to get to 4. From 100 to 160 it lies inside and stays.
test.each([
  ['left', 380, { dx: -44 }],
  ['right', -20, { dx: 24 }],
  ['center', 100, { dx: 0 }],
])('a label with its %s at its mark, from %i on, moves into the chart', (align, x, expected) => {
  expect(keptWhole({ align, labelRect: { x, width: 60 } }, { from: 4, to: 396 })).toMatchObject(expected)
})

// 万 stands for 10,000, so 120万 is the same tick in fewer characters. Where 35 pixels are too few
// for all digits, the unit has to shorten them; 0.05 is short enough for both widths.
test.each([
  [1_400_000, 70, '1,200,000'],
  [1_400_000, 35, '120万'],
])('ticks up to %i are written in %i pixels', (reach, room, text) => {
  expect(tickText(reach, room)(1_200_000)).toBe(text)
  expect(tickText(0.35, room)(0.05)).toBe('0.05')
})

test('figures in labels stay on one line, and names of trees inside their chart', () => {
  // The name takes 6 × 12 = 72 of the 84 pixels, so the line breaks behind the colon, and not
  // within the figure.
  expect(wrapped('北泽工业设备:987,654.32', 84, 12)).toBe('北泽工业设备:\n987,654.32')

  const rows = [{ name: '集团总公司管理中心', children: [{ name: '北泽' }] }]
  const config = { options: { series: { left: '8%', right: '8%' } } }
  const { option } = drawTree({ config, rows, bdev: false, width: 320 })
  const [tree] = option?.series as unknown as [
    { left: number; right: number; label: { formatter(node: object): string } },
  ]
  const { left, right, label } = tree
  expect(label.formatter({ name: '北泽' })).toBe('北泽')
  // The 8% in the settings are 25.6 of 320 pixels, hardly enough for two characters. The margins
  // have to grow until the lines of the long name fit.
  expect(textWidth(label.formatter({ name: rows[0]?.name }), 12)).toBeLessThan(Math.min(left, right))
  // Margins may not grow without end: more than 70 pixels stay for the tree itself.
  expect(left + right).toBeLessThan(250)
})

test('a radar begins at the smallest value, and holds values above the ends of its axes', () => {
  const indicator = ['a', 'b', 'c'].map((field) => ({ field, max: 10 }))
  // 25 lies above the 10 that was set and moves the end of its axis. The text '-7' counts as a
  // number and moves the beginning. null moves neither.
  const { option } = draw(drawRadar, { xfield: 'name', indicator }, [{ name: 'x', a: 25, b: '-7', c: null }])
  expect(option).toMatchObject({ radar: { indicator: [{ max: 25 }, { min: -7, max: 10 }, { max: 10 }] } })
})

test('on a phone a legend stands above its chart, and labels of a pie end at the edge', () => {
  const stored = {
    legend: { show: true, orient: 'vertical', left: 10, top: 0 },
    series: { label: { show: true } },
  }
  const config: ControlDescriptor = { options: { xfield: 'month', yfield: 'amount', ...stored } }
  const rows = [{ month: '一个很长的名称', amount: 1 }]
  const orientOf = (width: number) => drawPie({ config, rows, bdev: false, width }).option?.legend
  // Beside the chart the legend takes 7 × 16 + 34 + 10 = 156 pixels, little enough at 900. At 300
  // that is more than 40% of the width, 120, so it goes above.
  expect(orientOf(900)).toMatchObject({ orient: 'vertical', top: 0 })
  expect(orientOf(300)).toMatchObject({ orient: 'horizontal', left: 'center' })

  const [pie] = drawPie({ config, rows, bdev: false, width: 300 }).option?.series as unknown as [
    { labelLayout: (label: object) => object },
  ]
  const text = '一个很长的名称'
  const labelRect = { x: 220, width: 120 }
  // 4 pixels stay free at the edge: 300 - 220 - 4 = 76. The label aligned right ends at -40 + 120
  // = 80 and has 80 - 4 = 76 as well.
  expect(pie.labelLayout({ text, align: 'left', labelRect })).toMatchObject({ width: 76 })
  expect(pie.labelLayout({ text, align: 'right', labelRect: { x: -40, width: 120 } })).toMatchObject({
    width: 76,
  })
})

test.each([
  [100, 'a&lt;b : 100%'],
  [1250.5, 'a&lt;b : 1,250.5'],
])('the tooltip for %d is "%s"', (amount, expected) => {
  // The end of the scale equals the amount, so that neither case lies beyond it.
  const options = { xfield: 'name', yfield: 'amount', max: amount }
  for (const drawing of [drawFunnel, drawGauge]) {
    const { option } = draw(drawing, options, [{ name: 'a<b', amount }])
    const { formatter } = (option as unknown as { tooltip: { formatter(point: object): string } }).tooltip
    // The library puts what a tooltip's formatter returns into the page as HTML, so names have to
    // arrive escaped.
    expect(formatter({ name: 'a<b', value: amount })).toBe(expected)
  }
})

test('figures stand on their own bars, however low these are, and on none where bars are thin', () => {
  use([...barParts, SVGRenderer])
  /** From each figure to the middle of its bar, in parts of a bar's place. */
  function shiftsOf(amounts: number[]): number[] {
    const rows = amounts.map((amount, at) => ({ name: `N${at}`, amount }))
    const series = { label: { show: true, position: 'center' } }
    const options = { xfield: 'name', seriesvalue: [{ field: 'amount' }], series, gridleft: 0, gridright: 0 }
    // The drawing measures labels by this width, so it must be the same 600 that the library gets
    // below.
    const { option = {} } = drawBars({ config: { options }, rows, bdev: false, width: 600 })
    const chart = init(undefined, undefined, { renderer: 'svg', ssr: true, width: 600, height: 400 })
    // Without animation, figures and bars are in their final places at once.
    chart.setOption({ ...(option as object), animation: false })
    const svg = chart.renderToSVGString()
    // Has to be asked before the chart is disposed of. The distance between the first two middles
    // then serves as the unit for all shifts.
    const middles = rows.map(({ name }) => Number(chart.convertToPixel({ xAxisIndex: 0 }, name)))
    chart.dispose()
    const place = Number(middles[1]) - Number(middles[0])
    const texts = [
      ...svg.matchAll(/<text[^>]*transform="(?:translate|matrix)\(([^)]*)\)"[^>]*>([\d.,]+)<\/text>/g),
    ]
    return texts.flatMap(([, transform = '', figure = '']) => {
      // Ticks of the value axis match the pattern too, but are none of the amounts and drop out.
      // The amounts differ from each other, so each figure leads to one bar.
      const at = amounts.indexOf(Number(figure.replaceAll(',', '')))
      // x is the last number but one in translate(x y) as well as in matrix(a,b,c,d,x,y).
      const x = Number(transform.split(/[ ,]+/).at(-2))
      return at < 0 ? [] : [Math.abs(x - Number(middles[at])) / place]
    })
  }
  // Low and high bars take turns, so a figure that slid off a low bar would end up over a
  // neighbour.
  const shifts = shiftsOf(Array.from({ length: 20 }, (_, at) => (at % 2 ? 9000.5 + at : 700.25 + at)))
  expect(shifts).toHaveLength(20)
  expect(Math.max(...shifts)).toBeLessThan(0.4)
  // 90 bars have less than 7 pixels each, too few for any figure.
  expect(shiftsOf(Array.from({ length: 90 }, (_, at) => 9000.5 + at))).toEqual([])
})

test.each([
  ['pie', drawPie, { yfield: 'amount' }, { data: [{ value: 1200.5 }, { value: 12 }] }],
  ['funnel', drawFunnel, { yfield: 'amount' }, { data: [{ value: 1200.5 }, { value: 12 }] }],
  ['bars', drawBars, { seriesvalue: [{ field: 'amount' }] }, { data: [1200.5, 12] }],
  ['gauge', drawGauge, { yfield: 'amount' }, { max: 2000, data: [{ value: 1200.5 }] }],
  ['radar', drawRadar, { indicator: [{ field: 'amount' }] }, { data: [{ value: [1200.5] }] }],
  [
    'scatter',
    drawScatter,
    { yfield: 'amount' },
    {
      data: [
        ['a', 1200.5],
        ['b', 12],
      ],
    },
  ],
])('a %s reads amounts that are written with commas or in percent', (_name, drawing, options, expected) => {
  // '1,200.50' has to become 1200.5, and '12%' becomes 12 and not 0.12. `most` is the end of the
  // gauge's scale, so commas must be understood there too.
  const rows = [
    { name: 'a', amount: '1,200.50', most: '2,000' },
    { name: 'b', amount: '12%' },
  ]
  const { option } = draw(drawing, { xfield: 'name', maxfield: 'most', ...options }, rows)
  expect(option.series[0]).toMatchObject(expected)
})

test.each([
  [63, 1],
  ['63', 1],
  ['n/a', 0],
  [null, 0],
])('a gauge shows %j as %i value', (amount, count) => {
  const { option } = draw(drawGauge, { yfield: 'amount' }, [{ amount }])
  // Without a number the list is empty. A 0 in it would look like a measured value.
  expect(option.series[0]?.data).toHaveLength(count)
})

test.each([
  [-12.5, 'below the dial'],
  [12.5, 'in its middle'],
  [112.5, 'below the dial'],
])('the pointer covers no sign or digit of %d, which stands %s', (amount, place) => {
  const { option } = draw(drawGauge, { yfield: 'amount', height: 260 }, [{ amount }])
  // The second part moves the figure down from the centre, in percent of the radius. A sign or a
  // third digit makes the text wider, and it goes below the dial.
  const offsetCenter = [0, place === 'below the dial' ? '92%' : '20%']
  expect(option.series[0]).toMatchObject({ detail: { offsetCenter } })
})

test('bands that end early leave the gauge its whole scale', () => {
  // The second band ends at 0, before the first one does, and has no colour. The scale must still
  // be coloured up to 1, and all this without any rows.
  const { option } = draw(drawGauge, { rangecolor: [{ range: 0.5, color: 'red' }, { range: 0 }] }, [])
  expect(option.series[0]).toMatchObject({
    axisLine: {
      lineStyle: {
        color: [
          [0.5, 'red'],
          [1, expect.anything()],
        ],
      },
    },
  })
})

/**
 * Names with tags show whether they arrive as text, null stands for a row without a value, and
 * `children` are there for tree and sunburst. Tests above have `rows` of their own.
 */
const rows = [
  { name: '<b>食品</b>', value: 3, children: [{ name: '米', value: 3 }] },
  { name: '没有数据', value: null },
]
const fields = { xfield: 'name', yfield: 'value', indicator: [{ title: '<b>食品</b>', field: 'value' }] }

test.each([
  ['bars', drawBars, barParts, { ...fields, seriesvalue: [{ field: 'value', charttype: 'area' }] }],
  ['turned bars', drawBars, barParts, { xfield: 'name', xtoy: true, series: automatic }],
  ['pie', drawPie, pieParts, { ...fields, series: { label: { show: true } } }],
  ['funnel', drawFunnel, funnelParts, { ...fields, series: { label: { show: true } } }],
  ['gauge', drawGauge, gaugeParts, { ...fields, seriesname: '<b>食品</b>', title: { show: true } }],
  ['sunburst', drawSunburst, sunburstParts, {}],
  ['radar', drawRadar, radarParts, fields],
  ['scatter', drawScatter, scatterParts, { xfield: 'value', yfield: 'value', classfield: 'name' }],
  ['tree', drawTree, treeParts, {}],
])('the library draws %s from rows, from none and in the designer', (_name, drawing, parts, options) => {
  use([...parts, SVGRenderer])
  const settings = { legend: { show: true }, ...options }
  for (const bdev of [false, true]) {
    const { option } = draw(drawing, settings, rows, bdev)
    const chart = init(undefined, undefined, { renderer: 'svg', ssr: true, width: 600, height: 400 })
    chart.setOption(option as unknown as Record<string, unknown>)
    // With real rows the name must appear with its tags escaped. The designer shows examples in
    // place of rows, so there any text will do.
    expect(chart.renderToSVGString()).toContain(bdev ? '</text>' : '&lt;b&gt;食品')
    chart.dispose()
  }
  // Without rows there is nothing to show, except for a gauge, which still has its dial.
  if (drawing !== drawGauge) expect(draw(drawing, settings, []).option).toBeUndefined()
})
