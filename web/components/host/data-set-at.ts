import { toRaw } from 'vue'
import { isPlaceholder } from '@/lib/data-facts'
import { textOf } from '@/lib/format/text'
import type { Host, Row } from './host'

/** What a record holds of a data set. Designs write the names of lists in either case, other codes as they are. */
function dataSetAt(record: Row | null | undefined, code: unknown): unknown {
  const name = typeof code === 'string' ? code : ''
  return name ? (record?.[name] ?? record?.[name.toLowerCase()]) : undefined
}

/** What the first of the records holds of a data set. Where it is still awaited counts only when no other has it. */
function findDataSet(records: readonly (Row | null | undefined)[], code: unknown): unknown {
  const found = records
    .map((record) => dataSetAt(record, code))
    .filter((data) => typeof data === 'object' && data !== null)
  return found.find((data) => !isPlaceholder(data)) ?? found[0]
}

type DataHost = Pick<Host, 'data' | 'remotedata'> & Partial<Pick<Host, 'headitems'>>

/** A data set of a host: in its record or beside it. A head field is none, also where it holds several values. */
export function dataSetOn(host: DataHost, code: unknown, recordFirst = true): unknown {
  const { data, remotedata, headitems = {} } = host
  const isField = [code, textOf(code).toLowerCase()].some((name) => textOf(name) in headitems)
  const record = isField ? undefined : data
  return findDataSet(recordFirst ? [record, remotedata] : [remotedata, record], code)
}

/** Where a control stands, and finds its data set. */
export interface DataPlaces {
  /** The row of the card around it, or the host's record. */
  formdata?: Row | undefined
  /** What a container hands down in place of the host's data sets. */
  remotedata?: Row | undefined
  part: Host | null
  form: Host | null
}

/** The nearest data set of that code: of the row or container around a control, of its part, of its host. */
export function dataSetNear(
  { formdata, remotedata, part, form }: DataPlaces,
  code: unknown,
  recordFirst = true,
): unknown {
  const hosts = [part, form].filter((host) => host !== null)
  const known = new Set(hosts.flatMap((host) => [toRaw(host.data), toRaw(host.remotedata)]))
  const around = [formdata, remotedata].filter((record) => record && !known.has(toRaw(record)))
  const places = [
    () => findDataSet(around, code),
    ...hosts.map((host) => () => dataSetOn(host, code, recordFirst)),
  ]
  for (const find of places) {
    const found = find()
    if (found !== undefined) return found
  }
  return undefined
}

/** The rows of a data set. One that holds a single record has one row. */
export function rowsIn(data: unknown): Row[] {
  if (Array.isArray(data)) return data as Row[]
  return typeof data === 'object' && data !== null && Object.keys(data).length ? [data as Row] : []
}

/** The rows of a host's data set: those in its record, else those that were loaded beside it. */
export const dataSetRows = (host: DataHost, code: unknown): Row[] => rowsIn(dataSetOn(host, code))
