/** What the value of a filter input stands for: its text may hold a comma, or be part of a longer one. */
export type FilterMeaning =
  /** What somebody types: texts that hold it. */
  | { kind: 'text' }
  /** Any of these, each as a whole. */
  | { kind: 'any'; values: string[] }
  /** The days of a month, or the seconds of a minute. */
  | { kind: 'days'; from: string; to: string }

export interface FilterValue {
  value: string
  /** Absent where no input holds the value. */
  meaning?: FilterMeaning
}

/**
 * What a list is filtered by, under the names of its fields and parameters: the field `filtervalues` of its request. Beside
 * it the values are plain fields of the request, as other servers know them; there a name like "start" means something else.
 */
export type FilterValues = Record<string, FilterValue>
