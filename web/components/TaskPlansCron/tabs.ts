/*
 * Describes a form for a cron state as plain data: tabs hold rows, and rows hold the inputs or
 * tick lists that belong to them. Each part names a `field` and a `member`, and `recordOf` finds
 * the object in the state where that member lives. The small builders below fix the member names
 * and limits, and `cronTabs` puts them together. Nothing here reads or changes a state by itself.
 */
import { weekdayNames, type CronState } from '@common/cron/state'

type Field = 'second' | 'minute' | 'hour' | 'day' | 'week' | 'month' | 'year'

/** A value of the schedule. */
interface Part {
  /**
   * It can differ from the field of the tab: in the tab "周", whose field is `day`, the row with
   * code 11 has its parts in `week`.
   */
  field: Field
  member: string
}

/** It takes whole numbers. */
export interface NumberPart extends Part {
  low: number
  /** The start of a range goes up to its end, and up to this while there is none. */
  high: number
}

export interface Choice {
  /**
   * Numbers, except for the ticked weekdays, which take their values from `weekdayNames`.
   */
  value: number | string
  label: string
}

export interface ListPart extends Part {
  choices: Choice[]
}

/** One choice of a tab: a sentence with inputs in it, or one with values to tick below it. */
export interface Row {
  /**
   * Unique among all rows whose tabs share a `field`, not just within one tab. "周" uses 2, 4, 7,
   * 8, 10 and 11, so "天" has to keep to others.
   */
  code: string
  /**
   * `{0}` and `{1}` are indexes into `inputs`, so both must change together.
   */
  text: string
  /** In the places of the text. */
  inputs?: (NumberPart | ListPart)[]
  ticks?: ListPart
}

export interface Tab {
  key: string
  name: string
  /** It holds the code of the chosen row. The tabs "周" and "天" are one choice. */
  field: Exclude<Field, 'week'>
  rows: Row[]
}

/**
 * Gives the state's own object, not a copy, so what is written to it lands in the state. The cast
 * drops type checks: a misspelt `member` goes unnoticed by the compiler.
 */
export const recordOf = (state: CronState, { field }: Part) =>
  state[field] as unknown as Record<string, unknown>

const number = (field: Field, member: string, low: number, high: number): NumberPart => ({
  field,
  member,
  low,
  high,
})
/**
 * Steps begin at 1, which leaves out a step of 0.
 */
const step = (field: Field, high: number) => number(field, 'incrementIncrement', 1, high)
const start = (field: Field, low: number, high: number) => number(field, 'rangeStart', low, high)
const end = (field: Field, low: number, high: number) => number(field, 'rangeEnd', low, high)

/**
 * Both ends are included: 1 and 12 give a length of 12 - 1 + 1 = 12, with values from 1 + 0 to 1 +
 * 11.
 */
const numbers = (low: number, high: number): Choice[] =>
  Array.from({ length: high - low + 1 }, (_, place) => ({ value: low + place, label: String(low + place) }))
const ticks = (field: Field, choices: Choice[]): ListPart => ({ field, member: 'specificSpecific', choices })

/**
 * Sunday has to stay first, because the place in this list is used both as an offset and as an
 * index.
 */
const weekdays = ['星期天', '星期一', '星期二', '星期三', '星期四', '星期五', '星期六']
/**
 * `sunday` is the number that Sunday has in this member, and the other days count on from it.
 * Tuesday, at place 2, is 2 where Sunday is 0, and 3 where Sunday is 1.
 */
const weekday = (field: Field, member: string, sunday: number): ListPart => ({
  field,
  member,
  choices: weekdays.map((label, place) => ({ value: sunday + place, label })),
})
/**
 * Names and labels are matched by place alone, so `weekdayNames` must begin with Sunday too.
 */
const namedWeekdays = weekdays.map((label, place) => ({ value: weekdayNames[place] ?? '', label }))

/**
 * `thisYear` only sets the years to tick: 2024 offers 2024 to 2033. The limits of the year range
 * are fixed numbers and don't move with it.
 */
export const cronTabs = (thisYear: number): Tab[] => [
  {
    key: 'yea',
    name: '年',
    field: 'year',
    rows: [
      { code: '1', text: '每一年' },
      { code: '2', text: '每隔{0}', inputs: [step('year', 99)] },
      { code: '4', text: '从{0}到{1}', inputs: [start('year', 2020, 2023), end('year', 2022, 2222)] },
      {
        code: '3',
        text: '具体年份(可多选,不选则为每一年)',
        ticks: ticks('year', numbers(thisYear, thisYear + 9)),
      },
    ],
  },
  {
    key: 'mon',
    name: '月',
    field: 'month',
    rows: [
      { code: '1', text: '每一月' },
      { code: '2', text: '每隔{0}', inputs: [step('month', 12)] },
      { code: '4', text: '从{0}到{1}', inputs: [start('month', 1, 12), end('month', 1, 12)] },
      { code: '3', text: '具体月数(可多选,不选则为每一月)', ticks: ticks('month', numbers(1, 12)) },
    ],
  },
  {
    key: 'wek',
    name: '周',
    field: 'day',
    rows: [
      { code: '2', text: '每隔{0}周执行', inputs: [step('week', 7)] },
      { code: '7', text: '在这个月的最后一个工作日' },
      { code: '8', text: '在这个月的最后一个{0}', inputs: [weekday('day', 'cronLastSpecificDomDay', 0)] },
      {
        code: '10',
        text: '最近的工作日（周一至周五）至本月{0}日',
        inputs: [number('day', 'cronDaysNearestWeekday', 1, 31)],
      },
      {
        code: '11',
        text: '在这个月的第{0}个{1}',
        inputs: [number('week', 'cronNthDayNth', 1, 5), weekday('week', 'cronNthDayDay', 1)],
      },
      { code: '4', text: '具体星期几(可多选,不选则为每一周)', ticks: ticks('week', namedWeekdays) },
    ],
  },
  {
    key: 'day',
    name: '天',
    field: 'day',
    rows: [
      { code: '1', text: '每一天' },
      { code: '3', text: '每隔{0}天执行', inputs: [step('day', 31)] },
      { code: '6', text: '在这个月的最后一天' },
      { code: '9', text: '{0}在本月底前', inputs: [number('day', 'cronDaysBeforeEomMinus', 1, 31)] },
      { code: '5', text: '具体天数(可多选,不选则为每一天)', ticks: ticks('day', numbers(1, 31)) },
    ],
  },
  {
    key: 'hou',
    name: '时',
    field: 'hour',
    rows: [
      { code: '1', text: '每一小时' },
      { code: '2', text: '每隔{0}小时执行', inputs: [step('hour', 23)] },
      { code: '4', text: '周期从{0}到{1}小时', inputs: [start('hour', 0, 0), end('hour', 0, 23)] },
      { code: '3', text: '具体小时数(可多选,不选则为每一小时)', ticks: ticks('hour', numbers(0, 23)) },
    ],
  },
  {
    key: 'miu',
    name: '分',
    field: 'minute',
    rows: [
      { code: '1', text: '每一分钟' },
      { code: '2', text: '每隔{0}分执行', inputs: [step('minute', 60)] },
      { code: '4', text: '周期从{0}到{1}分', inputs: [start('minute', 0, 0), end('minute', 1, 59)] },
      { code: '3', text: '具体分钟数(可多选,不选则为每一分钟)', ticks: ticks('minute', numbers(0, 59)) },
    ],
  },
  {
    key: 'sec',
    name: '秒',
    field: 'second',
    rows: [
      { code: '1', text: '每一秒钟' },
      { code: '2', text: '每隔{0}秒执行', inputs: [step('second', 60)] },
      { code: '4', text: '周期从{0}到{1}秒', inputs: [start('second', 0, 0), end('second', 1, 59)] },
      { code: '3', text: '具体秒数(可多选,不选则为每一秒)', ticks: ticks('second', numbers(0, 59)) },
    ],
  },
]
