import { isBlank } from '@common/blank'
import { isOn, type GridColumn } from '@common/design'
import { holdsData } from '@common/fields/column-kinds'
import { showsNumbers, showsTimes } from '@common/fields/value-kinds'
import { fieldOf } from '@common/fields/field'
import { knownCodes, valuesIn } from '@common/values-in'
import { formatMoney, formatNumber, patternDigits } from '@/lib/format/numbers'
import { textOf } from '@/lib/format/text'
import { asWritten, codeText, named, same, type CellText, type Translate } from '@/components/host/code-text'
import { codeNames, editorNames, isFormatted } from '@/components/host/column-names'
import type { Row } from '@/components/host/host'
import { dateTextOf } from './dates'
import { datePattern } from './settings'

/** Whether a check box's value is this label. Servers answer "1" with the number, and spreadsheets say TRUE for it. */
export function isLabel(value: unknown, label: unknown): boolean {
  const plain = (one: unknown) =>
    textOf(one)
      .replace(/^true$/i, '1')
      .replace(/^false$/i, '0')
  return plain(value) === plain(label)
}

/** Whether boxes stand in a column that may be edited. */
export const isTickColumn = (column: GridColumn): boolean =>
  holdsData(column) && fieldOf(column).holds === 'tick'

export function isTicked(column: GridColumn, value: unknown): boolean {
  const { truelabel } = fieldOf(column).settings
  return isBlank(truelabel) ? value === truelabel : isLabel(value, truelabel)
}

function choiceText(column: GridColumn, dataSets: Row | undefined, translate: Translate): CellText {
  const offered = editorNames(column, dataSets)
  if (!fieldOf(column).isSeveral || !offered.length) return named(offered, translate)
  // Some may be the user's own, or offered no longer.
  const names = [...codeNames(column), ...offered]
  const nameOf = named(names, translate)
  const codes = knownCodes(names.map(([code]) => code))
  return (value) =>
    isBlank(value) ? nameOf(value) : valuesIn(textOf(value), codes).map(nameOf).join(translate('、'))
}

function numberText(column: GridColumn, precision?: number): CellText {
  const { viewformatter, zeroshow, ungrouped } = column
  const digits = precision ?? patternDigits(viewformatter)
  const isPlain = isOn(ungrouped) && isBlank(viewformatter)
  const fixed = isOn(zeroshow)
  const write = (value: unknown) =>
    isPlain
      ? formatMoney(value, digits)?.replaceAll(',', '')
      : formatMoney(formatNumber(value, digits), digits, fixed)
  return (value) => (isBlank(value) ? value : write(value))
}

function dateText(column: GridColumn): CellText {
  const pattern = datePattern(column)
  return (value) => (isBlank(value) ? value : (dateTextOf(value, pattern) ?? value))
}

function formText(column: GridColumn, precision: number | undefined, translate: Translate): CellText {
  if (showsNumbers(column)) return numberText(column, precision)
  if (showsTimes(column)) return dateText(column)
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
  if (choice === same) return form
  if (isFormatted(column)) return (value) => form(choice(value))
  // The name of one choice may be the code of another.
  return (value) => {
    const name = choice(value)
    return name === value ? form(value) : name
  }
}
