import { asSheetText } from '@common/sheet-text'
import { asMarkup } from '@/kit/escape'

const cellPattern = /"([^"]*(?:""[^"]*)*)"(?=[\t\r\n]|$)|[^\t\r\n]*/y
const separator = /\t|\r\n|\r|\n/y

/** The cells of a block as spreadsheets copy it: quoted ones may hold tabs, line ends and doubled quotes. */
function readCells(text: string): string[][] {
  let line: string[] = []
  const lines = [line]
  for (let at = 0; at <= text.length;) {
    cellPattern.lastIndex = at
    const [whole = '', quoted] = cellPattern.exec(text) ?? []
    line.push(quoted?.replaceAll('""', '"') ?? whole)
    separator.lastIndex = at + whole.length
    const [between] = separator.exec(text) ?? []
    if (between === undefined) break
    at = separator.lastIndex
    if (between !== '\t') lines.push((line = []))
  }
  // A block ends with a line end; other empty lines are rows of it.
  if (lines.length > 1 && line.length === 1 && !line[0]) lines.pop()
  return lines
}

/** Spreadsheets write a line end behind a single cell too. */
const withoutEnd = (text: string) => text.replace(/[\r\n]+$/, '')

/** Stands in a cell that is merged with the one above it. */
export const merged = Symbol('merged')

/** What each cell of a block brings. Null empties: the cell was copied from a table of ours, and held nothing. */
export type CopiedCells = readonly (string | null | typeof merged)[][]

/** Spreadsheets write the value of merged cells into the first of them alone. Their table says how far it reaches. */
function markMerged(lines: readonly string[][], markup: string): CopiedCells {
  if (!/rowspan/i.test(markup)) return lines
  const rows = new DOMParser().parseFromString(markup, 'text/html').querySelectorAll('tr')
  /** Into how many more rows the cells above reach, by column. */
  const reach: number[] = []
  return lines.map((line, place) => {
    const isMerged = line.map((_, column) => !!reach[column])
    let column = 0
    for (const cell of rows[place]?.cells ?? []) {
      while (reach[column]) column++
      for (const end = column + cell.colSpan; column < end; column++) reach[column] = cell.rowSpan
    }
    for (const [at, rest = 0] of reach.entries()) reach[at] = Math.max(rest - 1, 0)
    return line.map((text, at) => (isMerged[at] && !text ? merged : text))
  })
}

const ownTable = '<table data-cells'

/**
 * What was copied, when it is more than one value for one cell. Where long texts are written, their lines are a block
 * only when a spreadsheet has put a table on the clipboard too.
 */
export function copiedBlock(copied: DataTransfer | null, isLongText: boolean): CopiedCells | undefined {
  const text = copied?.getData('text/plain') ?? ''
  if (!text) return undefined
  const markup = copied?.getData('text/html') ?? ''
  const isTable = /<table/i.test(markup)
  const lines = readCells(text)
  const isBlock =
    lines.some(({ length }) => length > 1) ||
    (lines.length > 1 ? isTable || !isLongText : isTable && lines[0]?.[0] !== withoutEnd(text))
  if (!isBlock) return undefined
  if (markup.includes(ownTable)) return lines.map((line) => line.map((cell) => cell || null))
  return markMerged(lines, markup)
}

/** The same for whoever pastes into no text: a single value is a block, too. */
export function copiedCells(copied: DataTransfer | null): CopiedCells {
  const text = copied?.getData('text/plain') ?? ''
  return copiedBlock(copied, false) ?? [[!text && isCopiedCell(copied) ? null : withoutEnd(text)]]
}

/** Says of a single value that it is all of a cell: without a table it looks like any text. */
const cellMark = 'application/x-cell'

/** Whether one cell was copied, here or in a spreadsheet, and no text. */
export const isCopiedCell = (copied: DataTransfer | null): boolean =>
  !!copied?.getData(cellMark) || /<table/i.test(copied?.getData('text/html') ?? '')

/** A text is quoted where its own signs would end a cell, or be taken for quotes. */
const quoted = (text: string) => (/^"|[\t\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text)

/** A number as it is stored, and as its cell shows it. */
export interface CopiedNumber {
  value: number
  shown: string
}

type CopiedCell = string | CopiedNumber

const plain = (cell: CopiedCell) => (typeof cell === 'string' ? cell : String(cell.value))

const amount = /^-?(?:0|[1-9]\d{0,2})(?:,\d{3})*(?:\.\d+)?$/

/** The places of columns whose texts are amounts, as queries write them: "85" is one beside "1,200.50", and no code. */
function amountPlaces(lines: readonly CopiedCell[][]): Set<number> {
  const found = new Set<number>()
  for (const place of lines[0]?.keys() ?? []) {
    const texts = lines.map((cells) => cells[place]).filter((cell) => cell !== '')
    const areAmounts = texts.every((cell) => typeof cell === 'string' && amount.test(cell))
    if (areAmounts && texts.some((cell) => String(cell).includes(','))) found.add(place)
  }
  return found
}

/** Letters show numbers as the page does, and sheets read them, unless the cell shows less than there is. */
function tableCell(cell: CopiedCell, isAmount: boolean): string {
  if (typeof cell !== 'string') {
    const isWhole = Number(cell.shown.replaceAll(',', '')) === cell.value
    return `<td align="right">${isWhole && cell.shown ? cell.shown : cell.value}</td>`
  }
  // Sheets would begin a new row at a line end.
  const text = asMarkup(cell).replace(/\r\n|\r|\n/g, '<br style="mso-data-placement:same-cell">')
  return `<td${isAmount ? '' : asSheetText(cell)}>${text}</td>`
}

/** A block of cells as spreadsheets copy it. A plain value needs no table. */
export function putBlock(copied: DataTransfer, lines: readonly CopiedCell[][]): void {
  const texts = lines.map((line) => line.map((cell) => quoted(plain(cell))).join('\t'))
  const text = texts.length > 1 ? texts.map((line) => `${line}\r\n`).join('') : (texts[0] ?? '')
  copied.setData('text/plain', text)
  copied.setData(cellMark, 'cell')
  if (text === plain(lines[0]?.[0] ?? '')) return
  const amounts = amountPlaces(lines)
  const rows = lines.map((line) => {
    const cells = line.map((cell, place) => tableCell(cell, amounts.has(place)))
    return `<tr>${cells.join('')}</tr>`
  })
  copied.setData('text/html', `${ownTable} cellpadding="4">${rows.join('')}</table>`)
}
