import type { Host, Row } from '@/components/host'
import { dataSetAt } from '@/components/host/data-set-at'

/** The rows of a data set: those in the record, else those that were loaded beside it. */
export function dataSetRows({ data, remotedata }: Host, code: unknown): Row[] {
  const rows = dataSetAt(data, code) ?? dataSetAt(remotedata, code)
  return Array.isArray(rows) ? (rows as Row[]) : []
}
