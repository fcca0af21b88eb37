import { Readable } from 'node:stream'
import { dayNumberOf } from '../../common/cell-content'
import { pixelsOfCharacter, writeSheet, type SheetHead, type SheetValue } from '../../common/sheet'
import type { ModelField } from '../company/model'
import { shownParts } from '../company/value-words'
import type { Row, SqlValue } from '../core/database'
import { yieldToOthers } from '../core/pace'

const formats: Partial<Record<ModelField['type'], string>> = {
  date: 'yyyy-mm-dd',
  datetime: 'yyyy-mm-dd hh:mm',
}

const rowsAtOnce = 100

interface Book {
  title: string
  fields: ModelField[]
  rows: Row[]
  /** What stands between several choices, in the reader's language. */
  between?: string
  /** What the rows were narrowed by, under its heading. */
  notes?: SheetHead['notes']
}

/** An .xlsx file, written while it is read: a title row, then the rows with real numbers and dates. */
export function writeWorkbook({ title, fields, rows, notes, between }: Book): Readable {
  const name = title.replace(/[\\/?*[\]:]/g, ' ').slice(0, 31)
  const head = {
    name,
    // No two sheets may have one name.
    notes: notes && { ...notes, name: notes.name === name ? `${name.slice(0, 29)} 2` : notes.name },
    titles: [fields.map((field) => field.title)],
    merges: [],
    widths: fields.map((field) => widthOf(field, rows) * pixelsOfCharacter),
    formats: fields.map(formatOf),
  }
  const cellsOf = (row: Row) => fields.map((field) => cellOf(field, row[field.name] ?? null, between))

  async function* write(): AsyncGenerator<Uint8Array> {
    const written: Uint8Array[] = []
    const sheet = writeSheet(head, (bytes) => written.push(bytes))
    for (let start = 0; start < rows.length; start += rowsAtOnce) {
      sheet.add({ rows: rows.slice(start, start + rowsAtOnce).map(cellsOf) })
      yield* written.splice(0)
      await yieldToOthers()
    }
    sheet.finish()
    yield* written
  }
  return Readable.from(write(), { objectMode: false })
}

/** Room for the title and the first rows, in widths of a digit: Chinese characters take two. */
function widthOf(field: ModelField, rows: Row[]): number {
  const texts = [field.title, ...rows.slice(0, 200).map((row) => shownText(field, row[field.name] ?? null))]
  const longest = Math.max(...texts.map((text) => text.slice(0, 60).replace(/[^ -~]/gu, '00').length))
  return Math.min(Math.max(longest + 3, 10), 60)
}

function formatOf({
  type,
  datePattern,
  shownDigits,
  precision = shownDigits,
}: ModelField): string | undefined {
  return (
    formats[type]?.slice(0, datePattern?.length) ??
    (type === 'number' && precision ? `#,##0.${'0'.repeat(precision)}` : undefined)
  )
}

function cellOf(field: ModelField, value: SqlValue, between?: string): SheetValue {
  if (value === null || value === '') return undefined
  // Sheets know no time zone: what stands in the cell are the date's UTC parts.
  if (formats[field.type])
    return dayNumberOf(new Date(String(value).replace(/ (.+)/, 'T$1Z'))) ?? shownText(field, value)
  if (typeof value === 'number' && field.type !== 'flag' && !field.choices) return value
  return shownText(field, value, between)
}

/** A value as the cells of lists show it: the names of choices in place of their codes. */
export const shownText = (field: ModelField, value: SqlValue, mark = between): string =>
  shownTexts(field, value).join(mark)

/** What stands between several choices. */
export const between = '、'

/** The same, each of several choices by itself. */
export const shownTexts = (field: ModelField, value: SqlValue): string[] =>
  shownParts(field, value).map((part) => (typeof part === 'string' ? part : part.typed))
