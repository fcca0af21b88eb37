import { computed, toRaw, watch } from 'vue'
import { isBlank } from '@common/blank'
import { isOn, type GridColumn } from '@common/design'
import { dataField } from '@common/fields/column-kinds'
import { say } from '@common/sentence'
import { copyObject, textOf } from '@/lib/format/text'
import { confirm, toast } from '@/lib/messages'
import { getLang } from '@/lib/translation'
import type { Row } from '@/components/host/host'
import { isEditable } from '../core/edit-walk'
import { refuses } from '../core/settings'
import type { GridFeature } from '../grid'

/** Rows that are edited or read as forms: in their cards on phones, or alone on the whole screen. */
export interface RowDetail {
  /** The one row that is shown alone, or the one whose card was used last. */
  rowtable: Row[]
  /** The row is shown over the whole screen. */
  isRowFullscreen: boolean
  /** No field of that row takes input. */
  readonly rowdisabled: boolean
  /** What the fields of a row's form demand, by field. */
  readonly rules: Record<string, { required: true; message: string; trigger: 'blur' }[]>
  /** The phone's list has cards that are forms. */
  readonly hasRowForms: boolean
  rowEditClick(row: Row): void
  showRowDetail(row: Row): void
  showDetailRowForMobil(row: Row): void
  /** Closes the row when nothing is missing in it. */
  confirmRowEdit(): void
  /** That row as it was when it opened. Files that were deleted since are gone from it too. */
  rowBefore?: Row | undefined
  /** Puts it back, after a question when something was entered; false when the user goes on with it. */
  giveUpRow(): Promise<boolean>
  /** What is missing in a row, by field. */
  missingIn(row: Row): Record<string, string>
  /** The user wanted to close a row that has faults. */
  isFaultShown: boolean
  /** Whether a field of the row can't be written. Scripts name it without its column. */
  rowIputReadOly(field: string, row?: Row, column?: GridColumn): boolean
  inputbtnClick(column: GridColumn): Promise<void>
  /** A copy for templates, which must not change the row. */
  mobileRow(row: Row): Row
}

export const rowDetail: GridFeature<RowDetail> = (grid) => {
  function isRequired(column: GridColumn): boolean {
    const field = dataField(column)
    return !!field && grid.isDemanded(field, !isOn(column.allownull))
  }

  // An editor doesn't move between the dialog and the rows behind it, nor between cells and cards.
  watch([() => !!grid.isRowFullscreen, () => grid.isPhoneList], () => grid.commitCell())

  watch(
    () => (grid.isRowFullscreen ? grid.rowtable[0] : undefined),
    (row) => (grid.rowBefore = row && { ...toRaw(row) }),
    // Whoever opens a row may write into it at once.
    { flush: 'sync' },
  )

  return {
    rowtable: [],
    isRowFullscreen: false,
    rowdisabled: computed(
      () =>
        grid.isRowFullscreen &&
        grid.config.cols.every(
          (column) => !grid.isInRowForm(column) || grid.rowIputReadOly(column.field ?? '', undefined, column),
        ),
    ),
    rules: computed(() => {
      // Only phones ask for every field: elsewhere the record is checked when it is saved.
      const required = grid.isPhone ? Object.values(grid.columnsByField).filter(isRequired) : []
      return Object.fromEntries(
        required.map(({ field, label }) => [
          field,
          [{ required: true, message: getLang(say`${textOf(label)}不能为空`), trigger: 'blur' }],
        ]),
      )
    }),
    isFaultShown: false,
    hasRowForms: computed(() => {
      const { parent, isRecordBody, props, canedit } = grid
      if (!isRecordBody) return canedit
      return !isOn(props.formlock) || (!!parent?.isapproving && isOn(parent.approveediting))
    }),

    rowEditClick(row) {
      grid.currow = row
      grid.rowtable = [row]
    },

    showRowDetail(row) {
      grid.rowEditClick(row)
      grid.isFaultShown = false
      if (!grid.parent?.isapproving || !grid.config.approveeditablecols?.length) grid.isRowFullscreen = true
    },

    showDetailRowForMobil(row) {
      // Scripts may have found none.
      if (!grid.isPhone || !(row as Row | undefined)) return
      const isHere = grid
        .withChildren(grid.keptRows)
        .some(({ sys_zolvaguid }) => sys_zolvaguid === row.sys_zolvaguid)
      if (!isHere) toast.failure('数据源不存在此行数据')
      if (grid.parent?.formlock) grid.showRowDetail(row)
      else grid.rowEditClick(row)
    },

    missingIn(row) {
      const missing = Object.entries(grid.rules).filter(([field]) => {
        const column = grid.columnsByField[field]
        return column && grid.isInRowForm(column) && isBlank(row[field]) && !grid.isAwaited(row, field)
      })
      return Object.fromEntries(missing.map(([field, [rule]]) => [field, rule?.message ?? '']))
    },

    confirmRowEdit() {
      grid.commitCell()
      const [row] = grid.rowtable
      grid.isFaultShown = !!row && Object.keys(grid.missingIn(row)).length > 0
      if (grid.isFaultShown) return
      grid.rowtable = []
      grid.isRowFullscreen = false
    },

    rowBefore: undefined,

    async giveUpRow() {
      grid.commitCell()
      const {
        rowtable: [row],
        rowBefore: before,
      } = grid
      if (!row || !before || grid.rowdisabled) return true
      const isChanged = Object.keys({ ...before, ...row }).some(
        (field) => field !== 'sys_zolvaflag' && textOf(row[field]) !== textOf(before[field]),
      )
      if (!isChanged) return true
      if (!(await confirm('确定要放弃当前操作吗', '放弃'))) return false
      await grid.putBack(row, before)
      return true
    },

    rowIputReadOly(field, row = grid.rowtable[0], column = grid.columnsByField[field]) {
      if (!row || !column || !isEditable(column) || !grid.canWriteCell(row, field)) return true
      return refuses(grid.cellclick1?.(row, { property: field }, {}, {}, grid))
    },

    async inputbtnClick(column) {
      const [row] = grid.rowtable
      if (row) await grid.openCellRefer(row, column, undefined, 'row')
    },

    mobileRow(row) {
      const own = Object.entries(row).filter(([field]) => field in grid.columnsByField)
      return { ...copyObject(row), ...Object.fromEntries(own) }
    },
  }
}
