import { requestFaults, statusFault } from '@common/request-faults'
import type { NamedRequest } from '@common/request-names'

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

/** Notes with the failure what was sent in vain. */
export function lost(error: unknown, request: NamedRequest | undefined): unknown {
  request?.lose()
  if (error instanceof TransportError) error.request = request
  return error
}
