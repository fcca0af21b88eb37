import { isBlank } from '@common/blank'
import type { GridColumn } from '@common/design'
import { readDate } from '@common/read-date'
import { getDate } from '@/lib/format/dates'
import { formatNumber } from '@/lib/format/numbers'
import type { CellColours, SheetHead, SheetPart, SheetValue } from '@common/sheet'
import type { Row } from '@/components/host/host'
import { columnWidth, type LeafColumn } from './columns'
import { textOf } from '@/lib/format/text'

/** The header of an exported list: a second row above the titles where columns have a common one. */
export function exportHead(columns: readonly LeafColumn[], translate: (text: string) => string): SheetHead {
  const titles = columns.map(({ column }) => translate(textOf(column.label)))
  const uppers = columns.map(({ group }) => group?.parentlabel ?? '')
  const hasUppers = uppers.some(Boolean)
  return {
    name: '数据',
    titles: hasUppers ? [uppers.map(translate), titles] : [titles],
    merges: hasUppers ? equalRuns(uppers) : [],
    widths: columns.map(({ column }) => columnWidth(column.width).pixels),
  }
}

/** Where the same text stands in several places in a row. */
function equalRuns(texts: readonly string[]): { from: number; to: number }[] {
  const runs: { from: number; to: number }[] = []
  for (const [place, text] of texts.entries()) {
    const last = runs.at(-1)
    if (last && texts[last.from] === text) last.to = place
    else runs.push({ from: place, to: place })
  }
  return runs.filter(({ from, to }) => to > from)
}

/** A value as a sheet holds it: numbers can be calculated with, dates have no time of day. */
export function exportValue(column: GridColumn, value: unknown, digits = 0): SheetValue {
  // What a formula shows is its own text.
  const viewtype = column.coltype === 'formula' ? '' : column.viewtype
  if (isBlank(value)) return undefined
  if (viewtype === 'date') return getDate(readDate(textOf(value))) || textOf(value)
  if (viewtype === 'number') return formatNumber(value, digits)
  return typeof value === 'number' ? value : textOf(value).trim()
}

/** The colours in what a style script answers: a style's text, or a record of names and values. */
export function exportColours(answer: unknown): CellColours | undefined {
  const parts: [string, unknown][] =
    typeof answer === 'string'
      ? answer.split(';').map((part) => [part.split(':')[0] ?? '', part.slice(part.indexOf(':') + 1)])
      : Object.entries((answer ?? {}) as object)
  const colours: CellColours = {}
  for (const [name, value] of parts) {
    const key = name.trim().toLowerCase()
    if (key === 'color') colours.text = digitsOf(value)
    else if (key.includes('background')) colours.fill = digitsOf(value)
  }
  return colours.text || colours.fill ? colours : undefined
}

let canvas: CanvasRenderingContext2D | null | undefined
const digits = new Map<string, string>()

/** A colour in any form of style sheets as hexadecimal digits. */
function digitsOf(value: unknown): string {
  const text = textOf(value).trim().toLowerCase()
  if (/^#?([\da-f]{3}|[\da-f]{6})$/.test(text)) return text.replace('#', '')
  const known = digits.get(text)
  if (known !== undefined) return known
  canvas ??= document.createElement('canvas').getContext('2d')
  let found = ''
  if (canvas) {
    canvas.fillStyle = '#010203'
    canvas.fillStyle = text
    const read = String(canvas.fillStyle)
    if (read.startsWith('#') && read !== '#010203') found = read.slice(1)
  }
  digits.set(text, found)
  return found
}

const partLength = 500

/** The rows in parts, each made when it is asked for. */
export function* exportParts(
  rows: readonly Row[],
  columns: readonly { column: GridColumn; digits?: number }[],
  valueOf: (row: Row, column: GridColumn) => unknown,
  styleOf?: (row: Row, field: string | undefined, rowIndex: number, columnIndex: number) => unknown,
): Generator<SheetPart> {
  for (let start = 0; start < rows.length; start += partLength) {
    const part = rows.slice(start, start + partLength)
    const colours = new Map<string, CellColours>()
    if (styleOf) {
      for (const [at, row] of part.entries()) {
        for (const [place, { column }] of columns.entries()) {
          const found = exportColours(styleOf(row, column.field, start + at, place))
          if (found) colours.set(`${at},${place}`, found)
        }
      }
    }
    yield {
      rows: part.map((row) =>
        columns.map(({ column, digits }) => exportValue(column, valueOf(row, column), digits)),
      ),
      colours,
    }
  }
}
