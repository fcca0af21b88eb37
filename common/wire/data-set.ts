/** What a form loads data from, as its designer defines it. Which settings count depends on `ctype`. */
export interface DataSetDefinition {
  formid: string
  /** Empty until it is stored. */
  id: string
  /** Each counts its own saves: see `stamp.ts`. */
  stamp?: string
  /** Controls and scripts know the data set by it. */
  cdscode: string
  ctype: DataSetType
  bnotautoload?: unknown
  /** "object": one record; else a list of rows. */
  creturntype?: string

  // Outside requests and scripts.
  cjsonurl?: string
  /** Takes the place of `cjsonurl` on the "core" edition. */
  cjsonurl1?: string
  cmethod?: string
  /** "3td": the server calls another one. */
  creqtype?: string
  cparams?: string
  cscript?: string
  basyncfun?: unknown

  cvoucherno?: string
  clistcode?: string
  crefertype?: string
  /** "1": the data model's or list's own control of rights applies. */
  bsysauth?: string
  /** Whose records may be seen: the maker's own, those of the department or of the company. */
  cauthtype?: '' | 'self' | 'dep' | 'corp'
  clocksql?: string

  cconncode?: string
  csql?: string
  testresult?: unknown
  [setting: string]: unknown
}

export const dataSetTypes = [
  'ajax',
  'script',
  'datamodel',
  'datalist',
  'refer',
  'userdef',
  'datamaster',
] as const
export type DataSetType = (typeof dataSetTypes)[number]

/** A parameter of a form as its designer declares it. */
export interface ParameterDefinition {
  /** Empty until it is stored. */
  id?: string
  stamp?: string
  formid: string
  cparaname: string
  cparatitle: string
  cparatype: string
  cdefvalue: string
  /** The server answers "True" or "False". */
  ballownull: boolean | string
}
