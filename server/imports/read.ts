import type { CallContext } from '../core/operation'
import { readInProcess } from '../files/reader-process'
import type { SentRow } from '../records/store'
import { rowOf, type Column } from './columns'
import { rowCounter } from './limits'

const script = new URL('./workbook-reader.ts', import.meta.url)

/** The first sheet of a workbook: one row of titles, which give the columns, and the rows below it. */
export async function readTable(
  path: string,
  { user }: Pick<CallContext, 'user'>,
  columnsOf: (titles: string[]) => Column[],
): Promise<{ columns: Column[]; rows: SentRow[] }> {
  const count = rowCounter()
  const rows: SentRow[] = []
  let columns: Column[] = []
  let places: number[] | undefined
  await readInProcess({ script, paths: [path], person: user.code, seconds: 120 }, (cells: unknown[]) => {
    if (places) {
      rows.push(count(rowOf(cells, columns, places)))
      return
    }
    const titles = cells.map((cell) => String(cell).trim())
    places = titles.flatMap((title, place) => (title ? [place] : []))
    columns = columnsOf(titles)
  })
  return { columns, rows }
}
