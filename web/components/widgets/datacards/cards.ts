import { formatNumber } from '@/lib/format/numbers'
import { textOf } from '@/lib/format/text'
import { inLanguage } from '@/lib/translated-data'
import type { Row } from '@/components/host'
import { widgetRows, type Widget } from '../widget'

interface FigureEntry {
  title: unknown
  number: unknown
  /** The row. */
  data: Row
}

/** What the click script of statistic cards gets. */
interface StatisticEntry extends FigureEntry {
  icon: string
}

/** What the click script of text cards gets. */
interface TextCard extends FigureEntry {
  note: unknown
}

/** What the click script of text blocks gets. */
interface BlockEntry {
  title: unknown
  content: unknown
  note: unknown
  icon: string
  color: string
  data: Row
}

const exampleStatistics: readonly StatisticEntry[] = [
  { title: '分类统计', number: 7993, icon: 'el-icon-star-on', data: {} },
  { title: '附件统计', number: 2000, icon: '', data: {} },
  { title: '文章统计', number: 3000, icon: '', data: {} },
]

const exampleTexts: readonly TextCard[] = [
  { title: '分类统计', number: 7993, note: '记录数', data: {} },
  { title: '附件统计', number: 7993, note: '附件数', data: {} },
  { title: '文章统计', number: 7993, note: '评论次数', data: {} },
]

export function statisticsOf(widget: Widget): readonly StatisticEntry[] {
  if (widget.bdev) return inLanguage(exampleStatistics)
  const icon = textOf(widget.config.options?.iconfield)
  return figuresOf(widget).map((entry) => ({ ...entry, icon: textOf(entry.data[icon]) }))
}

export function textCardsOf(widget: Widget): readonly TextCard[] {
  if (widget.bdev) return inLanguage(exampleTexts)
  const note = textOf(widget.config.options?.note)
  return figuresOf(widget).map((entry) => ({ ...entry, note: entry.data[note] }))
}

function figuresOf(widget: Widget): FigureEntry[] {
  const { title, number, decimals } = widget.config.options ?? {}
  return widgetRows(widget).map((row) => {
    const value = row[textOf(number)]
    return {
      title: row[textOf(title)],
      number: typeof value === 'number' ? formatNumber(value, Number(decimals) || 0) : value,
      data: row,
    }
  })
}

const exampleBlocks: readonly BlockEntry[] = [
  {
    title: '分类统计',
    content: '已阅读书籍',
    note: '记录数',
    icon: 'el-icon-setting',
    color: 'green',
    data: {},
  },
  {
    title: '附件统计',
    content: '上传附件统计',
    note: '附件数',
    icon: 'el-icon-goods',
    color: 'blue',
    data: {},
  },
  {
    title: '文章统计',
    content: '已发表文章10篇',
    note: '评论次数',
    icon: 'el-icon-s-help',
    color: 'orange',
    data: {},
  },
]

export function blocksOf(widget: Widget): readonly BlockEntry[] {
  if (widget.bdev) return inLanguage(exampleBlocks)
  const { title, content, note, icon, color } = widget.config.options ?? {}
  return widgetRows(widget).map((row, at) => ({
    title: row[textOf(title)],
    content: row[textOf(content)],
    note: row[textOf(note)],
    icon: textOf(row[textOf(icon)]),
    color: textOf(row[textOf(color)]) || drawnColour(widget, at),
    data: row,
  }))
}

const lots = new WeakMap<Widget, number[]>()

/** Any of the design's collection of colours, and at each place the same one after every refresh. */
export function drawnColour(widget: Widget, place: number): string {
  const { colors } = widget.config
  const colours = Array.isArray(colors) ? (colors as { color?: string }[]) : []
  const drawn = lots.get(widget) ?? []
  lots.set(widget, drawn)
  const lot = (drawn[place] ??= Math.random())
  return textOf(colours[Math.floor(lot * colours.length)]?.color)
}
