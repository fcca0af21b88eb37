import { toRaw } from 'vue'
import type { Row } from './host'

/** What a record holds of a data set. Designs write the names of lists in either case, other codes as they are. */
export function dataSetAt(record: Row | null | undefined, code: unknown): unknown {
  const name = typeof code === 'string' ? code : ''
  return name ? (record?.[name] ?? record?.[name.toLowerCase()]) : undefined
}

/** The empty lists and records that stand for data sets until those have answered. */
const unanswered = new WeakSet<object>()

export function untilAnswered<Data extends object>(data: Data): Data {
  unanswered.add(data)
  return data
}

export function isUnanswered(data: unknown): boolean {
  return data === undefined || (typeof data === 'object' && data !== null && unanswered.has(toRaw(data)))
}
