import { createHash } from 'node:crypto'
import type { CallContext } from '../core/operation'
import { readInProcess } from '../files/reader-process'
import { rowOf, type Column } from './columns'
import { rowCounter, type SheetRow } from './limits'
import type { ReadRow } from './workbook-reader'

const script = new URL('./workbook-reader.ts', import.meta.url)

/** The first sheet of a workbook: one row of titles, which give the columns, and the rows below it. Files with the same
 * cells have the same digest, also when they were stored anew. */
export async function readTable(
  path: string,
  { user }: Pick<CallContext, 'user'>,
  columnsOf: (titles: string[]) => Column[],
): Promise<{ columns: Column[]; rows: SheetRow[]; digest: string }> {
  const hash = createHash('sha256')
  const count = rowCounter()
  const rows: SheetRow[] = []
  let columns: Column[] = []
  let places: number[] | undefined
  await readInProcess(
    { script, paths: [path], person: user.code, seconds: 120 },
    ({ cells, repeated }: ReadRow) => {
      hash.update(JSON.stringify(cells))
      if (places) {
        rows.push(count(rowOf({ cells, repeated }, columns, places)))
        return
      }
      const titles = cells.map((cell) => String(cell).trim())
      places = titles.flatMap((title, place) => (title ? [place] : []))
      columns = columnsOf(titles)
    },
  )
  return { columns, rows, digest: hash.digest('hex') }
}
