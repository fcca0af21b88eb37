import { heardSentence } from '@common/heard'
import { codeFault } from '@common/late-code'
import { requestFaults, statusFault } from '@common/request-faults'
import type { NamedRequest } from '@common/request-names'
import type { Words } from '@common/sentence'

/** No usable answer came: the connection was lost, the time ran out, or what came is an error status or no reply. */
export class TransportError extends Error {
  /** What was sent in vain, where the server knows it by name. */
  request?: NamedRequest | undefined

  constructor(
    readonly reason: keyof typeof requestFaults,
    readonly status?: number,
  ) {
    super(status ? `${statusFault(status)} (${status})` : requestFaults[reason])
  }
}

/** `failureText` for a sentence about it: in pieces, where it has some. */
export function failureWords(error: unknown): Words {
  const text = failureText(error)
  return heardSentence(text) ?? text
}

/** Notes with the failure what was sent in vain. */
export function lost(error: unknown, request: NamedRequest | undefined): unknown {
  request?.lose()
  if (error instanceof TransportError) error.request = request
  return error
}

/** What a user reads when a request, or the work around it, failed. */
export function failureText(error: unknown): string {
  return error instanceof Error ? codeFault(error) : String(error)
}
