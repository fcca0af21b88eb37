/*
 * Turns the record being edited into the JSON text of a draft, and such text back into the parts
 * that an opened record needs. What is no field of the record travels beside its fields under
 * `sys_bodydel`, `sys_filedel` and `sys_unanswered`, and reading takes these out again. Both
 * directions must therefore agree on the three names.
 */
import { parseRecord } from '@common/record-text'
import type { BodyRow, FormHost, FormRecord, Row } from '../host'
import { withoutLists } from '../record-names'
import { unansweredInDraft } from '../unanswered'
import { noUnanswered, type Unanswered } from './open-record'
import { emptiedFields, inModelTerms } from './field-values'
import type { SavedBody } from './request'
import { storedRow } from './row-texts'

type DeletedRows = Record<string, BodyRow[]>

/** A draft holds the whole record as the next save would store it, and under a key of its own what was deleted from it. */
export function draftText(host: FormHost, bodies: readonly SavedBody[]): string {
  const rowsOf = ({ rows, all }: SavedBody) => {
    // Sent rows replace those at their place: with a, b, c in `all` and B sent for place 1, the
    // draft gets a, B, c.
    const sent = new Map(rows.map((row) => [row.place, row.sent]))
    return all.map((row, place) => sent.get(place) ?? row)
  }
  const byName = (rowsIn: (body: SavedBody) => BodyRow[]) =>
    Object.fromEntries(bodies.map((body) => [body.name, rowsIn(body)]))
  // Later spreads win, so emptied fields end as `null`; JSON would drop their `undefined`.
  const record = {
    ...inModelTerms(host.headitems, withoutLists(host, host.data), host.headbefore),
    ...emptiedFields(host),
    ...byName(rowsOf),
    sys_bodydel: { ...host.bodydeldata, ...byName(({ deleted }) => deleted) },
    sys_filedel: host.fileedits.removed,
    sys_unanswered: unansweredInDraft(host),
  }
  // The replacer meets lists at every depth, so deleted rows are converted too.
  return JSON.stringify(record, (_key, value: unknown) =>
    Array.isArray(value) ? value.map(storedEntry) : value,
  )
}

const storedEntry = (entry: unknown) =>
  typeof entry === 'object' && entry !== null ? storedRow(entry as Row) : entry

export function readDraft(text: string): {
  data: FormRecord
  deleted: DeletedRows
  removedFiles: string[]
  unanswered: Unanswered
} {
  const record = parseRecord<Partial<FormRecord> | null>(text)
  if (typeof record !== 'object' || record === null) throw new TypeError('The draft is no record')
  const { sys_bodydel, sys_filedel, sys_unanswered, ...stored } = record
  return {
    data: { keyid: '', vofileid: '', zolva_approve_urgent: '0', ...stored },
    deleted: (sys_bodydel ?? {}) as DeletedRows,
    removedFiles: (sys_filedel ?? []) as string[],
    unanswered: (sys_unanswered ?? noUnanswered()) as Unanswered,
  }
}
