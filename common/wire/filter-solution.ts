/** A named set of fields to filter one grid by, as the server keeps it. */
export interface FilterSolution {
  /** Empty until it has been saved. */
  id: string
  name: string
  gridkey: string
  bdefault: '0' | '1'
  bpublic: '0' | '1'
  items: SolutionField[]
}

export interface SolutionField {
  field: string
  /** "1": from a lower to an upper value. */
  brange: '0' | '1' | false
  defvalue: string
  compare: string
  bpublic: string
  /** Ticked for removal. */
  checked?: boolean
}

/** One in the editor's list. */
export interface SolutionEntry {
  id: string
  data: FilterSolution
  /** Its owner. */
  cusercode: string
}

/** One to be chosen. */
export interface SolutionChoice {
  id: string
  cname: string
  bdefault: string
}

/** The values of a form's filter inputs under a name. */
export interface FilterSet {
  name: string
  data: { name: string; value: unknown }[]
}
