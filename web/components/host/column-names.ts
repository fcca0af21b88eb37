import { columnTitles as titlesOf } from '@common/column-titles'
import { isOn, type GridColumn } from '@common/design'
import { shownAs } from '@common/fields/value-kinds'
import { fieldOf } from '@common/fields/field'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'
import type { Row } from './host'

/** The titles of columns in the language of the page. */
export const columnTitles = (
  listed: readonly GridColumn[],
  translate: (text: string) => string = getLang,
): ((column: GridColumn) => string) => titlesOf(listed, translate)

export interface Choice {
  value: unknown
  label: string
}

/** The rows of the host's data set that a select column takes its choices from. */
export function choiceRows(column: GridColumn, dataSets: Row | undefined): Row[] {
  const { bremote, datasource = '' } = fieldOf(column).settings
  const rows = isOn(bremote) ? dataSets?.[datasource] : undefined
  return Array.isArray(rows) ? (rows as Row[]) : []
}

/** The choices of a select column, of its design or of one of the host's data sets. */
export function columnChoices(column: GridColumn, dataSets: Row | undefined): Choice[] {
  const { bremote, labelname = '', valuename = '', options = [] } = fieldOf(column).settings
  if (!isOn(bremote)) return options.map(({ label, value }) => ({ label: textOf(label), value }))
  return choicesIn(choiceRows(column, dataSets), { labelname, valuename })
}

/** The choices that rows stand for. Queries may give one again and again. */
export function choicesIn(
  rows: readonly Row[],
  { labelname, valuename }: { labelname?: unknown; valuename?: unknown },
): Choice[] {
  const [name, code] = [textOf(labelname), textOf(valuename)]
  const choices = rows.map((row) => ({ value: row[code], label: textOf(row[name]) }))
  return [...new Map(choices.map((choice) => [JSON.stringify(choice), choice])).values()]
}

/** A value with the name that the design gives it, which may hold markup. */
export type NamedValue = readonly [value: unknown, name: unknown]

/** The names that come from a column's editor. Its cells show them, too. */
export function editorNames(column: GridColumn, dataSets: Row | undefined): NamedValue[] {
  if (!isOn(column.editable)) return []
  const { holds, settings } = fieldOf(column)
  const { truelabel, trueview, falselabel, falseview } = settings
  if (holds === 'tick')
    return [
      [falselabel, falseview],
      [truelabel, trueview],
    ]
  if (holds !== 'choice') return []
  return columnChoices(column, dataSets).map(({ value, label }) => [value, label])
}

/** The names that a column has for coded values. */
export const codeNames = ({ enumarr }: GridColumn): NamedValue[] =>
  Array.isArray(enumarr)
    ? (enumarr as { code: unknown; name: unknown }[]).map(({ code, name }) => [code, name])
    : []

/** Whether a comma in a cell is part of a text, because its field holds one choice alone. */
export function isSingle(column: GridColumn): boolean {
  const { holds, isSeveral } = fieldOf(column)
  return column.isSingle ?? (isOn(column.editable) && holds === 'choice' && !isSeveral)
}

/** Columns that write their values as numbers or dates, whatever names there are. */
export const isFormatted = (column: GridColumn): boolean => shownAs(column) !== 'text'
