import { isBlank } from '@common/blank'
import { isOn, type GridColumn } from '@common/design'
import { valuesIn } from '@common/values-in'
import { formatMoney, formatNumber, shownNumber } from '@/lib/format/numbers'
import { getStr, textOf } from '@/lib/format/text'
import { codeNames, editorNames, editorOptions, type NamedValue } from '@/components/host/column-names'
import type { Row } from '@/components/host/host'
import { dateTextOf } from './dates'
import { datePattern, patternDigits } from './settings'

export { editorOptions, type EditorOptions } from '@/components/host/column-names'

/** What a cell shows for its value: design texts may hold markup, the value itself comes back as it is. */
export type CellText = (value: unknown) => unknown

/** Whether a check box's value is this label. Servers answer "1" with the number, and spreadsheets say TRUE for it. */
export function isLabel(value: unknown, label: unknown): boolean {
  const plain = (one: unknown) =>
    textOf(one)
      .replace(/^true$/i, '1')
      .replace(/^false$/i, '0')
  return plain(value) === plain(label)
}

export function isTicked(column: GridColumn, value: unknown): boolean {
  const { truelabel } = editorOptions(column)
  return isBlank(truelabel) ? value === truelabel : isLabel(value, truelabel)
}

const same: CellText = (value) => value

/** In which language the names of choices are given: scripts know them as they were written. */
export type Translate = (name: string) => string
const asWritten: Translate = (name) => name

/** Chosen values by their texts: the number 1 and the text "1" are the same choice. */
function named(entries: readonly NamedValue[], translate: Translate): CellText {
  if (!entries.length) return same
  const names = new Map(entries.map(([value, name]) => [textOf(value), name]))
  return (value) => {
    const name = names.get(textOf(value))
    return typeof name === 'string' ? translate(name) : (name ?? value)
  }
}

function choiceText(column: GridColumn, dataSets: Row | undefined, translate: Translate): CellText {
  const nameOf = named(editorNames(column, dataSets), translate)
  const isSeveral = column.edittype !== 'checkbox' && isOn(editorOptions(column).multiple)
  if (!isSeveral || nameOf === same) return nameOf
  // Some may be the user's own.
  return (value) =>
    isBlank(value) ? nameOf(value) : valuesIn(textOf(value)).map(nameOf).join(translate('、'))
}

function numberText({ viewformatter, zeroshow, ungrouped }: GridColumn, precision?: number): CellText {
  const digits = precision ?? patternDigits(viewformatter)
  if (isOn(ungrouped) && isBlank(viewformatter))
    return (value) => (isBlank(value) ? value : formatMoney(value, digits)?.replaceAll(',', ''))
  const fixed = isOn(zeroshow)
  return (value) => (isBlank(value) ? value : formatMoney(formatNumber(value, digits), digits, fixed))
}

function dateText(column: GridColumn): CellText {
  const pattern = datePattern(column)
  return (value) => (isBlank(value) ? value : (dateTextOf(value, pattern) ?? value))
}

/** The names that a column has for coded values, also for several of them in one text. */
export function codeText(column: GridColumn, translate = asWritten): CellText {
  const names = codeNames(column)
  if (!names.length) return shownNumber
  const nameOf = named(names, translate)
  return (value) => {
    const code = getStr(value)
    const name = nameOf(code)
    if (name !== code) return name
    const codes = valuesIn(textOf(code))
    const names = codes.map(nameOf)
    return codes.length > 1 && names.every((one, place) => one !== codes[place])
      ? names.join(translate('、'))
      : value
  }
}

function formText(column: GridColumn, precision: number | undefined, translate: Translate): CellText {
  const { viewtype } = column
  if (viewtype === 'number') return numberText(column, precision)
  if (['date', 'time', 'datetime'].includes(textOf(viewtype))) return dateText(column)
  return codeText(column, translate)
}

/** Works out once for a column how its values are written. Some have their names in one of the host's data sets. */
export function cellText(
  column: GridColumn,
  precision?: number,
  dataSets?: Row,
  translate = asWritten,
): CellText {
  const choice = choiceText(column, dataSets, translate)
  const form = formText(column, precision, translate)
  return choice === same ? form : (value) => form(choice(value))
}
