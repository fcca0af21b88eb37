/**
 * Whether a row is a line of its record. Rows that stand ready for typing carry an empty change flag until somebody enters
 * something: the save leaves them out, and so does whatever counts, sums or changes lines.
 */
export const isLine = (row: unknown): boolean =>
  (row as { sys_zolvaflag?: unknown } | null | undefined)?.sys_zolvaflag !== ''

/** The lines among the rows of a data set: the same list where no other row is in it. */
export const linesIn = <Row>(rows: readonly Row[]): readonly Row[] =>
  rows.every(isLine) ? rows : rows.filter(isLine)
