import { textOf } from '@/lib/format/text'
import type { Row } from '@/components/host/host'
import { isEditable } from '../core/edit-walk'
import type { Grid } from '../grid'

function restore(row: Row, before: Row): void {
  for (const field of Object.keys(row)) if (!(field in before)) Reflect.deleteProperty(row, field)
  Object.assign(row, before)
}

/**
 * Brings rows back to how they were. Scripts hear of it as of any change: they keep totals elsewhere. What they make of
 * the rows themselves goes back too.
 */
export async function putBack(grid: Grid, rows: ReadonlyMap<Row, Row>): Promise<void> {
  const fields = grid.config.cols.flatMap((column) => (isEditable(column) && column.field) || [])
  const changes = Array.from(rows, ([row, before]) => ({
    row,
    before,
    entered: fields.filter((field) => textOf(row[field]) !== textOf(before[field])),
  }))
  // What is still being looked up for the rows isn't wanted any more, and scripts may still write into them.
  for (const { row, before } of changes) restore(row, before)
  await grid.pending.quieted()
  await grid.writeMany('changed', async () => {
    for (const { row, before, entered } of changes) {
      for (const field of entered) {
        restore(row, before)
        await grid.valuechanged(row, field, before[field])
      }
      restore(row, before)
    }
  })
}
