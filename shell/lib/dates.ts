import { device } from '@shell/device'
import { companyTime } from './company-time'

export type DateLike = Date | string | number

/**
 * "yyyy-MM-dd hh:mm:ss" and the like, where `hh` runs from 0 to 23. Of each letter only the first run is replaced:
 * two or more of a letter give two digits.
 */
export function formatDate(date: Date, pattern: string): string {
  const parts: Record<string, number> = {
    M: date.getMonth() + 1,
    d: date.getDate(),
    h: date.getHours(),
    m: date.getMinutes(),
    s: date.getSeconds(),
    q: Math.floor(date.getMonth() / 3) + 1,
  }
  const year = String(date.getFullYear())
  return pattern
    .replace(/y+/, (run) => year.slice(-run.length))
    .replace(/S/, String(date.getMilliseconds()))
    .replace(/(M|d|h|m|s|q)\1*/g, replaceFirst(parts))
}

function replaceFirst(parts: Record<string, number>) {
  const seen = new Set<string>()
  return (run: string, letter: string): string => {
    if (seen.has(letter)) return run
    seen.add(letter)
    return run.length === 1 ? String(parts[letter]) : String(parts[letter]).padStart(2, '0')
  }
}

/** Safari reads "2026/03/05 09:07:00" but not the same with "-" and a blank. */
const toDate = (date: DateLike = device.clock.now()): Date =>
  new Date(typeof date === 'string' ? date.replace(/^(\d+)-(\d+)-(\d+)(?= |$)/, '$1/$2/$3') : date)

const written = (pattern: string) => (date?: DateLike) => formatDate(toDate(date), pattern)

export const getDateTime = written('yyyy/MM/dd hh:mm:ss')
export const getDate = written('yyyy/MM/dd')
export const getDateTime1 = written('yyyy-MM-dd hh:mm')
export const getTime = written('hh:mm:ss')
export const getTime1 = written('hh:mm')
export const getYear = written('yyyy')
export const getDay = written('MM-dd')

const day = 86_400_000

/**
 * "今天", "2天前" or "3/5"; other languages than Chinese want another pattern for older days. What came yesterday evening
 * is a day old in the morning.
 */
export function getDateDes(date?: DateLike, older = 'M/d'): string {
  const then = toDate(date)
  const now = companyTime()
  if (getDate(then) === getDate(now)) return '今天'
  const days = Math.floor((now.getTime() - then.getTime()) / day)
  return days >= 0 && days <= 2 ? `${days || 1}天前` : formatDate(then, older)
}
