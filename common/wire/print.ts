/** More rows of a list don't go on paper. */
export const mostPrintedRows = 10_000

/** What only a page knows of its list: the columns that its scripts fill, and the rows that its own filters leave. */
export interface PageRows {
  /** How many there are; the first of them follow. */
  total: number
  /** What the page filters by, in words. */
  filter: string
  /** Each behind the column of a field, or in front. */
  columns: { behind: string; title: string; isNumber: boolean }[]
  /** What the list knows a row by, and its texts in these columns. */
  rows: (readonly unknown[])[]
}

export interface PrintTemplate extends Record<string, unknown> {
  keyid: string
  ccllname?: string
}
