/** What an import changes or leaves out, beside the faults that keep its rows from being saved. */
export interface ImportRemarks {
  /** Numbers with more decimals than their fields: the first of them, by the number of their row. */
  rounded: { row: number; title: string; given: string; kept: string }[]
  /** The titles of fields that the form works out by scripts, which the server doesn't run. */
  left: string[]
  /** The titles of fields with texts that may be names of choices, of which nobody knows the codes. */
  unnamed?: string[]
  /** Other sheets of the file, which nobody has read. */
  sheets?: string[]
}
