import { isOn, type ControlDescriptor } from '@common/design'
import { say } from '@common/sentence'
import { inPixels } from '@/kit/design-values'
import { wordsOf } from '@/kit/markup-text'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'
import type { Row } from '@/components/host'
import { asStored, type RowWords } from '@/components/host/row-words'
import { figureText, textWidth } from '../figures'

interface StoredColumn {
  label?: unknown
  field?: unknown
  width?: unknown
}

export const columnsOf = ({ header }: ControlDescriptor) =>
  Array.isArray(header) ? (header as StoredColumn[]) : []

/** The texts of all cells. With row numbers these are the first column. */
export function cellsOf(
  config: ControlDescriptor,
  rows: readonly Row[],
  bdev: boolean,
  words: RowWords = asStored,
): string[][] {
  const columns = columnsOf(config)
  const lines = bdev
    ? Array.from({ length: 10 }, (_, line) =>
        columns.map(({ label }) => getLang(say`行${line + 1}${textOf(label)}`)),
      )
    : rows.map((row) => columns.map(({ field }) => figureText(words(field, row[textOf(field)]))))
  return isOn(config.index) ? lines.map((line, at) => [String(at + 1), ...line]) : lines
}

/** The heads of the columns, as markup. */
export function headsOf(config: ControlDescriptor): string[] {
  const labels = columnsOf(config).map(({ label }) => textOf(label))
  return isOn(config.index) ? [textOf(config.indexHeader), ...labels] : labels
}

/** Figures, dates and codes are never written on two lines. */
export const isFigure = (text: string) =>
  text.length <= 30 && /\d/.test(text) && /^[\w\s.,:/%+-]+$/.test(text)

/** A long text has room for at least so many characters on a line, and asks for no more than so many. */
const narrowestText = 5
const longestLine = 14
/** What is left free beside the texts of a column. */
const spacing = 1

/** How the columns of a table share its width, and how large its texts may be. */
export function layoutOf(config: ControlDescriptor, cells: readonly (readonly string[])[]) {
  const stored = columnsOf(config).map(({ width }) => pixels(width, 80))
  const widths = isOn(config.index) ? [pixels(config.indexWidth, 50), ...stored] : stored
  const columns = headsOf(config).map((head, at) => {
    const texts = cells.map((line) => line[at] ?? '')
    const all = widest([wordsOf(head), ...texts])
    const least = Math.max(widest(texts.filter(isFigure)), Math.min(all, narrowestText)) + spacing
    const whole = Math.max(Math.min(all, longestLine) + spacing, least)
    return { least, whole, width: widths[at] ?? 80 }
  })
  const sum = (sizes: number[]) => sizes.reduce((all, size) => all + size, 0)
  const isFree = isOn(config.autowidth)
  return {
    '--least': sum(columns.map(({ least }) => least)),
    '--whole': isFree
      ? `${100 / sum(columns.map(({ whole }) => whole))}cqi`
      : `${Math.min(...columns.map(({ width, whole }) => width / whole))}px`,
    '--columns': columns
      .map(
        ({ least, whole, width }) =>
          `minmax(calc(var(--font) * ${least}), ${isFree ? `${whole}fr` : `${width}px`})`,
      )
      .join(' '),
  }
}

const pixels = (width: unknown, standard: number) => inPixels(width) || standard
const widest = (texts: readonly string[]) => texts.reduce((most, text) => Math.max(most, textWidth(text)), 1)
