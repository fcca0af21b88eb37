import type { Row } from './host'

/** What a record holds of a data set. Designs write the names of lists in either case, other codes as they are. */
export function dataSetAt(record: Row | null | undefined, code: unknown): unknown {
  const name = typeof code === 'string' ? code : ''
  return name ? (record?.[name] ?? record?.[name.toLowerCase()]) : undefined
}
