import { toRaw } from 'vue'
import { isOff, isOn, type GridColumn } from '@common/design'
import { stepRules } from '@/components/host/approval/step-rules'
import type { Row } from '@/components/host/host'
import { mayKeepChanges, tellUnkept } from '@/components/host/kept-changes'
import { textOf } from '@/lib/format/text'
import type { Grid, GridFeature } from '../grid'

export interface Permissions {
  /** Whether the form's state lets the user write into a cell. Every way to write asks this. */
  canWriteCell(row: Row, field: string): boolean
  /** The same for a check box, which can be clicked without entering its cell. */
  canTick(row: Row, column: GridColumn): boolean
  /** Whether rows may come and go. A step of an approval lets them where it opens some of their fields. */
  canChangeRows(): boolean
  /** Whether a field has to be filled. An approver at work is asked for what the step requires, and for no closed ones. */
  isDemanded(field: string | undefined, byDesign: boolean): boolean
  /** Somebody has changed rows. They read of it where these belong to no record, and no script seems to store them. */
  tellUnkept(): void
}

/** Rows with a keeper of their own are no part of the record, unless a portal part shows its lines. */
const isApart = ({ props, isRecordBody }: Grid): boolean => !!props.rowkeeper && !isRecordBody

/** The form's state keeps the user from changing its record. */
export function isRecordLocked(grid: Grid): boolean {
  const { parent } = grid
  return !isApart(grid) && !!(parent?.isapproving ? parent.vostate === 'browse' : parent?.formlock)
}

/** Whether a column has to be filled. Rows of a record are checked when it is saved. */
export const isRequired = (grid: Grid, { field, allownull }: GridColumn): boolean =>
  grid.isDemanded(field, grid.isRecordBody ? allownull !== true : isOff(allownull))

export const permissions: GridFeature<Permissions> = (grid) => {
  const approvable = () => grid.config.approveeditablecols ?? []
  const isReadOnly = () => grid.isPivoted && !!grid.config.lacksfields
  /** Looked up at the first change: it takes the text of the whole design. */
  let isKept: boolean | undefined

  return {
    canWriteCell(_row, field) {
      const { parent } = grid
      if (isReadOnly()) return false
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
    canChangeRows() {
      const { parent } = grid
      if (isReadOnly()) return false
      return isApart(grid) || !parent?.isapproving || (parent.vostate !== 'browse' && approvable().length > 0)
    },
    isDemanded(field = '', byDesign) {
      const { parent, config, isRecordBody } = grid
      if (!isRecordBody || !parent?.isapproving || !parent.approveediting) return byDesign
      const { require = [], editable = [] } = stepRules(parent, config.datasource)
      return require.includes(field) || (byDesign && editable.includes(field))
    },
    tellUnkept() {
      const { config, props, isRecordBody, parent, rowHost } = grid
      if (isRecordBody || props.keepschanges || !config.datasource || !rowHost) return
      isKept ??= [rowHost, parent].some((host) => host && mayKeepChanges(config, toRaw(host.controls)))
      if (!isKept) tellUnkept()
    },
  }
}
