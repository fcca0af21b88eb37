import dayjs from 'dayjs'
import isoWeek from 'dayjs/plugin/isoWeek'
import { isWeekPattern } from '../../common/weeks'

dayjs.extend(isoWeek)

/** A date by a designer's pattern: "yyyy年M月d日"; "WW" is the week. */
export function dateText(date: Date, pattern: string): string {
  // A week belongs to the year of its Thursday.
  const time = isWeekPattern(pattern) ? dayjs(date).isoWeekday(4) : dayjs(date)
  // Working out the week takes longer than all else, and there may be a million dates.
  const week = () => String(time.isoWeek()).padStart(2, '0')
  return time.format(pattern.replaceAll('y', 'Y').replaceAll('d', 'D').replaceAll('WW', week)).trim()
}
