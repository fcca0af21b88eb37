import { isOn, type ControlDescriptor } from '@common/design'
import { asMarkup } from '@/kit/escape'
import type { ScrollBoardSettings } from '@/kit/decorations/settings'
import { textOf } from '@/lib/format/text'
import type { Row } from '@/components/host'
import { figureText } from '../figures'

interface BoardColumn {
  label?: unknown
  field?: unknown
  width?: unknown
}

export const columnsOf = ({ header }: ControlDescriptor) =>
  Array.isArray(header) ? (header as BoardColumn[]) : []

/** The texts of all cells. With row numbers these are the first column. */
export function cellsOf(config: ControlDescriptor, rows: readonly Row[], bdev: boolean): string[][] {
  const columns = columnsOf(config)
  const lines = bdev
    ? Array.from({ length: 10 }, (_, line) => columns.map(({ label }) => `行${line + 1}${textOf(label)}`))
    : rows.map((row) => columns.map(({ field }) => figureText(row[textOf(field)])))
  return isOn(config.index) ? lines.map((line, at) => [String(at + 1), ...line]) : lines
}

const pixels = (width: unknown, usual: number) => Number.parseFloat(textOf(width)) || usual

/** What the drawing kit makes a scroll table of. */
export function boardOf(config: ControlDescriptor, cells: readonly string[][]): ScrollBoardSettings {
  const columns = columnsOf(config)
  const { index, indexHeader, indexWidth, autowidth, align } = config
  const first = <Value>(value: Value) => (isOn(index) ? [value] : [])
  const header = [...first(textOf(indexHeader)), ...columns.map(({ label }) => textOf(label))]
  return {
    header,
    data: cells.map((line) => line.map(asMarkup)),
    rowNum: config.rownum,
    columnWidth: isOn(autowidth)
      ? undefined
      : [...first(pixels(indexWidth, 50)), ...columns.map(({ width }) => pixels(width, 80))],
    align: header.map(() => textOf(align) || 'center'),
    carousel: config.carousel,
    headerBGC: config.headerbgc,
    oddRowBGC: config.oddRowbgc,
    evenRowBGC: config.evenRowbgc,
    waitTime: config.waittime,
    headerHeight: config.headerheight,
  }
}
