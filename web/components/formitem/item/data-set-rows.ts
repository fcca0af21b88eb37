import type { Host, Row } from '@/components/host'

/** The rows of a data set: those in the record, else those that were loaded beside it. */
export function dataSetRows({ data, remotedata }: Host, code: unknown): Row[] {
  const name = String(code ?? '')
  const rows = data[name] ?? remotedata[name]
  return Array.isArray(rows) ? (rows as Row[]) : []
}
