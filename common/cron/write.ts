/*
 * Joins a schedule into the seven fields of a cron expression, the reverse of reading one. Most
 * fields are written by their own choice, while day of month and day of week both come from the
 * choice in `day`. Fields left empty become "*", or "?" for the day of week.
 */
import type { CronDay, CronField, CronState, CronWeek } from './state'

type Interval = Pick<CronField, 'incrementStart' | 'incrementIncrement'>
const interval = (field: Interval) => `${field.incrementStart}/${field.incrementIncrement}`

/** The cron expression of a schedule. */
export function writeCron({ second, minute, hour, day, week, month, year }: CronState): string {
  // Choice "1" and an unset one have no entry, which gives "*" and "?".
  const [dayOfMonth, dayOfWeek] = dayChoices[day.cronEvery]?.(day, week) ?? []
  const texts = [second, minute, hour].map(textOf)
  // An empty list joins to an empty text, so `||` is needed here where `??` would leave a gap
  // between the spaces.
  return [...texts, dayOfMonth, textOf(month), dayOfWeek || '?', textOf(year)]
    .map((text) => text || '*')
    .join(' ')
}

function textOf(field: CronField): string {
  switch (field.cronEvery) {
    case '2':
      return interval(field)
    case '3':
      return field.specificSpecific.join(',')
    case '4':
      return `${field.rangeStart}-${field.rangeEnd}`
    default:
      return ''
  }
}

/** Day of month and day of week, by the choice that they share. */
const dayChoices: Record<string, (day: CronDay, week: CronWeek) => [dayOfMonth: string, dayOfWeek?: string]> =
  {
    2: (_, week) => ['?', interval(week)],
    3: (day) => [interval(day)],
    4: (_, week) => ['?', week.specificSpecific.join(',')],
    5: (day) => [day.specificSpecific.join(',')],
    6: () => ['L'],
    7: () => ['LW'],
    8: (day) => [`${day.cronLastSpecificDomDay}L`],
    9: (day) => [`L-${day.cronDaysBeforeEomMinus}`],
    10: (day) => [`${day.cronDaysNearestWeekday}W`],
    11: (_, week) => ['?', `${week.cronNthDayDay}#${week.cronNthDayNth}`],
  }
