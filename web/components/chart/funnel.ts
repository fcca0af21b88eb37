/*
 * Builds the drawing option of a funnel from stored settings and rows. drawFunnel first settles
 * the order of the rows, then derives stages and names from it, and uses these to adapt the
 * settings and measure the free area. widthBeside estimates what outside labels need, and its
 * result decides whether the funnel is bounded on the right or given a width. The rows and stages
 * stay in step, so that pointAt can lead from an index back to a row.
 */
import { isEmptyText } from '@common/blank'
import type { ChartOption } from '@/kit/chart/option'
import { funnelParts } from '@/kit/chart/parts/funnel'
import { amountText, measured } from '@/lib/format/numbers'
import { textOf } from '@/lib/format/text'
import { inLanguage } from '@/lib/translated-data'
import { chartView } from './chart-view'
import type { ChartSource, Drawing } from './drawing'
import { colours, fitted, freeArea, heightOf, isTiny, legend, title } from './frame'
import { keptWhole, labels, shareTooltip, type PlacedLabel, type Point } from './labels'
import { partsOfWhole, rowList, type Row } from './rows'
import { given, group, isOn, isSet, number, place, settingsOf, text, type Settings } from './settings'
import { textWidth } from './texts'

const examples = [
  { value: 60, name: '访问' },
  { value: 40, name: '咨询' },
  { value: 20, name: '订单' },
  { value: 80, name: '点击' },
  { value: 100, name: '展现' },
]

/**
 * They are checked in this order, and only the first unset one is reported. With bdev set, the
 * examples are drawn and none is needed.
 */
const required = [
  ['datasource', '数据源'],
  ['xfield', '横坐标字段'],
  ['yfield', '值字段'],
] as const

/** One stage for each row. */
export function drawFunnel({ config, rows, bdev, width }: ChartSource): Drawing {
  const stored = settingsOf(config)
  const missing = bdev ? undefined : required.find(([setting]) => !isSet(stored[setting]))
  if (missing) {
    console.error(`图形[${config.name ?? ''}]${missing[1]}未设定`)
    return {}
  }
  const all = rowList(rows)
  if (!bdev && !all.length) return {}

  const name = textOf(stored.xfield)
  const value = textOf(stored.yfield)
  const { parts, note } = partsOfWhole(all, name, value)
  // Where the library comes upon a stage without a value, it sorts no further.
  const isBlank = (row: Row) => isEmptyText(row[value])
  // Both filters keep the order of the rows within their group. Stages and pointAt must both use
  // this list, or an index would lead to the wrong row.
  const list = [...parts.filter((row) => !isBlank(row)), ...parts.filter(isBlank)]
  const stages = bdev
    ? inLanguage(examples)
    : list.map((row) => ({ value: measured(row[value]), name: textOf(row[name]) }))
  const names = bdev
    ? inLanguage(['展现', '点击', '访问', '咨询', '订单'])
    : stages.map((stage) => stage.name)
  const settings = fitted(stored, names, width)
  const own = group(settings, 'series')
  const area = freeArea(settings, names, { width })
  const free = { from: 4, to: (width ?? Infinity) - 4 }
  const labelWidth = isSet(own.width) ? 0 : widthBeside(group(own, 'label'), stages, width)
  const texts = labels(settings, stages, labelWidth || free.to - free.from)
  // With 150 of 400 pixels taken on the left, the default width of 70% would end at pixel 430,
  // outside the chart. Bounded on the right by 16, the funnel ends at 384.
  const isPushed = !isSet(own.left) && !isSet(own.width) && area.left > 100
  const option = {
    ...given({ color: colours(settings.color) }),
    title: title(settings, width),
    legend: legend(settings, [...new Set(names)]),
    tooltip: {
      trigger: 'item',
      confine: true,
      formatter: shareTooltip(
        settings.mouseformater,
        stages.map((stage) => stage.value),
      ),
    },
    series: [
      {
        type: 'funnel',
        left: place(own.left) ?? Math.max(Math.min(100, (width ?? Infinity) * 0.15), area.left),
        top: place(own.top) ?? Math.max(Math.min(50, heightOf(settings) / 6), area.top),
        bottom: 20,
        ...(isPushed || labelWidth ? { right: labelWidth + 16 } : { width: place(own.width) ?? '70%' }),
        minSize: '0%',
        maxSize: '100%',
        ...given({ sort: text(own.sort), gap: number(own.gap) }),
        labelLine: { length: 10, lineStyle: { width: 1, type: 'solid' } },
        itemStyle: { borderColor: '#fff', borderWidth: 1 },
        ...texts,
        ...(isTiny(width) && { label: { ...texts.label, position: 'center' } }),
        labelLayout: (label: PlacedLabel) => keptWhole(label, free, texts.label.fontSize),
        // In labels, the library would write "undefined" for a value that is missing.
        data: stages.map((stage) => ({ ...stage, value: stage.value ?? '-' })),
      },
    ],
  } as ChartOption
  return { option, note, pointAt: (_series, index) => ({ ...stages[index], row: list[index] }) }
}

/** What labels take beside the funnel: all they need, up to a good part of the chart. */
function widthBeside(
  { show, position, formatter }: Settings,
  stages: readonly Point[],
  chartWidth = Infinity,
): number {
  if (!isOn(show) || position !== 'outside' || isTiny(chartWidth)) return 0
  const pattern = text(formatter) ?? '{b}'
  // The replacements are functions because a "$&" in a name would otherwise be read as a
  // replacement pattern.
  const widths = stages.map(({ name, value }) => {
    const label = pattern.replace('{b}', () => name).replace('{c}', () => amountText(value))
    return textWidth(label, 12)
  })
  // A widest label of 87.3 pixels asks for 92; a chart 200 pixels wide grants only 80. The 0 keeps
  // an empty list of stages from giving -Infinity.
  return Math.min(Math.ceil(Math.max(0, ...widths)) + 4, chartWidth * 0.4)
}

export default chartView(drawFunnel, funnelParts)
