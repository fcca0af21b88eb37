import { isEmptyText } from '../../common/blank'
import type { DataModel } from '../company/model'
import { eachInPieces } from '../core/pace'
import { linkField, type ImportField } from './fields'
import type { SheetRow } from './limits'

export const linkOf = ({ link_id }: SheetRow) => String(link_id ?? '').trim()

/** For a row that makes a record of its own. */
export function ownLink(index: number, others: ReadonlySet<string>): string {
  let link = `#${index + 1}`
  while (others.has(link)) link = `#${link}`
  return link
}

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

/**
 * Rows after one another that say the same of their records and have lines of their own: their file may mean one record, and
 * nothing in it says so. Gives the first and the last of each run, by their numbers.
 */
export async function alikeRows(
  rows: readonly SheetRow[],
  { bodies }: DataModel,
  fields: readonly ImportField[],
): Promise<[number, number][]> {
  const runs: [number, number][] = []
  if (!bodies?.length) return runs
  const [head, lines] = [fields.filter(({ body }) => !body), fields.filter(({ body }) => body)]
  const textOf = (row: SheetRow, { name }: ImportField) => String(row[name] ?? '')
  const isNumbered = (row: SheetRow) => !linkOf(row).startsWith('#')
  let last: SheetRow | undefined
  await eachInPieces(rows.entries(), ([index, row]) => {
    const former = last
    last = lines.some((field) => textOf(row, field)) ? row : undefined
    if (!last || !former || linkOf(row) === linkOf(former) || (isNumbered(row) && isNumbered(former))) return
    if (head.some((field) => textOf(row, field) !== textOf(former, field))) return
    const run = runs.at(-1)
    if (run?.[1] === index) run[1]++
    else runs.push([index, index + 1])
  })
  return runs
}
