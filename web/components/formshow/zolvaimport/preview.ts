/*
 * Describes a paged table for the imported rows of one body. The keys of the first row decide
 * which columns appear and in what order, the metadata which of them are known, and the form's
 * grid lends its labels, choices and way of editing. A field that the grid lacks, or whose entry
 * can't be used here, is edited by its data type.
 */
import { isOn, type GridColumn, type TableDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import type { Alias, FieldInfo } from '@common/wire/import-fields'
import type { BodyRow } from '@/components/host'
import { typedColumns } from '@/components/host/imports/import-table'

/** The table in which users check what a workbook brought for one body. */
export function previewTable(
  source: string,
  rows: readonly BodyRow[],
  { alias, fields, columns }: { alias?: Alias; fields: readonly FieldInfo[]; columns: readonly GridColumn[] },
): TableDescriptor {
  const known = new Map(fields.map((info) => [info.cfieldname, info]))
  // The first row can stand for all, because readRows gives each row the same fields. Keys without
  // metadata, such as a flag, get no column.
  const shown = Object.keys(rows[0] ?? {}).flatMap((field) => {
    const info = known.get(field)
    const column = columns.find((column) => column.field === field)
    return info ? [previewColumn(info, column)] : []
  })
  return {
    type: 'table',
    key: `tb_${source}`,
    name: source,
    datasource: source,
    title: alias?.ctabtitle ?? '表格',
    height: '430px',
    pagesize: 100,
    pagetype: 'inner',
    border: 1,
    size: 'small',
    cols: [{ coltype: 'index', label: '序号', width: 100, visible: true, key: 'index' }, ...shown],
  }
}

/**
 * Each column is visible and editable here, whatever the grid says. Blanks are allowed when the
 * grid has no such column.
 */
function previewColumn({ cfieldname, cdescription, cdbtype }: FieldInfo, column?: GridColumn): GridColumn {
  return {
    key: cfieldname,
    field: cfieldname,
    label: column?.label ?? cdescription,
    parentlabel: column?.parentlabel ?? '',
    coltype: '',
    width: 200,
    align: 'center',
    visible: true,
    editable: true,
    allownull: !column || isOn(column.allownull),
    ...(column && isEntered(column) ? entryOf(column) : { edittype: 'text', ...typedColumns[cdbtype] }),
    enumarr: column?.enumarr,
  }
}

/** Codes are looked up when the grid takes the rows over. */
function isEntered(column: GridColumn): boolean {
  // References and files are shown by data type, as are columns with no known input.
  const { input, holds } = fieldOf(column)
  return input !== undefined && holds !== 'reference' && holds !== 'file'
}

/** As the grid itself shows and edits it. */
const entryOf = ({ edittype, options, textlength, viewtype, viewformatter, zeroshow }: GridColumn) => ({
  edittype,
  options,
  textlength,
  viewtype,
  viewformatter,
  zeroshow,
})
