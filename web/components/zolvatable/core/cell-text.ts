import { isBlank } from '@common/blank'
import { isOn, type GridColumn } from '@common/design'
import { formatMoney, formatNumber, shownNumber } from '@/lib/format/numbers'
import { getStr, textOf } from '@/lib/format/text'
import type { Row } from '@/components/host/host'
import { choicesOf } from '../edit/cell-value'
import { dateTextOf } from './dates'
import { datePattern, patternDigits } from './settings'

/** What a cell shows for its value: design texts may hold markup, the value itself comes back as it is. */
export type CellText = (value: unknown) => unknown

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
function named(entries: readonly (readonly [unknown, unknown])[], translate: Translate): CellText {
  if (!entries.length) return same
  const names = new Map(entries.map(([value, name]) => [textOf(value), name]))
  return (value) => {
    const name = names.get(textOf(value))
    return typeof name === 'string' ? translate(name) : (name ?? value)
  }
}

function choiceText(column: GridColumn, dataSets: Row | undefined, translate: Translate): CellText {
  if (!isOn(column.editable)) return same
  const { truelabel, trueview, falselabel, falseview, multiple } = editorOptions(column)
  if (column.edittype === 'checkbox') {
    const views = [
      [falselabel, falseview],
      [truelabel, trueview],
    ] as const
    return named(views, translate)
  }
  if (!['select', 'radio'].includes(column.edittype ?? '')) return same
  const nameOf = named(
    choicesOf(column, dataSets).map(({ value, label }) => [value, label]),
    translate,
  )
  if (!isOn(multiple) || nameOf === same) return nameOf
  // Some may be the user's own.
  return (value) => (isBlank(value) ? nameOf(value) : textOf(value).split(',').map(nameOf).join(','))
}

function numberText({ viewformatter, zeroshow }: GridColumn, precision?: number): CellText {
  const digits = precision ?? patternDigits(viewformatter)
  const fixed = isOn(zeroshow)
  return (value) => (isBlank(value) ? value : formatMoney(formatNumber(value, digits), digits, fixed))
}

function dateText(column: GridColumn): CellText {
  const pattern = datePattern(column)
  return (value) => (isBlank(value) ? value : (dateTextOf(value, pattern) ?? value))
}

/** The names that a column has for coded values, also for several of them in one text. */
export function codeText({ enumarr }: GridColumn, translate = asWritten): CellText {
  if (!Array.isArray(enumarr) || !enumarr.length) return shownNumber
  const nameOf = named(
    (enumarr as { code: unknown; name: unknown }[]).map(({ code, name }) => [code, name]),
    translate,
  )
  return (value) => {
    const code = getStr(value)
    const name = nameOf(code)
    if (name !== code) return name
    const codes = textOf(code).split(',')
    const names = codes.map(nameOf)
    return codes.length > 1 && names.every((one, place) => one !== codes[place]) ? names.join(',') : value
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
