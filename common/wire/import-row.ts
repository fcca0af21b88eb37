import type { OpReply } from '../reply'
import type { ImportRemarks } from './import-remarks'

type Row = Record<string, unknown>

/** What the rows of an import carry beside their fields, to the client and back. */
export interface ImportMarks {
  /**
   * What references have filled in, by fields. The next check does it anew: whoever corrects the code of a product doesn't
   * mean the price of the former one. An empty text stands for a cell that the user has emptied, which stays so.
   */
  _filled?: Record<string, unknown>
  /** The user has pointed columns at other fields since the file was read. */
  _pointed?: true
}

/** The rows as they were read, each with what is wrong in it. */
export interface CheckedRows extends OpReply<Row[]> {
  /** Not every server has any. */
  remarks?: ImportRemarks
}

/** The rows that could not be saved. */
export interface SavedRows extends OpReply<Row[]> {
  /** How many records are stored; not every server says it. */
  result1?: { saved?: number }
}

/** A save of an import. The server knows it by its key when it comes again. */
export interface ImportRequest {
  vo: string
  formid: string
  /** Names what the file holds. */
  file: string
  /** The rows, unless they have come before under `guid`. */
  data: string
  guid: string
  savekey: string
  /** What the form's parameters hold that restrict its records. */
  limitvalues?: string
}
