/** Weeks are counted as in ISO 8601: from Monday, and the first one holds the 4th of January. */
import dayjs, { type Dayjs } from 'dayjs'
import isoWeek from 'dayjs/plugin/isoWeek'

dayjs.extend(isoWeek)

/** The pattern names a week and no month or day. Its year is that of the week: 30 December may lie in week 1. */
export function isWeekPattern(pattern: string): boolean {
  const tokens = pattern.replace(/\[[^\]]*]/g, '')
  return tokens.includes('WW') && !/[MDd]/.test(tokens)
}

/** Formats by a pattern of the date library, in which "WW" is the number of the week. */
export function formatWithWeek(date: Dayjs, pattern: string | undefined): string {
  if (!pattern?.includes('WW')) return date.format(pattern)
  const year = isWeekPattern(pattern) ? date.isoWeekYear() : date.year()
  const numbers: Record<string, string> = { WW: String(date.isoWeek()).padStart(2, '0'), YYYY: String(year) }
  return date.format(pattern.replace(/\[[^\]]*]|WW|YYYY/g, (token) => numbers[token] ?? token))
}

/** The Monday of a week; nothing where the year has no such week. */
export function mondayOf(year: number, week: number): Date | undefined {
  const monday = dayjs(new Date(year, 0, 4))
    .startOf('isoWeek')
    .add(week - 1, 'week')
  return monday.isoWeekYear() === year ? monday.toDate() : undefined
}
