/*
 * Splits a cron expression at its spaces and fills a fresh state from the seven parts. Each part
 * becomes a partial object laid over the defaults, so settings that the text doesn't mention keep
 * their initial values. The day of month is read before the day of week, because both write the
 * one choice in `day.cronEvery` and the later one wins.
 */
import { newCronState, type CronDay, type CronField, type CronState, type CronValue } from './state'

/** The schedule that a cron expression stands for; nothing for a text that is none. */
export function readCron(text: string): CronState | undefined {
  const parts = text.split(' ')
  const [second, minute, hour, dayOfMonth, month, dayOfWeek, year] = parts
  if (parts.length !== 7) return undefined

  const state = newCronState()
  // Works by position: `exps` is created in the same order as the fields of the text.
  state.exps.forEach((entry, place) => (entry.expression = parts[place] ?? ''))
  Object.assign(state.second, readField(second))
  Object.assign(state.minute, readField(minute))
  Object.assign(state.hour, readField(hour))
  Object.assign(state.month, readField(month))
  Object.assign(state.year, readField(year))
  Object.assign(state.day, readDay(dayOfMonth))
  readWeek(dayOfWeek, state)
  return state
}

/** The texts before and after the first such sign. */
function halves(text: string, sign: string): [string, string] {
  // The sign must be in the text: at -1 the slices would cut in the wrong places.
  const place = text.indexOf(sign)
  return [text.slice(0, place), text.slice(place + sign.length)]
}

function interval(text: string): Pick<CronField, 'incrementStart' | 'incrementIncrement'> {
  const [incrementStart, incrementIncrement] = halves(text, '/')
  return { incrementStart, incrementIncrement }
}

const values = (text: string): CronValue[] =>
  text
    .split(',')
    .filter(Boolean)
    .map((value) => (/^\d+$/.test(value) ? Number(value) : value))

function readField(text = ''): Partial<CronField> {
  if (text === '*') return { cronEvery: '1' }
  // Tested before the step, so "10-30/5" becomes a range from "10" to "30/5" and is written back
  // unchanged.
  if (text.includes('-')) {
    const [rangeStart, rangeEnd] = halves(text, '-')
    return { cronEvery: '4', rangeStart, rangeEnd }
  }
  if (text.includes('/')) return { cronEvery: '2', ...interval(text) }
  return { cronEvery: '3', specificSpecific: values(text) }
}

function readDay(text = ''): Partial<CronDay> {
  if (text === '*') return { cronEvery: '1' }
  if (text.includes('/')) return { cronEvery: '3', ...interval(text) }
  if (text === 'L') return { cronEvery: '6' }
  if (text === 'LW') return { cronEvery: '7' }
  // "6L" fills `last`, "L-3" `before` and "15W" `nearest`; anything else leaves all three
  // undefined and is read as a list.
  const [, last, before, nearest] = /^(?:(\d)L|L-(\d+)|(\d+)W)$/.exec(text) ?? []
  if (last) return { cronEvery: '8', cronLastSpecificDomDay: last }
  if (before) return { cronEvery: '9', cronDaysBeforeEomMinus: before }
  if (nearest) return { cronEvery: '10', cronDaysNearestWeekday: nearest }
  return { cronEvery: '5', specificSpecific: values(text) }
}

/** A day of week takes the place of the choice that the day of month has made. */
function readWeek(text = '', { day, week }: CronState): void {
  // Leaves the choice of the day of month standing.
  if (text === '?' || text === '*') return
  if (text.includes('/')) {
    day.cronEvery = '2'
    Object.assign(week, interval(text))
  } else if (text.includes('#') && !text.includes(',')) {
    // With a comma, as in "2#1,4#1", the text stays a list, since one pair couldn't hold it.
    day.cronEvery = '11'
    ;[week.cronNthDayDay, week.cronNthDayNth] = halves(text, '#')
  } else {
    day.cronEvery = '4'
    week.specificSpecific = text.split(',').filter(Boolean)
  }
}
