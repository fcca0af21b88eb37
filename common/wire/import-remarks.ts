import type { CountedIn } from '../counted-in'

/** What an import changes or leaves out, beside the faults that keep its rows from being saved. */
export interface ImportRemarks {
  /** Numbers with more decimals than their fields: the first of them, by the number of their row. */
  rounded: { row: number; title: string; given: string; kept: string }[]
  /** Dates that the file leaves a part of to its reader, as they were understood. */
  completed?: ImportRemarks['rounded']
  /** Numbers that the form's formulas work out otherwise: they are stored as the file has them. */
  differing?: ImportRemarks['rounded']
  /** The titles of fields that the form works out by scripts, which the server doesn't run. */
  left: string[]
  /** The titles of fields that are empty in some records, and that the form demands in some, which may be the same ones. */
  unasked?: string[]
  /** The titles of fields with texts that may be names of choices, of which nobody knows the codes. */
  unnamed?: string[]
  /** Other sheets of the file, which nobody has read. */
  sheets?: string[]
  omitted?: OmittedRows
  /** What its titles or notes say of the numbers. */
  counted?: CountedIn
  /** The numbers of records that were made of several rows. */
  joined?: string[]
  /** Rows that make records of their own and may belong to one: the first and the last of each run. */
  alike?: [number, number][]
}

/** Rows of a file that are none of its records, by their numbers in the sheet. */
export interface OmittedRows {
  /** A filter or somebody has hidden them: the first and the last of each run. */
  hidden: [number, number][]
  /** Totals, notes and repeated titles, with what they say. */
  others: { row: number; text: string }[]
}
