import { isBlank } from '@common/blank'
import { choiceFinder, type FindChoice } from '@common/choice-finder'
import { withinBounds } from '@common/input-limits'
import { readNumber } from '@common/read-number'
import {
  dateIn,
  isTimeAlone,
  isTwoDates,
  keptDay,
  namesTime,
  orderFinder,
  readDate,
  readTime,
  readYearFirst,
  writtenOn,
  type DateKind,
} from '@common/read-date'
import type { TextForm } from '@common/text-forms'
import { joinedValues, knownCodes, valuesIn, type KnownCodes } from '@common/values-in'
import { datePattern } from '@/kit/design-values'
import { today } from '@/kit/today'
import { formatDate, getDate, getDateTime } from './format/dates'
import { formatNumber } from './format/numbers'
import { textOf } from './format/text'
import { knownOf } from './identity'
import { isChinese } from './translation'

export interface Choice {
  value: unknown
  label: unknown
}

/** What a field takes, as its design says: a column's cells and the boxes of a form alike. */
export interface ValueForm {
  kind: 'text' | 'number' | 'choice' | 'time' | DateKind
  /** Of dates: the order in which their numbers are written. */
  pattern?: string | undefined
  /** From which day one of their texts is read, if that isn't today. */
  writtenOn?: (text: string) => Date | undefined
  /** Of numbers: the decimals, as many as there are without it, and the bounds. */
  digits?: number | undefined
  min?: unknown
  max?: unknown
  /** The most letters of a text. */
  length?: number | undefined
  /** The one form in which a text is kept. */
  textForm?: TextForm | undefined
  /** What may be chosen. As long as there is nothing, whatever comes may stay. */
  choices?: readonly Choice[] | undefined
  /** The value comes as it was shown: the text of a choice may be the value of another. */
  isShown?: boolean | undefined
  /** The user may add to the choices. */
  takesOthers?: boolean | undefined
  /** Several may be chosen. They are stored with commas between them. */
  isSeveral?: boolean | undefined
}

/** What a field keeps of an entered value. */
export interface ReadValue {
  value: unknown
  /** It was no number, date or text of the field's form, no choice, had to be brought within the field's limits, or had more decimals than it. */
  fault?: 'unread' | 'unknown' | 'limited' | 'rounded'
}

/**
 * Reads an entered value as its field means it, and holds it to the field's limits. `corrected` is the value from before:
 * whoever corrects a text that is too long may shorten it letter by letter, and a time alone belongs to its day.
 */
export function readValue(entered: unknown, form: ValueForm, corrected?: unknown): ReadValue {
  if (form.length && textOf(entered).length < textOf(corrected).length)
    return readValue(entered, { ...form, length: undefined })
  if (form.kind === 'number') return numberIn(entered, form)
  if (isBlank(entered)) return { value: entered }
  if (form.kind === 'choice') return choiceIn(entered, form)
  if (form.kind === 'text') return textIn(entered, form)
  const date = enteredDate(textOf(entered), form, corrected)
  return date ? { value: storedDate(date, { kind: form.kind }) } : { value: '', fault: 'unread' }
}

/**
 * The same for several values that were picked. Those that the field had before stay as they are, whatever may be chosen
 * now.
 */
export function readPicked(picked: readonly unknown[], held: unknown, form: ValueForm): ReadValue {
  const { codes } = finderOf(form.choices ?? [])
  const before = valuesIn(textOf(held), codes)
  const isHeld = (value: unknown) => before.includes(textOf(value))
  const isChoice = (value: unknown) => form.choices?.some((choice) => choice.value === value)
  const read = picked.map((value) => (isHeld(value) ? { value } : readValue(value, form)))
  const refused = read.find(({ fault }) => fault)
  if (refused) return refused
  // Several may be typed at once: "red, green".
  const values = read.flatMap(({ value }) =>
    isHeld(value) || isChoice(value)
      ? textOf(value)
      : textOf(value)
          .split(',')
          .map((part) => part.trim()),
  )
  return { value: joinedValues([...new Set(values)], codes) }
}

function numberIn(entered: unknown, { digits, min, max }: ValueForm): ReadValue {
  if (!textOf(entered).trim()) return { value: null }
  const number = readNumber(entered, digits)
  if (number === undefined) return { value: null, fault: 'unread' }
  const rounded = digits === undefined ? number : (formatNumber(number, digits) ?? number)
  const value = withinBounds(rounded, { min, max })
  if (value !== rounded) return { value, fault: 'limited' }
  // Whoever computes a number expects to see it rounded, whoever types one does not.
  return typeof entered === 'string' && rounded !== number ? { value, fault: 'rounded' } : { value }
}

function textIn(entered: unknown, { length, textForm }: ValueForm): ReadValue {
  const text = textOf(entered)
  if (textForm) {
    const value = text.trim() && textForm.read(text)
    return value === undefined ? { value: '', fault: 'unread' } : { value }
  }
  return length && text.length > length
    ? { value: text.slice(0, length).replace(/[\uD800-\uDBFF]$/, ''), fault: 'limited' }
    : { value: entered }
}

function choiceIn(entered: unknown, form: ValueForm): ReadValue {
  const { choices = [], takesOthers } = form
  const finder = finderOf(choices)
  const choiceOf = (name: string) => finder.find(name, form.isShown)
  const text = textOf(entered).trim()
  const choice = choiceOf(text)
  if (choice) return { value: choice.value }
  if (form.isSeveral) return severalIn(partsIn(text, finder.withCommas), form, finder)
  if (!takesOthers && choices.length) return { value: '', fault: 'unknown' }
  const parts = text.split(/[,，、]/).map((part) => choiceOf(part.trim()))
  return parts.includes(undefined)
    ? textIn(entered, form)
    : { value: parts.map((part) => textOf(part?.value)).join(',') }
}

/** What people put between names. */
export const commas = /[,，、;；]/
const atEnd = /^\s*(?:[,，、;；]|$)/

/** The texts between commas. Some names hold commas themselves, as "Acme, Inc." does. */
function partsIn(text: string, withCommas: readonly string[]): string[] {
  if (!withCommas.length) return text.split(commas).map((part) => part.trim())
  const parts: string[] = []
  for (let rest = text; rest;) {
    const isNext = (name: string) => rest.startsWith(name) && atEnd.test(rest.slice(name.length))
    const part = withCommas.find(isNext) ?? rest.split(commas, 1)[0] ?? ''
    parts.push(part.trim())
    rest = rest.slice(part.length).replace(atEnd, '').trimStart()
  }
  return parts
}

/** People join names by commas or blanks, and a name may hold a blank itself, be it a new one. */
function severalIn(
  parts: readonly string[],
  { choices = [], takesOthers, isShown }: ValueForm,
  { codes, find }: Finders,
): ReadValue {
  const choiceOf = (name: string) => find(name, isShown)
  const namesIn = (part: string) => {
    const words = part.split(/\s+/)
    return choiceOf(part) || !words.every(choiceOf) ? part : words
  }
  const names = parts.flatMap(namesIn).filter(Boolean)
  const isKnown = takesOthers || !choices.length || names.every(choiceOf)
  const values = names.map((name) => textOf(choiceOf(name)?.value ?? name))
  return isKnown ? { value: joinedValues([...new Set(values)], codes) } : { value: '', fault: 'unknown' }
}

interface Finders {
  find: FindChoice<Choice>
  /** The values and texts that hold a comma, the longest first. */
  withCommas: readonly string[]
  codes: KnownCodes
}

const finderOf = knownOf((choices: readonly Choice[]): Finders => {
  const codeOf = ({ value }: Choice) => textOf(value)
  const namesOf = ({ label }: Choice) => [textOf(label)]
  return {
    find: choiceFinder(choices, { codeOf, namesOf }),
    withCommas: choices
      .flatMap((choice) => [codeOf(choice), textOf(choice.label).trim()])
      .filter((name) => commas.test(name))
      .sort((one, other) => other.length - one.length),
    codes: knownCodes(choices.map(codeOf)),
  }
})

/** A date as a field of this kind holds it. */
export const storedDate = (date: Date, { kind }: { kind: DateKind | 'time' }): string =>
  kind === 'datetime' || kind === 'time' ? getDateTime(date) : getDate(keptDay(date, kind))

function enteredDate(text: string, form: ValueForm, corrected: unknown): Date | undefined {
  const { kind, pattern } = form
  const hasTime = kind === 'datetime' || kind === 'time'
  if (!hasTime && isTimeAlone(text)) return undefined
  const time = kind === 'time' ? readTime(text) : undefined
  return readTyped(time ?? text, pattern, corrected, form.writtenOn?.(text))
}

/**
 * A date as it is typed into a field. What the field doesn't show stays as it was: the day of a time alone, the year of
 * "12-31", the time of a day.
 */
export function readTyped(
  text: string,
  pattern: string | undefined,
  held: unknown,
  now = writtenOn(text, pattern, today()),
): Date | undefined {
  const before = readDate(textOf(held))
  const shows = (mark: RegExp) => pattern === undefined || mark.test(pattern)
  const date = readDate(text, pattern, (isTimeAlone(text) || !shows(/y/i) ? before : undefined) ?? now)
  if (date && before && !shows(/[Hhms]/) && !namesTime(text))
    date.setHours(before.getHours(), before.getMinutes(), before.getSeconds())
  return date ?? (isTwoDates(text) && isChinese() ? readYearFirst(text) : undefined)
}

/** A stored date as its field writes it; what is none stays as it is. */
export const dateInField = (value: unknown, pattern: string): string =>
  formatDate(dateIn(value), datePattern(pattern)) ?? textOf(value)

/** The date that a field shows while `typed` is being written into it: the one that it holds, until another can be read. */
export const dateShown = (
  typed: string | undefined,
  { pattern, writtenOn }: Pick<ValueForm, 'pattern' | 'writtenOn'>,
  held: unknown,
) => (typed ? readTyped(typed, pattern, held, writtenOn?.(typed)) : undefined) ?? readDate(textOf(held))

/** The form for values that come from one column: its dates tell together in which order they are written. */
export function formOfColumn(form: ValueForm, entered: readonly unknown[]): ValueForm {
  if (form.kind !== 'date' && form.kind !== 'datetime') return form
  const order = orderFinder(today())
  for (const value of entered) if (typeof value === 'string') order.see(value)
  return { ...form, pattern: order.pattern() ?? form.pattern, writtenOn: order.writtenOn }
}
