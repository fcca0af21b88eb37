/** More rows of a list don't go on paper. */
export const mostPrintedRows = 10_000

/** What only a page knows of the rows of its list, beside what it shows in their columns. */
export interface PageRows {
  /** How many its own filters leave; the first of them follow. */
  total: number
  /** What the page filters by, in words. */
  filter: string
  /** What the list knows each by. */
  rows: readonly unknown[]
}

export interface PrintTemplate extends Record<string, unknown> {
  keyid: string
  ccllname?: string
}
