import type { Host, Row } from '@/components/host'
import { dataSetOn, rowsIn } from '@/components/host/data-set-at'

/** The rows of a data set: those in the record, else those that were loaded beside it. */
export const dataSetRows = (host: Host, code: unknown): Row[] => rowsIn(dataSetOn(host, code))
