import { figuresIn } from '@/kit/whole-figures'
import { formatMoney } from '@/lib/format/numbers'
import { textOf } from '@/lib/format/text'
import type { CardOption } from './exampledata'

export const numberIn = (value: unknown) => (textOf(value).trim() === '' ? NaN : Number(value))

/** A number as cards write it, or another one `onTheWay` to it. Any other text stays as it is. */
export function countText(value: unknown, { decimals }: CardOption, onTheWay?: number): string {
  const number = numberIn(value)
  if (!Number.isFinite(number)) return textOf(value)
  const places = textOf(decimals) === '' ? undefined : Math.min(Math.max(Number(decimals) || 0, 0), 20)
  return (
    formatMoney(onTheWay ?? number, places ?? (Number.isInteger(number) ? 0 : 6), places !== undefined) ?? ''
  )
}

/** The length of the longest figure in a text or in markup, with the signs that belong to it. */
export function figureLength(text: string): number {
  const figures = figuresIn(text.replace(/<[^>]*>/g, ' '))
  return Math.max(1, ...figures.map(({ figure }) => figure.length))
}
