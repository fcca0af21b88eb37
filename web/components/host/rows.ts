import { toRaw } from 'vue'
import { columnsByField, isOff, isOn, type TableDescriptor } from '@common/design'
import { say } from '@common/sentence'
import { uuid } from '@/lib/format/keys'
import { copyObject, textOf } from '@/lib/format/text'
import { isLine } from '@/lib/lines'
import { alertBox, toast } from '@/lib/messages'
import {
  bodyOf,
  endWith,
  gridNamed,
  gridsOf,
  keepsRows,
  keyFieldOf,
  removeRows,
  rowsOf,
  sortFieldOf,
  toCopy,
} from './bodies'
import { tellCallbackError } from './callbacks'
import type { BodyRow, FormHost, FormFeature, Row, RowSource } from './host'
import type { GridHandle } from './registries'
import { countUnchanged, enteredFields, isEntered } from './record/changes'
import { rowDefaults } from './record/defaults'
import { followReadyLines } from './record/ready-lines'
import { highestNumber, noteCopies, numberBehind, numberStep } from './record/sort-numbers'
import { runNow } from './run'

/** Rows of bodies, and what scripts change about grids. */
export interface Rows {
  currentrow: Row | []
  currenttable: string | []
  addRow(
    gridName: string,
    count?: number,
    index?: number,
    onAdded?: (rows: BodyRow[]) => unknown,
  ): Promise<BodyRow[] | undefined>
  /** The answer tells whether there are copies. They are made at once, unless a row's look-up is still open. */
  copyRow(gridName: string, rows: BodyRow[]): boolean | Promise<boolean>
  /** Lines of a record can be put back where they were. */
  delRow(gridName: string, rows: BodyRow[], onDeleted?: ((putBack?: () => void) => void) | null): void
  setBodyVisible(gridName: string, fields: string[], visible: boolean): void
  setBodyReadonly(gridName: string, fields: string[], readonly: boolean): void
  setSelection(gridName: string, rows: Row[]): void
  clearSelection(gridName: string): void
  displayByGroup(gridName: string, fields: string[], expand: boolean): void
  showDetailRowForMobil(gridName: string, row: Row): void
  /** Without a row there is none any more. */
  setCurrentRow(row: Row | undefined, gridName: string): void
  handlePaste(): void
  initGridData(): void
}

interface Place {
  grid: TableDescriptor
  body: string
  items: RowSource['items']
  rows: BodyRow[]
}

export const rows: FormFeature<Rows> = (host) => {
  const lookForNew = followReadyLines(host)

  /** Where a grid's rows stand, when the user may change them. For an approver the form stays locked. */
  function editablePlace(gridName: string): Place | undefined {
    if (host.isapproving ? host.vostate === 'browse' : host.formlock) return undefined
    const grid = gridNamed(host, gridName)
    if (!grid) {
      void alertBox(say`表格名称:${gridName}未发现定义，请检查该名称是否存在`)
      return undefined
    }
    // A step of an approval lets rows come and go where it opens some of their fields.
    if (host.isapproving && !grid.approveeditablecols?.length) return undefined
    if (keepsRows(host, grid) && grid.lacksfields) return undefined
    const body = bodyOf(host, grid)
    if (body === undefined) {
      console.error(`表格${gridName}未找到指定数据源`)
      return undefined
    }
    if (!Array.isArray(host.data[body])) host.data[body] = []
    return { grid, body, items: host.bodyitems[body]?.items ?? {}, rows: rowsOf(host.data, body) }
  }

  /**
   * Before rows change in one grid: takes over what was entered into others that keep the same rows, which are made anew.
   * When it can't, the user is told, and the rows must stay.
   */
  function takeFromOthers({ name, datasource }: TableDescriptor): boolean {
    return gridsOf(host, datasource)
      .filter((other) => other.name !== name && keepsRows(host, other))
      .every((other) => host.tbrefs[other.name]?.commitPivot() !== false)
  }

  /** The grid that keeps the rows of its body itself. */
  function keeperOf({ name }: TableDescriptor): GridHandle | undefined {
    const handle = host.tbrefs[name]
    if (!handle) toast.warning(say`表格${name}引用丢失`)
    return handle
  }

  async function tellAdded(gridName: string, added: BodyRow[], onAdded?: (rows: BodyRow[]) => unknown) {
    // Scripts that follow a line may add others to it, and would hear of these again and again.
    const followsLine = !!runNow()?.row
    try {
      const done = onAdded?.(added)
      lookForNew()
      await done
      const entered = new Map(added.map((row) => [row, enteredFields(row)]))
      for (const [row, fields] of entered)
        if (fields.length) host.tbrefs[gridName]?.referWritten(row, {}, fields)
        else entered.delete(row)
      const unheard = entered.size && !followsLine ? entered : undefined
      await host.setReferFieldValues(false, null, gridName, added, unheard)
    } catch (error) {
      tellCallbackError('增行后回调函数错误:', error)
    }
  }

  /** Columns of a grid for a script that names them; a wrong name is the script's fault. */
  function columnsFor(method: string, gridName: string) {
    const grid = gridNamed(host, gridName)
    if (grid) return grid.cols
    const text = say`表格[${gridName}]不存在,方法:${method}`
    console.error(String(text))
    toast.hint(text)
    return []
  }

  function copy(gridName: string, chosen: BodyRow[]): boolean {
    const place = editablePlace(gridName)
    if (!place || !chosen.length || isOn(place.grid.bpivot)) return false
    const { items, rows } = place
    if (!takeFromOthers(place.grid)) return false
    const { originals, behind } = toCopy(rows, chosen)
    const keyField = keyFieldOf(items)
    const sortField = sortFieldOf(items)
    const highest = highestNumber(toRaw(rows), sortField)
    const copies = originals.map((row, at) => {
      const values = copyObject(row)
      if (isOn(place.grid.istree)) renewChildren(values, textOf(place.grid.childrenfield))
      if (keyField) values[keyField] = null
      // What is filed under the key of its original's files would be in both lines.
      if (values.vofileid) values.vofileid = ''
      if (sortField) values[sortField] = highest + numberStep * (at + 1)
      const made = { ...values, sys_zolvaflag: values.sys_zolvaflag ?? '1', sys_zolvaguid: uuid() }
      if (!isLine(row)) countUnchanged([made])
      return made
    })
    noteCopies(copies, sortField)
    rows.splice(behind, 0, ...copies)
    host.tbrefs[place.grid.name]?.showAdded(copies)
    return true
  }

  /** A copy of a typed code would never get what the look-up and its scripts bring to the original. */
  async function copyChecked(gridName: string, chosen: BodyRow[]): Promise<boolean> {
    const rows = editablePlace(gridName)?.rows
    if (!rows || (await host.pending.settled()) !== 'whole') return false
    // Another record may be shown by now.
    return editablePlace(gridName)?.rows === rows && copy(gridName, chosen)
  }

  return {
    currentrow: [],
    currenttable: [],

    async addRow(gridName, count, index, onAdded) {
      const place = editablePlace(gridName)
      if (!place) return undefined
      const { grid, rows } = place
      if (!takeFromOthers(grid)) return undefined
      const number = count ?? 1
      const position = index ?? -1
      if (keepsRows(host, grid)) {
        const handle = keeperOf(grid)
        if (!handle) return rows
        const pattern = handle.pivotData[0]
        // New rows of the body have it pivoted anew: the ones that the user has removed would return.
        if (!pattern) handle.commitPivot()
        const added = pattern ? emptyCopies(pattern, number) : newRows(host, place, number, position)
        await tellAdded(gridName, added, onAdded)
        for (const row of added) if (isEntered(itemsOf(row), row)) row.sys_zolvaflag = '1'
        if (pattern) handle.pivotData.push(...added)
        else rows.splice(Math.max(position, 0), 0, ...added)
        handle.showAdded(added)
        return rows
      }
      rows.push(...newRows(host, place, number, position))
      // Read back from the record, so that what a script writes into them is seen.
      const added = rows.slice(rows.length - number)
      host.tbrefs[gridName]?.showAdded(added)
      if (onAdded && number && !isOn(grid.bpivot)) await tellAdded(gridName, added, onAdded)
      return rows
    },

    copyRow: (gridName, chosen) => (host.pending.isOpen(chosen) ? copyChecked : copy)(gridName, chosen),

    delRow(gridName, chosen, onDeleted) {
      const place = editablePlace(gridName)
      if (!place) return
      const { grid, body, rows } = place
      if (!takeFromOthers(grid)) return
      if (keepsRows(host, grid)) {
        const handle = keeperOf(grid)
        if (!handle) return onDeleted?.()
        const { pivotData } = handle
        const pivoted = toRaw(pivotData).map(toRaw)
        const removed = new Set(chosen.map((row) => toRaw(handle.rowNow(row))))
        removeRows(pivotData, removed)
        // They may have been made anew since.
        return onDeleted?.(() => handle.pivotData === pivotData && putAmong(pivotData, pivoted, removed))
      }
      const before = toRaw(rows).map(toRaw)
      const gone = new Set(chosen.map(toRaw))
      host.bodydeldata[body] = [...(host.bodydeldata[body] ?? []), ...removeRows(rows, gone)]
      onDeleted?.(() => {
        // Another record may be shown by now, or this one anew.
        if (editablePlace(gridName)?.rows !== rows) return
        const deleted = host.bodydeldata[body] ?? []
        host.bodydeldata[body] = deleted.filter((row) => !gone.has(toRaw(row)))
        putAmong(rows, before, gone)
      })
    },

    setBodyVisible(gridName, fields, visible) {
      const handle = host.tbrefs[gridName]
      if (!visible && handle) handle.userhiddencols = fields
      const columns = columnsFor('setBodyVisible', gridName)
      const named = columns.filter(({ field }) => field && fields.includes(field))
      // Of several columns of a field those come into sight that its design shows.
      const designed = columnsByField(named, ({ originvisible }) => !isOff(originvisible))
      for (const column of named) {
        column.withheld = !visible
        if (!visible || !isOff(column.originvisible) || designed[column.field ?? ''] === column)
          column.visible = visible
      }
    },
    setBodyReadonly(gridName, fields, readonly) {
      for (const column of columnsFor('setBodyReadonly', gridName)) {
        if (!fields.length || (column.field && fields.includes(column.field))) column.editable = !readonly
      }
    },

    setSelection: (gridName, chosen) => host.tbrefs[gridName]?.setSelection(chosen),
    clearSelection: (gridName) => host.tbrefs[gridName]?.clearSelection(),
    displayByGroup: (gridName, fields, expand) => host.tbrefs[gridName]?.displayByGroup(fields, expand),
    showDetailRowForMobil: (gridName, row) => host.tbrefs[gridName]?.showDetailRowForMobil(row),
    setCurrentRow(row, gridName) {
      const grid = row && host.currenttable !== gridName && gridNamed(host, gridName)
      if (grid) takeFromOthers(grid)
      host.currentrow = row ?? []
      host.currenttable = row ? gridName : []
    },
    handlePaste: () => undefined,
    initGridData: () => undefined,
  }
}

/** Puts removed rows back where they were, among those that are still there and before new ones. */
function putAmong(rows: BodyRow[], before: BodyRow[], removed: ReadonlySet<Row>): void {
  const [known, now] = [new Set(before), new Set(toRaw(rows).map(toRaw))]
  const kept = before.filter((row) => removed.has(row) || now.has(row))
  endWith(rows, 0, [...kept, ...[...now].filter((row) => !known.has(row))])
}

function newRows(host: FormHost, { grid, items, rows }: Place, count: number, index: number): BodyRow[] {
  const defaults = rowDefaults(host, items)
  const sortField = isOn(grid.bpivot) ? '' : sortFieldOf(items)
  const behind = sortField && host.ismobile && index >= 0 ? numberBehind(rows, sortField, index) : undefined
  const highest = behind === undefined ? highestNumber(toRaw(rows), sortField) : 0
  const made = Array.from({ length: count }, (_, at) => ({
    ...defaults,
    ...(sortField && { [sortField]: behind ?? highest + numberStep * (at + 1) }),
    sys_zolvaflag: '',
    sys_zolvaguid: uuid(),
  }))
  countUnchanged(made)
  return made
}

/** The rows below a copied row are copies too, and need identities of their own. */
function renewChildren(row: Row, field: string): void {
  const children = row[field]
  if (!Array.isArray(children)) return
  for (const child of children as Row[]) {
    child.sys_zolvaguid = uuid()
    renewChildren(child, field)
  }
}

/** Pivoted rows have fields that the model doesn't know. */
const itemsOf = (row: BodyRow): RowSource['items'] =>
  Object.fromEntries(
    Object.keys(row).flatMap((field) => (field.startsWith('sys_') ? [] : [[field, { field }]])),
  )

function emptyCopies(pattern: BodyRow, count: number): BodyRow[] {
  const fields = Object.keys(pattern).filter((field) => !field.startsWith('sys_'))
  const empty = Object.fromEntries(fields.map((field) => [field, null]))
  const made = Array.from({ length: count }, () => ({ ...empty, sys_zolvaflag: '', sys_zolvaguid: uuid() }))
  countUnchanged(made)
  return made
}
