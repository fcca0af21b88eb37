import type { GridColumn } from '@common/design'
import { showsTimes } from '@common/fields/value-kinds'
import { dateIn, type TimeUnit } from '@common/read-date'
import { dateAdd, formatDate, getDate, getDateTime, getTime } from '@/lib/format/dates'
import { datePattern } from './settings'

/** Nothing for what is no date. */
export const dateTextOf = (value: unknown, pattern: string): string | undefined =>
  formatDate(dateIn(value), pattern)

const clockUnits = ['second', 'minute', 'hour'] as const
type ClockUnit = (typeof clockUnits)[number]
const clockMarks = [/s/, /m/, /h/i]

export const isClockUnit = (unit: TimeUnit): unit is ClockUnit =>
  (clockUnits as readonly TimeUnit[]).includes(unit)

/** The time that a text means in a column which shows less of it: the seconds that an editor adds are nobody's wish. */
export function shownUnit(unit: TimeUnit, column: GridColumn): TimeUnit {
  // Cells of other columns show all that is stored.
  if (!isClockUnit(unit) || !showsTimes(column)) return unit
  const pattern = datePattern(column).replace(/\[[^\]]*]/g, '')
  const shown = clockMarks.findIndex((mark) => mark.test(pattern))
  return shown < 0 ? 'day' : (clockUnits[Math.max(clockUnits.indexOf(unit), shown)] ?? unit)
}

const clockForms: Partial<Record<TimeUnit, string>> = {
  hour: 'HH:00:00',
  minute: 'HH:mm:00',
  second: 'HH:mm:ss',
}

/** The first and the last second of a time that begins with a date; of days and longer ones, their days. */
export function endsOf(date: Date | number, unit: TimeUnit): string[] {
  const clock = clockForms[unit]
  const first = dateTextOf(date, `YYYY/MM/DD ${clock ?? ''}`.trim()) ?? ''
  const last = dateAdd(-1, 'second', dateAdd(1, unit, first))
  return [first, clock ? last : getDate(last)]
}

/** One form for each kind of date, however it is written. */
export const dateTexts: Record<string, (value: unknown) => string> = {
  date: (value) => getDate(dateIn(value)),
  datetime: (value) => getDateTime(dateIn(value)),
  time: (value) => getTime(dateIn(value)),
}

/** As what times are compared with a value: a day, which calendars give with its midnight, stands for all its times. */
export const comparedKind = (kind: string, value: unknown, unit: TimeUnit = 'second'): string =>
  kind === 'datetime' && (!isClockUnit(unit) || dateTexts.time?.(value) === '00:00:00') ? 'date' : kind
