import type { GridColumn, TableDescriptor } from '@common/design'
import type { PickListName } from '@common/operations/designing'

/** A list of the platform from which designers pick one row. */
export interface PickListOptions {
  operation: PickListName
  /** The rows that are asked for at a time. */
  size: number
  /** Names the grid; with a key each user keeps an own layout of its columns. */
  name: string
  key?: string
  /** The first rows are all: who looks for others narrows them down. */
  isShort?: boolean
  cols: readonly (readonly [field: string, label: string, width: number | string])[]
}

export const dataModels: PickListOptions = {
  operation: 'sysrun_getdmlist',
  size: 20,
  name: 'modeltable',
  key: 'dsmodeltable',
  cols: [
    ['ccode', '模型编号', 200],
    ['ctitle', '模型名称', 300],
  ],
}

export const dataLists: PickListOptions = {
  operation: 'sysrun_getdatalistlist',
  size: 100,
  name: 'listtable',
  key: 'dslistconfig',
  cols: [
    ['clistcode', '列表编号', 260],
    ['ctitle', '列表名称', 300],
  ],
}

export const references: PickListOptions = {
  operation: 'sysrun_getreferlist',
  size: 100,
  name: 'refertable',
  key: 'dsrefertable',
  cols: [
    ['crefertype', '参照编号', 200],
    ['ctypename', '参照名称', 300],
  ],
}

export const referForms: PickListOptions = {
  operation: 'sysrun_getreferformlist',
  size: 100,
  name: 'refertable',
  cols: [
    ['formid', '窗体ID', 200],
    ['title', '窗体名称', 300],
    ['reftype', '参照类型', 300],
  ],
}

export function gridOf({
  name,
  key = '',
  cols = [],
}: Pick<PickListOptions, 'name'> & Partial<PickListOptions>): TableDescriptor {
  return {
    type: 'table',
    name,
    key,
    title: '表格',
    datasource: '',
    height: 400,
    pagesize: 100,
    border: true,
    stripe: false,
    size: 'mini',
    icon: 'icon-table',
    showheader: true,
    highlightrow: false,
    showsummary: false,
    rowkey: '',
    cols: cols.map(([field, label, width]): GridColumn => ({
      field,
      label,
      width,
      coltype: '',
      edittype: '',
      align: 'center',
      headeralign: 'center',
      resizable: true,
      sortable: false,
      visible: true,
      fixed: '',
      options: {},
    })),
  }
}
