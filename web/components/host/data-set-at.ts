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

/** What the first of the records holds of a data set. Where it is still awaited counts only when no other has it. */
export function findDataSet(records: readonly (Row | null | undefined)[], code: unknown): unknown {
  const found = records
    .map((record) => dataSetAt(record, code))
    .filter((data) => typeof data === 'object' && data !== null)
  return found.find((data) => !isUnanswered(data)) ?? found[0]
}

/** The rows of a data set. One that holds a single record has one row. */
export function rowsIn(data: unknown): Row[] {
  if (Array.isArray(data)) return data as Row[]
  return typeof data === 'object' && data !== null && Object.keys(data).length ? [data as Row] : []
}
