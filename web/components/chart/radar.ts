import type { ChartOption } from '@/kit/chart/option'
import { radarParts } from '@/kit/chart/parts/radar'
import { measured } from '@/lib/format/numbers'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'
import { chartView } from './chart-view'
import type { ChartSource, Drawing } from './drawing'
import { freeArea, heightOf, legendLine, title } from './frame'
import { grouped, rowList } from './rows'
import { entries, given, isSet, number, numberNot0, settingsOf, text } from './settings'

interface Indicator {
  name: string
  field: string
  max?: number
  color?: string
}

interface Shape {
  name: string
  value: unknown[]
}

/** How long the axes are, of half the chart's shorter side. */
const axisPercent = 56
/** Pixels between the end of an axis and its name. */
const nameGap = 15
const legendHeight = 20

/** One shape for each value of a field, over axes that the design lists. */
export function drawRadar({ config, rows, bdev, width }: ChartSource): Drawing {
  const settings = settingsOf(config)
  const list = rowList(rows)
  if (!bdev && !list.length) return {}

  const own = entries(settings, 'indicator').map<Indicator>(({ title, field, max, color }) =>
    given({ name: textOf(title), field: textOf(field), max: numberNot0(max), color: text(color) }),
  )
  const indicators = bdev ? exampleFor(own) : own
  const shapes: Shape[] = bdev
    ? exampleShapes
    : [...grouped(list, settings.xfield)].map(([name, rows]) => ({
        name,
        value: rows.flatMap((row) => indicators.map(({ field }) => measured(row[field]))),
      }))
  // A shape that leaves the radar would lie over the title and everything else.
  const end = ({ max }: Indicator, index: number) =>
    max && Math.max(max, ...shapes.map(({ value }) => number(value[index]) ?? 0))
  // Below it the axis would go on at the other side of the middle.
  const start = ({ max }: Indicator, index: number) => {
    const lowest = Math.min(0, ...shapes.map(({ value }) => number(value[index]) ?? 0))
    return max && lowest ? lowest : undefined
  }
  // There is no radar without axes.
  if (!indicators.length) return {}

  const rings = entries(settings, 'areacolor').map(({ color }) => textOf(color))
  const legendBottom = number(settings.legendbottom) ?? 10
  const { top } = freeArea({ ...settings, legend: undefined })
  const height = heightOf(settings)
  const designed = (Math.min(width ?? height, height) / 2) * (axisPercent / 100)
  // Names stand above and below the radar, between the title and the legend.
  const names = nameGap + (indicators.some(({ name }) => name.includes('（')) ? 26 : 13)
  const lowest = height - legendBottom - legendHeight
  const radius = Math.max(Math.min(designed, (lowest - top) / 2 - names), 12)
  const middle = Math.min(height * (top ? 0.49 : 0.46), lowest - names - radius)
  // From the end of an axis to the chart's edge. Names above and below the middle reach to both sides.
  const nameRoom = (index: number) => {
    const reach = Math.abs(Math.sin((2 * Math.PI * index) / indicators.length))
    if (!width || reach < 0.1) return 100
    return Math.max(Math.min(width / 2 - (radius + nameGap) * reach, 100), 24)
  }
  const option = {
    title: title(settings, width),
    tooltip: { trigger: 'item', confine: true },
    legend: {
      type: 'scroll',
      top: 'auto',
      bottom: legendBottom,
      data: shapes.map(({ name }) => name),
      textStyle: legendLine(),
    },
    visualMap: {
      type: 'continuous',
      show: false,
      min: 0,
      max: bdev ? 400 : Math.max(0, ...indicators.map(({ max = 0 }) => max)),
      inRange: { color: ['yellow', 'red'] },
      // It would give most classes the same colour.
      ...(!bdev && { seriesIndex: [] }),
    },
    radar: {
      indicator: indicators.map((indicator, index) =>
        given({
          name: indicator.name,
          min: start(indicator, index),
          max: end(indicator, index),
          color: indicator.color,
          nameTruncate: { maxWidth: nameRoom(index), ellipsis: '…' },
        }),
      ),
      shape: text(settings.shap) ?? 'circle',
      center: ['50%', middle],
      radius,
      axisName: { formatter: (name: string) => name.replace('（', '\n（') },
      splitArea: {
        areaStyle: {
          ...(rings.length && { color: rings }),
          shadowColor: 'rgba(0, 0, 0, 0.2)',
          shadowBlur: 10,
        },
      },
    },
    series: shapes.map(({ name, value }) => ({
      type: 'radar',
      name: getLang(bdev ? '浏览器（数据纯属虚构）' : '数据'),
      symbol: 'none',
      lineStyle: { width: 1 },
      ...((!bdev || isSet(settings.datacolor)) && {
        areaStyle: given({ color: text(settings.datacolor), opacity: 0.4 }),
      }),
      emphasis: { areaStyle: { color: 'rgba(0,250,0,0.3)' } },
      data: [{ name, value: value.slice(0, indicators.length) }],
    })),
  } as ChartOption
  return { option, pointAt: (series) => shapes[series] }
}

const exampleAxes = [
  '销售（Sales）',
  '管理（Administration）',
  '信息技术（Information Technology）',
  '客服（Customer Support）',
  '研发（Development）',
  '市场（Marketing）',
]

/** The axes that the design lists, for invented figures. There is no shape over fewer than three. */
function exampleFor(own: Indicator[]): Indicator[] {
  const count = own.length ? Math.max(3, own.length) : exampleAxes.length
  return Array.from({ length: count }, (_, index) => ({
    field: '',
    ...own[index],
    max: 400,
    name: own[index]?.name || getLang(exampleAxes[index % exampleAxes.length] ?? ''),
  }))
}

const exampleShapes: Shape[] = Array.from({ length: 28 }, (_, index) => {
  const i = index + 1
  return { name: String(2000 + i), value: [(40 - i) * 10, (38 - i) * 4 + 60, i * 5 + 10, i * 9, (i * i) / 2] }
})

export default chartView(drawRadar, radarParts)
