import dayjs from 'dayjs'
import { say, type Words } from '../sentence'
import { dayRule } from './days'
import { fieldValues } from './values'

/** Years that the preview looks ahead. */
const reach = 100

const two = (value: number) => String(value).padStart(2, '0')

/** The run times of a cron expression from `now` on, such as "2026-03-01 08:00:00". They end after a hundred years. */
function* runTimes(expression: string, now: Date): Generator<string, void> {
  const [second = '', minute = '', hour = '', dayOfMonth = '', month = '', dayOfWeek = '', year = ''] =
    expression.split(' ')
  const seconds = fieldValues(second, { low: 0, high: 59 })
  const minutes = fieldValues(minute, { low: 0, high: 59 })
  const hours = fieldValues(hour, { low: 0, high: 23 })
  const months = fieldValues(month, { low: 1, high: 12 })
  const thisYear = now.getFullYear()
  const years = fieldValues(year, { low: thisYear, high: thisYear + reach, isCyclic: false })
  if (!seconds.length || !minutes.length || !hours.length) return

  const daysOf = dayRule(dayOfMonth, dayOfWeek, now)
  const start = dayjs(now).format('YYYY-MM-DD HH:mm:ss')
  for (const year of years)
    for (const month of months)
      for (const day of daysOf(year, month))
        for (const hour of hours) {
          const time = `${year}-${two(month)}-${two(day)} ${two(hour)}`
          // Passes over whole hours, so that the end of a day is found as fast as its beginning.
          if (time < start.slice(0, time.length)) continue
          for (const minute of minutes)
            for (const second of seconds) {
              const whole = `${time}:${two(minute)}:${two(second)}`
              if (whole >= start) yield whole
            }
        }
}

/** What the preview lists: the next run times, `most` of them, and how far the expression goes if there are fewer. */
export function previewTexts(expression: string, most: number, now: Date): Words[] {
  const found: string[] = []
  for (const time of runTimes(expression, now)) {
    if (found.push(time) >= most) return found
  }
  return found.length
    ? [...found, say`此表达式只够运行出以上${found.length}条结果！`]
    : [say`没有达到条件的结果！`]
}
