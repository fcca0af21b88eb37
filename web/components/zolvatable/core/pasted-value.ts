import { isBlank } from '@common/blank'
import { isOn, type GridColumn } from '@common/design'
import { readNumber } from '@common/read-number'
import { getDate, getDateTime } from '@/lib/format/dates'
import { fixedText, formatNumber } from '@/lib/format/numbers'
import type { Row } from '@/components/host/host'
import { choicesOf, dateOf } from '../edit/cell-value'
import { editorOptions, isLabel } from './cell-text'
import { textOf } from '@/lib/format/text'
import { patternDigits } from './settings'

/** What a cell stores for a value from outside: the empty text for what its column can't hold. */
export function pastedValue(value: unknown, column: GridColumn, precision?: number, dataSets?: Row): unknown {
  const converted = storedForm(value, column, precision)
  return column.edittype === 'select' && !isChoice(converted, column, dataSets) ? '' : converted
}

/** Numbers, dates and ticks as their columns store them. `precision` is what a typed number is rounded to. */
export function storedForm(value: unknown, column: GridColumn, precision?: number): unknown {
  const { edittype = '', viewtype, viewformatter } = column
  if (edittype === 'checkbox') {
    const { truelabel, falselabel } = editorOptions(column)
    const text = textOf(value).trim()
    const said = /^true$/i.test(text) ? truelabel : /^false$/i.test(text) ? falselabel : undefined
    return [truelabel, falselabel].find((label) => isLabel(text, label)) ?? said ?? value
  }
  if (viewtype === 'number') return storedNumber(value, viewformatter, precision)
  const kind = ['date', 'datetime', 'time'].includes(edittype) ? edittype : viewtype
  if (kind === 'date') return getDate(pastedDate(value))
  return kind === 'time' || kind === 'datetime' ? getDateTime(pastedDate(value)) : value
}

function storedNumber(value: unknown, pattern: unknown, precision?: number): unknown {
  if (isBlank(pattern)) {
    const number = readNumber(value)
    return (precision === undefined ? number : formatNumber(number, precision)) ?? value
  }
  const number = readNumber(withoutUnit(textOf(value)))
  return number === undefined ? '' : fixedText(number, Math.max(patternDigits(pattern), precision ?? 0))
}

/** Spreadsheets copy amounts as they show them: "-¥3.50", "12 kg". A unit that multiplies can't be left out. */
function withoutUnit(text: string): string {
  return text.replace(/^\s*([+-]?)[¥￥$€£]/, '$1').replace(/(\d)[^\d百千万亿]+$/, '$1')
}

/** "20260504", "2026年5月4日9时30分" and "下午 3：05" in forms that browsers read. */
function plainDateText(text: string): string {
  return text
    .replaceAll('：', ':')
    .replace(/^([1-9]\d{3})(\d\d)(\d\d)$/, '$1/$2/$3')
    .replace(/^(\d+)年(\d+)月(\d+)日\s*/, '$1/$2/$3 ')
    .replace(/(\d+)[时点](\d+)分(?:(\d+)秒)?$/, (_match, hour: string, minute: string, second?: string) =>
      [hour, minute.padStart(2, '0'), second ?? '00'].join(':'),
    )
    .replace(/上午\s*([\d:]+)$/, '$1 AM')
    .replace(/下午\s*([\d:]+)$/, '$1 PM')
}

/** Browsers find a date in nearly any text: in "abc 1" a day of 2001, in "2026/02/30" one in March. */
function pastedDate(value: unknown): Date | undefined {
  const text = plainDateText(textOf(value).trim())
  const date = /\b\d{4}[/.-]\d|\d\D+\d{4}\b|\d\/\d+\/\d|\d:\d/.test(text) ? dateOf(text) : undefined
  const [, day] = /^\s*\d{4}[/.-]\d+[/.-](\d+)(?!\S)/.exec(text) ?? []
  return day && Number(day) !== date?.getDate() ? undefined : date
}

/** Choices that are not there yet, or that the user may add to, rule nothing out. */
function isChoice(value: unknown, column: GridColumn, dataSets?: Row): boolean {
  const choices = choicesOf(column, dataSets)
  if (!choices.length || isOn(editorOptions(column).bcreate)) return true
  return choices.some((choice) => textOf(choice.value) === textOf(value))
}
