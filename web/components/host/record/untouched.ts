import { isBlank } from '@common/blank'
import type { Row } from '../host'

interface Untouched {
  /** False for a field that has got another value since. */
  has(field: string): boolean
  /** These fields were not entered: the form itself has written them. */
  add(fields: readonly string[]): void
}

/** Keeps what people enter from answers that come late: these may fill what nobody has touched since they were asked for. */
export function untouchedFrom(record: Row): Untouched {
  const before = { ...record }
  return {
    // Inputs turn what is missing into an empty text.
    has: (field) => record[field] === before[field] || (isBlank(record[field]) && isBlank(before[field])),
    add(fields) {
      for (const field of fields) before[field] = record[field]
    },
  }
}
