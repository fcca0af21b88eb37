/*
 * Builds the column descriptions that the field dialogs put into their grids. `column` fills in
 * what ordinary columns share, and the builders after it lay an editor, choices or another
 * alignment over that, so that a dialog names little more than field, label and width. The
 * ready-made columns at the end are single objects that several dialogs list: changing one in
 * place would change it in each of them.
 */
import type { GridColumn } from '@common/design'

/** The columns that grids of fields show. */

type More = Partial<GridColumn>
/** Percentages share the room that the other columns leave, and keep so many pixels at least. */
type Width = number | `${number}%`
type Choice = readonly [value: string, label: string]

/**
 * `more` is spread last, so what a builder passes wins over the defaults: `number` turns both
 * alignments to the right and keeps the rest.
 */
const column = (field: string, label: string, width: Width, more: More = {}): GridColumn => ({
  field,
  label,
  width,
  coltype: '',
  align: 'left',
  headeralign: 'left',
  resizable: true,
  visible: true,
  showoverflow: true,
  ...more,
})

/**
 * This one and `place` show no field of a row, so they are written out instead of going through
 * `column`.
 */
export const ticks: GridColumn = { coltype: 'selection', width: 44, align: 'center', visible: true }
export const place: GridColumn = {
  coltype: 'index',
  label: '序号',
  width: 56,
  align: 'center',
  visible: true,
}

/**
 * Without `more` neither `editable` nor `edittype` is set, so the cells can't be typed in.
 */
export const shown = column
export const text = (field: string, label: string, width: Width): GridColumn =>
  column(field, label, width, { editable: true, edittype: 'text' })
export const number = (field: string, label: string, width: Width): GridColumn =>
  column(field, label, width, { editable: true, edittype: 'number', align: 'right', headeralign: 'right' })

/**
 * What is stored comes first in a pair: ['sum', '合计'] becomes the value 'sum' with the label 合计.
 */
export const select = (field: string, label: string, width: Width, choices: readonly Choice[]): GridColumn =>
  column(field, label, width, {
    editable: true,
    edittype: 'select',
    options: { options: { options: choices.map(([value, name]) => ({ value, label: name })) } },
  })

/** Shows the names of what is stored, and can't be edited. */
const named = (field: string, label: string, width: Width, choices: readonly Choice[]): GridColumn =>
  column(field, label, width, { enumarr: choices.map(([code, name]) => ({ code, name })) })

/**
 * The two states are the texts '1' and '0', not booleans; `off` is just what the cell reads for
 * '0'.
 */
export const tick = (field: string, label: string, width: Width, off: string): GridColumn =>
  column(field, label, width, {
    editable: true,
    edittype: 'checkbox',
    align: 'center',
    headeralign: 'center',
    options: { options: { truelabel: '1', trueview: '是', falselabel: '0', falseview: off } },
  })

/** Offers the rows of one of the grid's data sets; any other text may be typed. */
export const suggested = (
  field: string,
  label: string,
  width: Width,
  [datasource, name]: readonly [dataSet: string, field: string],
): GridColumn =>
  column(field, label, width, {
    editable: true,
    edittype: 'select',
    options: { options: { bremote: true, bcreate: true, datasource, labelname: name, valuename: name } },
  })

const types: readonly Choice[] = [
  ['text', '文本'],
  ['number', '数字'],
  ['date', '日期'],
]

export const order = number('sortno', '顺序号', 76)
export const title = text('fieldtitle', '字段说明', '150%')
export const shownTitle = shown('fieldtitle', '字段说明', '150%')
/**
 * Shares its choices with `shownType`, so a type bears the same name whether it can be edited or
 * not.
 */
export const type = select('dbtype', '字段类型', 96, types)
export const shownType = named('dbtype', '字段类型', 96, types)
export const digits = number('digital', '小数位数', 88)
