import type { Host, Row } from '@/components/host'
import { findDataSet, rowsIn } from '@/components/host/data-set-at'

/** The rows of a data set: those in the record, else those that were loaded beside it. */
export const dataSetRows = ({ data, remotedata }: Host, code: unknown): Row[] =>
  rowsIn(findDataSet([data, remotedata], code))
