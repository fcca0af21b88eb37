import { isWeekPattern, mondayOf } from '../weeks'

/** What is picked in one click of a calendar. */
export type DateKind = 'date' | 'datetime' | 'week' | 'month' | 'year'

/** The parts of a date pattern, in the order in which dates are written with it. */
const marks = { y: 0, M: 1, d: 2, H: 3, h: 3, m: 4, s: 5 } as const

/**
 * A date as people type it, in the order of the pattern ("yyyy/MM/dd"): "2024-3-5", "20240305", "3/5" of this year.
 * Nothing when the text is no date.
 */
export function readDate(text: string, pattern: string): Date | undefined {
  const numbers = (text.match(/\d+/g) ?? []).flatMap(cut)
  if (isWeekPattern(pattern) && numbers.length <= 2) return readWeek(numbers, pattern)
  const order = (pattern.match(/y+|M+|d+|H+|h+|m+|s+/g) ?? []).map(
    (token) => marks[token.charAt(0) as keyof typeof marks],
  )
  if (!numbers.length || numbers.length > 6) return undefined
  const isShort = order[0] === 0 && order.includes(2) && numbers.length === 2 && String(numbers[0]).length < 3
  // Whatever is typed beyond the pattern follows in the usual order.
  const places = isShort
    ? [1, 2]
    : [...order, ...[0, 1, 2, 3, 4, 5].filter((place) => !(order as number[]).includes(place))]
  const parts = [new Date().getFullYear(), 1, 1, 0, 0, 0]
  numbers.forEach((number, at) => (parts[places[at] ?? 0] = number))
  const [year = 0, month = 1, day = 1, hour = 0, minute = 0, second = 0] = parts
  const date = new Date(year < 100 ? 2000 + year : year, month - 1, day, hour, minute, second)
  const isReal =
    date.getMonth() === month - 1 && date.getDate() === day && hour < 24 && minute < 60 && second < 60
  // A year of three or five digits is a slip.
  return isReal && /^\d{4}$/.test(String(date.getFullYear())) ? date : undefined
}

/** A week's number, with its year or of this year. */
function readWeek(numbers: number[], pattern: string): Date | undefined {
  const [week, year = new Date().getFullYear()] = /y.*WW/i.test(pattern) ? [...numbers].reverse() : numbers
  return week === undefined || year > 9999 ? undefined : mondayOf(year < 100 ? 2000 + year : year, week)
}

/** "20240305" and "20240305080709" hold all their parts. */
function cut(digits: string): number[] {
  if (digits.length < 8) return [Number(digits)]
  return [digits.slice(0, 4), ...(digits.slice(4).match(/\d{1,2}/g) ?? [])].map(Number)
}

/** "8:7", "0807" and "8" as "08:07:00". */
export function readTime(text: string): string | undefined {
  const parts = (
    text.includes(':') || text.length < 3 ? text.split(/\D+/) : (text.match(/\d{1,2}/g) ?? [])
  ).filter(Boolean)
  const [hour = 0, minute = 0, second = 0] = parts.map(Number)
  const isReal = parts.length > 0 && parts.length < 4 && hour < 24 && minute < 60 && second < 60
  return isReal ? [hour, minute, second].map((part) => String(part).padStart(2, '0')).join(':') : undefined
}
