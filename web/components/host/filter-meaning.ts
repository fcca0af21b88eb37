import { isOn, type ControlDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import type { InputKind } from '@common/fields/input-kinds'
import { readDate, type DateKind } from '@common/read-date'
import { knownCodes, valuesIn } from '@common/values-in'
import type { FilterMeaning } from '@common/wire/filter-values'
import { getDate, getDateTime, getTime } from '@/lib/format/dates'
import { textOf } from '@/lib/format/text'
import { storedDate, type Choice } from '@/lib/read-value'
import { offeredBy, pathsIn } from './record/offered'

type Places = Parameters<typeof offeredBy>[0]
type Meaning = (control: ControlDescriptor, value: string, host: Places) => FilterMeaning

const text: Meaning = () => ({ kind: 'text' })
const whole: Meaning = (_control, value) => ({ kind: 'any', values: [value] })
/** Scripts and addresses also write "a, b". */
function several(control: ControlDescriptor, value: string, host: Places): FilterMeaning {
  const choices = (offeredBy(host, control) ?? []) as readonly Choice[]
  const codes = knownCodes(choices.map((choice) => choice.value))
  const values = valuesIn(value, codes)
  const pieces = values.flatMap((one) => (codes.has(one) ? one : one.split(',')))
  return { kind: 'any', values: [...new Set([...values, ...pieces])].filter(Boolean) }
}
const chosen: Meaning = (control, value, host) =>
  (fieldOf(control).isSeveral ? several : whole)(control, value, host)

/** Each path as records hold it. */
const paths: Meaning = (control, value) =>
  isOn(control.options?.multisel)
    ? { kind: 'any', values: pathsIn(value).map((path) => JSON.stringify(path)) }
    : { kind: 'any', values: [value] }

/** By the input that the value comes from. What somebody writes is looked for inside of longer texts. */
const meanings: Record<InputKind['holds'], Meaning> = {
  text,
  markup: text,
  file: text,
  nothing: text,
  choice: chosen,
  reference: chosen,
  path: paths,
  tick: whole,
  number: whole,
  stars: whole,
  colour: whole,
  date: daysOf,
  datetime: secondsOf,
  time: secondsOf,
}

/** What the value of a filter input stands for, as the server is told. */
export const filterMeaning = (control: ControlDescriptor, value: unknown, host: Places): FilterMeaning =>
  meanings[fieldOf(control).holds ?? 'text'](control, textOf(value), host)

/** A filter's value as it is asked for. Portal pages keep a time of day as a date. */
export function askedValue(value: unknown, input?: ControlDescriptor): unknown {
  if (!(value instanceof Date)) return value
  return input && fieldOf(input).holds === 'time'
    ? getTime(value)
    : getDateTime(value).replace(' 00:00:00', '')
}

/** People read no seconds: a minute holds all of its own, and a day without a time all its times. */
function secondsOf(_control: ControlDescriptor, value: string): FilterMeaning {
  if (!/\d:\d\d:00$/.test(value)) return { kind: 'text' }
  return { kind: 'days', from: value, to: value.replace(/ 00:00:00$/, ' 23:59:00').replace(/00$/, '59') }
}

/** From the first day of each period to the first one after it, in years, months and days. */
const lengths: Partial<Record<DateKind, [number, number, number]>> = {
  year: [1, 0, 0],
  month: [0, 1, 0],
  week: [0, 0, 7],
  date: [0, 0, 1],
}

function daysOf(control: ControlDescriptor, value: string): FilterMeaning {
  const kind = fieldOf(control).dateKind
  const day = readDate(value)
  // Openers and scripts write any day of the period.
  const first = day && readDate(storedDate(day, { kind }))
  const length = lengths[kind]
  if (!first || !length) return { kind: 'text' }
  const [years, months, days] = length
  const last = new Date(first.getFullYear() + years, first.getMonth() + months, first.getDate() + days - 1)
  return { kind: 'days', from: getDate(first), to: getDate(last) }
}
