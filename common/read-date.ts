import { halfWidthFigures } from './half-width'
import { isWeekPattern, mondayOf } from './weeks'

/** What is picked in one click of a calendar. */
export type DateKind = 'date' | 'datetime' | 'week' | 'month' | 'year'

/** The day that stands for a date in a field of this kind: weeks, months and years are stored as their first day. */
export function keptDay(date: Date, kind?: DateKind | 'time'): Date {
  const [year, month, day] = [date.getFullYear(), date.getMonth(), date.getDate()]
  const daysSinceMonday = (date.getDay() + 6) % 7
  if (kind === 'week') return new Date(year, month, day - daysSinceMonday)
  if (kind === 'month') return new Date(year, month, 1)
  return kind === 'year' ? new Date(year, 0, 1) : date
}

/** As records hold dates. These come by the thousand, and are read at once. */
const storedPattern = /^(\d{4})[/-](\d\d)[/-](\d\d)(?:[ T](\d\d):(\d\d):(\d\d)(?:\.\d+)?)?$/
/** Programs name the time zone: "2026-05-04T01:30:00Z", "Mon May 04 2026 09:30:00 GMT+0800". */
const zonedPattern = /\dT\d\d:\d\d\S*(?:Z|[+-]\d\d:?\d\d)$|:\d\d GMT/
const clockPattern =
  /(?:[上下]午\s*)?(?<![\d:])\d{1,2}:\d{1,2}(?::\d{1,2}(?:\.\d+)?)?(?![\d:])(?:\s*[ap]m\b)?/i
const weekdayPattern =
  /\(?(?:星期|周)[一二三四五六日天]\)?|\b(?:(?:mon|tues|wednes|thurs|fri|satur|sun)day|mon|tue|wed|thu|fri|sat|sun)\b/i

/**
 * A date as people and programs write it: "2026-5-4 9:30", "2026年5月4日下午3点", "20260504", "May 4, 2026". The pattern
 * tells the order of its numbers. Without a year it lies in this one, and a time alone is one of today.
 */
export function readDate(text: string, pattern = 'yyyy/MM/dd', now = new Date()): Date | undefined {
  const stored = storedPattern.exec(text)
  if (stored) return dateFrom(stored.slice(1))
  if (isZoned(text)) return readZoned(text)
  if (isWeekPattern(pattern)) return readWeek(text, now) ?? readDate(text, undefined, now)
  const { day, clock } = parted(text)
  const time = clock ? readTime(clock)?.split(':') : []
  const today = [now.getFullYear(), now.getMonth() + 1, now.getDate()]
  const parts = clock && !day ? today : readDay(day, pattern, now)
  return parts && time && dateFrom([...parts, ...time])
}

/** Whether a text leaves a part of the day to its reader that `pattern` shows: "12月2日", "2026-12", "9:30". */
export function isPartOfDay(text: string, pattern = 'yyyy/MM/dd', now = new Date()): boolean {
  if (storedPattern.test(text) || isZoned(text) || !/[yYMdDW]/.test(pattern)) return false
  const isSame =
    readDate(text, pattern, now)?.getTime() === readDate(text, pattern, yearBefore(now))?.getTime()
  const unit = unitIn(text, pattern, now)
  return !isSame || (unit === 'year' && /M/.test(pattern)) || (unit === 'month' && /d/i.test(pattern))
}

/** The date that a stored value means. Programs hand in dates as they are, and as numbers. */
export const dateIn = (value: unknown): Date | number | undefined =>
  value instanceof Date || typeof value === 'number'
    ? value
    : typeof value === 'string'
      ? readDate(value)
      : undefined

/** The same of a field for dates, which takes a year alone for its first day: "@@year" gives no more. */
export const dateOfField = (value: unknown): Date | number | undefined =>
  dateIn(/^\d{4}$/.test(String(value)) ? `${String(value)}/01/01` : value)

const isZoned = (text: string) => zonedPattern.test(text.trim())

/** The moment of a text that names its time zone, as `Date` objects are written in JSON; nothing for other texts. */
export function readZoned(text: string): Date | undefined {
  const date = isZoned(text) ? new Date(text.trim()) : undefined
  return Number.isNaN(date?.getTime()) ? undefined : date
}

/** Whether a text such as "9:30" or "下午3点" names no day, so that `readDate` takes it for today's. */
export function isTimeAlone(text: string): boolean {
  const { day, clock } = parted(text)
  return Boolean(clock) && !day
}

/** Whether a text says more than the day: "2026-5-4 9:30", "9:30". */
export const namesTime = (text: string): boolean => isZoned(text) || Boolean(parted(text).clock)

export type TimeUnit = 'year' | 'month' | 'week' | 'day' | 'hour' | 'minute' | 'second'

const clockUnits: readonly TimeUnit[] = ['hour', 'minute']

/** How long the time is that a text names, which `readDate` gives the beginning of: "2026-05" is a month. */
export function unitIn(text: string, pattern = 'yyyy/MM/dd', now = new Date()): TimeUnit {
  const { day, clock } = parted(text)
  if (isZoned(text)) return 'second'
  if (clock) return clockUnits[(clock.match(/\d{1,2}/g) ?? []).length - 1] ?? 'second'
  if (isWeekPattern(pattern) && readWeek(text, now)) return 'week'
  const named = readDay(day, pattern, now)?.filter((part) => part !== undefined).length
  return named === 1 ? 'year' : named === 2 ? 'month' : 'day'
}

/** "8:7", "807" and "8点7分" as "08:07:00", "下午3:05" and "3:05 PM" as "15:05:00". */
export function readTime(text: string): string | undefined {
  const written = plain(text)
  const [half = ''] = /^[上下]午|[ap]m$/i.exec(written) ?? []
  const digits = written
    .replace(half, '')
    .trim()
    .replace(/\.\d{3,}$/, '')
    // Minutes and seconds have two digits.
    .replace(/^(?=(?:\d\d){1,2}\d$)/, '0')
  const isTime = /^\d{1,2}(?:[:.\s-]\d{0,2}){0,2}$|^\d{3,6}$/.test(digits)
  const [first = NaN, minute = 0, second = 0] = isTime ? (digits.match(/\d{1,2}/g) ?? []).map(Number) : []
  const isAfternoon = /下午|pm/i.test(half)
  const hour = half && first <= 12 ? (first % 12) + (isAfternoon ? 12 : 0) : first
  return hour < 24 && minute < 60 && second < 60
    ? [hour, minute, second].map((part) => String(part).padStart(2, '0')).join(':')
    : undefined
}

type Part = string | number | undefined

/** Nothing for what no calendar or clock has, such as the 30th of February. */
function dateFrom(parts: readonly Part[]): Date | undefined {
  const [year = 0, month = 1, day = 1, hour = 0, minute = 0, second = 0] = parts.map((part) =>
    part === undefined ? part : Number(part),
  )
  const date = new Date(year, month - 1, day, hour, minute, second)
  const isDay = year > 999 && date.getMonth() === month - 1 && date.getDate() === day
  return isDay && hour < 24 && minute < 60 && second < 60 ? date : undefined
}

/** With half-width signs, and "9时30分" as "9:30". */
function plain(text: string): string {
  return halfWidthFigures(text)
    .trim()
    .replace(/\s*([年月日号时点分秒])\s*/g, '$1')
    .replace(/(\d)[时点](\d{1,2})分(\d{1,2})秒/, '$1:$2:$3')
    .replace(/(\d)[时点](\d{1,2})分?/, '$1:$2')
    .replace(/(\d)[时点]/, '$1:00')
    .replace(/(\d)T(?=\d)/, '$1 ')
}

/** What holds ":" is the time, and so are digits after a date: "20240305080709", "2024-3-5 9", "5-1 9". */
function parted(text: string): { day: string; clock?: string | undefined } {
  const written = plain(text).replace(weekdayPattern, '').trim()
  const [clock] = clockPattern.exec(written) ?? []
  if (clock) return { day: written.replace(clock, ' ').trim(), clock }
  const [, day = written, digits] =
    /^(\d{8})((?:\d\d)+)$/.exec(written) ??
    /^(\d{8}|\d+\D\d+\D\d+|\d{1,2}[-/.]\d{1,2})\s+(\d[\d\s]*)$/.exec(written) ??
    []
  return { day, clock: digits }
}

/** The week's number, with its year or of this year. */
function readWeek(text: string, now: Date): Date | undefined {
  const numbers = text.includes('月') ? [] : (text.match(/\d+/g) ?? [])
  const year = numbers.find(({ length }) => length === 4)
  const [week, ...others] = numbers.filter((number) => number !== year)
  return week && !others.length ? mondayOf(Number(year ?? now.getFullYear()), Number(week)) : undefined
}

/** Year, month and day. */
function readDay(text: string, pattern: string, now: Date): Part[] | undefined {
  const isMonth = /M/.test(pattern) && !/d/i.test(pattern)
  const numbers = numbersOf(isMonth ? text.replace(/^(\d{4})(\d\d)$/, '$1-$2') : text, now)
  if (numbers.length > 3 || !numbers.every(isShort)) return undefined
  const order = dayMonth.test(text) ? 'dM' : orderOf(numbers, pattern, { isDotted: isDotted(text), now })
  if (!order) return undefined
  // One number is a date only where one is asked for.
  if (numbers.length < Math.min(order.length, 2)) return undefined
  const [year, month, day] = ['y', 'M', 'd'].map((part) => numbers[order.indexOf(part)])
  return [year ? fullYear(year) : now.getFullYear(), month ?? (day && now.getMonth() + 1), day]
}

const isShort = (number: string) => /^\d{1,4}$/.test(number)
const isDotted = (day: string) => /^\d+\./.test(day)
/** "5.1." is the fifth of January: nobody else writes the last point. */
const dayMonth = /^\d{1,2}\.\s*\d{1,2}\.$/

const monthNames = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec']

/** The numbers of a day. Where it says itself which is which, they come as year, month and day. */
function numbersOf(text: string, now: Date): string[] {
  return text
    .replace(/[\s/.,-]+/g, '-')
    .replace(/-$/, '')
    .replace(/^(\d{4})(\d\d)(\d\d)$/, '$1-$2-$3')
    .replace(/^([a-z]+)-(\d+)-/i, '$2-$1-')
    .replace(/^(\d+)-([a-z]+)-(\d+)$/i, (_match, day: string, name: string, year: string) =>
      [fullYear(year), monthNames.indexOf(name.slice(0, 3).toLowerCase()) + 1, day].join('-'),
    )
    .replace(
      /^(?:(\d+)年)?(\d+)月(?:(\d+)[日号]?)?$/,
      (_match, year?: string, month?: string, day?: string) =>
        [year ? fullYear(year) : now.getFullYear(), month, ...(day ? [day] : [])].join('-'),
    )
    .replace(/年$/, '')
    .split('-')
}

/** Which number is the year, the month and the day: "yMd". The year is what people leave out. Nothing where nobody can tell. */
function orderOf(numbers: readonly string[], pattern: string, written: Written): string | undefined {
  const marks = pattern.replace(/\[[^\]]*]|d{3,}/gi, '').match(/[yYdD]|M/g) ?? []
  const asked = [...new Set(marks.map((mark) => (mark === 'M' ? mark : mark.toLowerCase())))].join('')
  const order = asked.length < numbers.length ? 'yMd' : asked
  if (isYear(numbers[0])) return order === 'y' ? order : 'yMd'
  const endsWithYear = isYear(numbers.at(-1))
  if (endsWithYear && order.endsWith('y')) return order
  const isOpen = endsWithYear || (order === 'yMd' && !shortYear.test(pattern))
  if (isOpen && numbers.length === 3) return onlyOrder(readingsOf(numbers, written))
  const shorter = order.replace('y', '')
  return numbers.length === shorter.length ? shorter : order
}

const isYear = (number = '') => number.length > 2
/** A pattern with a year of two digits says where it stands. */
const shortYear = /(?<!y)yy(?!y)/i

interface Written {
  /** "3.5.2024" is the third of May everywhere. */
  isDotted: boolean
  now: Date
}

/** The orders in which people write a date, with the pattern that asks for each. */
const orders = { yMd: 'yy/MM/dd', dMy: 'dd/MM/yy', Mdy: 'MM/dd/yy' }
type Order = keyof typeof orders
const allOrders = Object.keys(orders) as Order[]

interface Reading {
  order: Order
  time: number
  /** Its year was written with four digits, or lies near this one. */
  isLikely: boolean
}

/**
 * The dates that three numbers may stand for: half of the world writes the third of May as "3/5/2024", the other half the
 * fifth of March.
 */
function readingsOf(numbers: readonly string[], { isDotted, now }: Written): Reading[] {
  return allOrders.flatMap((order) => {
    const [year = '', month, day] = ['y', 'M', 'd'].map((part) => numbers[order.indexOf(part)])
    // Nobody writes a year with one digit.
    const isPossible = year.length > 1 && !(isDotted && order === 'Mdy')
    const date = isPossible ? dateFrom([fullYear(year), month, day]) : undefined
    if (!date) return []
    const isLikely = isYear(year) || Math.abs(date.getFullYear() - now.getFullYear()) < 5
    return [{ order, time: date.getTime(), isLikely }]
  })
}

function likelyOf(readings: readonly Reading[]): readonly Reading[] {
  const likely = readings.filter(({ isLikely }) => isLikely)
  return likely.length ? likely : readings
}

/** Nothing where two dates are as likely. */
function onlyOrder(readings: readonly Reading[]): Order | undefined {
  const [first, ...others] = likelyOf(readings)
  return others.every(({ time }) => time === first?.time) ? first?.order : undefined
}

/** The dates that a text may stand for. None where its year comes first with four digits: that is clear. */
function readingsIn(text: string, now: Date): Reading[] {
  if (storedPattern.test(text) || isZoned(text)) return []
  const { day } = parted(text)
  const numbers = numbersOf(day, now)
  const isOpen = numbers.length === 3 && numbers.every(isShort) && !isYear(numbers[0])
  return isOpen ? readingsOf(numbers, { isDotted: isDotted(day), now }) : []
}

/** Whether a text such as "3/5/2024" is no date for `readDate` only because it could be two. */
export function isTwoDates(text: string, now = new Date()): boolean {
  const readings = readingsIn(text, now)
  return readings.length > 0 && !onlyOrder(readings)
}

/**
 * The same for readers who write the year first, also with two digits: "26/12/30" is one date for them. Nothing where that
 * one is far from now and others are near, as with "5/1/27".
 */
export function readYearFirst(text: string, now = new Date()): Date | undefined {
  const readings = likelyOf(readingsIn(text, now))
  return readings.some(({ order }) => order === 'yMd') ? readDate(text, orders.yMd, now) : undefined
}

const dayTime = 24 * 60 * 60 * 1000
const [fewWeeks, halfYear] = [31 * dayTime, 183 * dayTime]
const yearsFrom = (now: Date, years: number) =>
  new Date(now.getFullYear() + years, now.getMonth(), now.getDate())
const yearBefore = (now: Date) => yearsFrom(now, -1)

/** The year in which a day without one would be near, when that isn't this one: -1 for "12/30" in January, 1 for "1/5" in December. */
export function nearYear(text: string, pattern?: string, now = new Date()): -1 | 1 | undefined {
  const time = readDate(text, pattern, now)?.getTime()
  return ([-1, 1] as const).find((years) => {
    const other = readDate(text, pattern, yearsFrom(now, years))?.getTime()
    return other !== undefined && other !== time && Math.abs(other - now.getTime()) < 2 * fewWeeks
  })
}

/**
 * The day from which `readDate` reads what people write: in January, December is the last one. In December, January remains
 * this year's, since people also ask for everything from "1/1" on.
 */
export const writtenOn = (text: string, pattern: string | undefined, now: Date): Date =>
  nearYear(text, pattern, now) === -1 ? yearBefore(now) : now

/** Whether a day without a year would be so far ahead in this one that the last one may be meant, as "10/8" in January. */
export const isFarAhead = (text: string, pattern: string | undefined, now: Date): boolean =>
  timeUntil(text, now, pattern) > halfYear

/**
 * The same as `writtenOn` for who looks for what there is: records hold plans for October, while lists are asked for the last
 * one. A range doesn't end on a day before its start.
 */
export function askedOn(text: string, pattern: string | undefined, now: Date, start?: Date): Date {
  const asked = isFarAhead(text, pattern, now) ? yearBefore(now) : writtenOn(text, pattern, now)
  if (!start || isTimeAlone(text)) return asked
  const first = new Date(start).setHours(0, 0, 0, 0)
  const isBehind = (day: Date) => Number(readDate(text, pattern, day)) >= first
  return [asked, now, yearsFrom(now, 1)].find(isBehind) ?? asked
}

/** How far ahead a day without a year would be in this one, in milliseconds; 0 for what has passed or names its year. */
function timeUntil(text: string, now: Date, pattern?: string): number {
  const time = readDate(text, pattern, now)?.getTime() ?? 0
  const isAhead = time > now.getTime() && time !== readDate(text, pattern, yearBefore(now))?.getTime()
  return isAhead ? time - now.getTime() : 0
}

/**
 * Finds the order in which the dates of one column are written. A number above 12 in one of them tells it for all; dates
 * that contradict each other tell nothing.
 */
export function orderFinder(now = new Date()) {
  let [possible, likely] = [allOrders, allOrders]
  let [isOld, isWholeYear] = [false, false]
  return {
    see(text: string): void {
      const ahead = timeUntil(text, now)
      if (ahead > halfYear) isOld = true
      else if (ahead > fewWeeks) isWholeYear = true
      const readings = readingsIn(text, now)
      if (!readings.length) return
      const ordersOf = (found: readonly Reading[]) => found.map(({ order }) => order)
      const [all, near] = [ordersOf(readings), ordersOf(readings.filter(({ isLikely }) => isLikely))]
      possible = possible.filter((order) => all.includes(order))
      likely = likely.filter((order) => near.includes(order))
    },
    /** For `readDate`. */
    pattern(): string | undefined {
      const [order, ...others] = possible.length > 1 ? likely : possible
      return order && !others.length ? orders[order] : undefined
    },
    /**
     * The same for one of the texts: sheets of December are read in January. They may go on over the new year: then days that
     * have passed, and those of the next weeks, are this year's. Nothing where it may as well be today.
     */
    writtenOn: (text: string): Date | undefined =>
      isOld && (isWholeYear || timeUntil(text, now) > fewWeeks) ? yearBefore(now) : undefined,
  }
}

/** Of two digits they mean the nearer century, as everywhere in browsers. */
function fullYear(year: string): number {
  return Number(year) + (year.length > 2 ? 0 : Number(year) < 50 ? 2000 : 1900)
}
