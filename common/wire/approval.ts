/** What a flow node asks of the fields while its approver works. */
export interface FieldRules {
  require?: string[]
  hiddenfield?: string[]
  editable?: string[]
}

export interface BodyFieldRules extends FieldRules {
  /** A data source. */
  bodyname: string
}

/** A branch of the tree in which people are picked. */
export interface Department {
  value: string
  label: string
  items?: Department[]
}
