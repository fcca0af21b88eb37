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
