import { computed, reactive, shallowRef, toRaw, watch } from 'vue'
import { isOn } from '@common/design'
import { say } from '@common/sentence'
import { toast } from '@/lib/messages'
import type { ReferRequest } from '@/components/host'
import type { Row } from '@/components/host/host'
import { takesSeveral } from '@/components/host/references'
import { finderIn } from '../core/row-finder'
import type { GridFeature } from '../grid'
import { allCellRows } from './all-cell-rows'
import { failedLock } from './scripts'

export interface Selecting {
  /** The rows selected in the table. */
  selection: Row[]
  /** The same as the table last reported them: what scripts and row operations work with. */
  reportedRows: Row[]
  /** Rows ticked on a phone's cards. */
  tickedCards: Row[]
  /** In a picker and a reference window that takes several rows, they stay picked while others are in the list. */
  readonly keepsPicks: boolean
  /** What is ticked, in that order, where some of it may be on other pages or the table has sums; else nothing. */
  readonly pickedRows: readonly Row[]
  unpick(row: Row): void
  /** What is taken with a double click on a row: what was picked on other pages comes along. */
  takenWith(row: Row): Row[]
  /** The row that the user works on. */
  highlightedRow?: Row | undefined
  isSelected(row: Row): boolean
  isHighlighted(row: Row): boolean
  toggleRowSelection(row: Row, selected?: boolean): void
  toggleAllSelection(): void
  clearSelection(): void
  setSelection(rows: Row[]): void
  setCurrentRow(row?: Row): void
  /** The user's clicks on check boxes. With the Shift key they are for all rows from the last one to here. */
  tickRow(row: Row, isFromLast?: boolean): void
  tickAll(): void
  selectionchange(selection: Row[]): Promise<void>
  select(selection: Row[], row: Row): unknown
  selectall(selection: Row[]): unknown
  currentchange(current?: Row, previous?: Row): void
  mobileSelect(row: Row): Promise<void>
}

export const selection: GridFeature<Selecting> = (grid) => {
  /** Raw rows, in the order in which they were selected. */
  const selected = shallowRef(new Set<Row>())
  let lastTicked: Row | undefined

  const isLocal = () => grid.props.pagetype === 'inner'
  /** Another one tells that the server has been asked for other rows. */
  const askedFor = () => (isLocal() ? '' : JSON.stringify([grid.partKey, grid.sortlist]))
  let tickedIn = ''

  function change(rows: Iterable<Row>): void {
    selected.value = new Set(Array.from(rows, toRaw))
    grid.selection = [...selected.value]
    tickedIn = askedFor()
  }

  function report(): void {
    void grid.selectionchange(grid.selection)
  }

  function handOver(rows: Row[]): void {
    if (!grid.parent || !isOn(grid.config.isrefer)) return
    grid.parent.refergrid = grid
    grid.parent.userdata.selection = rows
  }

  /** A group stands for its rows. */
  const recordsOf = (row: Row) => grid.membersOf(row) ?? [toRaw(row)]

  /** The rows that can be ticked: of a list that is here as a whole those of all pages. */
  const tickableRows = () => (isLocal() ? grid.withChildren(grid.keptRows) : grid.selectableRows)

  /** Whoever turns the page or filters may count on the ticks. What was deleted is missed by nobody. */
  function tellLost(before: readonly Row[], now: readonly Row[]): void {
    const kept = new Set(now.map(({ sys_zolvaguid }) => sys_zolvaguid))
    const here = new Set(tickedIn === askedFor() ? grid.boundRows : before)
    const count = before.filter((row) => !kept.has(row.sys_zolvaguid) && here.has(row)).length
    if (count) toast.hint(say`已取消勾选 ${count} 条，它们不在当前显示的记录中`)
  }

  /** From the row that was ticked last to this one, as they stand in the table. */
  function rowsFromLast(row: Row): readonly Row[] {
    const here = recordsOf(row)
    const rows = grid.isGrouped ? grid.selectableRows : allCellRows(grid)
    const places = [lastTicked, here[0], here.at(-1)].map((one) => (one ? rows.indexOf(one) : -1))
    return places.includes(-1) ? here : rows.slice(Math.min(...places), Math.max(...places) + 1)
  }

  function tick(rows: readonly Row[], isOn: boolean): void {
    const gone = new Set(rows)
    change(isOn ? [...selected.value, ...rows] : [...selected.value].filter((other) => !gone.has(other)))
    report()
  }

  /** Rows that are gone can't stay selected: the next deletion would take them along unseen. */
  function remaining(chosen: readonly Row[], rows: readonly Row[]): readonly Row[] {
    const find = finderIn(rows)
    const found = chosen
      .map((row) => find(row) ?? (grid.keepsPicks ? row : undefined))
      .filter((row) => row !== undefined)
    return found.length === chosen.length && found.every((row, place) => row === chosen[place])
      ? chosen
      : found
  }

  watch(
    // Without a selection the closed branches of a tree need no watching.
    [() => (grid.isTree && !selected.value.size ? grid.pageRows : tickableRows()), () => grid.keepsPicks],
    ([rows]) => {
      if (!selected.value.size) return
      const before = [...selected.value]
      const now = remaining(before, rows)
      if (now === before) return
      if (now.length < before.length) tellLost(before, now)
      change(now)
      if (now.length < before.length || grid.keepsPicks) return report()
      // The same rows have been sent again: to the user nothing has happened.
      grid.reportedRows = grid.selection
      handOver(grid.selection)
    },
  )

  /** Unless the user works in another grid by now. */
  function tellCurrentRow(row: Row | undefined): void {
    const { parent, config } = grid
    if (parent?.currenttable === config.name) parent.setCurrentRow?.(row, config.name)
  }

  // Scripts work on the current row, so one that has left the list is none, unless the user is writing into it.
  watch(
    [
      () => (grid.isTree && !grid.currow && !grid.highlightedRow ? grid.pageRows : grid.selectableRows),
      () => !!grid.editedCell,
      () => grid.isRowFullscreen,
    ],
    ([rows, isWriting, isOpenAlone]) => {
      const { currow, highlightedRow } = grid
      const [open] = grid.rowtable
      if (isWriting || !(currow || highlightedRow || open)) return
      // A line stays one of its record when a filter hides it.
      const find = finderIn(grid.isRecordBody ? grid.boundRows : rows)
      const isKept = isOpenAlone || (grid.isRecordBody && grid.isPivoted)
      const again = (row: Row | undefined) => {
        const found = row && (find(row) ?? (isKept ? grid.rowNow(row) : undefined))
        return found && reactive(found)
      }
      grid.currow = again(currow)
      const highlighted = again(highlightedRow)
      if (toRaw(highlighted) !== toRaw(highlightedRow)) tellCurrentRow(highlighted)
      grid.highlightedRow = highlighted
      if (open && open.sys_zolvaflag !== '1') grid.rowtable = [again(open) ?? open]
    },
  )

  function setTicks(rows: readonly Row[]): void {
    for (const row of grid.tickedCards) reactive(row).bzolva_check = false
    for (const row of rows) reactive(row).bzolva_check = true
    grid.tickedCards = [...rows]
    handOver(grid.tickedCards)
  }

  watch([() => grid.boundRows, () => grid.keepsPicks], ([rows]) => {
    if (!grid.tickedCards.length) return
    const before = grid.tickedCards.map(toRaw)
    const now = remaining(before, rows)
    if (now !== before) setTicks(now)
  })

  // A reference window that opens again serves another field or row, or one that its user has given up before.
  watch(
    () => isOn(grid.config.isrefer) && grid.parent?.options.around?.isOpen(),
    (isOpen) => isOpen && grid.clearSelection(),
    { flush: 'sync' },
  )

  // A tablet that is turned shows the same rows with the same ticks.
  watch(
    () => grid.isPhoneList,
    (areCards) => {
      const rows = (areCards ? grid.selection : grid.tickedCards).map((row) => reactive(row))
      setTicks(areCards ? rows : [])
      change(areCards ? [] : rows)
      grid.reportedRows = grid.selection
      handOver(rows)
    },
  )

  return {
    selection: [],
    reportedRows: [],
    tickedCards: [],
    keepsPicks: computed(() => {
      const { config, singlesel, parent, props } = grid
      if (props.keepspicks) return true
      return isOn(config.isrefer) && !singlesel && !!parent && takesSeveral(parent.formpara as ReferRequest)
    }),
    pickedRows: computed(() => {
      if (grid.isPhoneList) return grid.keepsPicks ? grid.tickedCards : []
      const isCounted = grid.keepsPicks || (isLocal() && grid.pageCount > 1) || grid.showSummary
      return isCounted && !grid.singlesel ? grid.selection : []
    }),
    unpick(row) {
      if (!grid.isPhoneList) return grid.toggleRowSelection(row, false)
      reactive(row).bzolva_check = false
      void grid.mobileSelect(row)
    },
    takenWith(row) {
      if (!grid.keepsPicks) return [row]
      const here = new Set(grid.selectableRows)
      const others = grid.pickedRows.filter((pick) => toRaw(pick) !== toRaw(row))
      return others.every((pick) => here.has(toRaw(pick))) ? [row] : [...others, row]
    },
    highlightedRow: undefined,
    isSelected(row) {
      return recordsOf(row).every((record) => selected.value.has(record))
    },
    isHighlighted: (row) => toRaw(grid.highlightedRow) === toRaw(row),
    toggleRowSelection(row, wanted) {
      const rows = recordsOf(row)
      const isSelected = rows.every((record) => selected.value.has(record))
      const on = wanted ?? !isSelected
      if (on !== isSelected) tick(rows, on)
    },
    toggleAllSelection() {
      const rows = new Set(grid.selectableRows)
      const others = [...selected.value].filter((row) => !rows.has(row))
      const isWhole = grid.selectableRows.every((row) => selected.value.has(row))
      change(isWhole ? others : [...others, ...rows])
      report()
    },
    clearSelection() {
      if (isOn(grid.config.isrefer) && grid.tickedCards.length) setTicks([])
      if (!selected.value.size) return
      change([])
      report()
    },
    setSelection(rows) {
      if (grid.isPhoneList) for (const row of rows) reactive(row).bzolva_check = true
      else for (const row of rows) grid.toggleRowSelection(row, true)
    },
    setCurrentRow(row) {
      const { highlightedRow: previous, parent, config } = grid
      if (toRaw(previous) === toRaw(row)) {
        // The user comes back to it from another grid.
        if (row && parent?.currenttable !== config.name) parent?.setCurrentRow?.(row, config.name)
        return
      }
      grid.highlightedRow = row
      grid.currentchange(row, previous)
    },
    tickRow(row, isFromLast = false) {
      const isTicked = !grid.isSelected(row)
      const records = isFromLast && !grid.singlesel ? rowsFromLast(row) : recordsOf(row)
      lastTicked = recordsOf(row)[0]
      tick(records, isTicked)
      for (const record of records) grid.select(grid.selection, reactive(record))
    },
    tickAll() {
      grid.toggleAllSelection()
      grid.selectall(grid.selection)
    },
    async selectionchange(reported) {
      let rows = reported
      const isTooMany = grid.singlesel && rows.length > 1
      if (isTooMany) {
        rows = rows.slice(1)
        change(rows.slice(0, 1))
      }
      const answer = grid.selectvalidate1?.(rows)
      const refused = answer === failedLock ? rows.filter((row) => !grid.reportedRows.includes(row)) : answer
      if (Array.isArray(refused) && refused.length) {
        for (const row of refused as Row[]) grid.toggleRowSelection(row, false)
        return
      }
      grid.reportedRows = rows
      handOver(rows)
      await grid.selectionchange1?.(rows, grid.config.name)
      await grid.props.selectionchangeevt?.(rows, grid.config.name)
      if (isTooMany) await grid.selectionchange(grid.selection)
    },
    select: (rows, row) => grid.select1?.(rows, row, grid),
    selectall: (rows) => grid.selectall1?.(rows, grid.config.name),
    currentchange(current, previous) {
      if (current) grid.parent?.setCurrentRow?.(current, grid.config.name)
      grid.currentchange1?.(current, previous, grid.config.name)
    },
    async mobileSelect(row) {
      const others = grid.tickedCards.filter(({ sys_zolvaguid }) => sys_zolvaguid !== row.sys_zolvaguid)
      grid.tickedCards = row.bzolva_check ? [...others, row] : others
      handOver(grid.tickedCards)
      const tell = grid.selectionchange1 ?? grid.props.selectionchangeevt
      await tell?.(grid.tickedCards, grid.config.name)
    },
  }
}
