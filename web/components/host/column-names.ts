import { isOn, type GridColumn } from '@common/design'
import { shownAs } from '@common/fields/value-kinds'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'
import type { Row } from './host'

export interface EditorOptions {
  precision?: unknown
  min?: unknown
  max?: unknown
  viewtype?: string
  timeformat?: string
  truelabel?: unknown
  trueview?: unknown
  falselabel?: unknown
  falseview?: unknown
  options?: { label?: string; value?: unknown }[]
  bremote?: unknown
  bcreate?: unknown
  /** Several of the choices may be picked. */
  multiple?: unknown
  datasource?: string
  labelname?: string
  valuename?: string
  placeholder?: string
  /** Of files: where they are kept, and which may be chosen. */
  atttype?: unknown
  route?: unknown
  base64?: unknown
  fileextend?: unknown
  imgsize?: unknown
  imagewidth?: unknown
  imageheight?: unknown
  capture?: unknown
  ocrtype?: unknown
  invoicetype?: unknown
}

/** A column keeps the settings of its editor one level below its own options. */
export function editorOptions(column: GridColumn): EditorOptions {
  return (column.options?.options ?? {}) as EditorOptions
}

/**
 * What people call the columns of a list that doesn't show their upper headers: "1月 金额" and "2月 金额" where several have
 * the same title.
 */
export function columnTitles(
  listed: readonly GridColumn[],
  translate: (text: string) => string = getLang,
): (column: GridColumn) => string {
  const isShared = ({ label, parentlabel }: GridColumn) =>
    listed.some(
      (other) => textOf(other.label) === textOf(label) && textOf(other.parentlabel) !== textOf(parentlabel),
    )
  return (column) =>
    [isShared(column) && column.parentlabel, column.label]
      .flatMap((text) => (text ? translate(textOf(text)) : []))
      .join(' ')
}

export interface Choice {
  value: unknown
  label: string
}

/** The rows of the host's data set that a select column takes its choices from. */
export function choiceRows(column: GridColumn, dataSets: Row | undefined): Row[] {
  const { bremote, datasource = '' } = editorOptions(column)
  const rows = isOn(bremote) ? dataSets?.[datasource] : undefined
  return Array.isArray(rows) ? (rows as Row[]) : []
}

/** The choices of a select column, of its design or of one of the host's data sets. */
export function columnChoices(column: GridColumn, dataSets: Row | undefined): Choice[] {
  const { bremote, labelname = '', valuename = '', options = [] } = editorOptions(column)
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
  const { editable, edittype = '' } = column
  if (!isOn(editable)) return []
  const { truelabel, trueview, falselabel, falseview } = editorOptions(column)
  if (edittype === 'checkbox')
    return [
      [falselabel, falseview],
      [truelabel, trueview],
    ]
  if (!['select', 'radio'].includes(edittype)) return []
  return columnChoices(column, dataSets).map(({ value, label }) => [value, label])
}

/** The names that a column has for coded values. */
export const codeNames = ({ enumarr }: GridColumn): NamedValue[] =>
  Array.isArray(enumarr)
    ? (enumarr as { code: unknown; name: unknown }[]).map(({ code, name }) => [code, name])
    : []

/** Whether a comma in a cell is part of a text, because its field holds one choice alone. */
export const isSingle = (column: GridColumn): boolean =>
  column.isSingle ??
  (isOn(column.editable) && column.edittype === 'select' && !isOn(editorOptions(column).multiple))

/** Columns that write their values as numbers or dates, whatever names there are. */
export const isFormatted = (column: GridColumn): boolean => shownAs(column) !== 'text'
