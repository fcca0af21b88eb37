import { Fault } from '@common/fault'
import { codeFault } from '@common/late-code'
import type { Words } from '@common/sentence'
import { getLang } from '../translation'

export { TransportError } from './transport-error'

/** `failureText` for a sentence about it: in pieces, where it has some. */
export const failureWords = (error: unknown): Words =>
  error instanceof Fault ? error.reason : failureText(error)

/** What a user reads, in their language, when a request or the work around it failed. */
export function failureText(error: unknown): string {
  if (error instanceof Fault) return getLang(error.reason)
  return getLang(error instanceof Error ? codeFault(error) : String(error))
}
