import { computed, nextTick, shallowRef, toRaw, watch } from 'vue'
import { say } from '@common/sentence'
import { isLine } from '@/lib/lines'
import { toast } from '@/lib/messages'
import type { BodyRow, Row } from '@/components/host/host'
import { beginRows } from '@/components/host/record/changes'
import { refuses } from '../core/settings'
import type { GridFeature, RowKeeper } from '../grid'
import { allCellRows } from './all-cell-rows'

type After = (() => unknown) | undefined

export interface RowCommands {
  /** Adds, copies and deletes rows: the host, unless they are no part of its record. */
  readonly rowKeeper: RowKeeper | null
  addRow(after?: unknown): Promise<void>
  /** The answer tells whether there are copies. */
  copyRow(): boolean | Promise<boolean>
  delRow(after?: unknown): Promise<void>
  /** Leads the user to lines that somebody has just added. */
  showAdded(rows: readonly Row[]): void
}

const defaultCount = 5

/** Buttons hand their click over where scripts hand a function. */
const asAfter = (after: unknown) => (typeof after === 'function' ? (after as After) : undefined)

export const rowCommands: GridFeature<RowCommands> = (grid) => {
  /** On phones new rows stand where the user is. */
  const insertPlace = () =>
    (grid.parent?.ismobile ?? grid.isPhone) && grid.currow
      ? grid.boundRows.findIndex((row) => row.sys_zolvaguid === grid.currow?.sys_zolvaguid)
      : -1

  /** Lines that are still being filled may be sorted elsewhere. */
  const added = shallowRef<readonly Row[]>([])
  watch([added, () => !!grid.parent?.massWrites], ([rows, isFilling]) => {
    const [first] = rows
    if (isFilling || !first) return
    added.value = []
    // Lines that come by themselves turn no page below the hands of whoever is entering some.
    const isEntering = !!grid.editedCell || grid.rowsView?.hasKeyboard?.()
    if (isEntering && !grid.pageRows.includes(toRaw(first))) return
    // A phone's page would leave what the user is at, to scroll to its cards.
    if (grid.isPhoneList) grid.toPageOf(first)
    else grid.reveal(rows, true)
  })

  /** Once the entries before have been forgotten. Ctrl+Z is about the table then. */
  const noteUndo = (undo: () => unknown) =>
    void nextTick(() => {
      grid.noteRows(undo)
      grid.rowsView?.takeKeyboard?.()
    })

  async function remove(
    rows: Row[],
    onRemoved?: (putBack?: () => void) => void,
    after?: unknown,
  ): Promise<void> {
    if (refuses(await grid.beforedelrow1?.(rows, grid))) return
    grid.commitCell()
    // Called back only when the rows are gone.
    grid.rowKeeper?.delRow?.(grid.config.name, rows, (putBack) => void afterwards(putBack))

    async function afterwards(putBack?: () => void): Promise<void> {
      grid.tellUnkept()
      // The host knows the top rows only.
      grid.removeChildren(rows)
      onRemoved?.(putBack)
      if (!refuses(await grid.afterdelrow1?.(rows, grid))) asAfter(after)?.()
    }
  }

  /** Rows that were added by mistake, but for those that hold something by now. Leads back to where their user was. */
  async function takeAway(rows: readonly Row[], from?: Parameters<typeof grid.enterCell>[0]): Promise<void> {
    const ids = new Set(rows.map(({ sys_zolvaguid: id }) => id))
    const empty = grid.pivotedRows.filter((row) => ids.has(row.sys_zolvaguid) && !isLine(row))
    if (empty.length) await remove(empty)
    if (from) grid.enterCell(from)
    grid.rowsView?.takeKeyboard?.()
  }

  return {
    rowKeeper: computed(() => grid.props.rowkeeper ?? grid.parent),

    async addRow(after) {
      const { config, isPhone, rowKeeper, cursorRow, currentColumn: column } = grid
      if (grid.props.pagetype !== 'inner') toast.warning('当前数据源为远程数据源，切换分页会导致增行数据丢失')
      if (!rowKeeper?.addRow || !grid.canChangeRows()) return
      if (refuses(await grid.beforeaddrow1?.(grid))) return
      grid.commitCell()
      const count = isPhone ? 1 : Number(config.addrowcount) || defaultCount
      let newRows: Row[] = []
      const rows = await rowKeeper.addRow(config.name, count, insertPlace(), (added: BodyRow[]) => {
        newRows = added
        void beginRows(added, (rows) => grid.afteraddrow1?.(rows, grid))
      })
      if (!rows) return
      grid.tellUnkept()
      const [first] = newRows
      if (first && grid.isPhoneList) grid.rowEditClick(first)
      grid.reveal(newRows)
      // Whoever has clicked the button writes on there, and not on the button.
      if (first && after instanceof Event && !grid.isPhoneList) {
        grid.enterRow(first)
        grid.noteRows(() => takeAway(newRows, cursorRow && { row: cursorRow, column }))
      }
      asAfter(after)?.()
    },

    copyRow() {
      const { config, reportedRows, rowKeeper } = grid
      if (!grid.canChangeRows()) return false
      if (!reportedRows.length) toast.warning('请选择需要拷贝的行')
      if (!reportedRows.length || !rowKeeper?.copyRow) return false
      grid.commitCell()
      grid.forgetEntries()
      const before = new Set(grid.boundRows)
      const answer = rowKeeper.copyRow(config.name, [...reportedRows])
      void Promise.resolve(answer).then((isCopied) => {
        const copies = grid.boundRows.filter((row) => !before.has(row))
        if (isCopied && !grid.isTree) noteUndo(() => remove(copies))
      })
      return answer
    },

    showAdded(rows) {
      grid.spareRows(rows)
      added.value = [...added.value, ...rows]
    },

    async delRow(after) {
      const { reportedRows } = grid
      if (!grid.canChangeRows()) return
      if (!reportedRows.length) return toast.warning('请选择需要删除的行')
      const rows = [...reportedRows]
      const place = allCellRows(grid).indexOf(toRaw(rows[0] as Row)) + 1
      await remove(
        rows,
        (putBack) => {
          // They may have been ticked long ago, out of sight. Cards tell it themselves.
          if (rows.length > 1) toast.done(say`已删除 ${rows.length} 行`)
          else if (!grid.isPhoneList) toast.done(place ? say`已删除第 ${place} 行` : '已删除一行')
          if (putBack && !grid.isTree) noteUndo(putBack)
        },
        after,
      )
    },
  }
}
