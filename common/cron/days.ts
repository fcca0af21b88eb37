import { weekdayNames } from './state'
import { fieldValues } from './values'

/** Days are counted from 1 January 1970, a Thursday. */
const dayLength = 24 * 60 * 60 * 1000
const dayNumber = (year: number, month: number, day: number) => Date.UTC(year, month - 1, day) / dayLength
const thursday = 4
/** Weeks begin on Sunday. */
const weekOf = (number: number) => Math.floor((number + thursday) / 7)

interface Month {
  last: number
  /** 0 is Sunday. */
  weekday(day: number): number
  week(day: number): number
}

function monthOf(year: number, month: number): Month {
  const before = dayNumber(year, month, 0)
  return {
    last: dayNumber(year, month + 1, 0) - before,
    weekday: (day) => (before + day + thursday) % 7,
    week: (day) => weekOf(before + day),
  }
}

type Forms = readonly [form: RegExp, day: (month: Month, n: number, nth: number) => number][]

/** Forms that name one day of a month. What lies outside the month is no day of it. */
const monthForms: Forms = [
  [/^L$/, ({ last }) => last],
  [/^L-(\d+)$/, ({ last }, n) => last - n],
  [/^LW$/, (month) => nearestWorkday(month, month.last)],
  [/^([1-9]|[12]\d|3[01])W$/, nearestWorkday],
  [/^([0-6])L$/, ({ last, weekday }, n) => last - ((weekday(last) - n + 7) % 7)],
]
const weekForms: Forms = [
  [/^([1-7])#([1-5])$/, ({ weekday }, n, nth) => 1 + ((n - 1 - weekday(1) + 7) % 7) + 7 * (nth - 1)],
]

function nearestWorkday({ last, weekday }: Month, wanted: number): number {
  const day = Math.min(wanted, last)
  if (weekday(day) === 6) return day === 1 ? 3 : day - 1
  if (weekday(day) === 0) return day === last ? day - 2 : day + 1
  return day
}

/** The days that two fields of a cron expression name, by year and month, ascending. */
export function dayRule(
  dayOfMonth: string,
  dayOfWeek: string,
  now: Date,
): (year: number, month: number) => number[] {
  const isWeekly = dayOfMonth === '?'
  const fits =
    singleDay(isWeekly ? dayOfWeek : dayOfMonth, isWeekly ? weekForms : monthForms) ??
    (isWeekly ? weekdayRule(dayOfWeek, now) : daysRule(dayOfMonth))
  return (year, number) => {
    const month = monthOf(year, number)
    return Array.from({ length: month.last }, (_, place) => place + 1).filter((day) => fits(day, month))
  }
}

type Fits = (day: number, month: Month) => boolean

function singleDay(text: string, forms: Forms): Fits | undefined {
  for (const [form, dayOf] of forms) {
    const [match, n, nth] = form.exec(text) ?? []
    if (match) return (day, month) => day === dayOf(month, Number(n), Number(nth))
  }
  return undefined
}

function daysRule(text: string): Fits {
  const days = fieldValues(text, { low: 1, high: 31 })
  return (day) => days.includes(day)
}

function weekdayRule(text: string, now: Date): Fits {
  const [, start, step] = /^(\d+)\/(\d+)$/.exec(text) ?? []
  if (start && step) {
    // This weekday, counted from 1 for Sunday, in every so many weeks from the current one on.
    const current = weekOf(dayNumber(now.getFullYear(), now.getMonth() + 1, now.getDate()))
    return (day, { weekday, week }) =>
      weekday(day) === Number(start) - 1 && (week(day) - current) % Number(step) === 0
  }
  const numbers = text.replace(/[A-Z]{3}/g, (name) => String(weekdayNames.indexOf(name)))
  const weekdays = fieldValues(numbers, { low: 0, high: 6 })
  return (day, { weekday }) => weekdays.includes(weekday(day))
}
