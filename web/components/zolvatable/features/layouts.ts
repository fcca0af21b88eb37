import { toRaw, watch } from 'vue'
import { isBlank } from '@common/blank'
import { isOff, isOn, type GridColumn } from '@common/design'
import { columnKind, dataField } from '@common/fields/column-kinds'
import { latest } from '@common/latest'
import type { OpReply } from '@common/reply'
import { confirm, toast } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { accepted, callOperation } from '@/lib/request/operation'
import { storedSession } from '@/lib/session'
import { tellFailure } from '@/lib/tell-failure'
import { fieldWords } from '@/components/host/column-words'
import { inOrder } from '../core/columns'
import {
  addedColumn,
  changesOf,
  columnIdentity,
  keepDesign,
  layoutOf,
  readLayout,
  type ColumnRecord,
} from '../core/layout'
import { textOf } from '@/lib/format/text'
import type { EventColumn, GridFeature } from '../grid'

export interface Layouts {
  /** The user's stored layout of this grid. */
  userdefcolsaved: ColumnRecord[]
  /** Columns that the next load of the layout takes out of the grid. */
  delcols: GridColumn[]
  /** Finds the user's layout and arranges the columns by it. What the form around it knows is there at once. */
  loadLayout(): Promise<void>
  /** Arranges the columns by the stored layout; tells whether the user has columns of their own in it. */
  loadFormat(): boolean
  /** The columns in their order, shown or hidden as the user has chosen: copies. */
  arrangedColumns(): GridColumn[]
  /**
   * Stores a layout and arranges the columns by it. Where a column was only `resized`, the server leaves all else as it was
   * stored last: another tab may have arranged it.
   */
  saveDefData(list: ColumnRecord[], done?: () => void, resized?: string): Promise<void>
  clearDefCols(): Promise<void>
  /** Shows a column that only the user has hidden, until the form is opened again: something has to be entered there. */
  showAgain(field: string): void
  /** A column's border was dragged. */
  headerDrag(width: number, before: number, column: EventColumn | GridColumn): void
}

const identityOf = (column: GridColumn) => textOf(columnIdentity(column))

export const layouts: GridFeature<Layouts> = (grid) => {
  /** What the layout in force says. Scripts may have shown or hidden a column since, and keep their say. */
  let shown = new Map<string, boolean>()
  const keepNewest = latest()
  /** Grids of other forms may have the same key. */
  const place = () => ({ gridkey: grid.config.key ?? '', formid: grid.listHost?.formid ?? '' })

  const layoutKey = () => `key_${grid.config.key}`

  const isShown = (column: GridColumn) => shown.get(identityOf(column)) ?? !isOff(column.originvisible)

  function arrange(column: GridColumn, record: ColumnRecord | undefined): void {
    const { originvisible, originwidth, originindex, orifixed, field = '' } = column
    const visible = record?.visible ?? !isOff(originvisible)
    const isChoice = !isOff(originvisible) && !grid.userhiddencols.includes(field)
    if (isChoice && visible !== isShown(column)) column.visible = visible
    Object.assign(column, {
      width: record?.width ?? originwidth,
      fixed: record?.fixed ?? orifixed,
      colindex: record?.sortindex ?? originindex,
    })
  }

  /** A column of the user's own has no design that names its choices, but its data source does. */
  const choicesOf = (field: string) => grid.rowSource && fieldWords({}, grid.rowSource, field).choices

  function arrangeAll(): void {
    const { config, userdefcolsaved, delcols } = grid
    keepDesign(toRaw(config.cols).map(toRaw))
    const records = new Map(userdefcolsaved.map((record) => [textOf(record.field), record]))
    const gone = new Set(delcols.splice(0).map(identityOf))
    const present = new Map(config.cols.map((column) => [identityOf(column), column]))
    const stays = (column: GridColumn) =>
      !gone.has(identityOf(column)) && (!isOn(column.useradded) || records.has(identityOf(column)))

    const added = userdefcolsaved.flatMap((record, index) => {
      if (!isOn(record.useradded)) return []
      const enumarr = choicesOf(textOf(record.field1))
      const column = { ...addedColumn(record), enumarr, originindex: config.cols.length + index }
      const old = present.get(textOf(record.field))
      if (old) Object.assign(old, column)
      return old ? [] : [column]
    })
    if (added.length || !config.cols.every(stays)) config.cols = [...config.cols.filter(stays), ...added]
    for (const column of config.cols) arrange(column, records.get(identityOf(column)))
    shown = new Map(
      [...records].flatMap(([identity, { visible }]) =>
        visible === undefined ? [] : [[identity, !isOff(visible)] as const],
      ),
    )
    grid.setFormulaCol()
  }

  /** The fields that only columns of the user's own ask for. */
  const addedFields = () =>
    grid.config.cols.flatMap((column) => (isOn(column.useradded) && dataField(column)) || [])

  function reload(): void {
    if (!grid.isRecordBody) grid.listHost?.loadListData(grid.config.name, { start: 1, bsearch: 0 })
  }

  /** Rows that were asked for before the grid was there lack the fields of the user's own columns. */
  function completeRows(): void {
    const fields = addedFields()
    let isAsked = !fields.length || grid.isRecordBody
    watch(
      () => {
        const row = isAsked ? undefined : grid.boundRows[0]
        return !!row && fields.some((field) => !(field in row))
      },
      (isIncomplete) => {
        if (!isIncomplete) return
        isAsked = true
        reload()
      },
      { immediate: true },
    )
  }

  function begin(stored: unknown): void {
    grid.userdefcolsaved = changesOf(readLayout(stored), grid.config.cols)
    if (grid.userdefcolsaved.length && grid.loadFormat()) completeRows()
  }

  /** Filters, sorts and groups go with their column: nothing would show them, and nobody could reset them. */
  function dropHidden(): void {
    const shownFields = new Set(grid.drawnColumns.map(({ column }) => column.field))
    for (const [type, filter] of Object.entries(grid.headerFilters)) {
      if (filter && !shownFields.has(type)) grid.resetChange({ type })
    }
    const hidden = grid.groupableColumns.filter(
      ({ field, isgroupcheck }) => isgroupcheck && !shownFields.has(field),
    )
    for (const column of hidden) column.isgroupcheck = false
    if (hidden.length) grid.setGroup()
    grid.keepSorts((field) => shownFields.has(field))
  }

  function take(list: ColumnRecord[]): void {
    grid.userdefcolsaved = list
    // The grid may be drawn anew while its form is open.
    if (grid.listHost) grid.listHost.griddefconfig[layoutKey()] = JSON.stringify(list)
  }

  /** The user's layout has not come, so that nobody has seen what a save would replace. */
  let isMissing = false

  /** Tells whether the server has done it, unless it was asked again meanwhile. */
  async function isDone(asked: Promise<OpReply>): Promise<boolean> {
    try {
      const reply = await keepNewest(asked)
      return reply !== undefined && !!accepted(reply)
    } catch (error) {
      tellFailure(error, 'failure')
      return false
    }
  }

  return {
    userdefcolsaved: [],
    delcols: [],
    async loadLayout() {
      const { listHost, config } = grid
      keepDesign(toRaw(config.cols).map(toRaw))
      grid.setFormulaCol()
      if (isOn(config.disabledefcol) || isBlank(config.key)) return
      const known = listHost?.griddefconfig[layoutKey()]
      if (known !== undefined) return begin(known)
      // Strangers have none.
      if (listHost && !storedSession()) return
      isMissing = true
      try {
        const reply = accepted(await callOperation('getuserdefcolumndata', place()))
        isMissing = false
        begin(reply)
        take(grid.userdefcolsaved)
      } catch (error) {
        isMissing = error instanceof TransportError
        tellFailure(error)
      }
    },
    loadFormat() {
      arrangeAll()
      return grid.userdefcolsaved.some((column) => columnKind(column).isComputed || column.field1)
    },
    arrangedColumns: () =>
      inOrder(grid.config.cols).map((column) => ({ ...toRaw(column), visible: isShown(column) })),
    async saveDefData(list, done, resized = '') {
      if (isBlank(grid.config.key)) return
      if (isMissing) {
        await grid.loadLayout()
        return grid.setUserDefFields()
      }
      const changes = changesOf(list, grid.config.cols)
      const sent = { ...place(), data: JSON.stringify(changes), resized }
      if (!(await isDone(callOperation('saveuserdefcolumndata', sent)))) return
      const before = addedFields()
      grid.commitCell()
      take(changes)
      grid.loadFormat()
      dropHidden()
      toast.done('设置成功')
      if (addedFields().some((field) => !before.includes(field))) reload()
      done?.()
    },
    async clearDefCols() {
      if (!(await confirm('确定要清除格式吗', '清除格式'))) return
      if (!(await isDone(callOperation('clearuserdefcolumndata', place())))) return
      grid.commitCell()
      take([])
      grid.loadFormat()
      dropHidden()
      toast.done('设置成功')
      grid.fieldVisible = false
    },
    showAgain(field) {
      const isHidden = (column: GridColumn) =>
        column.field === field && shown.get(identityOf(column)) === false
      const column = grid.userhiddencols.includes(field) ? undefined : grid.config.cols.find(isHidden)
      if (column) column.visible = true
    },
    headerDrag(width, _before, column) {
      const { cols, disabledefcol } = grid.config
      const dragged =
        cols.find((one) => toRaw(one) === toRaw(column)) ??
        cols.find(({ key }) => !isBlank(key) && textOf(key) === textOf(column.columnKey))
      if (!dragged || isOn(disabledefcol)) return
      dragged.width = width
      void grid.saveDefData(layoutOf(grid.arrangedColumns()), undefined, identityOf(dragged))
    },
  }
}
