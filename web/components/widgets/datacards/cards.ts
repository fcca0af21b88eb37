/*
 * Turns a widget's rows into the entries of statistic cards, data texts and text blocks. The
 * design's options hold names of fields, not values: each is made text and then used as a key of
 * the row. Designers see fixed examples instead. A block whose row has no colour gets one drawn
 * from the design's collection.
 */
import { formatNumber } from '@/lib/format/numbers'
import { textOf } from '@/lib/format/text'
import { knownOf } from '@/lib/identity'
import { inLanguage } from '@/lib/translated-data'
import type { Row } from '@/components/host'
import { widgetRows, type Widget } from '../widget'

/** What the click scripts of statistic cards and data texts get. */
interface FigureEntry {
  title: unknown
  number: unknown
  /** Of a statistic card. */
  icon?: string
  /** Of a data text. */
  note?: unknown
  /** The row. */
  data: Row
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

const exampleFigures: Record<string, readonly FigureEntry[]> = {
  statistic: [
    { title: '分类统计', number: 7993, icon: 'el-icon-star-on', data: {} },
    { title: '附件统计', number: 2000, icon: '', data: {} },
    { title: '文章统计', number: 3000, icon: '', data: {} },
  ],
  datatext: [
    { title: '分类统计', number: 7993, note: '记录数', data: {} },
    { title: '附件统计', number: 7993, note: '附件数', data: {} },
    { title: '文章统计', number: 7993, note: '评论次数', data: {} },
  ],
}

export function figuresOf(widget: Widget): readonly FigureEntry[] {
  const { type = '', options = {} } = widget.config
  // A type without examples gives designers an empty list.
  if (widget.bdev) return inLanguage(exampleFigures[type] ?? [])
  const { title, number, decimals, note, iconfield } = options
  return widgetRows(widget).map((row) => {
    // Only real numbers are formatted; a string such as '7993' passes through unchanged. Decimals
    // that are missing or not numeric count as 0.
    const value = row[textOf(number)]
    return {
      title: row[textOf(title)],
      number: typeof value === 'number' ? formatNumber(value, Number(decimals) || 0) : value,
      ...(type === 'datatext' ? { note: row[textOf(note)] } : { icon: textOf(row[textOf(iconfield)]) }),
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
  // A drawn colour belongs to the place, not to the row: a row that moves gets the colour of its
  // new place.
  return widgetRows(widget).map((row, at) => ({
    title: row[textOf(title)],
    content: row[textOf(content)],
    note: row[textOf(note)],
    icon: textOf(row[textOf(icon)]),
    color: textOf(row[textOf(color)]) || drawnColour(widget, at),
    data: row,
  }))
}

const lotsOf = knownOf((): number[] => [])

/** Any of the design's collection of colours, and at each place the same one after every refresh. */
export function drawnColour(widget: Widget, place: number): string {
  const { colors } = widget.config
  const colours = Array.isArray(colors) ? (colors as { color?: string }[]) : []
  // The fraction is kept, not the colour, so the pick still fits when the collection changes: 0.5
  // gives index 1 of three colours and index 2 of five. Drawing anew at each call would make the
  // colours jump.
  const lot = (lotsOf(widget)[place] ??= Math.random())
  // The fraction is below 1, so the index stays below the length. With no colours the index is 0
  // and finds nothing, which the optional chaining allows.
  return textOf(colours[Math.floor(lot * colours.length)]?.color)
}
