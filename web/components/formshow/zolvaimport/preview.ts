import { isOn, type GridColumn, type TableDescriptor } from '@common/design'
import type { BodyRow } from '@/components/host'
import type { Alias, FieldInfo } from './columns'

/** The table in which users check what a workbook brought for one body. */
export function previewTable(
  source: string,
  rows: readonly BodyRow[],
  { alias, fields, columns }: { alias?: Alias; fields: readonly FieldInfo[]; columns: readonly GridColumn[] },
): TableDescriptor {
  const known = new Map(fields.map((info) => [info.cfieldname, info]))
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
    ...kindOf(cdbtype, column),
  }
}

/** Its values have names, which are shown. */
const isChosen = ({ edittype = '' }: GridColumn) => ['select', 'radio', 'checkbox'].includes(edittype)

function kindOf(type: string, column?: GridColumn): Partial<GridColumn> {
  switch (type) {
    case '数字':
      return {
        edittype: 'number',
        viewtype: 'number',
        viewformatter: column?.viewformatter,
        options: column?.options,
      }
    case '日期':
      return { edittype: 'date', viewtype: 'date', viewformatter: 'YYYY-MM-DD' }
    case '时间':
      return { edittype: 'datetime', viewtype: 'time', viewformatter: 'YYYY-MM-DD HH:mm:ss' }
    default:
      return column && isChosen(column)
        ? { edittype: column.edittype, options: column.options }
        : { edittype: 'text', enumarr: column?.enumarr }
  }
}
