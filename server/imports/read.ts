import { createHash } from 'node:crypto'
import type { CallContext } from '../core/operation'
import { readInProcess } from '../files/reader-process'
import { isMeant, rowOf, type Column } from './columns'
import { rowCounter, type SheetRow } from './limits'
import type { OtherSheets, ReadRow } from './workbook-reader'

const script = new URL('./workbook-reader.ts', import.meta.url)

/** A heading and notes may stand above the titles. */
const mostAbove = 10

interface Table {
  columns: Column[]
  rows: SheetRow[]
  /** A digest of the file. Files with the same cells have the same, also when they were stored anew. */
  file: string
  /** The names of its other sheets. */
  sheets: string[]
}

/** The first sheet of a workbook: its titles, which give the columns, and the rows below them. */
export async function readTable(
  path: string,
  { user }: Pick<CallContext, 'user'>,
  columnsOf: (titles: string[]) => Column[],
): Promise<Table> {
  const hash = createHash('sha256')
  const count = rowCounter()
  const table: Table = { columns: [], rows: [], file: '', sheets: [] }
  const first: ReadRow[] = []
  let head: Head | undefined

  function take(row: ReadRow): void {
    if (head) table.rows.push(count(rowOf(row, head.columns, head.places)))
    else if (first.push(row) === mostAbove) takeFirst()
  }
  function takeFirst(): void {
    head = headIn(first, columnsOf)
    table.columns = head.columns
    first.slice(head.end).forEach(take)
  }

  await readInProcess(
    { script, paths: [path], person: user.code, seconds: 120 },
    (row: ReadRow | OtherSheets) => {
      if ('sheets' in row) return void (table.sheets = row.sheets)
      hash.update(JSON.stringify(row.cells))
      take(row)
    },
  )
  if (!head && first.length) takeFirst()
  return { ...table, file: hash.digest('hex') }
}

interface Head {
  columns: Column[]
  places: number[]
  /** Where the rows below it begin. */
  end: number
}

/**
 * The titles are the first row, unless one below it names more fields. Where they have two rows, the lower one says more,
 * or repeats what is merged with it. What it leaves empty says the upper one.
 */
function headIn(rows: readonly ReadRow[], columnsOf: (titles: string[]) => Column[]): Head {
  const written = rows.map(({ cells }) => cells.map((cell) => String(cell).trim()))
  const heads = rows.map(({ repeated }, at) => {
    const titles = withUpper(written[at] ?? [], written[at - 1] ?? [], columnsOf)
    const columns = columnsOf(titles)
    const places = titles.flatMap((title, place) => (title ? [place] : []))
    return {
      columns,
      places,
      end: at + 1,
      known: columns.filter(isMeant).length,
      isLower: repeated.length > 0,
    }
  })
  return heads.reduce((best, head) => {
    // One title may as well be a value, and what comes later may be the titles of another table.
    const mayBe = head.known > 0 && (best.known < 2 || head.end === best.end + 1)
    const saysMore = head.known > Math.max(best.known, 1)
    return mayBe && (saysMore || (head.isLower && head.known === best.known)) ? head : best
  })
}

/** A row of titles with those above its empty cells that name a field. */
function withUpper(
  titles: readonly string[],
  upper: readonly string[],
  columnsOf: (titles: string[]) => Column[],
): string[] {
  const isTitle = (title = '') => title !== '' && columnsOf([title]).some(isMeant)
  return Array.from({ length: Math.max(titles.length, upper.length) }, (_, place) => {
    const above = upper[place] ?? ''
    return titles[place] || (isTitle(above) ? above : '')
  })
}
