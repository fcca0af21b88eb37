/*
 * Writes one value into one column of many rows at once, as a dialog asks for it. `openBatch`
 * prepares the dialog, `setSelCol` and `setSelCol1` choose the columns for the change and for its
 * conditions, and `batchEdit` checks the input, picks the rows and writes. The dialog's state
 * lives in `batcheditinfo` and outlasts its closing, so it is checked again at the next opening.
 */
import { computed, reactive } from 'vue'
import { lacksField } from '@common/condition/comparisons'
import type { GridColumn } from '@common/design'
import { dataField } from '@common/fields/column-kinds'
import { shownAs } from '@common/fields/value-kinds'
import { isLine } from '@/lib/lines'
import { toast } from '@/lib/messages'
import type { Row } from '@/components/host/host'
import { copyObject } from '@/lib/format/text'
import { conditionTest, unreadable, type BatchCondition } from '../core/batch'
import { isEditable } from '../core/edit-walk'
import { refuses } from '../core/settings'
import type { GridFeature } from '../grid'
import { isRecordLocked } from './permissions'

export interface BatchEditing {
  /** The dialog is open. */
  editVisible: boolean
  batcheditinfo: { field: string; value: unknown; filter: BatchCondition[] }
  /** The column that is changed. */
  filtercol: Partial<GridColumn>
  /** The columns that conditions can name, and those of them that may be changed now. */
  readonly batchColumns: GridColumn[]
  readonly batchEditableColumns: GridColumn[]
  /** The rows that are meant: what the user has selected, entered or not, else all lines that no filter hides. */
  batchRows(): readonly Row[]
  openBatch(): void
  setSelCol(field: string): void
  setSelCol1(condition: BatchCondition): void
  /** Writes the value into the rows that are meant, as far as they satisfy the conditions. */
  batchEdit(): Promise<void>
}

export const batchEditing: GridFeature<BatchEditing> = (grid) => ({
  editVisible: false,
  batcheditinfo: { field: '', value: '', filter: [] },
  filtercol: {},
  batchColumns: computed(() =>
    grid.allColumns.filter((column) => dataField(column) && grid.isColumnShown(column)),
  ),
  batchEditableColumns: computed(() =>
    grid.batchColumns.filter((column) => isEditable(column) && grid.canWriteCell({}, column.field ?? '')),
  ),
  // Selected rows win over everything else; only without them are the kept rows and their children
  // taken.
  batchRows: () =>
    grid.reportedRows.length ? grid.reportedRows : grid.withChildren(grid.keptRows).filter(isLine),
  openBatch() {
    if (isRecordLocked(grid)) return
    // Ends the editing of a cell first, since the batch is about to work on the same rows.
    grid.commitCell()
    // The column of the last time may have been hidden or locked since.
    if (!grid.batchEditableColumns.some(({ field }) => field === grid.batcheditinfo.field)) grid.setSelCol('')
    grid.editVisible = true
  },
  setSelCol(field) {
    grid.filtercol = grid.columnsByField[field] ?? {}
    // The value belonged to the column chosen before, so it is emptied with each change of column.
    Object.assign(grid.batcheditinfo, { field, value: '' })
  },
  setSelCol1(condition) {
    Object.assign(condition, { filtercol: grid.columnsByField[condition.field], value: '' })
  },
  async batchEdit() {
    const { field, filter } = grid.batcheditinfo
    if (!field) return toast.warning('请选择修改字段')
    if (filter.some(lacksField)) return toast.warning('请选择条件的字段')
    // Entries without a field that passed the check above take no part in choosing rows.
    const conditions = filter.filter((condition) => condition.field)
    const columnOf = (name: string) => grid.columnsByField[name] ?? { field: name }
    // Runs parallel to `conditions`; undefined marks a condition whose value cannot be used.
    const tests = conditions.map((condition) => {
      const column = columnOf(condition.field)
      return condition.value === unreadable
        ? undefined
        : conditionTest(condition, column, grid.shownDigits(column), grid.props.remotedata)
    })
    // Place 0 is the new value itself, so each condition sits one place later than its test: the
    // second condition has place 2 and is judged by tests[1].
    const mistyped = [grid.batcheditinfo, ...conditions].filter(({ value }, place) =>
      place ? !tests[place - 1] : value === unreadable,
    )
    for (const entry of mistyped) entry.value = ''
    if (mistyped.length) return toast.warning('输入的值无效，请重新输入')
    const { value } = grid.batcheditinfo
    for (const condition of filter) {
      condition.coltype = shownAs(grid.columnsByField[condition.field] ?? {})
    }
    // A row must be writable in this field and pass every condition. Without conditions, all
    // writable rows are taken.
    const rows = grid
      .batchRows()
      .filter((row) => grid.canWriteCell(row, field) && tests.every((passes) => passes?.(row)))
      .map((row): Row => reactive(row))
    if (!rows.length) return toast.warning('没有符合条件的行')
    // The script is asked before anything is written. If it refuses, the rows stay as they are and
    // the dialog stays open.
    if (refuses(await grid.batcheditevent11?.(rows, field, grid))) return
    // Must be copied before the writing, which changes these very rows; skipped where no script
    // will ask for the old values.
    const old = grid.batcheditevent1 && copyObject(rows)
    const column = columnOf(field)
    const faults = await grid.writeMany('changed', async (write) => {
      for (const row of rows) await write(row, column, value)
    })
    // Only a complete failure keeps the dialog open. If 2 of 5 rows are refused, the rest counts
    // as done, and the script below still receives all 5.
    if (!faults || faults.refused.length === rows.length) return
    await grid.following(rows, field)(() => grid.batcheditevent1?.(rows, old, field, grid))
    grid.editVisible = false
    toast.done('批改成功')
  },
})
