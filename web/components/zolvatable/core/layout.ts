import { isOn, type GridColumn } from '../../../../common/design'
import { md5 } from '../../../lib/format/digest'
import { textOf } from '../../../lib/format/text'
import { isEmpty, isOff } from './settings'

/** What is stored of one column in a user's layout of a grid. */
export interface ColumnRecord {
  /** The column's identity. */
  field: unknown
  displayFormula?: unknown
  label?: string | undefined
  /** The field that a column of the user's own shows. */
  field1?: string | undefined
  originvisible: boolean
  coltype?: string | undefined
  key: unknown
  align?: unknown
  headeralign?: unknown
  autosum?: unknown
  useradded: boolean
  visible: boolean
  fixed?: unknown
  width?: number | string | undefined
  sortindex: number
}

/** Names a column in stored layouts: its key, or a digest of its titles. */
export function columnIdentity({ key, parentlabel, label }: GridColumn): unknown {
  return isEmpty(key) ? md5([parentlabel, label, key].map((text) => textOf(text).trim()).join('_')) : key
}

/** The layout as these columns have it, in their order. */
export function layoutOf(columns: readonly GridColumn[]): ColumnRecord[] {
  return columns.map((column, sortindex) => {
    const identity = columnIdentity(column)
    const useradded = isOn(column.useradded)
    return {
      field: identity,
      displayFormula: column.displayFormula,
      label: column.label,
      field1: column.field1 as string | undefined,
      originvisible: useradded,
      coltype: column.coltype,
      key: identity,
      align: column.align,
      headeralign: column.headeralign,
      autosum: column.autosum,
      useradded,
      visible: !isOff(column.visible),
      fixed: column.fixed,
      width: column.width,
      sortindex,
    }
  })
}

export function readLayout(stored: unknown): ColumnRecord[] {
  try {
    const found: unknown = typeof stored === 'string' ? JSON.parse(stored) : stored
    return Array.isArray(found) ? (found as ColumnRecord[]) : []
  } catch {
    return []
  }
}

/** Keeps how the design has a column, for the day on which its user clears the layout. */
export function keepDesign(columns: readonly GridColumn[]): void {
  for (const [index, column] of columns.entries()) {
    if (column.useradded || 'originindex' in column) continue
    const { visible, width, fixed } = column
    Object.assign(column, {
      originvisible: !isOff(visible),
      originwidth: width,
      originindex: index,
      orifixed: fixed,
    })
  }
}

/** A column that the user has added. It only shows values: nobody has to fill it. */
export function addedColumn(record: Omit<ColumnRecord, 'sortindex'>): GridColumn {
  const { field1 = '', label = '', coltype = '', autosum, fixed, align, headeralign } = record
  const isSummed = !coltype && isOn(autosum)
  return {
    key: String(record.key),
    field: field1,
    field1,
    label,
    coltype,
    displayFormula: record.displayFormula,
    width: record.width ?? 150,
    visible: record.visible,
    fixed,
    align,
    headeralign,
    autosum,
    useradded: true,
    originvisible: true,
    editable: false,
    edittype: 'text',
    allownull: true,
    disablefilter: true,
    showoverflow: false,
    resizable: true,
    // Only numbers are summed.
    ...(isSummed ? { viewtype: 'number', viewformatter: '#,###.00' } : { viewtype: 'text' }),
  }
}
