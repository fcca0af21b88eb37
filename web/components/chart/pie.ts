import type { ChartOption } from '@/kit/chart/option'
import { pieParts } from '@/kit/chart/parts/pie'
import { measured } from '@/lib/format/numbers'
import { textOf } from '@/lib/format/text'
import { inLanguage } from '@/lib/translated-data'
import { getLang } from '@/lib/translation'
import { chartView } from './chart-view'
import type { ChartSource, Drawing } from './drawing'
import { colours, fitted, freeArea, heightOf, isTiny, legend, onDark, title } from './frame'
import { keptWhole, labelLayout, labels, tooltip, type PlacedLabel, type Point, type Room } from './labels'
import { partsOfWhole, rowList } from './rows'
import { given, group, isOn, isSet, place, settingsOf, text } from './settings'
import { textWidth, wrapped } from './texts'

const examples = [
  { name: '直接访问', value: 335 },
  { name: '邮件营销', value: 310 },
  { name: '联盟广告', value: 234 },
  { name: '视频广告', value: 135 },
  { name: '搜索引擎', value: 1548 },
]

/** The labels of more slices would stop the page, and have no room. */
const mostLabelled = 1000

/** From a slice to its label, in pixels. */
const lineLength = 6

/** Beside the pie, for the longest figure or a short name. Longer names take more lines. */
function labelRoom(pattern: string, slices: readonly Point[], width = Infinity): number {
  const figures = pattern.includes('{c}') ? slices.map(({ value }) => textWidth(`:${textOf(value)}`, 12)) : []
  return Math.min(Math.max(60, ...figures), Math.max(60, width * 0.28))
}

interface OuterLabel extends PlacedLabel {
  labelRect: PlacedLabel['labelRect'] & { y: number; height: number }
}

/** A label outside ends at the room's edge, and one of several lines goes up or down from the pie. */
function endedInside({ align, labelRect }: OuterLabel, { from, to }: Room, chartHeight: number) {
  const { x, y, width, height } = labelRect
  const side = ((y + height / 2) / chartHeight - 0.5) * 2.6
  return {
    ...labelLayout,
    width: Math.max(0, align === 'right' ? x + width - from : to - x),
    dy: (Math.min(Math.max(side, -1), 1) * Math.max(0, height - 14)) / 2,
  }
}

/** All labels have one size, in which the longest word or figure is in one piece. */
function outerSize(texts: readonly string[], room: number): number {
  const pieces = texts.flatMap((text) => wrapped(text, 0, 1).split('\n'))
  return Math.min(12, room / Math.max(1, ...pieces.map((piece) => textWidth(piece, 1))))
}

/** One slice for each row, in a disc or a ring. */
export function drawPie({ config, rows, bdev, isOnDark, width, coloursOf }: ChartSource): Drawing {
  const stored = settingsOf(config)
  const all = rowList(rows)
  if (!bdev && !all.length) return {}

  const name = textOf(stored.xfield)
  const value = textOf(stored.yfield)
  const { parts: list, note } = partsOfWhole(all, name, value)
  const slices = bdev
    ? inLanguage(examples)
    : list.map((row) => ({ name: textOf(row[name]), value: measured(row[value]) }))
  const names = slices.map((slice) => slice.name)
  const label = group(group(stored, 'series'), 'label')
  const isLabelled = isOn(label.show) && slices.length <= mostLabelled
  const isOutside =
    isLabelled && !isTiny(width) && !['inside', 'inner', 'center'].includes(textOf(label.position))
  const room = isOutside ? labelRoom(text(label.formatter) ?? '{b}', slices, width) : 0
  const settings = fitted(stored, names, width, { fontSize: 16, room: 2 * room })
  const radius = group(settings, 'radius')
  const area = freeArea(settings, names, { width, fontSize: 16 })
  const free = { from: area.left + 4, to: (width ?? Infinity) - area.right - 4 }
  area.left += room
  area.right += room
  const across = free.to - free.from
  // Outside, labels have two lines beside the pie.
  const beside = Math.max(room, (across - heightOf(settings) * 0.75) / 2)
  const texts = labels(settings, isLabelled ? slices : [], isOutside ? 2 * beside : across, isOutside)
  texts.label.show = isLabelled
  const written = isOutside ? slices.map((slice) => texts.label.formatter({ ...slice, percent: 99.99 })) : []
  const size = outerSize(written, beside - lineLength)
  const sum = slices.reduce((whole, slice) => whole + (Number(slice.value) || 0), 0)
  const option = {
    ...given({ color: coloursOf?.([...new Set(names)], colours(settings.color)) ?? colours(settings.color) }),
    title: title(settings, width),
    legend: {
      ...(!isOnDark && !isSet(group(settings, 'legend').color) && onDark),
      ...legend(settings, [...new Set(names)], { color: '#fff', fontSize: 16 }),
    },
    tooltip: { trigger: 'item', confine: true, formatter: tooltip('{b}:{c} ({d}%)') },
    series: [
      {
        type: 'pie',
        ...area,
        radius: [place(radius.min) ?? 0, place(radius.max) ?? '75%'],
        avoidLabelOverlap: false,
        stillShowZeroSum: false,
        // Labels stand where the lines end, seen or not.
        labelLine: { show: false, length: lineLength, length2: 0 },
        // Between many slices there would be nothing but borders.
        itemStyle: { borderWidth: slices.length > 30 ? 0 : 1 },
        ...texts,
        ...(isOutside
          ? {
              // On the page itself they need no rim.
              label: {
                ...texts.label,
                fontSize: size,
                formatter: (point: Point) => wrapped(texts.label.formatter(point), beside - lineLength, size),
                overflow: 'break',
                textBorderColor: 'transparent',
              },
              labelLayout: (label: OuterLabel) => endedInside(label, free, heightOf(settings)),
            }
          : {
              label: { ...texts.label, ...(isTiny(width) && { position: 'inside' }) },
              labelLayout: (label: PlacedLabel) => keptWhole(label, free, texts.label.fontSize),
            }),
        data: slices,
      },
    ],
  } as ChartOption
  return {
    option,
    note: note || (sum ? '' : getLang('合计为 0，没有占比')),
    pointAt: (_series, index) => ({ ...slices[index], row: list[index] }),
  }
}

export default chartView(drawPie, pieParts)
