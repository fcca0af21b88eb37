import { findComparison, type ComparisonChoice } from '@common/condition/comparisons'
import type { Condition } from '@common/condition/parse'
import { printComparison, printCondition, printConstant } from '@common/condition/print'
import { isTimeAlone, namesTime, readDate, readTime } from '@common/read-date'
import { readNumber } from '@common/read-number'
import { textOf } from '@/lib/format/text'
import type { Row } from '@/components/host'
import { cellForm } from '@/components/zolvatable/core/cell-form'
import { dateIn, dateTextOf } from '@/components/zolvatable/core/dates'
import { datePattern } from '@/components/zolvatable/core/settings'
import { choiceAnswer, pickedValues } from './asked-choices'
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

type Fault = 'number' | 'date' | 'choice'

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

/** A bound of a range, as its column stores it. */
export function boundText(question: Omit<Question, 'compare'>): string {
  const answer = answerTo({ ...question, compare: ">='*'" })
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
    if (!isPart && isTimeAlone(text)) return timeAnswer(text, comparison, column)
    const date = typeof value === 'string' ? readDate(text, datePattern(column)) : dateIn(value)
    return isPart ? { text: datePart(text, date, column) } : dateAnswer(text, date, column)
  }
  const number = isPart || Number.isFinite(Number(text)) ? text : readNumber(text)
  return number === undefined ? { fault: 'number' } : { text: String(number) }
}

type ReadDate = ReturnType<typeof dateIn>

/** A day without a time stands for all its times. */
function dateAnswer(text: string, date: ReadDate, { viewtype }: FilterColumn): Answer {
  const hasTime = viewtype !== 'date' && namesTime(text)
  const stored = dateTextOf(date, hasTime ? 'YYYY/MM/DD HH:mm:ss' : 'YYYY/MM/DD')
  return stored ? { text: stored } : { fault: 'date' }
}

/** A time without a day is that of any day, and comes neither before nor after others. */
function timeAnswer(
  text: string,
  { comparison }: ComparisonChoice,
  { field, viewtype }: FilterColumn,
): Answer {
  const time = readTime(text)
  if (!time || viewtype === 'date' || /[<>]/.test(comparison)) return { fault: 'date' }
  const hasSeconds = (text.match(/\d+/g) ?? []).length > 2
  const value = `% ${hasSeconds ? time : time.slice(0, 5)}%`
  const part: Condition = { kind: 'compare', field, comparison: 'like', value }
  return { condition: comparison === '!=' ? { kind: 'not', part } : part }
}

/** What a cell shows as a whole is looked for as it is stored, part of it as it was typed. */
function datePart(text: string, date: ReadDate, column: FilterColumn): string {
  const shown = datePattern(column)
  const isWhole = ['Y', 'M', 'D'].every((part) => shown.includes(part)) && dateTextOf(date, shown) === text
  const [clock = ''] = / H.*/.exec(shown) ?? []
  return (isWhole && dateTextOf(date, `YYYY-MM-DD${clock}`)) || text
}
