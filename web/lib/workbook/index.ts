import type { Sheet } from '@common/read-workbook'

export type { Sheet }

/** The library is large and comes with the first template. */
const library = async () => (await import('exceljs')).default

export const unreadable = '文件类型不正确'

/** Reads an .xlsx file. */
export async function readWorkbook(file: Blob): Promise<Sheet[]> {
  const reader = await import('@common/read-workbook')
  try {
    return reader.readWorkbook(new Uint8Array(await file.arrayBuffer()))
  } catch (error) {
    throw new Error(unreadable, { cause: error })
  }
}

export interface HeaderCell {
  text: string
  /** The colour behind the text, as six hexadecimal digits. */
  fill: string
}

export interface HeaderSheet {
  name: string
  rows: HeaderCell[][]
  /** Cells of one row that become one, by their first and last place. */
  merges: { row: number; from: number; to: number }[]
  /** In pixels. */
  widths: (number | undefined)[]
}

const pixelsOfCharacter = 7

/** Makes an .xlsx file whose sheets hold headers to fill rows in below. */
export async function writeHeaders(sheets: readonly HeaderSheet[]): Promise<Blob> {
  const { Workbook } = await library()
  const workbook = new Workbook()
  for (const { name, rows, merges, widths } of sheets) {
    const sheet = workbook.addWorksheet(name, { views: [{ state: 'frozen', ySplit: rows.length }] })
    rows.forEach((cells, row) =>
      cells.forEach((cell, column) => style(sheet.getCell(row + 1, column + 1), cell)),
    )
    for (const { row, from, to } of merges) sheet.mergeCells(row + 1, from + 1, row + 1, to + 1)
    widths.forEach((width, column) => {
      if (width) sheet.getColumn(column + 1).width = width / pixelsOfCharacter
    })
  }
  const content = await workbook.xlsx.writeBuffer({ useSharedStrings: false })
  return new Blob([content], { type: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet' })
}

const line = { style: 'thin' } as const

function style(target: import('exceljs').Cell, { text, fill }: HeaderCell): void {
  target.value = text
  target.border = { top: line, left: line, bottom: line, right: line }
  target.font = { size: 10, bold: true, color: { argb: 'FFFFFFFF' } }
  target.alignment = { horizontal: 'center', vertical: 'middle', wrapText: true }
  target.fill = {
    type: 'pattern',
    pattern: 'solid',
    fgColor: { argb: `FF${fill}` },
    bgColor: { argb: 'FFFFFF00' },
  }
}

/** Excel allows no longer sheet names, nor these signs in them; two sheets never share one. */
export function sheetNames(titles: readonly string[]): string[] {
  const used = new Set<string>()
  return titles.map((title) => {
    const plain =
      title
        .replace(/[\\/?*[\]:]/g, ' ')
        .replace(/^'|'$/g, ' ')
        .trim() || 'Sheet'
    let name = plain.slice(0, 31)
    for (let count = 2; used.has(name.toLowerCase()); count++) name = `${plain.slice(0, 27)} ${count}`
    used.add(name.toLowerCase())
    return name
  })
}
