import { computed, reactive, toRaw, watch } from 'vue'
import { columnsByField, isOn, type GridColumn } from '@common/design'
import { holdsData } from '@common/fields/column-kinds'
import { showsTimes } from '@common/fields/value-kinds'
import type { Row } from '@/components/host/host'
import { buildGroups, groupSums } from '../core/group'
import { sortedRows } from '../core/order'
import { textOf } from '@/lib/format/text'
import type { Grid, GridFeature } from '../grid'

export interface GroupColumn extends GridColumn {
  isgroupcheck: boolean
}

export interface Groups {
  /** The columns that rows can be grouped by, ticked or not. */
  groupableColumns: GroupColumn[]
  isGrouped: boolean
  /** The dialog that asks what to group by is open. */
  groupVisible: boolean
  /** The rows of the page, or the groups in their place. */
  readonly groupedRows: readonly Row[]
  /** The rows that a made-up row stands for; nothing for a record's own row. */
  membersOf(row: Row): readonly Row[] | undefined
  /** Groups by the ticked columns; without any the rows stand alone again. */
  setGroup(): void
  displayByGroup(fields: string[], expand: boolean): void
}

/** The columns that rows can be grouped by, none of them ticked. */
export function groupableColumns({ isPivoted, config }: Grid): GroupColumn[] {
  const pivoted = isPivoted ? [config.pivotcol, ...textOf(config.pivotcol1).split(',')] : []
  return Object.values(columnsByField(config.cols))
    .filter((column) => holdsData(column) && !pivoted.includes(column.field))
    .map((column) => ({ ...column, isgroupcheck: false }))
}

export const groups: GridFeature<Groups> = (grid) => {
  const known = new Map<string, string>()
  let made = new Map<Row, Row[]>()
  /** Former groups stay known: their lines may be drawn once more before they go. */
  const members = new WeakMap<Row, Row[]>()

  const grouped = computed(() =>
    grid.config.cols.flatMap(({ field, isgroupcheck }) => (field && isOn(isgroupcheck) ? field : [])),
  )
  /** A group shows the value that its rows share, not its sum. */
  const summed = computed(() =>
    grid.allColumns.flatMap(({ field, autosum }) =>
      field && isOn(autosum) && !grouped.value.includes(field) ? field : [],
    ),
  )

  /** Of a moment the part that its cells show: hours that nobody sees make no groups of their own. */
  function textIn(row: Row, field: string): string {
    const column = grid.columnsByField[field]
    const isMoment = column && showsTimes(column)
    return textOf(isMoment ? grid.columnText(column, row[field]) : row[field])
  }

  // A group's sums follow the values of its rows.
  watch(
    () => grid.isGrouped && grid.sumsVersion,
    () => {
      for (const [group, rows] of made) Object.assign(reactive(group), groupSums(rows, summed.value))
    },
  )

  return {
    groupableColumns: groupableColumns(grid),
    isGrouped: false,
    groupVisible: false,
    groupedRows: computed(() => {
      if (!grid.isGrouped) return grid.pageRows
      // An edited row may belong to another group.
      void grid.rowsVersion
      const sorted = (rows: readonly Row[]) => sortedRows(rows, grid.groupSorts, grid.columnsByField)
      made = buildGroups(sorted(grid.pageRows), grouped.value, textIn, summed.value, known)
      for (const [group, rows] of made) members.set(group, rows)
      return sorted([...made.keys()])
    }),
    membersOf: (row) => members.get(toRaw(row)),
    setGroup() {
      grid.commitCell()
      const ticked = grid.groupableColumns.flatMap(({ field, isgroupcheck }) => (isgroupcheck ? field : []))
      for (const column of grid.config.cols) column.isgroupcheck = ticked.includes(column.field)
      grid.isGrouped = ticked.length > 0
      grid.groupVisible = false
      grid.resetExpansion()
    },
    displayByGroup(fields, expand) {
      for (const column of grid.groupableColumns) column.isgroupcheck = fields.includes(column.field ?? '')
      grid.config.bexpand = expand
      grid.setGroup()
    },
  }
}
