/** Where a record keeps a condition: as lines and as a text, with what says which of them holds. */
export interface ConditionPlace {
  form: string
  /** Whether all lines must hold, or one. */
  mode?: string
  rows: string
  text: string
}

/** The node is passed over unless this holds. */
export const entryCondition: ConditionPlace = {
  form: 'incondguide',
  mode: 'inguidetype',
  rows: 'arrincond',
  text: 'incond',
}

/** The branch that begins at the node is taken where this holds. */
export const branchCondition: ConditionPlace = {
  form: 'ifcondguide',
  mode: 'ifguidetype',
  rows: 'arrifcond',
  text: 'ifcond',
}

/** Of a person, position or role that was chosen. */
export const approverCondition: ConditionPlace = {
  form: 'condguide',
  mode: 'guidetype',
  rows: 'arrcond',
  text: 'cond',
}

/** About people, where the others are about the record. */
export const personCondition: ConditionPlace = { form: 'spcondguide', rows: 'arrpercond', text: 'cond' }
