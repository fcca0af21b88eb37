import { parseRecord } from '@common/record-text'

/** What a stored text says; an empty one says nothing. */
export function readText<Found>(text: unknown): Found | undefined {
  if (typeof text === 'string' && !text.trim()) return undefined
  return parseRecord<Found | null | undefined>(text) ?? undefined
}
