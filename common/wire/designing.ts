/** Which rows of a list a designer picks from, by pages. */
export interface PickQuestion {
  /** Rows on a page. */
  psize: number
  /** From 1. */
  pnum: number
  filter: string
  /** The one reference that is meant: it is listed with its fields. */
  type?: string
}

/** A function of the script host that runs formulas on the server. */
export interface PlatformFunction {
  cfxcode: string
  cfxname: string
  parainfo?: string | readonly string[]
  des?: string
}

/** A text column that holds more than inputs usually take. */
export interface LongColumn {
  ctable: string
  ccolname: string
  /** The length of its longest text. */
  ilen: number
}

/** A view with what makes its query slow or fragile. */
export interface AuditedView {
  name: string
  /** What was found, with commas between. */
  keys: string
}
