import type { Sends } from '@common/operations'

type ListName = 'sysrun_getpersonjson' | 'sysrun_getposition' | 'sysrun_getgroup'

/** A list of the company from which designers choose. */
export interface PickerKind {
  title: string
  /** Names the grid. */
  name: string
  operation: ListName
  question(filter: string, page: number, size: number): Sends<ListName>
  /** The page around the dialog asks for each page of the list, by its `toPage`. Otherwise all rows come at once. */
  isPaged?: boolean
  code: readonly [field: string, title: string]
  label: readonly [field: string, title: string]
}

export const people: PickerKind = {
  title: '人员选择',
  name: 'persontable',
  operation: 'sysrun_getpersonjson',
  question: (cond, page, psize) => ({ depcode: '', cond, page, psize }),
  code: ['copercode', '人员编号'],
  label: ['copername', '人员名称'],
}

export const positions: PickerKind = {
  title: '职位选择',
  name: 'roletable',
  operation: 'sysrun_getposition',
  question: (filter) => ({ filter }),
  code: ['cposcode', '职位编号'],
  label: ['cposname', '职位名称'],
}

export const roles: PickerKind = {
  title: '角色选择',
  name: 'grouptable',
  operation: 'sysrun_getgroup',
  question: (filter) => ({ filter }),
  code: ['cgroupcode', '角色编号'],
  label: ['cgroupname', '角色名称'],
}
