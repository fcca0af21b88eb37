import { parseRecord } from '@common/record-text'
import { say, type Words } from '@common/sentence'
import { alertBox } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'

/** Reads a stored text. One that is broken is shown by its name, and the form goes on without it. */
export function readStored<Found>(name: Words, text: unknown, otherwise: Found): Found {
  if (!text) return otherwise
  try {
    return parseRecord<Found | null>(text) ?? otherwise
  } catch (error) {
    console.error(String(name), error)
    void alertBox(say`${name}格式错误:${failureText(error)}`)
    return otherwise
  }
}
