import { computed, reactive, toRaw, watch } from 'vue'
import { isOn, type GridColumn } from '@common/design'
import type { Row } from '@/components/host/host'
import { groupRows, groupSums, type GroupRow } from '../core/group'
import { textOf } from '@/lib/format/text'
import type { GridFeature } from '../grid'

export interface GroupColumn extends GridColumn {
  isgroupcheck: boolean
}

export interface Groups {
  /** The columns that rows can be grouped by, ticked or not. */
  gourpedCols: GroupColumn[]
  showGroup: boolean
  /** The dialog that asks what to group by is open. */
  groupVisible: boolean
  /** The rows of the page, or the groups in their place. */
  groupedRows(rows: readonly Row[]): readonly Row[]
  /** The rows that a made-up row stands for; nothing for a record's own row. */
  membersOf(row: Row): readonly Row[] | undefined
  setGroupedCols(): void
  /** Groups by the ticked columns; without any the rows stand alone again. */
  setGroup(): void
  displayByGroup(fields: string[], expand: boolean): void
}

export const groups: GridFeature<Groups> = (grid) => {
  const known = new Map<string, string>()
  let made: GroupRow[] = []
  /** Former groups stay known: their lines may be drawn once more before they go. */
  const members = new WeakMap<Row, Row[]>()

  const summed = computed(() =>
    grid.shownCols.flatMap(({ field, autosum }) => (field && isOn(autosum) ? field : [])),
  )

  function groupable(): GroupColumn[] {
    const pivoted = grid.isPivoted ? [grid.config.pivotcol, ...textOf(grid.config.pivotcol1).split(',')] : []
    return grid.config.cols
      .filter(({ coltype, field }) => !coltype && field && !pivoted.includes(field))
      .map((column) => ({ ...column, isgroupcheck: false }))
  }

  // A group's sums follow the values of its rows.
  watch(
    () => grid.showGroup && grid.sumsChanged,
    () => {
      for (const group of made) Object.assign(reactive(group), groupSums(group.items, summed.value))
    },
  )

  return {
    gourpedCols: groupable(),
    showGroup: false,
    groupVisible: false,
    groupedRows(rows) {
      if (!grid.showGroup) return rows
      // An edited row may belong to another group.
      void grid.settled
      const fields = grid.config.cols.flatMap(({ field, isgroupcheck }) =>
        field && isOn(isgroupcheck) ? field : [],
      )
      made = groupRows(rows, fields, summed.value, known)
      for (const group of made) members.set(group, group.items)
      return made
    },
    membersOf: (row) => members.get(toRaw(row)),
    setGroupedCols() {
      grid.gourpedCols = groupable()
    },
    setGroup() {
      grid.commitCell()
      const ticked = grid.gourpedCols.flatMap(({ field, isgroupcheck }) => (isgroupcheck ? field : []))
      for (const column of grid.config.cols) column.isgroupcheck = ticked.includes(column.field)
      const isGrouped = ticked.length > 0
      Object.assign(grid.config, { keyfield: 'sys_zolvaguid', childrenfield: 'items', istree: isGrouped })
      grid.showGroup = isGrouped
      grid.groupVisible = false
      grid.closeRows()
    },
    displayByGroup(fields, expand) {
      for (const column of grid.gourpedCols) column.isgroupcheck = fields.includes(column.field ?? '')
      grid.config.bexpand = expand
      grid.setGroup()
    },
  }
}
