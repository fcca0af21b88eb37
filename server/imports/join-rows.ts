import { isEmptyText } from '../../common/blank'
import type { DataModel } from '../company/model'
import { eachInPieces } from '../core/pace'
import { linkOf, ownLink } from './check'
import { linkField, type ImportField } from './fields'
import type { SheetRow } from './limits'

/** The record of a file that rows are being added to. */
interface Open {
  name: string
  rows: SheetRow[]
  link: string
}

/**
 * Other programs write a row for each line of a record, with its number in all of them or in the first one alone. Such rows
 * get one link, unless the file has links of its own. Gives the numbers of these records, each with its count of rows.
 */
export async function joinRows(
  rows: readonly SheetRow[],
  { key, bodies }: DataModel,
  fields: readonly ImportField[],
): Promise<string[]> {
  if (!bodies?.length || rows.some(linkOf)) return []
  const isFilled = (row: SheetRow, isMeant: (field: ImportField) => boolean) =>
    fields.some((field) => isMeant(field) && !isEmptyText(row[field.name]))
  const records: Open[] = []
  const named = new Map<string, Open>()
  let last: Open | undefined
  await eachInPieces(rows.entries(), ([index, row]) => {
    const isLine = isFilled(row, ({ body }) => !!body)
    const hasHead = isFilled(row, ({ body }) => !body)
    const name = String(row[key] ?? '').trim()
    const record = hasHead ? named.get(name) : last
    if (isLine && record) record.rows.push(row)
    else {
      last = hasHead ? { name, rows: [row], link: ownLink(index, new Set()) } : undefined
      if (last) records.push(last)
      if (last && name && isLine) named.set(name, last)
      return
    }
    last = record
  })
  const joined = records.filter((record) => record.rows.length > 1)
  for (const record of joined) for (const row of record.rows) row[linkField.name] = record.link
  return joined.map((record) => `${record.name || record.link} (${record.rows.length})`)
}
