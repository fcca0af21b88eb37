import { parseRecord } from '@common/record-text'
import type { BodyRow, FormRecord, Row } from '../host'
import { storedRow } from './row-texts'

type DeletedRows = Record<string, BodyRow[]>

/** A draft holds the whole record, and under a key of its own the rows that were deleted from it. */
export function draftText(data: FormRecord, deleted: DeletedRows): string {
  return JSON.stringify({ ...data, sys_bodydel: deleted }, (_key, value: unknown) =>
    Array.isArray(value) ? value.map(storedEntry) : value,
  )
}

const storedEntry = (entry: unknown) =>
  typeof entry === 'object' && entry !== null ? storedRow(entry as Row) : entry

export function readDraft(text: string): { data: FormRecord; deleted: DeletedRows } {
  const record = parseRecord<Partial<FormRecord> | null>(text)
  if (typeof record !== 'object' || record === null) throw new TypeError('The draft is no record')
  const { sys_bodydel, ...stored } = record
  return {
    data: { keyid: '', vofileid: '', zolva_approve_urgent: '0', ...stored },
    deleted: (sys_bodydel ?? {}) as DeletedRows,
  }
}
