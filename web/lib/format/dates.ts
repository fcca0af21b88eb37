import dayjs, { type Dayjs, type ManipulateType } from 'dayjs'
import { writtenDates } from '@common/written'
import { formatWithWeek } from '@/kit/weeks'

export type DateValue = string | number | Date | null | undefined

/**
 * What the platform's date constructor accepts. With "/" a date without "T" is local time in every browser; with "-"
 * it is universal time, or no date at all.
 */
function read(value: DateValue): Dayjs {
  const date = typeof value === 'string' ? value.replace(/^(\d+)-(\d+)-(\d+)(?!\S)/, '$1/$2/$3') : value
  return dayjs(new Date(date ?? NaN))
}

/** In ms since 1970; not a number for what is no date. */
export function timestampOf(value: DateValue): number {
  return read(value).valueOf()
}

type Pattern = string | ((date: Dayjs) => string)

/** Formatters give the empty text for an empty value, 0 included. */
function formatter(pattern: Pattern): (value?: DateValue) => string {
  return (value) => {
    if (!value) return ''
    const date = read(value)
    return date.format(typeof pattern === 'string' ? pattern : pattern(date))
  }
}

export const getDate = formatter('YYYY/MM/DD')
export const getDateTime = formatter('YYYY/MM/DD HH:mm:ss')
export const get_Date = formatter('YYYY-MM-DD')
/** When something happened, as every page writes it. */
export const shownMoment = formatter(writtenDates.datetime)
export const getTime = formatter('HH:mm:ss')
export const getTime1 = formatter('HH:mm')

/** By any pattern, in the date library's default form without one; nothing for what is no date. */
export function formatDate(value: DateValue, pattern?: string): string | undefined {
  // Times of day are stored without a date.
  const isTime = typeof value === 'string' && /^\d{1,2}:\d{2}(:\d{2})?$/.test(value)
  const date = read(isTime ? `1970/01/01 ${value}` : value)
  return date.isValid() ? formatWithWeek(date, pattern) : undefined
}

/** Without the time of day when that is midnight. */
export const get_DateTime = formatter((date) =>
  date.format('HHmmss') === '000000' ? 'YYYY-MM-DD' : 'YYYY-MM-DD HH:mm:ss',
)

/** A short form without zero parts; in the first hour of a day only the day is left. */
export const getDateTime1 = formatter((date) => {
  if (!date.hour()) return 'MM-DD'
  return date.minute() ? 'MM-DD HH:mm' : 'MM-DD HH'
})

/** The local time in ms of a date text such as "2024/3/5 8:07"; missing parts count as 0. */
export function stringToTime(text: string): number {
  const [date = '', ...time] = text.replaceAll('/', '-').split(' ')
  const [year, month, day] = wholeNumbers(date, '-')
  const [hour, minute, second] = wholeNumbers(time.join(' '), ':')
  return new Date(year, Math.max(month - 1, 0), day, hour, minute, second).getTime()
}

function wholeNumbers(text: string, separator: string): [number, number, number] {
  const [first = '', second = '', third = ''] = text.split(separator)
  const read = (piece: string) => Number.parseInt(piece, 10) || 0
  return [read(first), read(second), read(third)]
}

const hourLength = 3_600_000

/** a - b in days, or in hours with any unit but "d". */
export function dateDiff(a: string | number | Date, b: string | number | Date, unit?: string): number {
  const difference = timeOf(a) - timeOf(b)
  return difference / (!unit || unit === 'd' ? 24 * hourLength : hourLength)
}

function timeOf(value: string | number | Date): number {
  return typeof value === 'string' ? stringToTime(value) : Number(value)
}

/** A date moved by a count of units: "d", "M", "y", "h", "m" and the date library's other names. */
export function dateAdd(count?: number, unit?: ManipulateType, date?: DateValue): string {
  if ([count, unit, date].some((argument) => argument === undefined || argument === null)) {
    console.error('参数不合法，函数:dateAdd')
  }
  return read(date ?? Date.now())
    .add(count ?? 0, unit)
    .format('YYYY/MM/DD HH:mm:ss')
}

export function isDate(value: unknown): boolean {
  return !Number.isNaN(new Date(value as string).getTime())
}
