import { textOf } from '@/lib/format/text'
import type { Row } from '@/components/host/host'
import { giveUpEmptied } from '@/components/host/record/changes'
import { isEditable } from '../core/edit-walk'
import type { Grid } from '../grid'

export interface Former {
  row: Row
  before: Row
  /** Only the fields of `before` go back: something else has come into the row since, and what follows is made anew. */
  isPart?: boolean
}

function restore({ row, before, isPart }: Former): void {
  for (const field of Object.keys(row)) if (!isPart && !(field in before)) Reflect.deleteProperty(row, field)
  Object.assign(row, before)
}

/**
 * Brings rows back to how they were. Scripts hear of it as of any change: they keep totals elsewhere. What they make of
 * the rows themselves goes back too.
 */
export async function putBack(grid: Grid, rows: readonly Former[]): Promise<void> {
  const fields = grid.config.cols.flatMap((column) => (isEditable(column) && column.field) || [])
  const changes = rows.map((former) => {
    const { row, before, isPart } = former
    const isOther = (field: string) => textOf(row[field]) !== textOf(before[field])
    return { former, entered: fields.filter((field) => (!isPart || field in before) && isOther(field)) }
  })
  // What is still being looked up for the rows isn't wanted any more, and scripts may still write into them.
  rows.forEach(restore)
  await grid.pending.quieted()
  await grid.writeMany('changed', async () => {
    for (const { former, entered } of changes) {
      const { row, before, isPart } = former
      for (const field of entered) {
        restore(former)
        await grid.valuechanged(row, field, before[field])
      }
      restore(former)
      if (isPart) for (const field of entered) grid.formulaExecute(field, row)
      if (grid.isRecordBody) giveUpEmptied(grid.rowSource?.items ?? {}, row)
    }
  })
}
