import { fixedText, groupedText } from './rounding'

/** How dates and times are written where no design has a pattern of its own, in the tokens of the date library. */
export const writtenDates = {
  date: 'YYYY-MM-DD',
  week: 'YYYY-MM-DD',
  month: 'YYYY-MM',
  year: 'YYYY',
  datetime: 'YYYY-MM-DD HH:mm',
} as const

/**
 * A number where no design has a pattern of its own. Whole ones stand as they are, because they may be years or codes:
 * 99,011.32 and 2026.
 */
export const writtenNumber = (value: number, digits: number): string =>
  digits > 0 ? groupedText(fixedText(value, digits)) : fixedText(value)

/** By which pattern a moment is edited: seconds that it has are lost to nobody who changes its hour. */
export const editedPattern = (pattern: string, moment?: Date): string =>
  pattern.endsWith('mm') && moment?.getSeconds() ? `${pattern}:ss` : pattern
