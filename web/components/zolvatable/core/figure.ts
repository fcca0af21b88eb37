import { textWidth } from '@/kit/text-width'

/** Figures and codes: one word with a digit, or the two of a date and its time. Addresses and the like are texts. */
const figure = /^(?=\D*\d)[-+¥$€£(]?[\da-z][\w.,:/%+()-]{0,19}( \d[\d:.]*)?$/i

/** What a table's cell keeps free beside its text, in pixels. */
export const cellPadding = 17

/** How much wider bold figures are: those of groups and sums, see `--weight`. */
export const boldWidth = 1.1

/** Figures and codes within a text. */
const within = /[\w.,:/%+-]*\d[\w.,:/%+-]*/g

/** The room that a text needs so that no figure in it breaks, in units of its font size. */
export function figureRoom(text: string): number {
  const known = figureLength(text)
  if (known) return known
  const found = text.slice(0, 200).match(within) ?? []
  return Math.max(
    0,
    ...found.filter((word) => word.length > 3 && word.length <= 20).map((word) => textWidth(word)),
  )
}

/**
 * How long a figure is, in units of its font size: that of its longest word. Nothing for other texts, which may break
 * anywhere, and for the shortest, which fit everywhere.
 */
export function figureLength(text: string): number | undefined {
  if (text.length < 4 || !figure.test(text)) return undefined
  const lengths = text.split(' ').map((word) => textWidth(word))
  return Math.ceil(Math.max(...lengths) * 100) / 100
}
