/*
 * Turns a record's value into the text of a label. The value is first formatted by enumeration,
 * number pattern or date pattern, then made into a string, and last put into the display text. A
 * value that its format cannot handle falls through unchanged instead of vanishing.
 */
import { readDate } from '@common/read-date'
import { datePattern } from '@/kit/design-values'
import { formatDate } from '@/lib/format/dates'
import { formatMoney, patternDigits, shownNumber } from '@/lib/format/numbers'
import { getLang } from '@/lib/translation'
import { isBlank, textOf } from '../../item/item'

interface LabelOptions {
  formatter?: unknown
  enumarr?: unknown
  displaytext?: unknown
}

/** A record's value as a label shows it: formatted and put into its text. */
export function labelText(value: unknown, options: LabelOptions): string {
  const shown = shownValue(value, options)
  const text = textOf(options.displaytext)
  // The replacement is a function so that a $& or $1 within the value is not read as a replacement
  // pattern. A display text without {v} is passed over and the value stands alone.
  return text.includes('{v}') ? text.replaceAll('{v}', () => shown) : shown
}

export function shownValue(value: unknown, options: LabelOptions): string {
  return textOf(shownNumber(formatted(value, options)))
}

/** The value for the expressions of a template, which reckon with numbers. */
export function reckoned(text: string): string | number {
  // Only text that survives the round trip becomes a number: '12' does, while '007' and '12.50'
  // stay text and keep their zeros.
  return String(Number(text)) === text ? Number(text) : text
}

function formatted(value: unknown, { formatter, enumarr }: LabelOptions): unknown {
  const pattern = textOf(formatter)
  if (isBlank(value) || !pattern) return value
  if (pattern === 'custome') {
    const entries = Array.isArray(enumarr) ? (enumarr as { code?: unknown; name?: unknown }[]) : []
    const entry = entries.find(({ code }) => textOf(code) === textOf(value))
    return isBlank(entry?.name) ? value : getLang(textOf(entry?.name))
  }
  // A # marks a number pattern and is tested before dates: 1234.5 with #,###.00 gives 1,234.50.
  if (pattern.includes('#')) return formatMoney(value, patternDigits(pattern), true) || value
  return formatDate(readDate(textOf(value), pattern), datePattern(pattern)) ?? value
}
