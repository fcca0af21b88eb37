/**
 * What a list calls its columns and their choices where its designer has named them otherwise than the data model, by field:
 * the field `columnwords` of its request. Searches, orders, exports and prints go by them.
 */
export type ColumnWords = Record<string, ColumnWord>

export interface ColumnWord {
  title?: string
  /** None where the values stand there as they are stored. */
  choices?: { code: string; name: string }[]
}
