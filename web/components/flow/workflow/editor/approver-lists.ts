import { people, positions, roles, type PickListOptions } from '@/components/designer/picklist/lists'

/** A list of approvers in a node's settings. */
export interface ApproverList {
  path: string
  picker: PickListOptions
  add: string
  /** Nobody stands there twice. */
  isUnique: boolean
  /** Is emptied by a choice. */
  empties?: string
  showsCode: boolean
}

export const chosenPeople: ApproverList = {
  path: 'data.veryperson',
  picker: people,
  add: '添加人员1',
  isUnique: false,
  empties: 'data.veryrole',
  showsCode: false,
}

export const chosenPositions: ApproverList = {
  path: 'data.veryrole',
  picker: positions,
  add: '添加职位',
  isUnique: true,
  showsCode: true,
}

export const chosenRoles: ApproverList = {
  path: 'data.verygroup',
  picker: roles,
  add: '添加角色',
  isUnique: true,
  showsCode: true,
}
