import { readDate, type TimeUnit } from '@common/read-date'
import { dateAdd, formatDate, getDate, getDateTime, getTime } from '@/lib/format/dates'
import { textOf } from '@/lib/format/text'

/** The date that a value of a row means. Programs hand in dates as they are, and as numbers. */
export const dateIn = (value: unknown): Date | number | undefined =>
  value instanceof Date || typeof value === 'number' ? value : readDate(textOf(value))

/** Nothing for what is no date. */
export const dateTextOf = (value: unknown, pattern: string): string | undefined =>
  formatDate(dateIn(value), pattern)

/** The last second of a month, a day or another time that begins with a date. */
export const lastOf = (date: Date | number, unit: TimeUnit): string =>
  dateAdd(-1, 'second', dateAdd(1, unit, date))

/** One form for each kind of date, however it is written. */
export const dateTexts: Record<string, (value: unknown) => string> = {
  date: (value) => getDate(dateIn(value)),
  datetime: (value) => getDateTime(dateIn(value)),
  time: (value) => getTime(dateIn(value)),
}

/** As what times are compared with a value: a day, which calendars give with its midnight, stands for all its times. */
export const comparedKind = (kind: string, value: unknown): string =>
  kind === 'datetime' && dateTexts.time?.(value) === '00:00:00' ? 'date' : kind
