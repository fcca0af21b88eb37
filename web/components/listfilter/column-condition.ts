import { shownAs } from '@common/fields/value-kinds'
import { findComparison, type ComparisonChoice } from '@common/condition/comparisons'
import type { Condition } from '@common/condition/parse'
import { printComparison, printCondition, printConstant } from '@common/condition/print'
import { askedOn, dateIn, isTimeAlone, readDate, readTime, unitIn } from '@common/read-date'
import { readNumber } from '@common/read-number'
import { plainText, writtenAlike } from '@common/rounding'
import { today } from '@/kit/today'
import { textOf } from '@/lib/format/text'
import type { Row } from '@/components/host'
import { cellForm } from '@/components/zolvatable/core/cell-form'
import { dateTextOf, endsOf, isClockUnit, shownUnit } from '@/components/zolvatable/core/dates'
import { datePattern } from '@/components/zolvatable/core/settings'
import { choiceAnswer, conditionAnswer, pickedValues } from './choice-condition'
import type { FilterColumn } from './columns'

/** What somebody asks of a column. */
export interface Question {
  column: FilterColumn
  /** Such as "like N'%*%'"; without one the value itself is meant. */
  compare: string
  value: unknown
  /** Drop-downs and references give what is stored; whoever types knows only what cells show. */
  isPicked?: boolean
  /** The host's data sets, which hold the choices of some columns. */
  dataSets?: Row | undefined
}

export type Fault = 'number' | 'date' | 'choice'

/** The comparison with a text as it is stored, a condition in its place, or what the text should have been. */
export type Answer = { text: string } | { condition: Condition } | { fault: Fault }

const equality = "= N'*'"
const equal: ComparisonChoice = { label: '=', template: equality, comparison: '=', pattern: '*' }

const typedText = ({ value }: Question) => textOf(value).trim()

/** The condition that answers a question; `name` is the field as the server reads it. */
export function askedText(name: string, question: Question): string {
  const answer = answerTo(question)
  // Scripts know simple conditions as their templates write them.
  if (!('condition' in answer)) {
    const text = 'text' in answer ? answer.text : typedText(question)
    return `${name} ${printComparison(question.compare || equality, text)}`
  }
  const { condition } = answer
  const text = printCondition(condition, { field: () => name, constant: printConstant })
  return condition.kind === 'or' || condition.kind === 'and' ? `(${text})` : text
}

/** The first or the last value of a range, as its column stores it. */
export function boundText(question: Omit<Question, 'compare'>, end: '>=' | '<='): string {
  const answer = answerTo({ ...question, compare: `${end}'*'` })
  return 'text' in answer ? answer.text : textOf(question.value).trim()
}

/** What a value should have been with which its column can't be compared. */
export function faultOf(question: Question): Fault | undefined {
  const answer = answerTo(question)
  return 'fault' in answer ? answer.fault : undefined
}

function answerTo(question: Question): Answer {
  const { column, compare, value, dataSets } = question
  const text = typedText(question)
  if (!text) return { text }
  const comparison = findComparison(compare) ?? equal
  const { kind } = cellForm(column, undefined, dataSets)
  if (kind === 'text' || kind === 'choice' || pickedValues(question).length)
    return choiceAnswer(text, comparison, question)
  const isPart = comparison.comparison === 'like'
  if (kind !== 'number') {
    if (isPart) return shownPart(datePartAnswer(text, column), comparison, column)
    if (isTimeAlone(text)) return timeAnswer(text, comparison, column)
    const pattern = datePattern(column)
    const date =
      typeof value === 'string' ? readDate(text, pattern, askedOn(text, pattern, today())) : dateIn(value)
    return dateAnswer(text, date, comparison, column)
  }
  const number = isPart || Number.isFinite(Number(text)) ? text : readNumber(text)
  if (number === undefined) return { fault: 'number' }
  const { roundedTo } = column
  if (isPart || roundedTo === undefined) return { text: String(number) }
  return spanAnswer(writtenAlike(Number(number), roundedTo).map(plainText), comparison, column)
}

/** A text stands for all values from the first to the last that it can mean. */
function spanAnswer(
  [from = '', to = '']: string[],
  comparison: ComparisonChoice,
  { field }: FilterColumn,
): Answer {
  const sign = comparison.comparison
  if (from === to || sign === '<' || sign === '>=') return { text: from }
  if (sign === '>' || sign === '<=') return { text: to }
  return conditionAnswer({ kind: 'between', field, from, to }, comparison)
}

type ReadDate = ReturnType<typeof dateIn>

/** A day without a time is sent as it is, and stands for all its times. */
function dateAnswer(
  text: string,
  date: ReadDate,
  comparison: ComparisonChoice,
  column: FilterColumn,
): Answer {
  if (date === undefined) return { fault: 'date' }
  const ends = endsOf(date, shownUnit(unitIn(text, datePattern(column)), column))
  return ends[0] ? spanAnswer(ends, comparison, column) : { fault: 'date' }
}

/** A time without a day is that of any day, and comes neither before nor after others, unless the column has no days. */
function timeAnswer(text: string, comparison: ComparisonChoice, column: FilterColumn): Answer {
  const time = readTime(text)
  const unit = shownUnit(unitIn(text), column)
  const isOrder = /[<>]/.test(comparison.comparison)
  if (!time || !isClockUnit(unit) || (isOrder && !column.hasTimes)) return { fault: 'date' }
  const clock = time.slice(0, storedEnds[unit] - storedEnds.day - 1)
  const ends = ['00:00:00', '23:59:59'].map((end) => clock + end.slice(clock.length))
  if (column.hasTimes) return spanAnswer(ends, comparison, column)
  const value = `% ${clock}%`
  return conditionAnswer({ kind: 'compare', field: column.field, comparison: 'like', value }, comparison)
}

/** Where a column of moments ends with the minutes, the stored seconds answer to nothing: a ":" follows on what is shown. */
function shownPart(part: Answer, comparison: ComparisonChoice, column: FilterColumn): Answer {
  const endsWithMinutes =
    (shownAs(column) === 'datetime' || column.hasTimes) && shownUnit('second', column) === 'minute'
  if (!endsWithMinutes || !('text' in part) || !/^[-\d: ]+$/.test(part.text)) return part
  const isEnd = comparison.pattern.endsWith('*')
  // Another one goes before the minutes.
  const shown = isEnd && !part.text.includes(':') ? `:%${part.text}` : part.text
  const value = `${comparison.pattern.replace('*', shown)}:%`
  return conditionAnswer({ kind: 'compare', field: column.field, comparison: 'like', value }, comparison)
}

const storedPattern = 'YYYY-MM-DD HH:mm:ss'
/** How much of a stored date names a time of each length. */
const storedEnds = { year: 4, month: 7, day: 10, hour: 13, minute: 16, second: 19 }

/** A date is looked for as it is stored, however it was written. What names no year may be part of a stored one. */
function datePartAnswer(text: string, column: FilterColumn): Answer {
  const digits = text.replace(/\d/g, '0').replaceAll('/', '-')
  const isStoredPart = storedPattern.replace(/\w/g, '0').includes(digits)
  if (!/\d{4}/.test(text) && isStoredPart) return { text }
  const date = readDate(text, datePattern(column))
  if (date === undefined) return isStoredPart ? { text } : { fault: 'date' }
  const unit = shownUnit(unitIn(text, datePattern(column)), column)
  if (unit === 'week') return dateAnswer(text, date, equal, column)
  const hasYear = /\d{4}|\d\D+\d+\D+\d/.test(text)
  const start = isTimeAlone(text)
    ? storedEnds.day + Number(column.hasTimes ?? false)
    : hasYear
      ? 0
      : storedEnds.year
  // "-05" alone may be a day.
  const end = unit === 'month' && !hasYear ? storedEnds.month + 1 : storedEnds[unit]
  const pattern = storedPattern.slice(start, end)
  return { text: (pattern && dateTextOf(date, pattern)) || text }
}
