import type { GridColumn, TableDescriptor } from '@common/design'
import type { PickListName } from '@common/operations/designing'
import { parseRecord } from '@common/record-text'
import type { OpReply } from '@common/reply'
import { accepted, callOperation } from '@/lib/request/operation'

export type PickedRow = Record<string, unknown>

interface Found {
  rows: PickedRow[]
  /** Fit the filter, on all pages. */
  total: number
}

/** A list of the platform from which designers pick. */
export interface PickListOptions {
  title: string
  /** Gives one of its pages. */
  ask(filter: string, page: number, size?: number): Promise<Found>
  /** The rows that are asked for at a time. Without it, the first answer holds all. */
  size?: number
  /** Any number of rows are ticked, in place of one that is clicked. */
  isSeveral?: boolean
  /** Names the grid; with a key each user keeps an own layout of its columns. */
  name: string
  key?: string
  cols: readonly (readonly [field: string, label: string, width: number | string])[]
}

const designed =
  (operation: PickListName): PickListOptions['ask'] =>
  async (filter, pnum, psize = 0) => {
    const { result } = accepted(await callOperation(operation, { psize, pnum, filter }))
    const found = parseRecord<{ Items?: PickedRow[]; PageCount?: unknown } | null>(result)
    return { rows: found?.Items ?? [], total: Number(found?.PageCount ?? 0) }
  }

export const dataModels: PickListOptions = {
  title: '数据模型选择',
  ask: designed('sysrun_getdmlist'),
  size: 20,
  name: 'modeltable',
  key: 'dsmodeltable',
  cols: [
    ['ccode', '模型编号', 200],
    ['ctitle', '模型名称', 300],
  ],
}

export const dataLists: PickListOptions = {
  title: '数据列表选择',
  ask: designed('sysrun_getdatalistlist'),
  size: 100,
  name: 'listtable',
  key: 'dslistconfig',
  cols: [
    ['clistcode', '列表编号', 260],
    ['ctitle', '列表名称', 300],
  ],
}

export const references: PickListOptions = {
  title: '参照对象选择',
  ask: designed('sysrun_getreferlist'),
  size: 100,
  name: 'refertable',
  key: 'dsrefertable',
  cols: [
    ['crefertype', '参照编号', 200],
    ['ctypename', '参照名称', 300],
  ],
}

export const referForms: PickListOptions = {
  title: '参照窗体选择',
  ask: designed('sysrun_getreferformlist'),
  size: 100,
  name: 'refertable',
  cols: [
    ['formid', '窗体ID', 200],
    ['title', '窗体名称', 300],
    ['reftype', '参照类型', 300],
  ],
}

function listed(reply: OpReply<{ data?: PickedRow[]; count?: number }>): Found {
  const { result } = accepted(reply)
  const rows = result?.data ?? []
  return { rows, total: Number(result?.count ?? rows.length) }
}

export const people: PickListOptions = {
  title: '人员选择',
  ask: async (cond, page, psize) =>
    listed(await callOperation('sysrun_getpersonjson', { depcode: '', cond: cond.trim(), page, psize })),
  size: 100,
  isSeveral: true,
  name: 'persontable',
  cols: [
    ['copercode', '人员编号', '40%'],
    ['copername', '人员名称', '60%'],
  ],
}

export const positions: PickListOptions = {
  title: '职位选择',
  ask: async (filter) => listed(await callOperation('sysrun_getposition', { filter: filter.trim() })),
  isSeveral: true,
  name: 'roletable',
  cols: [
    ['cposcode', '职位编号', '40%'],
    ['cposname', '职位名称', '60%'],
  ],
}

export const roles: PickListOptions = {
  title: '角色选择',
  ask: async (filter) => listed(await callOperation('sysrun_getgroup', { filter: filter.trim() })),
  isSeveral: true,
  name: 'grouptable',
  cols: [
    ['cgroupcode', '角色编号', '40%'],
    ['cgroupname', '角色名称', '60%'],
  ],
}

const ticks = { coltype: 'selection', width: 50, align: 'center', headeralign: 'center', visible: true }

/** The grid of a list whose rows are ticked. */
export function tickedGridOf(options: PickListOptions): TableDescriptor {
  const grid = gridOf(options)
  // The dialog stays where it is while the filter changes.
  return { ...grid, mobiletype: 'table', lockheight: '1', cols: [ticks, ...grid.cols] }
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
