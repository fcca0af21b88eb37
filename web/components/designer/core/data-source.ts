/** A data set, or a part of one, that a control can be bound to; controls store its `sourcecode`. */
export interface DataSource {
  type: 'datalist' | 'filter' | 'vobody' | 'vohead' | 'ajax' | 'refer' | 'userdef'
  sourcecode: string
  /** The code of the data set that it belongs to. */
  dscode: string
  title: string
  cols: readonly DataSourceField[]
}

export interface DataSourceField {
  field?: string
  title?: string
  label?: string
  key?: string
  /** 1 for a reference that brings further fields. */
  HaveChildren?: number
  Items?: readonly { field?: string }[]
  [setting: string]: unknown
}
