import { isOn, type GridColumn } from '@common/design'
import type { Row } from '@/components/host/host'
import { textOf } from '@/lib/format/text'
import type { Grid, GridFeature } from '../grid'

export interface Permissions {
  /** Whether the form's state lets the user write into a cell. Every way to write asks this. */
  canWriteCell(row: Row, field: string): boolean
  /** The same for a check box, which can be clicked without entering its cell. */
  canTick(row: Row, column: GridColumn): boolean
  /** Whether rows may come and go. No step of an approval lets them. */
  canChangeRows(): boolean
  /** Whether the approver at work has to fill a field. */
  isDemanded(field?: string): boolean
}

/** The form's state keeps the user from changing its record. */
export const isRecordLocked = ({ parent, props }: Grid): boolean =>
  // Rows with a keeper of their own are no part of the record.
  !props.rowkeeper && !!(parent?.isapproving ? parent.vostate === 'browse' : parent?.formlock)

export const permissions: GridFeature<Permissions> = (grid) => {
  const approvable = () => grid.config.approveeditablecols ?? []

  return {
    canWriteCell(_row, field) {
      const { parent } = grid
      if (!parent?.isapproving) return !parent?.formlock || !grid.isRecordBody
      return (
        (!grid.isRecordBody || parent.vostate !== 'browse') &&
        approvable().includes(textOf(grid.columnsByField[field]?.measure ?? field))
      )
    },
    canTick(row, column) {
      const { field = '', editable } = column
      if (!grid.canWriteCell(row, field)) return false
      if (grid.parent?.isapproving || !isOn(grid.props.formlock)) return true
      return !grid.isRecordBody && isOn(editable)
    },
    canChangeRows: () => !!grid.props.rowkeeper || !grid.parent?.isapproving,
    isDemanded(field = '') {
      const { parent, config } = grid
      if (!parent?.isapproving || !parent.approveediting) return false
      const rule = parent.apporvebodys?.find(({ bodyname }) => bodyname === config.datasource)
      return !!rule?.require?.includes(field)
    },
  }
}
