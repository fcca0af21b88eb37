/**
 * What the value of a filter input stands for. It travels beside the value's text, because servers that don't know it go
 * by that; and a text may hold a comma, or be part of a longer one.
 */
export type FilterMeaning =
  /** What somebody types: texts that hold it. */
  | { kind: 'text' }
  /** Any of these, each as a whole. */
  | { kind: 'any'; values: string[] }
  /** The days of a month, for instance. */
  | { kind: 'days'; from: string; to: string }

/** By the parameter of the list that the filter sets. */
export type FilterMeanings = Record<string, FilterMeaning>
