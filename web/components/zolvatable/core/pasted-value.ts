import { isBlank } from '@common/blank'
import { isOn, type GridColumn } from '@common/design'
import { readNumber } from '@common/read-number'
import { fixedText, formatNumber } from '@/lib/format/numbers'
import type { Row } from '@/components/host/host'
import { choicesOf, dateFormOf, defaultDateForms, typedDate } from '../edit/cell-value'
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
  // Columns that only show times hold the day too.
  const form = dateFormOf(column) ?? defaultDateForms[viewtype === 'time' ? 'datetime' : textOf(viewtype)]
  return form ? (typedDate(textOf(value), form) ?? '') : value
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

/** Choices that are not there yet, or that the user may add to, rule nothing out. */
function isChoice(value: unknown, column: GridColumn, dataSets?: Row): boolean {
  const choices = choicesOf(column, dataSets)
  if (!choices.length || isOn(editorOptions(column).bcreate)) return true
  return choices.some((choice) => textOf(choice.value) === textOf(value))
}
