import { Fault } from '@common/fault'
import { codeFault } from '@common/late-code'
import { getLang } from '../translation'

export { TransportError } from './transport-error'

/** What a user reads, in their language, when a request or the work around it failed. */
export function failureText(error: unknown): string {
  if (error instanceof Fault) return getLang(error.reason)
  return getLang(error instanceof Error ? codeFault(error) : String(error))
}
