import { parseRecord } from '@common/record-text'
import { TransportError } from '@/lib/request/failure'

/** What a stored text says; an empty one says nothing. */
export function readText<Found>(text: unknown): Found | undefined {
  if (typeof text === 'string' && !text.trim()) return undefined
  try {
    return parseRecord<Found | null | undefined>(text) ?? undefined
  } catch (error) {
    console.error(error)
    throw new TransportError('garbled')
  }
}
