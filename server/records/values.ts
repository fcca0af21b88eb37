import dayjs from 'dayjs'
import { isCut } from '../../common/cut-text'
import { longestText } from '../../common/input-limits'
import { readZoned } from '../../common/read-date'
import { mostDigits } from '../../common/read-number'
import { storedNumber } from '../../common/rounding'
import { say, typed } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import type { ModelField } from '../company/model'
import { emptyValue } from '../company/tables'
import { checkText, type SqlValue } from '../core/database'
import { readDay, timeOf } from '../core/dates'
import { mostChosen, refuse } from '../core/operation'

/** A value as a client sent it, as its column holds it. */
export function storedValue(field: ModelField, received: unknown): SqlValue {
  const { type, title } = field
  if (received === null || received === undefined || received === '') return emptyValue(type)
  const text = textOf(received)
  switch (type) {
    case 'flag':
      return (
        flags.get(text.toLowerCase()) ??
        refuse(say`“${title}”只能是 1 或 0，不能保存“${typed(shortened(text))}”`)
      )
    case 'number':
    case 'integer':
      return readNumber(text, field)
    case 'date':
      return readDay(localText(text).trim().replace(timeOfDay, '')) ?? refuse(say`“${title}”不是有效的日期`)
    case 'datetime':
      return readTime(localText(text)) ?? refuse(say`“${title}”不是有效的时间`)
    default:
      checkText(text, title)
      checkLength(field, text)
      return text
  }
}

/** Some controls send it with a date. Whatever else stands there may be another date. */
const timeOfDay = /[T ]+\d\d?:\d\d(?::\d\d(?:\.\d+)?)?$/

function checkLength({ title, length = longestText }: ModelField, text: string): void {
  if (text.length > length) refuse(say`“${title}”太长，最多 ${length} 个字`)
  if (isCut(text)) refuse(say`“${title}”只有原文的开头部分，不能保存，请打开原单据复制全文`)
}

/** A value that stays as it is may be longer than is taken today, or a number have more decimals. */
export const changedValue = (field: ModelField, received: unknown, stored: SqlValue | undefined): SqlValue =>
  stored !== undefined && received === stored ? stored : storedValue(field, received)

const flags = new Map([
  ['1', 1],
  ['true', 1],
  ['0', 0],
  ['false', 0],
  ['', 0],
])

function textOf(value: unknown): string {
  if (Array.isArray(value))
    return value.length > mostChosen ? refuse('参数太多') : value.map(textOf).join(',')
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

function readNumber(text: string, { title, type, precision }: ModelField): number {
  const number = text.trim() ? Number(text) : NaN
  if (!Number.isFinite(number)) return refuse(say`“${title}”不是有效的数字`)
  if (Math.abs(number) >= 10 ** mostDigits)
    return refuse(say`“${title}”的数字太大，整数部分最多 ${mostDigits} 位`)
  const stored = storedNumber(number, precision)
  // Whoever enters a fraction would find another number later.
  return type === 'integer' && !Number.isInteger(stored) ? refuse(say`“${title}”必须是整数`) : stored
}

/** Records hold local time, and a moment that names its time zone may lie on another day there. */
function localText(text: string): string {
  const moment = readZoned(text)
  return moment ? timeOf(moment) : text
}

function readTime(text: string): string | undefined {
  const [, day = '', time = '00:00'] = /^([\d/-]+)(?:[T ](\d\d?:\d\d(?::\d\d)?)(?:\.\d+)?)?$/.exec(text) ?? []
  const date = readDay(day)
  const read = dayjs(`${date} ${time}`)
  return date && read.isValid() ? read.format('YYYY-MM-DD HH:mm:ss') : undefined
}

/** A column's value as records hold it on the client: days with "/", and nothing for an empty list. */
export function valueToClient(type: ModelField['type'], stored: SqlValue): SqlValue {
  if (type === 'date' || type === 'datetime') return String(stored ?? '').replaceAll('-', '/')
  return type === 'list' ? stored || null : stored
}
