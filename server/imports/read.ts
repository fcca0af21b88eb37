import { createHash } from 'node:crypto'
import { countedFor, type CountedIn } from '../../common/counted-in'
import { readNumber } from '../../common/read-number'
import { storedNumber } from '../../common/rounding'
import {
  countedBeside,
  findHead,
  mostAbove,
  recordFinder,
  type Head,
  type ReadRow,
} from '../../common/sheet-table'
import type { OmittedRows } from '../../common/wire/import-remarks'
import type { CallContext } from '../core/operation'
import { eachInPieces } from '../core/pace'
import { readInProcess } from '../files/reader-process'
import { isMeant, rowOf, type Column } from './columns'
import { rowCounter, type SheetRow } from './limits'
import type { OtherSheets } from './workbook-reader'

const script = new URL('./workbook-reader.ts', import.meta.url)

interface Table {
  columns: Column[]
  rows: SheetRow[]
  /** A digest of the file. Files with the same cells have the same, also when they were stored anew. */
  file: string
  /** The names of its other sheets. */
  sheets: string[]
  omitted: OmittedRows
  counted?: CountedIn | undefined
}

/** The first sheet of a workbook: its titles, which give the columns, and the rows below them. */
export async function readTable(
  path: string,
  { user }: Pick<CallContext, 'user'>,
  columnsOf: (titles: string[]) => Column[],
): Promise<Table> {
  const hash = createHash('sha256')
  const count = rowCounter()
  const table: Table = { columns: [], rows: [], file: '', sheets: [], omitted: { hidden: [], others: [] } }
  let titlesAt = 0
  /** The rows until the titles are known. */
  const first: ReadRow[] = []
  let shown = 0
  let take = (row: ReadRow): void => {
    first.push(row)
    if (!row.isHidden && ++shown === mostAbove) takeFirst()
  }
  function takeFirst(): void {
    const head = findHead(first, headReader(columnsOf))
    if (!head) return
    const { columns, places, titles, number } = head
    const { isRecord, omitted } = recordFinder(titles)
    Object.assign(table, { columns, omitted })
    titlesAt = number
    take = (row) => void (isRecord(row) && table.rows.push(count(rowOf(row, columns, places))))
    first.filter((row) => row.number > number).forEach((row) => take(row))
  }

  await readInProcess(
    { script, paths: [path], person: user.code, seconds: 120 },
    (row: ReadRow | OtherSheets) => {
      if ('sheets' in row) return void (table.sheets = row.sheets)
      if (!row.isHidden) hash.update(JSON.stringify(row.cells))
      take(row)
    },
  )
  if (shown < mostAbove) takeFirst()
  const counted = countedBeside(first, titlesAt, table.omitted)
  return { ...table, counted, file: hash.digest('hex') }
}

/** Writes out what the file counts in thousands, say, in the columns of these fields. */
export async function multiplyCounted(
  { columns, rows, counted }: Table,
  fields: readonly string[],
): Promise<void> {
  const factors = columns.flatMap(({ field, title }) => {
    const factor = fields.includes(field) ? countedFor(title, counted)?.factor : undefined
    return factor ? [{ field, factor }] : []
  })
  if (!factors.length) return
  await eachInPieces(rows, (row) => {
    for (const { field, factor } of factors) {
      const number = readNumber(row[field])
      if (number !== undefined) row[field] = storedNumber(number * factor)
    }
  })
}

interface KnownHead extends Head {
  titles: string[]
  columns: Column[]
  places: number[]
}

/** What a row of titles leaves empty says the one above it, where that names a field. */
const headReader =
  (columnsOf: (titles: string[]) => Column[]) =>
  (lower: string[], upper: string[]): KnownHead => {
    const placesOf = (titles: string[]) => titles.flatMap((title, place) => (title ? [place] : []))
    const above = columnsOf(upper)
    const known = new Set(placesOf(upper).filter((_place, at) => above[at] && isMeant(above[at])))
    const titles = Array.from(
      { length: Math.max(lower.length, upper.length) },
      (_, place) => lower[place] || (known.has(place) ? (upper[place] ?? '') : ''),
    )
    const columns = columnsOf(toldApart(titles, upper))
    // Those that are told apart may name no field any more, and are titles all the same.
    return { titles, columns, places: placesOf(titles), known: columnsOf(titles).filter(isMeant).length }
  }

/** Titles that stand below several headings say below which: 借方 of 期初余额 and of 期末余额, or a price before and after. */
function toldApart(titles: readonly string[], upper: readonly string[]): string[] {
  let last = ''
  const headings = titles.map((_title, place) => (last = upper[place] || last))
  const byTitle = new Map<string, Set<string>>()
  for (const [place, title] of titles.entries())
    byTitle.set(title, (byTitle.get(title) ?? new Set()).add(headings[place] ?? ''))
  return titles.map((title, place) =>
    title && (byTitle.get(title)?.size ?? 0) > 1 ? `${headings[place] ?? ''} ${title}`.trim() : title,
  )
}
