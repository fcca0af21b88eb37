import { textWidth } from '@/kit/text-width'
import { figuresIn } from '@/kit/whole-figures'

/** Figures and codes: one word with a digit, or the two of a date and its time. Addresses and the like are texts. */
const figure = /^(?=\D*\d)[-+¥$€£(]?[\da-z][\w.,:/%+()-]{0,19}( \d[\d:.]*)?$/i

/** What a table's cell keeps free beside its text, in pixels. */
export const cellPadding = 17

/** How much wider bold figures are: those of groups and sums, see `--weight`. */
export const boldWidth = 1.1

/** The same of words. */
export const boldWords = 1.2

/** The room that a text needs so that no figure in it breaks, in units of its font size. */
export const figureRoom = (text: string) =>
  Math.max(0, ...figuresIn(text.slice(0, 200)).map(({ figure }) => figureLength(figure) ?? 0))

const words = /(?<![\w\p{Script=Latin}])\p{Script=Latin}{4,20}(?![\w\p{Script=Latin}])/gu

/** The same for its words, unless they are as long as only addresses and codes are. */
export const wordRoom = (text: string) =>
  Math.max(0, ...(text.slice(0, 200).match(words) ?? []).map((word) => textWidth(word)))

/**
 * How long a figure is, in units of its font size: that of its longest word. Nothing for other texts, which may break
 * anywhere, and for the shortest, which fit everywhere.
 */
export function figureLength(text: string): number | undefined {
  if (text.length < 4 || !figure.test(text)) return undefined
  const lengths = text.split(' ').map((word) => textWidth(word))
  return Math.ceil(Math.max(...lengths) * 100) / 100
}
