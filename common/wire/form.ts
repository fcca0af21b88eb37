import type { OpReply } from '../reply'
import type { LostFields } from './record'

/** A data set of a form, as `sysrun_formdata` lists it. Its kind decides which other settings it has. */
export interface DataSetEntry {
  DataType: string
  DsCode: string
  /** The form's parameters whose values the server needs with each query. */
  LimitParams?: string[]
  /** What a query asks for. Not every server tells. */
  QueryParams?: string[]
  /** The fields of a list for which forms let people choose one value alone. */
  single?: string[]
  /** How forms write times of day and dates in a list, by field, where they ask for less than a second or a day: "HH:mm", "YYYY-MM". */
  times?: Record<string, string>
  /** The fields of a list that forms show as dots. */
  secret?: string[]
  [setting: string]: unknown
}

/** By field, what the forms of a list's records call the codes in it, where its data model doesn't say the same. */
export type FormNames = Record<string, { code: string; name: string }[]>

/** A value that a form is opened with; it comes beside the design. */
export interface FormParameter {
  cparaname: string
  cdefvalue?: unknown
  /** Other than "True": the form does not open without a value. */
  ballownull?: unknown
}

/** What a form needs beside its design: texts, of which some servers send what they say. */
export interface FormDataReply extends OpReply {
  /** `DataSetEntry[]` */
  result?: unknown
  /** The rights of its buttons. */
  result1?: unknown
  /** How the user arranged its grids, by their keys. */
  result2?: unknown
  /** The style sheet of all pages. */
  result3?: unknown
  /** The decimals of its numbers. */
  result4?: unknown
  /** A save whose answer was lost may simply be repeated. */
  savesonce?: boolean
  lostfields?: LostFields
}

/** A value as records hold it and as people know it. */
export interface FieldChoice {
  code: string
  name: string
}

/** A portal part that was saved. */
export interface PortalPart {
  id: string
  ctitle: string
  cpartcode: string
  objindex: unknown
}

/** A record that its writer has put aside unsaved. */
export interface Draft {
  id: string
  /** The record as JSON text. */
  cdata: string
  ddate: string
  cformid: string
}

/** The result of a refusal: the draft has become a record, was deleted or goes on in another window. */
export const draftGone = 'gone'

/** A label that people attach to records. */
export interface Tag {
  ctagcode: string
  ctagname: string
  ctagstyle: string
}
