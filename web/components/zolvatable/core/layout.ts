import { isBlank } from '@common/blank'
import { ownChanges, type ColumnRecord as Stored } from '@common/column-layout'
import { isOff, isOn, type GridColumn } from '@common/design'
import { columnKind, holdsData } from '@common/fields/column-kinds'
import { md5 } from '@/lib/format/digest'
import { textOf } from '@/lib/format/text'

/** A column of the user's own is stored with all its settings, one of the design with what the user has changed. */
export interface ColumnRecord extends Stored {
  displayFormula?: unknown
  label?: string | undefined
  /** The field that a column of the user's own shows. */
  field1?: string | undefined
  originvisible?: boolean
  coltype?: string | undefined
  align?: unknown
  headeralign?: unknown
  autosum?: unknown
}

const titles = ({ parentlabel, label }: GridColumn) =>
  `${textOf(parentlabel).trim()}_${textOf(label).trim()}_`

/** Names a column in stored layouts: its key, or a digest of its titles; further ones of these titles are counted. */
export function columnIdentity(column: GridColumn): unknown {
  const { key, namesakes } = column
  if (!isBlank(key)) return key
  const digest = md5(titles(column))
  return namesakes ? `${digest}_${textOf(namesakes)}` : digest
}

/** What a layout changes about these columns, whose design was kept. */
export function changesOf(layout: readonly ColumnRecord[], columns: readonly GridColumn[]): ColumnRecord[] {
  const designed = columns
    .filter(({ useradded }) => !isOn(useradded))
    .sort((a, b) => Number(a.originindex) - Number(b.originindex))
    .map((column) => ({
      identity: textOf(columnIdentity(column)),
      visible: column.originvisible,
      width: column.originwidth,
      fixed: column.orifixed,
    }))
  return ownChanges(layout, designed)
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
    return Array.isArray(found) ? (found as ColumnRecord[]).filter(Boolean) : []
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
      newwidth: width,
      originindex: index,
      orifixed: fixed,
    })
    if (!isBlank(column.key)) continue
    const namesakes = columns
      .slice(0, index)
      .filter((other) => isBlank(other.key) && titles(other) === titles(column)).length
    if (namesakes) column.namesakes = namesakes
  }
}

/** A column that the user has added. It only shows values: nobody has to fill it. */
export function addedColumn(record: Omit<ColumnRecord, 'sortindex'>): GridColumn {
  const { field1 = '', label = '', coltype = '', autosum, fixed, align, headeralign } = record
  const isSummed = holdsData(record) && isOn(autosum)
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
    ...(columnKind(record).shows
      ? {}
      : isSummed
        ? { viewtype: 'number', viewformatter: '#,###.00' }
        : { viewtype: 'text' }),
  }
}
