import { isBlank } from '@common/blank'
import { shownFigure } from '@common/rounding'
import { textWidth as widthOf } from '@/kit/text-width'
import { amountText, readMeasure } from '@/lib/format/numbers'
import { textOf } from '@/lib/format/text'

/** A value as widgets write it. Whole numbers may be years or codes. */
export function figureText(value: unknown): string {
  const shown = shownFigure(value)
  return typeof shown === 'number' && !Number.isInteger(shown) ? amountText(shown) : textOf(shown)
}

/**
 * What a widget measures a value by, also one that came as a text, with commas or in percent. A null counts as 0, but a
 * value that isn't there as none.
 */
export function measureOf(value: unknown): number | undefined {
  if (value === undefined) return undefined
  return typeof value === 'number' ? value : isBlank(value) ? 0 : readMeasure(textOf(value))
}

/** The text of a measure, which whole numbers are here, too. */
export const measureText = (value: unknown): string => amountText(shownFigure(value))

/** How wide a text is at most, in parts of its font's size. */
export const textWidth = (text: string) => widthOf(text, 'bold')

const palette = [
  '#37a2da',
  '#32c5e9',
  '#67e0e3',
  '#9fe6b8',
  '#ffdb5c',
  '#ff9f7f',
  '#fb7293',
  '#e062ae',
  '#e690d1',
  '#e7bcf3',
  '#9d96f5',
  '#8378ea',
]

/** The colour of a row's bar or segment. */
export const paletteColour = (index: number) => palette[index % palette.length]

/** White is what designs hold when nobody chose a colour. It would not be read on a light page. */
export const chosenColour = (stored: unknown) => (stored === '#fff' ? undefined : textOf(stored) || undefined)
