/*
 * Defines what the column dialog shows, what a new column starts with and which checks run before
 * a column is kept. Forms check and tidy the column; portal pages share most rows and defaults but
 * have neither step.
 */
import { isBlank } from '@common/blank'
import { cellEditorOptions } from '@common/control-options'
import { isOn } from '@common/design'
import { columnKind, holdsData } from '@common/fields/column-kinds'
import type { Target } from '@/components/designer/panel/rows'
import { unreadableFormula } from '@/components/shared/formula/fault'
import { valueFormulaFault } from '@/components/zolvatable/core/value-formula'
import { copyObject, textOf } from '@/lib/format/text'
import { columnRows } from './column-rows'
import type { ColumnDialog } from './columns'
import { elementRows } from './element-rows'
import { elementList } from './elements'
import { portalElementRows } from './portal-element-rows'

/** What the column and its editor have in common. */
const commonOptions: Target = copyObject(cellEditorOptions)
// Deletes from a copy, so `cellEditorOptions` stays whole for `formColumns.settings` below.
for (const name of ['csstype', 'options']) delete commonOptions[name]

/**
 * Puts an empty list of choices back, so a new column has its settings at `options.options` and
 * its choices at `options.options.options`.
 */
const newSettings = { ...commonOptions, options: [] }

const newColumn = {
  label: '',
  width: 100,
  fixed: '',
  showoverflow: false,
  coltype: '',
  columnkey: '',
  prop: '',
  renderheader: '',
  sortable: false,
  resizable: true,
  formatter: '',
  align: 'center',
  headeralign: 'center',
  visible: true,
  options: { ...commonOptions, options: newSettings },
}

export const formColumns: ColumnDialog = {
  rows: columnRows(elementList(elementRows)),
  added: newColumn,
  settings: cellEditorOptions,
  // Returns the first message that applies, or undefined when the column may be kept.
  fault(column) {
    const { field, formula, formulafields, islink, linkbtnname } = column
    // Trigger fields without a formula would have nothing to compute.
    if (Array.isArray(formulafields) && formulafields.length && isBlank(formula)) return '关联计算公式未填写'
    const fault = holdsData(column) && field ? valueFormulaFault(textOf(formula)) : undefined
    if (fault) return unreadableFormula(fault)
    // A link that opens no form is told apart in the click event by its button name, so it needs
    // one.
    const isUnnamed = columnKind(column).isLink && !isOn(islink) && isBlank(linkbtnname)
    return isUnnamed ? '虚拟按钮名称未填写' : undefined
  },
  tidy(column) {
    // Only columns with data stand below a common header.
    if (!holdsData(column) && !columnKind(column).isLink) column.parentlabel = ''
  },
}

/** Portal pages and parts store a column as it was left. */
export const portalColumns: ColumnDialog = {
  rows: columnRows(elementList(portalElementRows)),
  added: { ...newColumn, curtabledatasource: {} },
  settings: newSettings,
}
