/** Figures and codes: one word with a digit, or the two of a date and its time. Addresses and the like are texts. */
const figure = /^(?=\D*\d)[-+¥$€£(]?[\da-z][\w.,:/%+()-]{0,19}( \d[\d:.]*)?$/i

/** What a table's cell keeps free beside its text, in pixels. */
export const cellPadding = 17

/** How much wider bold figures are: those of groups and sums, see `--weight`. */
export const boldWidth = 1.1

let canvas: CanvasRenderingContext2D | null | undefined
const widths = new Map<string, number>()

/** The width of a character, as a part of the font size. Digits are all as wide. */
function widthOf(written: string): number {
  const character = /\d/.test(written) ? '0' : written
  const known = widths.get(character)
  if (known !== undefined) return known
  if (canvas === undefined) {
    canvas = document.createElement('canvas').getContext('2d')
    if (canvas) canvas.font = `100px ${getComputedStyle(document.body).fontFamily || 'sans-serif'}`
  }
  const width = (canvas?.measureText(character).width ?? 60) / 100
  widths.set(character, width)
  return width
}

const textWidth = (text: string) => Array.from(text, widthOf).reduce((sum, width) => sum + width, 0)

/** Figures and codes within a text. */
const within = /[\w.,:/%+-]*\d[\w.,:/%+-]*/g

/** The room that a text needs so that no figure in it breaks, in units of its font size. */
export function figureRoom(text: string): number {
  const known = figureLength(text)
  if (known) return known
  const found = text.slice(0, 200).match(within) ?? []
  return Math.max(0, ...found.filter((word) => word.length > 3 && word.length <= 20).map(textWidth))
}

/**
 * How long a figure is, in units of its font size: that of its longest word. Nothing for other texts, which may break
 * anywhere, and for the shortest, which fit everywhere.
 */
export function figureLength(text: string): number | undefined {
  if (text.length < 4 || !figure.test(text)) return undefined
  const lengths = text.split(' ').map(textWidth)
  return Math.ceil(Math.max(...lengths) * 100) / 100
}
