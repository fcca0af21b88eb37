import { parseRecord } from '@common/record-text'
import { alertBox } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'

/** Reads a stored text. One that is broken is shown by its name, and the form goes on without it. */
export function readStored<Found>(name: string, text: unknown, otherwise: Found): Found {
  if (!text) return otherwise
  try {
    return parseRecord<Found | null>(text) ?? otherwise
  } catch (error) {
    console.error(name, error)
    void alertBox(`${name}格式错误:${failureText(error)}`)
    return otherwise
  }
}
