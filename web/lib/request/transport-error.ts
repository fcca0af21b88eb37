import { requestFaults, statusFault } from '@common/request-faults'
import type { OpReply } from '@common/reply'
import type { NamedRequest } from '@common/request-names'

/** No usable answer came: the connection was lost, the time ran out, or what came is an error status or no reply. */
export class TransportError extends Error {
  /** What was sent in vain, where the server knows it by name. */
  request?: NamedRequest | undefined

  constructor(
    readonly reason: keyof typeof requestFaults,
    readonly status?: number,
    /** What the server itself says of it. */
    readonly said?: string,
  ) {
    super(said || (status ? `${statusFault(status)} (${status})` : requestFaults[reason]))
  }
}

/** Whether the server has come to no end with it: "late" in its own words. */
export const isUndecided = (reply: unknown): reply is OpReply =>
  Boolean((reply as OpReply | null | undefined)?.undecided)

export function decided<Reply>(reply: Reply): Reply {
  if (isUndecided(reply)) throw new TransportError('late', undefined, reply.msg)
  return reply
}

/** Notes with the failure what was sent in vain. */
export function lost(error: unknown, request: NamedRequest | undefined): unknown {
  request?.lose()
  if (error instanceof TransportError) error.request = request
  return error
}
