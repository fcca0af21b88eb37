import type { ControlDescriptor, GridColumn } from '../design'

/** A data set of a design as designers see it: its fields stand ready to be dropped onto the canvas. */
export interface DataModelEntry {
  modeltype: 'datamodel' | 'datalist' | 'refer' | 'ajax' | 'script' | 'userdef' | 'datamaster'
  /** The code of the data set. */
  modelcode: string
  /** Of a data model. */
  voucherno?: string
  /** Of a data list. */
  listcode?: string
  /** Of a reference. */
  refertype?: string
  /** How controls name a query, where the designer has given it another name than its code. */
  sourcecode?: string
  /** Of a query: the fields of its rows, as far as the server knows them. */
  columns?: string[]
  list: DataModelTable[]
}

export interface DataModelTable {
  /** "1": the head of a record; "-1": one of its bodies. */
  bhead?: string
  modelcode?: string
  label?: string
  /** Of a body: no record is accepted without rows of it. */
  required?: boolean
  /** The fields that a new record or row has by itself. Not every server tells. */
  given?: string[]
  /** Inputs of a head; one grid for a body, a list or a reference; the filter fields of a list. */
  fields: DataModelField[]
}

/** A control that stands ready, or a reference with the fields that it brings. */
export interface DataModelField extends ControlDescriptor {
  HaveChildren?: number
  FieldTitle?: string
  Items?: ControlDescriptor[]
  expand?: boolean
  /** Of a grid. */
  extendfields?: { field: string; title: string }[]
  cols?: GridColumn[]
}
