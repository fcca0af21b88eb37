import { PassThrough, type Readable } from 'node:stream'
import { setImmediate } from 'node:timers/promises'
import { longestCellText } from '../../common/cell-content'
import { shortened } from '../../common/shortened'
import type { Row, SqlValue } from '../core/database'
import type { ModelField } from '../records/model'

const formats: Partial<Record<ModelField['type'], string>> = {
  date: 'yyyy/mm/dd',
  datetime: 'yyyy/mm/dd hh:mm:ss',
}

/** An .xlsx file of one sheet, written while it is read: a title row, then the rows with real numbers and dates. */
export async function writeWorkbook(title: string, fields: ModelField[], rows: Row[]): Promise<Readable> {
  // Loaded with the first export: nothing else needs it.
  const { default: excel } = await import('exceljs')
  const stream = new PassThrough()
  // Without shared strings texts are written as results of formulas, and "&amp;" is read back as "&".
  const workbook = new excel.stream.xlsx.WorkbookWriter({ stream, useStyles: true, useSharedStrings: true })
  const sheet = workbook.addWorksheet(title.replace(/[\\/?*[\]:]/g, ' ').slice(0, 31), {
    views: [{ state: 'frozen', ySplit: 1 }],
  })
  sheet.columns = fields.map((field) => ({
    header: field.title,
    width: widthOf(field, rows),
    style: { numFmt: formatOf(field) },
  }))
  sheet.getRow(1).font = { bold: true }

  const write = async () => {
    for (const [index, row] of rows.entries()) {
      sheet.addRow(fields.map((field) => cellOf(field, row[field.name] ?? null))).commit()
      // Others are served meanwhile, and whoever asked may have gone.
      if (index % 500 === 499) await setImmediate()
      if (stream.destroyed) return
    }
    await workbook.commit()
  }
  write().catch((error: unknown) => stream.destroy(error instanceof Error ? error : new Error(String(error))))
  return stream
}

/** Room for the title and the first rows, in widths of a digit: Chinese characters take two. */
function widthOf(field: ModelField, rows: Row[]): number {
  const texts = [field.title, ...rows.slice(0, 200).map((row) => shownText(field, row[field.name] ?? null))]
  const longest = Math.max(...texts.map((text) => text.replace(/[^ -~]/gu, '00').length))
  return Math.min(Math.max(longest + 3, 10), 60)
}

function formatOf({ type, precision }: ModelField): string {
  return formats[type] ?? (type === 'number' && precision ? `0.${'0'.repeat(precision)}` : 'General')
}

function cellOf(field: ModelField, value: SqlValue): string | number | Date | null {
  if (value === null || value === '') return null
  // Sheets know no time zone: what stands in the cell are the date's UTC parts.
  if (formats[field.type]) return new Date(String(value).replace(/ (.+)/, 'T$1Z'))
  if (typeof value === 'number' && field.type !== 'flag') return value
  return shortened(shownText(field, value), longestCellText)
}

/** A value as people read it: the names of choices in place of their codes. */
export function shownText({ type, choices, precision }: ModelField, value: SqlValue): string {
  if (value === null) return ''
  if (type === 'flag') return value ? '是' : ''
  if (type === 'date' || type === 'datetime') return String(value).replaceAll('-', '/')
  if (type === 'number' && precision !== undefined) return Number(value).toFixed(precision)
  if (!choices) return String(value)
  const names = new Map(choices.map(({ code, name }) => [code, name]))
  return String(value)
    .split(',')
    .map((code) => names.get(code) ?? code)
    .join('，')
}
