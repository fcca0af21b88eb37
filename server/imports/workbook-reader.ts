/** Runs in a process of its own: gives the rows of a workbook's first sheet, titles first. */
import { readFileSync } from 'node:fs'
import { Readable } from 'node:stream'
import excel from 'exceljs'
import { strToU8, unzipSync, zipSync } from 'fflate'
import { cellContent, cellDateText } from '../../common/cell-content'
import { refuse, Refused } from '../core/refusal'
import { answerReading } from '../files/reader-process'
import { longestRow, mostColumns, tooMuch } from './limits'

const largestPart = 400 * 1024 * 1024
const sharedTexts = 'xl/sharedStrings.xml'
/** What the library must know before it meets a sheet, or it would unpack the sheet to the disk. */
const leadingParts = ['xl/_rels/workbook.xml.rels', 'xl/workbook.xml', 'xl/styles.xml', sharedTexts]

const signs = { blank: 0x20, slash: 0x2f, tag: 0x3c, tagEnd: 0x3e, f: 0x66, g: 0x67 }
const isNameEnd = (byte = 0) => byte <= signs.blank || byte === signs.slash || byte === signs.tagEnd

/**
 * The library takes what a formula gives for a number, also a date, a yes or an error. Under a tag that it doesn't know
 * the formula is no more there, and its result is read like any other value.
 */
function hideFormulas(sheet: Uint8Array): void {
  for (let at = sheet.indexOf(signs.tag); at >= 0; at = sheet.indexOf(signs.tag, at + 1)) {
    const name = sheet[at + 1] === signs.slash ? at + 2 : at + 1
    if (sheet[name] === signs.f && isNameEnd(sheet[name + 1])) sheet[name] = signs.g
  }
}

/** The workbook with nothing but its first sheet and what that needs. No part unpacks to more than it says. */
function firstSheetOf(file: Uint8Array): Uint8Array {
  let sheet = ''
  let size = 0
  const parts = unzipSync(file, {
    filter({ name, originalSize }) {
      if (/^xl\/worksheets\/sheet\d+\.xml$/.test(name)) sheet ||= name
      if (name !== sheet && !leadingParts.includes(name)) return false
      size += originalSize
      return size <= largestPart || tooMuch()
    },
  })
  parts[sharedTexts] ??= strToU8('<sst/>')
  const content = parts[sheet]
  const ordered = [...leadingParts, sheet].map((name) => [name, parts[name]] as const)
  if (!content || !ordered[0]?.[1]) return refuse('文件类型不正确')
  hideFormulas(content)
  return zipSync(Object.fromEntries(ordered.flatMap(([name, part]) => (part ? [[name, part]] : []))), {
    level: 0,
  })
}

/** The library decodes each piece by itself, so none may end inside a character. */
function* piecesOf(bytes: Uint8Array): Generator<Buffer> {
  for (let start = 0, end = 0; start < bytes.length; start = end) {
    end = Math.min(start + 64 * 1024, bytes.length)
    while (((bytes[end] ?? 0) & 0xc0) === 0x80) end++
    yield Buffer.from(bytes.subarray(start, end))
  }
}

function cellsOf(row: excel.Row): unknown[] {
  const cells: unknown[] = []
  let length = 0
  row.eachCell((cell, column) => {
    const content = cellContent(cell.value)
    if (content === undefined) return
    length += String(content).length
    if (column > mostColumns || length > longestRow) tooMuch()
    cells[column - 1] = content instanceof Date ? cellDateText(content).replace(' 00:00:00', '') : content
  })
  return Array.from(cells, (cell) => cell ?? '')
}

await answerReading(async function* ([path = '']) {
  try {
    const reader = new excel.stream.xlsx.WorkbookReader(
      Readable.from(piecesOf(firstSheetOf(readFileSync(path)))),
      {
        worksheets: 'emit',
        sharedStrings: 'cache',
        styles: 'cache',
        hyperlinks: 'ignore',
        entries: 'ignore',
      },
    )
    for await (const sheet of reader) {
      for await (const row of sheet) {
        const cells = cellsOf(row)
        if (cells.length) yield cells
      }
    }
  } catch (error) {
    throw error instanceof Refused ? error : new Refused('文件类型不正确')
  }
})
