import { unzipSync } from 'fflate'
import { SaxesParser } from 'saxes'
import { isEmptyText } from './blank'
import { dateOfDayNumber, noResult, type CellContent } from './cell-content'
import { fixedText, plainText as plainNumber, storedNumber } from './rounding'

export interface Sheet {
  name: string
  rows: CellContent[][]
  /** By row, the places of cells that only repeat what a merged area shows in a row above. */
  repeated: number[][]
  /** The same of cells that repeat one on their left. */
  spread: number[][]
  /** The places of rows that a filter or somebody has hidden. They are here, too. */
  hidden: number[]
}

interface Reading {
  /** Leaves out all sheets but the first one that is shown. */
  isFirstOnly?: boolean
  /** Hears the names of those that were left out and hold something. */
  onLeft?: (names: string[]) => void
  /** Hears how many bytes the parts unpack to, before they do, and may throw. */
  onSize?: (bytes: number) => void
}

/**
 * The sheets that an .xlsx file shows, with their cells as they show them: formulas by their results, dates by their
 * formats, and every cell of a merged area holds what the area shows.
 */
export function readWorkbook(file: Uint8Array, { isFirstOnly, onLeft, onSize }: Reading = {}): Sheet[] {
  let size = 0
  function unpack(wanted: readonly string[]): Record<string, Uint8Array> {
    return unzipSync(file, {
      filter({ name, originalSize }) {
        if (!wanted.includes(name)) return false
        onSize?.((size += originalSize))
        return true
      },
    })
  }
  const { [workbookPath]: workbook, [relationsPath]: links } = unpack([workbookPath, relationsPath])
  if (!workbook || !links) throw new Error('The file is no workbook')
  const related = readRelations(links)
  const pathOf = (kind: string) => related.find(({ type }) => type.endsWith(`/${kind}`))?.path ?? ''
  const { sheets, startsIn1904 } = readContents(workbook)
  const shown = sheets.flatMap(({ name, id }) => {
    const sheet = related.find((part) => part.id === id)
    // Others are charts that fill a sheet.
    return sheet?.type.endsWith('/worksheet') ? [{ name, path: sheet.path }] : []
  })
  const wanted = isFirstOnly ? shown.slice(0, 1) : shown
  const left = shown.slice(wanted.length)
  onLeft?.(left.filter(({ path }) => holdsCells(file, path)).map(({ name }) => name))
  const [textsPath, stylesPath] = [pathOf('sharedStrings'), pathOf('styles')]
  const parts = unpack([textsPath, stylesPath, ...wanted.map(({ path }) => path)])
  const contentOf = contentReader(readTexts(parts[textsPath]), readFormats(parts[stylesPath]), startsIn1904)
  return wanted.map(({ name, path }) => ({ name, ...readRows(parts[path], contentOf) }))
}

/** A longer sheet isn't looked into: it is hardly an empty one. */
const longestEmptySheet = 1_000_000

function holdsCells(file: Uint8Array, path: string): boolean {
  let isLong = false
  const { [path]: part } = unzipSync(file, {
    filter({ name, originalSize }) {
      if (name === path) isLong = originalSize > longestEmptySheet
      return name === path && !isLong
    },
  })
  return isLong || /<(\w+:)?(v|t)\b[^>]*>[^<]/.test(new TextDecoder().decode(part))
}

const workbookPath = 'xl/workbook.xml'
const relationsPath = 'xl/_rels/workbook.xml.rels'

type Attributes = Record<string, string | undefined>

interface Handlers {
  open?: (tag: string, attributes: Attributes) => void
  close?: (tag: string, text: string) => void
}

const pieceSize = 64 * 1024

/** Reads a part tag by tag, whatever prefix its tags have. */
function parse(part: Uint8Array | undefined, { open, close }: Handlers): void {
  if (!part) return
  const parser = new SaxesParser()
  const plain = (name: string) => name.slice(name.indexOf(':') + 1)
  let text = ''
  /** How Japanese names are spoken stands beside them, and is no part of them. */
  let isSpoken = false
  parser.on('opentag', ({ name, attributes }) => {
    text = ''
    const tag = plain(name)
    if (tag === 'rPh') isSpoken = true
    if (!isSpoken) open?.(tag, attributes)
  })
  parser.on('text', (more) => (text += more))
  parser.on('cdata', (more) => (text += more))
  parser.on('closetag', ({ name }) => {
    const tag = plain(name)
    if (!isSpoken) close?.(tag, text)
    if (tag === 'rPh') isSpoken = false
    text = ''
  })
  const decoder = new TextDecoder()
  for (let start = 0; start < part.length; start += pieceSize)
    parser.write(decoder.decode(part.subarray(start, start + pieceSize), { stream: true }))
  parser.close()
}

function readRelations(part: Uint8Array): { id: string; type: string; path: string }[] {
  const found: ReturnType<typeof readRelations> = []
  parse(part, {
    open(tag, { Id = '', Type = '', Target = '' }) {
      const path = Target.startsWith('/') ? Target.slice(1) : `xl/${Target}`
      if (tag === 'Relationship') found.push({ id: Id, type: Type, path })
    },
  })
  return found
}

function readContents(part: Uint8Array) {
  const sheets: { name: string; id: string }[] = []
  let startsIn1904 = false
  parse(part, {
    open(tag, attributes) {
      const id = Object.entries(attributes).find(([name]) => name.endsWith(':id'))?.[1]
      // "hidden" or "veryHidden": lists of choices, say.
      const isHidden = /hidden$/i.test(attributes.state ?? '')
      if (tag === 'sheet' && !isHidden) sheets.push({ name: attributes.name ?? '', id: id ?? '' })
      if (tag === 'workbookPr') startsIn1904 = /^(1|true)$/.test(attributes.date1904 ?? '')
    },
  })
  return { sheets, startsIn1904 }
}

function readTexts(part: Uint8Array | undefined): string[] {
  const texts: string[] = []
  let text = ''
  parse(part, {
    close(tag, piece) {
      // Styled texts come in pieces.
      if (tag === 't') text += piece
      if (tag !== 'si') return
      texts.push(plainText(text))
      text = ''
    },
  })
  return texts
}

/** Signs that markup can't hold, or not at this place, are written by their numbers. */
function plainText(text: string): string {
  const whole = text.includes('_x')
    ? text.replace(/_x([\da-f]{4})_/gi, (_match, code: string) => String.fromCharCode(parseInt(code, 16)))
    : text
  return whole.includes('\r') ? whole.replace(/\r\n?/g, '\n') : whole
}

/** Months are kept as their first day: the parts between which the cell has the year and the month. */
interface MonthFormat {
  writeMonth: (year: number, month: number) => string
}

/** "yyyy年m月" and "yyyy-mm". English names of months come as numbers, and the year with all of its digits. */
function monthFormatOf(code: string): MonthFormat | undefined {
  const [plain = ''] = code.replace(/\[\$[^\]]*]|["\\]/g, '').split(';')
  const [, between = '', month = '', end = ''] = /^y+([-/.年]?)(m{1,2})(月?)(?:@|份)?$/i.exec(plain) ?? []
  if (!month && !/^m{3,4}[- ]y+$/i.test(plain)) return undefined
  const digits = month.length || 2
  return {
    writeMonth: (year, number) =>
      `${year}${month ? between : '-'}${String(number).padStart(digits, '0')}${end}`,
  }
}

/** What a format shows of a number. Some make a text of it that says more than the number. */
type Format = 'number' | 'day' | 'clock' | MonthFormat | ((number: number) => string | number)

/** Codes keep their zeros, shares their sign, and hours go on after a day: "00123", "2221.10", "13%", "26:30". */
function textFormatOf(code: string): Format | undefined {
  // Without the room that is left for a bracket.
  const [plain = ''] = code.replace(/_./g, '').split(';')
  if (/^00+$/.test(plain))
    return (number) => {
      const isPadded = Number.isInteger(number) && number < 10 ** (plain.length - 1)
      return isPadded ? String(number).padStart(plain.length, '0') : number
    }
  const [, decimals] = /^0\.(0+)$/.exec(plain) ?? []
  if (decimals)
    return (number) => {
      const text = fixedText(number, decimals.length)
      return text.endsWith('0') && !Number.isInteger(number) && Number(text) === number ? text : number
    }
  if (/^[#,]*0(\.0+)?%$/.test(plain)) return (number) => `${plainNumber(storedNumber(number * 100))}%`
  const [, hours, seconds] = /^\[(h+)]:mm(:ss)?$/i.exec(plain) ?? []
  return hours ? (days) => durationText(days, hours.length, !!seconds) : undefined
}

function durationText(days: number, hourDigits: number, hasSeconds: boolean): string {
  const seconds = Math.round(days * 86_400)
  const twoDigits = (count: number) => String(Math.floor(count) % 60).padStart(2, '0')
  const hours = String(Math.floor(seconds / 3600)).padStart(hourDigits, '0')
  return [hours, twoDigits(seconds / 60), ...(hasSeconds ? [twoDigits(seconds)] : [])].join(':')
}

/** Each program writes the dates of its own country by numbers alone: these are the Chinese ones and those of all. */
const clockFormats = new Set([18, 19, 20, 21, 32, 33, 34, 35, 45, 47, 55, 56])
const isDayFormat = (id: number) => (id >= 14 && id <= 22) || (id >= 27 && id <= 36) || (id >= 50 && id <= 58)

/** Of those that every program knows by their number, these are shown as texts. */
const knownCodes = new Map([
  [2, '0.00'],
  [9, '0%'],
  [10, '0.00%'],
  [17, 'mmm-yy'],
  ...[27, 36, 50, 52, 57].map((id) => [id, 'yyyy年m月'] as const),
  [46, '[h]:mm:ss'],
])

function formatOf(id: number, code = knownCodes.get(id)): Format {
  const textFormat = textFormatOf(code ?? '') ?? monthFormatOf(code ?? '')
  if (textFormat) return textFormat
  if (code === undefined) return clockFormats.has(id) ? 'clock' : isDayFormat(id) ? 'day' : 'number'
  // Without texts, colours and conditions, as it is for positive numbers.
  const signs = code.replace(/"[^"]*"|[\\_*].|\[(?![hms]+])[^\]]*]/gi, '').split(';')[0] ?? ''
  if (/general/i.test(signs) || !/[dmyhs]/i.test(signs)) return 'number'
  return /[dy]/i.test(signs) || !/[hs]/i.test(signs) ? 'day' : 'clock'
}

/** By the numbers that cells name. */
function readFormats(part: Uint8Array | undefined): Format[] {
  const codes = new Map<string, string>()
  const formats: Format[] = []
  let isOfCells = false
  parse(part, {
    open(tag, { numFmtId = '0', formatCode = '' }) {
      if (tag === 'numFmt') codes.set(numFmtId, formatCode)
      if (tag === 'cellXfs') isOfCells = true
      if (tag === 'xf' && isOfCells) formats.push(formatOf(Number(numFmtId), codes.get(numFmtId)))
    },
    close(tag) {
      if (tag === 'cellXfs') isOfCells = false
    },
  })
  return formats
}

type ContentReader = (cell: Attributes, text: string) => CellContent

/** Some programs count the days from 1904 on. */
const daysUntil1904 = 1462
const endOfYear9999 = 2_958_466

function contentReader(
  texts: readonly string[],
  formats: readonly Format[],
  startsIn1904: boolean,
): ContentReader {
  return ({ t: type = 'n', s: style = '0' }, text) => {
    if (text === '') return undefined
    if (type === 's') return texts[Number(text)] || undefined
    if (type === 'b') return text === '1' || text === 'true'
    const date = type === 'd' ? new Date(text.replace(/(T[\d:.]+)$/, '$1Z')) : undefined
    if (date && !Number.isNaN(date.getTime())) return date
    const number = type === 'n' ? Number(text) : NaN
    if (Number.isNaN(number)) return plainText(text)
    const format = formats[Number(style)] ?? 'number'
    if (typeof format === 'function' && number >= 0) return format(number)
    if (format === 'number' || number < 0 || number >= endOfYear9999) return number
    // A look-up of an empty cell gives 0, and no calendar has a day 0.
    if (format !== 'clock' && number === 0) return undefined
    const day = dateOfDayNumber(number + (startsIn1904 && number >= 1 ? daysUntil1904 : 0))
    const isMonth = typeof format === 'object' && Number.isInteger(number) && day.getUTCDate() === 1
    return isMonth ? format.writeMonth(day.getUTCFullYear(), day.getUTCMonth() + 1) : day
  }
}

interface Place {
  row: number
  column: number
}

/** "B3" as row 2 and column 1. */
function placeOf(reference: string): Place | undefined {
  const [, letters, digits] = /^\$?([A-Z]{1,3})\$?(\d{1,7})$/.exec(reference) ?? []
  if (!letters || !digits) return undefined
  let column = 0
  for (const letter of letters) column = column * 26 + letter.charCodeAt(0) - 64
  return { row: Number(digits) - 1, column: column - 1 }
}

function readRows(part: Uint8Array | undefined, contentOf: ContentReader): Omit<Sheet, 'name'> {
  const rows: CellContent[][] = []
  const merged: string[] = []
  const hidden: number[] = []
  let row = -1
  let column = -1
  let cell: Attributes = {}
  let text = ''
  let isOpenFormula = false
  parse(part, {
    open(tag, attributes) {
      if (tag === 'row') {
        row = attributes.r ? Number(attributes.r) - 1 : row + 1
        column = -1
        if (/^(1|true)$/.test(attributes.hidden ?? '')) hidden.push(row)
      } else if (tag === 'c') {
        column = placeOf(attributes.r ?? '')?.column ?? column + 1
        cell = attributes
        text = ''
        isOpenFormula = false
      } else if (tag === 'f') isOpenFormula = true
      else if (tag === 'mergeCell') merged.push(attributes.ref ?? '')
    },
    close(tag, piece) {
      if (tag === 'v' || tag === 't') text += piece
      // A result may be an empty text.
      if (tag === 'v' && (piece || cell.t === 'str')) isOpenFormula = false
      if (tag !== 'c') return
      const content = isOpenFormula ? noResult : contentOf(cell, text)
      if (isEmptyText(content)) return
      while (rows.length <= row) rows.push([])
      const cells = rows[row]
      if (cells) cells[column] = content
    },
  })
  return { rows, hidden, ...fillMerged(rows, merged) }
}

/** Rows that hold nothing else are only the height of the one above them. Gives what repeats other cells. */
function fillMerged(rows: CellContent[][], areas: readonly string[]): Pick<Sheet, 'repeated' | 'spread'> {
  const repeated = rows.map((): number[] => [])
  const spread = rows.map((): number[] => [])
  const isOwn = rows.map(({ length }) => length > 0)
  const width = rows.reduce((most, { length }) => Math.max(most, length), 0)
  for (const area of areas) {
    const [first, last] = area.split(':').map(placeOf)
    if (!first || !last) continue
    const content = rows[first.row]?.[first.column]
    if (content === undefined) continue
    for (let row = first.row; row <= Math.min(last.row, rows.length - 1); row++) {
      const cells = rows[row]
      if (!cells || !isOwn[row]) continue
      for (let column = first.column; column <= Math.min(last.column, width - 1); column++) {
        cells[column] = content
        if (row > first.row) repeated[row]?.push(column)
        if (column > first.column) spread[row]?.push(column)
      }
    }
  }
  return { repeated, spread }
}
