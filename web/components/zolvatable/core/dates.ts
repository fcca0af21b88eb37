import { readDate } from '@common/read-date'
import { formatDate } from '@/lib/format/dates'
import { textOf } from '@/lib/format/text'

/** The date that a value of a row means. Programs hand in dates as they are, and as numbers. */
export const dateIn = (value: unknown): Date | number | undefined =>
  value instanceof Date || typeof value === 'number' ? value : readDate(textOf(value))

/** Nothing for what is no date. */
export const dateTextOf = (value: unknown, pattern: string): string | undefined =>
  formatDate(dateIn(value), pattern)
