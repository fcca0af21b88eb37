/*
 * Lets the user arrange, hide, add, edit and delete columns of a grid in a dialog, and write
 * formulas for columns of their own. `setFieldVisible` builds the working list `colstoset`, the
 * other methods change it, and `saveDefCols` stores it as a layout. Until then, added columns wait
 * in `mycols` and deleted ones in `delcols`, from which the list can be built again. A column
 * under edit is the separate object `newcol`, which reaches the list only through `saveCol`.
 */
import { isOff, isOn, type GridColumn } from '@common/design'
import { holdsData } from '@common/fields/column-kinds'
import { uuid } from '@/lib/format/keys'
import { confirm, toast } from '@/lib/messages'
import { columnTitles } from '@/components/host/column-names'
import { formulaFault } from '@/components/shared/formula/fault'
import { addedColumn, columnIdentity, layoutOf } from '../core/layout'
import { withFields } from '../core/value-formula'
import { textOf } from '@/lib/format/text'
import type { GridFeature } from '../grid'

export interface FormulaInfo {
  value: string
  /** What the editor offers to insert. */
  fields: { modulecode: string; modulename: string; fields: { field: string; title: string }[] }[]
}

export interface ColumnSettings {
  /** The dialogs for the columns, for one column of the user's own, and for its formula. */
  fieldVisible: boolean
  addVisible: boolean
  formulaVisible: boolean
  /** The columns as the dialog has them, in their order. Nothing there before it was opened. */
  colstoset?: GridColumn[] | undefined
  /** Columns that were added and not saved yet. */
  mycols: GridColumn[]
  /** The column that is being added or edited. */
  newcol: GridColumn
  /**
   * Tells `saveCol` whether `newcol` replaces an entry or becomes a new one.
   */
  iscoledit: boolean
  formulasetinfo: FormulaInfo
  setFieldVisible(): void
  setUserDefFields(): void
  /** Whether the dialog offers a column. */
  isHideable(column: GridColumn): boolean
  saveDefCols(): Promise<void>
  addCol(): void
  editCol(entry: GridColumn): void
  saveCol(): void
  delCol(entry: GridColumn): Promise<void>
  showFormula(): void
  saveFormula(): void
}

/**
 * Compares by identity and not by object, because `newcol` and the entries of `delcols` are
 * copies.
 */
const isSame = (one: GridColumn, other: GridColumn) =>
  textOf(columnIdentity(one)) === textOf(columnIdentity(other))

export const columnSettings: GridFeature<ColumnSettings> = (grid) => {
  /** Columns that the user may hide; those that must be filled have no entry, but count as shown. */
  const isFree = ({ originvisible, nothidden, field = '' }: GridColumn) =>
    !isOff(originvisible) && !isOn(nothidden) && !grid.userhiddencols.includes(field)

  // Gives the first fault found, or an empty text. `others` must not contain the column itself, or
  // its own field and title would count as duplicates.
  function faultIn(column: GridColumn, others: readonly GridColumn[]): string {
    const { field, label = '' } = column
    if (holdsData(column) && !field) return '请选择显示字段'
    if (holdsData(column) && others.some((other) => other.field === field)) return '该列已存在'
    if (!label) return '标题不能为空'
    return others.some((other) => textOf(other.label) === label) ? '标题已存在' : ''
  }

  return {
    fieldVisible: false,
    addVisible: false,
    formulaVisible: false,
    colstoset: undefined,
    mycols: [],
    newcol: {},
    iscoledit: false,
    formulasetinfo: { value: '', fields: [] },

    setFieldVisible() {
      // Emptied before the list is built, so deletions that were not saved come back. Added
      // columns in `mycols` stay.
      grid.delcols = []
      grid.setUserDefFields()
      grid.fieldVisible = true
    },
    setUserDefFields() {
      grid.colstoset = [...grid.arrangedColumns(), ...grid.mycols].filter(
        (column) => !grid.delcols.some((deleted) => isSame(deleted, column)),
      )
    },
    isHideable: (column) => isFree(column) && !isOn(column.options?.required),
    async saveDefCols() {
      const { colstoset = [] } = grid
      // At least one column that the user is free to hide must remain visible; columns marked
      // `nothidden` do not count towards it.
      if (!colstoset.some((column) => isFree(column) && !isOff(column.visible))) {
        return toast.failure('不允许全部隐藏列')
      }
      // The added columns are dropped only in the callback, so they are kept for as long as it has
      // not run.
      await grid.saveDefData(layoutOf(colstoset), () => {
        grid.mycols = []
        grid.fieldVisible = false
      })
    },

    addCol() {
      grid.newcol = { coltype: '', field: '', label: '', align: 'left', headeralign: 'center' }
      grid.iscoledit = false
      grid.addVisible = true
    },
    editCol(entry) {
      // A copy, so that typing in the dialog leaves the list alone until `saveCol`. It is shallow:
      // nested objects such as `options` are still shared.
      grid.newcol = { ...entry }
      grid.iscoledit = true
      grid.addVisible = true
    },
    saveCol() {
      const { newcol, iscoledit, colstoset = [] } = grid
      // Columns that hold no data lose their field, so a leftover from an earlier choice is not
      // kept.
      const field = holdsData(newcol) ? textOf(newcol.field).trim() : ''
      const column = { ...newcol, field, field1: field, label: textOf(newcol.label).trim() }
      const edited = iscoledit ? colstoset.find((entry) => isSame(entry, newcol)) : undefined
      const fault = faultIn(
        column,
        colstoset.filter((entry) => entry !== edited),
      )
      if (fault) return toast.warning(fault)
      // Changed in place, so the entry keeps its position, and an unsaved column changes in
      // `mycols` too.
      if (edited) Object.assign(edited, column)
      else {
        // Takes the same way through `layoutOf` as saving does. The new key gives the column an
        // identity of its own, and the settings after the spread override those of the dialog, so
        // the width starts at 150.
        const [record] = layoutOf([{ ...column, key: uuid(), fixed: '', width: 150, useradded: true }])
        if (record) grid.mycols.push(addedColumn(record))
        // Taken from `mycols` so that both lists hold the same object and later edits reach both.
        const added = grid.mycols.at(-1)
        if (added) grid.colstoset = [...colstoset, added]
      }
      grid.addVisible = false
    },
    async delCol(entry) {
      if (!(await confirm('确定要删除吗', '删除'))) return
      grid.mycols = grid.mycols.filter((column) => !isSame(column, entry))
      // Remembered so that `setUserDefFields` leaves the column out when it builds the list again.
      grid.delcols.push({ ...entry })
      grid.colstoset = grid.colstoset?.filter((column) => !isSame(column, entry))
    },

    showFormula() {
      // Only fields that are not withheld from this user are offered.
      const columns = grid.config.cols.filter(grid.isOpenData)
      const titleOf = columnTitles(columns)
      const fields = columns.map((column) => ({ field: column.field ?? '', title: titleOf(column) }))
      grid.formulasetinfo = {
        value: textOf(grid.newcol.displayFormula),
        fields: [{ modulecode: 'item', modulename: '字段集合', fields }],
      }
      grid.formulaVisible = true
    },
    saveFormula() {
      const { formulasetinfo: info } = grid
      // The check sees the text after `withFields`, but what is kept below is the text as the user
      // wrote it.
      const fault = formulaFault({ ...info, value: withFields(info.value, grid.config.cols) })
      if (fault) return toast.warning(fault)
      // Goes into `newcol` only, so the formula is lost unless `saveCol` follows.
      grid.newcol.displayFormula = info.value
      grid.formulaVisible = false
    },
  }
}
