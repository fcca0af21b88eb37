import { toRaw } from 'vue'
import { recordIn } from '@common/record-text'
import type { Row } from '../host'
import { memoryOf } from './row-memory'

export interface ReadText {
  text: string
  /** What was read, to see later whether it has changed. */
  json: string
}

/** Cards show texts that hold records as records: in place, and once for each row. */
export function readRowTexts(shown: Row): void {
  const row = toRaw(shown)
  const memory = memoryOf(row)
  if (memory.texts) return
  const read = (memory.texts = new Map<string, ReadText>())
  for (const [field, text] of Object.entries(row)) {
    if (typeof text !== 'string' || !/[{][^]*:[^]*[}]/.test(text)) continue
    const value = recordIn(text)
    if (typeof value !== 'object' || value === null) continue
    row[field] = value
    read.set(field, { text, json: JSON.stringify(value) })
  }
}

/** The row as it is kept: its records are texts again, and the ones that nobody changed the same texts as before. */
export function storedRow<Stored extends Row>(row: Stored): Stored {
  const read = memoryOf(row).texts
  if (!read?.size) return row
  const stored: Row = { ...row }
  for (const [field, { text, json }] of read) {
    const value = stored[field]
    if (typeof value !== 'object' || value === null) continue
    const now = JSON.stringify(value)
    stored[field] = now === json ? text : now
  }
  return stored as Stored
}
