/**
 * The schedule of a task as its editor holds it. The names are those that hosts store and hand back.
 *
 * Its text, the cron expression, has seven fields: second, minute, hour, day of month, month, day of week, year.
 */
export interface CronState {
  cronArryvalue: string
  /** The tab shown. */
  tabsInx: string
  /** The fields of the text that was read last. */
  exps: { type: string; expression: string | number[] }[]
  second: CronField
  minute: CronField
  hour: CronField
  /** Its choice also says what the day of week is: one of the two decides. */
  day: CronDay
  week: CronWeek
  month: CronField
  year: CronField
  output: Record<string, string>
}

/** Inputs give numbers, a text that is read gives texts. */
export type CronValue = string | number

export interface CronField {
  /** What was chosen: "1" every, "2" interval, "3" list, "4" range. */
  cronEvery: string
  incrementStart: CronValue
  incrementIncrement: CronValue
  rangeStart: CronValue
  rangeEnd: CronValue
  /** In the order in which they were chosen. */
  specificSpecific: CronValue[]
}

export interface CronDay extends CronField {
  /** "6L" is the month's last Saturday, "0L" its last Sunday. */
  cronLastSpecificDomDay: CronValue
  cronDaysBeforeEomMinus: CronValue
  cronDaysNearestWeekday: CronValue
}

export interface CronWeek extends Omit<CronField, 'rangeStart' | 'rangeEnd'> {
  /** "7#1" is the month's first Saturday, "1#1" its first Sunday. */
  cronNthDayDay: CronValue
  cronNthDayNth: CronValue
}

export const weekdayNames = ['SUN', 'MON', 'TUE', 'WED', 'THU', 'FRI', 'SAT']

const types = ['second', 'minute', 'hour', 'day', 'month', 'Week', 'year']

const field = (start = '1'): CronField => ({
  cronEvery: '',
  incrementStart: start,
  incrementIncrement: '1',
  rangeStart: '',
  rangeEnd: '',
  specificSpecific: [],
})

/** Nothing is chosen, which means every second. */
export const newCronState = (): CronState => ({
  cronArryvalue: '',
  tabsInx: 'sec',
  exps: types.map((type) => ({ type, expression: type === 'year' ? [2022, 2025] : '' })),
  second: field(),
  minute: field(),
  hour: field(),
  day: { ...field(), cronLastSpecificDomDay: 1, cronDaysBeforeEomMinus: '', cronDaysNearestWeekday: '' },
  week: {
    cronEvery: '',
    incrementStart: '1',
    incrementIncrement: '1',
    specificSpecific: [],
    cronNthDayDay: 1,
    cronNthDayNth: '1',
  },
  month: field(),
  year: field('2022'),
  output: Object.fromEntries(types.map((type) => [type, ''])),
})
