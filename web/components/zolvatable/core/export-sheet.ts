import { isBlank } from '@common/blank'
import { dayNumberOf } from '@common/cell-content'
import { isOn, type GridColumn } from '@common/design'
import { showsNumbers, showsTimes } from '@common/fields/value-kinds'
import { dateIn } from '@common/read-date'
import {
  pixelsOfCharacter,
  type CellColours,
  type SheetHead,
  type SheetPart,
  type SheetValue,
} from '@common/sheet'
import { wordsOf } from '@/kit/markup-text'
import { colorNameToHex } from '@/lib/format/colours'
import { textOf } from '@/lib/format/text'
import type { Row } from '@/components/host/host'
import { cellText } from './cell-text'
import { columnWidth, type LeafColumn } from './columns'
import { datePattern } from './settings'

/** The header of an exported list: a second row above the titles where columns have a common one. */
export function exportHead(
  columns: readonly (LeafColumn & { digits: number })[],
  translate: (text: string) => string,
): SheetHead {
  const titles = columns.map(({ column }) => translate(textOf(column.label)))
  const uppers = columns.map(({ group }) => group?.parentlabel ?? '')
  const hasUppers = uppers.some(Boolean)
  return {
    name: translate('数据'),
    titles: hasUppers ? [uppers.map(translate), titles] : [titles],
    merges: hasUppers ? equalRuns(uppers) : [],
    widths: columns.map(({ column }) => Math.max(columnWidth(column.width).pixels, leastWidth(column))),
    formats: columns.map(({ column, digits }) => formatOf(column, digits)),
  }
}

/** A date that doesn't fit its cell is drawn as "####". */
const leastWidth = (column: GridColumn) =>
  showsTimes(column) ? ((dateFormat(column)?.length ?? 0) + 2) * pixelsOfCharacter : 0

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

const dateWords: Record<string, string> = {
  YYYY: 'yyyy',
  YY: 'yy',
  MM: 'mm',
  M: 'm',
  DD: 'dd',
  D: 'd',
  HH: 'hh',
  H: 'h',
  mm: 'mm',
  m: 'm',
  ss: 'ss',
  s: 's',
}

/** How sheets write a date pattern; nothing for one that they can't show. */
function dateFormat(column: GridColumn): string | undefined {
  const words = datePattern(column).match(/([A-Za-z])\1*|[^A-Za-z]+/g) ?? []
  const known = words.map((word) =>
    /[A-Za-z]/.test(word) ? dateWords[word] : word.replace(/[^-/: .]+/g, '"$&"'),
  )
  return known.includes(undefined) ? undefined : known.join('')
}

/** How a sheet shows the numbers of a column, dates among them. */
function formatOf(column: GridColumn, digits: number): string | undefined {
  if (showsTimes(column)) return dateFormat(column)
  if (!showsNumbers(column)) return undefined
  if (isOn(column.ungrouped) && isBlank(column.viewformatter)) return '0'
  return digits > 0 ? `#,##0.${'0'.repeat(digits)}` : '#,##0'
}

function dayNumber(value: unknown, hasTime: boolean): number | undefined {
  const isBareTime = /^\d\d?:\d\d/.test(textOf(value))
  const date = new Date(dateIn(isBareTime ? `2000/1/1 ${textOf(value)}` : value) ?? NaN)
  const time = hasTime ? ([date.getHours(), date.getMinutes(), date.getSeconds()] as const) : []
  const days = dayNumberOf(new Date(Date.UTC(date.getFullYear(), date.getMonth(), date.getDate(), ...time)))
  return days !== undefined && isBareTime ? days % 1 : days
}

const amount = /^-?(\d+|\d{1,3}(,\d{3})+)(\.\d+)?$/

/** Gives what a sheet holds for a value and for what the grid shows of it: numbers and dates can be calculated with. */
export function cellWriter(column: GridColumn): (value: unknown, shown: unknown) => SheetValue {
  const format = showsTimes(column) ? dateFormat(column) : undefined
  // A script may have written something else in the date's place.
  const ownText = format ? cellText(column) : undefined
  return (value, shown) => {
    if (isBlank(shown)) return undefined
    const days = ownText?.(value) === shown ? dayNumber(value, /[hs]/.test(format ?? '')) : undefined
    if (days !== undefined) return days
    if (typeof shown === 'number') return shown
    const text = (shown === value ? textOf(shown) : wordsOf(textOf(shown))).trim()
    const isNumber = showsNumbers(column) || typeof value === 'number'
    return isNumber && amount.test(text) ? Number(text.replaceAll(',', '')) : text
  }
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

const digits = new Map<string, string>()

/** These take the colour from the page, which a drawing surface reads as black. */
const ofPage = /^(inherit|initial|unset|revert(-layer)?|currentcolor)$|var\(/

/** A colour in any form of style sheets as hexadecimal digits. */
function digitsOf(value: unknown): string {
  const text = textOf(value).trim().toLowerCase()
  if (/^#?([\da-f]{3}|[\da-f]{6})$/.test(text)) return text.replace('#', '')
  const known = digits.get(text)
  if (known !== undefined) return known
  // Colours that are partly transparent have none.
  const isColour = CSS.supports('color', text) && !ofPage.test(text)
  const found = isColour ? (/^#(.*)/.exec(colorNameToHex(text))?.[1] ?? '') : ''
  digits.set(text, found)
  return found
}

const partLength = 500

/** The rows in parts, each made when it is asked for. */
export function* exportParts(
  rows: readonly Row[],
  columns: readonly { column: GridColumn; cellOf: (row: Row) => SheetValue }[],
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
      rows: part.map((row) => columns.map(({ cellOf }) => cellOf(row))),
      colours,
    }
  }
}
