/**
 * What a list calls its columns and their choices, and how it writes numbers, where its designer says more than the data model:
 * the field `columnwords` of its request. Searches, orders, exports and prints go by them.
 */
export type ColumnWords = Record<string, ColumnWord>

export interface ColumnWord {
  title?: string
  /** None where the values stand there as they are stored. */
  choices?: { code: string; name: string }[]
  /** The decimals that its cells show. */
  digits?: number
}
