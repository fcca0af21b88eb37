import { isBlank } from '@common/blank'
import { readNumber } from '@common/read-number'
import { readDate, readTime, type DateKind } from '@common/read-date'
import { getDate, getDateTime } from './format/dates'
import { formatNumber } from './format/numbers'
import { textOf } from './format/text'

/** What a field takes, as its design says: a column's cells and the boxes of a form alike. */
export interface ValueForm {
  kind: 'text' | 'number' | 'choice' | 'time' | DateKind
  /** Of dates: the order in which their numbers are written. */
  pattern?: string
  /** Of numbers: the decimals, as many as there are without it, and the bounds. */
  digits?: number | undefined
  min?: unknown
  max?: unknown
  /** The most letters of a text. */
  length?: number | undefined
  /** What may be chosen. As long as there is nothing, whatever comes may stay. */
  choices?: readonly { value: unknown; label: unknown }[]
  /** The user may add to the choices. */
  takesOthers?: boolean
  /** Values come as others show them: "¥3.50", "12 kg". */
  hasUnits?: boolean
}

/** What a field keeps of an entered value. */
export interface ReadValue {
  value: unknown
  /** It was no number or date, no choice, or had to be brought within the field's limits. */
  fault?: 'unread' | 'unknown' | 'limited'
}

/** Reads an entered value as its field means it, and holds it to the field's limits. */
export function readValue(entered: unknown, form: ValueForm): ReadValue {
  if (form.kind === 'number') return numberIn(entered, form)
  if (isBlank(entered)) return { value: entered }
  if (form.kind === 'choice') return choiceIn(entered, form)
  if (form.kind === 'text') return textIn(entered, form)
  const date = dateIn(textOf(entered), form)
  return date ? { value: storedDate(date, form) } : { value: '', fault: 'unread' }
}

function numberIn(entered: unknown, { digits, min, max, hasUnits }: ValueForm): ReadValue {
  if (!textOf(entered).trim()) return { value: null }
  const number = readNumber(entered) ?? (hasUnits ? readNumber(withoutUnit(textOf(entered))) : undefined)
  if (number === undefined) return { value: null, fault: 'unread' }
  const rounded = digits === undefined ? number : (formatNumber(number, digits) ?? number)
  const value = Math.max(bound(min, -Infinity), Math.min(rounded, bound(max, Infinity)))
  return value === rounded ? { value } : { value, fault: 'limited' }
}

const bound = (limit: unknown, none: number) =>
  isBlank(limit) || Number.isNaN(Number(limit)) ? none : Number(limit)

/** A unit that multiplies can't be left out. */
function withoutUnit(text: string): string {
  return text.replace(/^\s*([+-]?)[¥￥$€£]/, '$1').replace(/(\d)[^\d百千万亿%％‰]+$/, '$1')
}

function textIn(entered: unknown, { length }: ValueForm): ReadValue {
  const text = textOf(entered)
  return length && text.length > length
    ? { value: text.slice(0, length), fault: 'limited' }
    : { value: entered }
}

/** Values come before the texts that they are shown by. */
function choiceIn(entered: unknown, { choices = [], takesOthers }: ValueForm): ReadValue {
  const text = textOf(entered).trim()
  const choice =
    choices.find(({ value }) => textOf(value) === text) ?? choices.find(({ label }) => textOf(label) === text)
  if (choice) return { value: choice.value }
  return takesOthers || !choices.length ? { value: entered } : { value: '', fault: 'unknown' }
}

export function storedDate(date: Date, { kind }: Pick<ValueForm, 'kind'>): string {
  return kind === 'datetime' || kind === 'time' ? getDateTime(date) : getDate(date)
}

/** A time of day is one of today. */
function dateIn(text: string, { kind, pattern }: ValueForm): Date | undefined {
  const time = kind === 'time' ? readTime(text) : undefined
  return readDate(time ?? text, pattern)
}
