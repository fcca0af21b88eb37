import type { ChartOption } from '@/kit/chart/option'
import { pieParts } from '@/kit/chart/parts/pie'
import { textOf } from '@/lib/format/text'
import { chartView } from './chart-view'
import type { ChartSource, Drawing } from './drawing'
import { colours, freeArea, labels, legend, onDark, title } from './frame'
import { rowList } from './rows'
import { given, group, isOn, isSet, place, settingsOf } from './settings'

const examples = [
  { name: '直接访问', value: 335 },
  { name: '邮件营销', value: 310 },
  { name: '联盟广告', value: 234 },
  { name: '视频广告', value: 135 },
  { name: '搜索引擎', value: 1548 },
]

/** Beside the pie, so that its labels aren't cut off on a phone. */
const labelRoom = 72

/** One slice for each row, in a disc or a ring. */
export function drawPie({ config, rows, bdev }: ChartSource): Drawing {
  const settings = settingsOf(config)
  const list = rowList(rows)
  if (!bdev && !list.length) return {}

  const name = textOf(settings.xfield)
  const value = textOf(settings.yfield)
  const slices = bdev ? examples : list.map((row) => ({ name: textOf(row[name]), value: row[value] }))
  const names = slices.map((slice) => slice.name)
  const radius = group(settings, 'radius')
  const area = freeArea(settings, names, 16)
  const label = group(group(settings, 'series'), 'label')
  if (isOn(label.show) && !['inside', 'inner', 'center'].includes(textOf(label.position))) {
    area.left += labelRoom
    area.right += labelRoom
  }
  const option = {
    ...given({ color: colours(settings.color) }),
    title: title(settings),
    legend: {
      ...(!isSet(group(settings, 'legend').color) && onDark),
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
        ...labels(settings),
        data: slices,
      },
    ],
  } as ChartOption
  return { option, pointAt: (_series, index) => ({ ...slices[index], row: list[index] }) }
}

export default chartView(drawPie, pieParts)
