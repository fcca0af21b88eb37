import { strToU8, Zip, ZipDeflate } from 'fflate'
import { longestCellText } from './cell-content'
import { commentFiles, commentTypes } from './sheet-comments'
import {
  columnLetters,
  declaration,
  escaped,
  main,
  namespaces,
  packageRelations,
  relations,
} from './sheet-markup'
import { shortened } from './shortened'

/** What a cell holds: nothing, a text or a number. */
export type SheetValue = string | number | undefined

/** Colours of one cell, as hexadecimal digits. */
export interface CellColours {
  text?: string
  fill?: string
}

export interface SheetHead {
  /** The sheet's name. */
  name: string
  titles: readonly (readonly string[])[]
  /** Of the letters of all titles, where that isn't 11. */
  titleSize?: number
  /** Cells of the first row that become one, by their first and last place. */
  merges: readonly { from: number; to: number }[]
  /** In pixels. */
  widths: readonly number[]
  /** By column, how its numbers are shown, such as "0.00" or "yyyy/mm/dd". */
  formats?: readonly (string | undefined)[]
  /** Lines on a second sheet: whoever imports the file again finds the titles on top of the first. */
  notes?: { name: string; lines: readonly string[] } | undefined
  /** By column, for a sheet that people fill in. */
  entry?: readonly EntryColumn[] | undefined
}

interface EntryColumn {
  /** The colour of its title, where that isn't the one of all titles. */
  fill?: string
  /** What it takes, as a comment on its title. Only the first sheet of a file has them. */
  comment?: string
}

export interface SheetPart {
  rows: readonly (readonly SheetValue[])[]
  /** By row and column of this part, joined by ",". */
  colours?: ReadonlyMap<string, CellColours>
}

/** A sheet that is written row by row and never held as a whole. */
export interface SheetWriter {
  add(part: SheetPart): void
  finish(): void
}

/** What says which sheets there are, by their names. */
function packageFiles(names: readonly string[], moreTypes: string): Record<string, string> {
  const sheets = names.map((name, place) => ({ name: escaped(name), number: place + 1 }))
  const parts = sheets.map(
    ({ number }) =>
      `<Override PartName="/xl/worksheets/sheet${number}.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.worksheet+xml"/>`,
  )
  const links = sheets.map(
    ({ number }) =>
      `<Relationship Id="rId${number}" Type="${relations}/worksheet" Target="worksheets/sheet${number}.xml"/>`,
  )
  const entries = sheets.map(
    ({ name, number }) => `<sheet name="${name}" sheetId="${number}" r:id="rId${number}"/>`,
  )
  return {
    '[Content_Types].xml': `<Types xmlns="${namespaces}package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/><Override PartName="/xl/workbook.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml"/>${parts.join('')}<Override PartName="/xl/styles.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.styles+xml"/>${moreTypes}</Types>`,
    '_rels/.rels': `<Relationships ${packageRelations}><Relationship Id="rId1" Type="${relations}/officeDocument" Target="xl/workbook.xml"/></Relationships>`,
    'xl/_rels/workbook.xml.rels': `<Relationships ${packageRelations}>${links.join('')}<Relationship Id="rId${sheets.length + 1}" Type="${relations}/styles" Target="styles.xml"/></Relationships>`,
    'xl/workbook.xml': `<workbook ${main} xmlns:r="${relations}"><sheets>${entries.join('')}</sheets></workbook>`,
  }
}

export const pixelsOfCharacter = 7
const titleColours = { text: 'FFFFFF', fill: '409EFF' }
/** Lower numbers are those of the formats that programs bring along. */
const firstOwnFormat = 164

/** The type of the file that comes of it. */
export const sheetFileType = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'

/**
 * Makes an .xlsx file; the bytes go out as they come. Its rows stand on the first sheet. The others have titles alone, for
 * people to fill in.
 */
export function writeSheet(
  head: SheetHead,
  send: (bytes: Uint8Array) => void,
  others: readonly SheetHead[] = [],
): SheetWriter {
  const zip = new Zip((error, bytes) => {
    if (error) throw error
    send(bytes)
  })
  const addFile = (path: string, content: string) => {
    const file = open(path)
    file.push(strToU8(declaration + content), true)
  }
  function open(path: string): ZipDeflate {
    const file = new ZipDeflate(path, { level: 1 })
    zip.add(file)
    return file
  }
  const openSheet = (number: number) => open(`xl/worksheets/sheet${number}.xml`)

  const { notes, entry = [] } = head
  const comments = entry.map(({ comment = '' }) => comment)
  const hasComments = comments.some(Boolean)
  const names = [head, ...others, ...(notes ? [notes] : [])].map(({ name }) => name)
  const files = packageFiles(names, hasComments ? commentTypes : '')
  for (const [path, content] of Object.entries(files)) addFile(path, content)
  if (notes) addFile(`xl/worksheets/sheet${names.length}.xml`, noteSheet(notes.lines))

  const styles = styleTable()
  for (const [place, other] of others.entries()) beginSheet(openSheet(place + 2), other, styles).end()
  const sheet = beginSheet(openSheet(1), head, styles)
  return {
    add: sheet.add,
    finish() {
      sheet.end(hasComments ? '<legacyDrawing r:id="rId1"/>' : '')
      const more = hasComments ? commentFiles(comments) : {}
      for (const [path, content] of Object.entries(more)) addFile(path, content)
      addFile('xl/styles.xml', styles.sheet(head.titleSize))
      zip.end()
    },
  }
}

/** Writes the titles of a sheet, and then its rows as they come. `end` takes what stands behind them. */
function beginSheet(
  file: ZipDeflate,
  { titles, merges, widths, formats = [], entry = [] }: SheetHead,
  styles: ReturnType<typeof styleTable>,
) {
  const letters = widths.map((_width, place) => columnLetters(place))
  const styleOf = (part: StyledPart, column: number, colours?: CellColours) =>
    styles.numberOf(part, part === 'title' ? undefined : formats[column], colours)
  const plain = widths.map((_width, column) => styleOf('cell', column))

  let count = 0
  const write = (rows: SheetPart['rows'], style: (row: number, column: number) => number) => {
    let text = ''
    for (const [row, cells] of rows.entries()) {
      count++
      text += `<row r="${count}">`
      for (const [column, value] of cells.entries()) {
        text += cell(`${letters[column]}${count}`, style(row, column), value)
      }
      text += '</row>'
    }
    file.push(strToU8(text))
  }

  const columns = widths.map((width, place) => {
    const characters = Math.max(1, width / pixelsOfCharacter).toFixed(2)
    // What people enter below is of the column's format.
    const style = entry.length ? ` style="${styleOf('column', place)}"` : ''
    return `<col min="${place + 1}" max="${place + 1}" width="${characters}"${style} customWidth="1"/>`
  })
  const cols = columns.length ? `<cols>${columns.join('')}</cols>` : ''
  const pane = `<pane ySplit="${titles.length}" topLeftCell="A${titles.length + 1}" activePane="bottomLeft" state="frozen"/>`
  file.push(
    strToU8(
      `${declaration}<worksheet ${main} xmlns:r="${relations}"><sheetViews><sheetView workbookViewId="0">${pane}</sheetView></sheetViews>${cols}<sheetData>`,
    ),
  )
  write(titles, (row, column) => {
    const fill = row === titles.length - 1 ? entry[column]?.fill : undefined
    return styleOf('title', column, { ...titleColours, ...(fill && { fill }) })
  })

  return {
    add({ rows, colours }: SheetPart): void {
      write(rows, (row, column) => {
        const own = colours?.get(`${row},${column}`)
        return own ? styleOf('cell', column, own) : (plain[column] ?? 0)
      })
    },
    end(more = ''): void {
      const areas = merges.map(({ from, to }) => `<mergeCell ref="${letters[from]}1:${letters[to]}1"/>`)
      const merged = areas.length ? `<mergeCells count="${areas.length}">${areas.join('')}</mergeCells>` : ''
      file.push(strToU8(`</sheetData>${merged}${more}</worksheet>`), true)
    },
  }
}

/** The styles of all cells of a file. */
function styleTable() {
  const formats: string[] = []
  const styles = new Map<string, number>()

  function formatNumber(format: string | undefined): number {
    if (!format) return 0
    if (!formats.includes(format)) formats.push(format)
    return firstOwnFormat + formats.indexOf(format)
  }
  return {
    numberOf(part: StyledPart, format?: string, { text = '', fill = '' }: CellColours = {}): number {
      const key = [part, colour(text, '000000'), colour(fill, 'FFFFFF'), formatNumber(format)].join()
      const known = styles.get(key) ?? styles.size + 1
      styles.set(key, known)
      return known
    },
    sheet: (titleSize?: number) => styleSheet([...styles.keys()], formats, titleSize),
  }
}

function noteSheet(lines: readonly string[]): string {
  const rows = lines.map((line, place) => `<row r="${place + 1}">${cell(`A${place + 1}`, 0, line)}</row>`)
  return `<worksheet ${main}><cols><col min="1" max="1" width="80" customWidth="1"/></cols><sheetData>${rows.join('')}</sheetData></worksheet>`
}

function cell(place: string, style: number, value: SheetValue): string {
  const start = `<c r="${place}" s="${style}"`
  if (value === undefined || value === '') return `${start}/>`
  // Programs report a file as damaged when a number is none.
  if (Number.isFinite(value)) return `${start}><v>${value}</v></c>`
  const text = shortened(String(value), longestCellText)
  // Without the mark programs drop the blanks at both ends.
  const mark = text.trim().length < text.length ? ' xml:space="preserve"' : ''
  return `${start} t="inlineStr"><is><t${mark}>${escaped(text)}</t></is></c>`
}

function colour(digits: string, usual: string): string {
  const [, ...short] = /^([\da-f])([\da-f])([\da-f])$/i.exec(digits) ?? []
  const full = short.length ? short.map((digit) => digit + digit).join('') : digits
  return /^[\da-f]{6}$/i.test(full) ? full.toUpperCase() : usual
}

/** A column as a whole has a format alone. */
type StyledPart = 'title' | 'cell' | 'column'

/** Style 0 is nothing's; the others are each a part, a text colour, a fill colour and a format's number. */
function styleSheet(styles: readonly string[], ownFormats: readonly string[], titleSize = 11): string {
  const looks = styles.map((style) => style.split(','))
  const font = (text: string, size = '<sz val="11"/>') =>
    `<font>${size}<color rgb="FF${text}"/><name val="Calibri"/></font>`
  const fonts = looks.map(([part, text = '']) =>
    font(text, part === 'title' ? `<b/><sz val="${titleSize}"/>` : undefined),
  )
  const fills = looks.map(
    ([, , fill = '']) =>
      `<fill><patternFill patternType="solid"><fgColor rgb="FF${fill}"/><bgColor indexed="64"/></patternFill></fill>`,
  )
  const sides = ['left', 'right', 'top', 'bottom'].map(
    (side) => `<${side} style="thin"><color auto="1"/></${side}>`,
  )
  const formats = looks.map(([part, , , format = '0'], place) => {
    if (part === 'column')
      return `<xf numFmtId="${format}" applyNumberFormat="1" fontId="0" fillId="0" borderId="0" xfId="0"/>`
    const start = `<xf numFmtId="${format}" applyNumberFormat="1" fontId="${place + 1}" fillId="${place + 2}" borderId="1" xfId="0" applyFont="1" applyFill="1" applyBorder="1"`
    return part === 'cell'
      ? `${start}/>`
      : `${start} applyAlignment="1"><alignment horizontal="center" vertical="center" wrapText="1"/></xf>`
  })
  const numberFormats = ownFormats.map(
    (format, place) => `<numFmt numFmtId="${firstOwnFormat + place}" formatCode="${escaped(format)}"/>`,
  )
  const list = (name: string, entries: string[]) =>
    `<${name} count="${entries.length}">${entries.join('')}</${name}>`
  const none = (name: string) => `<fill><patternFill patternType="${name}"/></fill>`
  return [
    `<styleSheet ${main}>`,
    numberFormats.length ? list('numFmts', numberFormats) : '',
    list('fonts', [font('000000'), ...fonts]),
    list('fills', [none('none'), none('gray125'), ...fills]),
    list('borders', ['<border/>', `<border>${sides.join('')}</border>`]),
    '<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>',
    list('cellXfs', ['<xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/>', ...formats]),
    '</styleSheet>',
  ].join('')
}
