import dayjs, { type Dayjs } from 'dayjs'
import isoWeek from 'dayjs/plugin/isoWeek'
import { isWeekPattern } from '@common/weeks'

dayjs.extend(isoWeek)

/** Formats by a pattern of the date library, in which "WW" is the number of the week. */
export function formatWithWeek(date: Dayjs, pattern: string | undefined): string {
  if (!pattern?.includes('WW')) return date.format(pattern)
  const year = isWeekPattern(pattern) ? date.isoWeekYear() : date.year()
  const numbers: Record<string, string> = { WW: String(date.isoWeek()).padStart(2, '0'), YYYY: String(year) }
  return date.format(pattern.replace(/\[[^\]]*]|WW|YYYY/g, (token) => numbers[token] ?? token))
}
