import type { ChartOption } from '@/kit/chart/option'
import { pieParts } from '@/kit/chart/parts/pie'
import { shownFigure } from '@/lib/format/numbers'
import { textOf } from '@/lib/format/text'
import { chartView } from './chart-view'
import type { ChartSource, Drawing } from './drawing'
import { colours, fitted, freeArea, labelLayout, labels, legend, onDark, title } from './frame'
import { rowList } from './rows'
import { given, group, isOn, isSet, place, settingsOf } from './settings'

const examples = [
  { name: '直接访问', value: 335 },
  { name: '邮件营销', value: 310 },
  { name: '联盟广告', value: 234 },
  { name: '视频广告', value: 135 },
  { name: '搜索引擎', value: 1548 },
]

/** Beside the pie, for a short label. Longer ones take more lines. */
const labelRoom = 60

interface PlacedLabel {
  align: string
  labelRect: { x: number; width: number }
}

/** Up to the chart's edge, from the side on which a label meets the pie. */
const widthInside = ({ align, labelRect: { x, width } }: PlacedLabel, chartWidth: number) =>
  Math.max(0, (align === 'right' ? x + width : chartWidth - x) - 4)

/** One slice for each row, in a disc or a ring. */
export function drawPie({ config, rows, bdev, isOnDark, width }: ChartSource): Drawing {
  const stored = settingsOf(config)
  const list = rowList(rows)
  if (!bdev && !list.length) return {}

  const name = textOf(stored.xfield)
  const value = textOf(stored.yfield)
  const slices = bdev
    ? examples
    : list.map((row) => ({ name: textOf(row[name]), value: shownFigure(row[value]) }))
  const names = slices.map((slice) => slice.name)
  const label = group(group(stored, 'series'), 'label')
  const isOutside = isOn(label.show) && !['inside', 'inner', 'center'].includes(textOf(label.position))
  const room = isOutside ? labelRoom : 0
  const settings = fitted(stored, names, width, { fontSize: 16, room: 2 * room })
  const radius = group(settings, 'radius')
  const area = freeArea(settings, names, { width, fontSize: 16 })
  area.left += room
  area.right += room
  const texts = labels(settings)
  const option = {
    ...given({ color: colours(settings.color) }),
    title: title(settings, width),
    legend: {
      ...(!isOnDark && !isSet(group(settings, 'legend').color) && onDark),
      ...legend(settings, [...new Set(names)], { color: '#fff', fontSize: 16 }),
    },
    tooltip: { trigger: 'item', confine: true, formatter: '{b}:{c} ({d}%)' },
    series: [
      {
        type: 'pie',
        ...area,
        radius: [place(radius.min) ?? 0, place(radius.max) ?? '75%'],
        avoidLabelOverlap: false,
        // Labels stand where the lines end, seen or not.
        labelLine: { show: false, length: 6, length2: 0 },
        // Between many slices there would be nothing but borders.
        itemStyle: { borderWidth: slices.length > 30 ? 0 : 1 },
        ...texts,
        ...(isOutside &&
          width && {
            // On the page itself they need no rim.
            label: { ...texts.label, overflow: 'break', textBorderColor: 'transparent' },
            labelLayout: (label: PlacedLabel) => ({ ...labelLayout, width: widthInside(label, width) }),
          }),
        data: slices,
      },
    ],
  } as ChartOption
  return { option, pointAt: (_series, index) => ({ ...slices[index], row: list[index] }) }
}

export default chartView(drawPie, pieParts)
