import { inAppHeader } from '@common/in-app'
import { hear } from '@common/heard'
import { isRefused, type OpReply } from '@common/reply'
import { recordIn } from '@common/record-text'
import { requestFaults, statusFault } from '@common/request-faults'
import { createRequestNames } from '@common/request-names'
import { device, type NetAnswer, type Params } from '@shell/device'
import { loseConnection } from './connection'
import { stored } from './storage'

/** `data` is what went wrong when no answer came, which is `undecided` too. */
export type Reply<Result = unknown> = OpReply<Result> & { data?: unknown }

/** Ends in "/". */
export const baseurl = (): string => stored('hosturl')
export const getServerType = (): string => stored('environment')

/** The path of an operation below the base address. */
export const geturl = (operation: string): string =>
  getServerType() === 'core' ? `plat/${operation}` : `sysplat/dataget/data.ashx?type=${operation}`

const nameRequest = createRequestNames(() => device.clock.now().getTime())

/** Sends one request, whoever has a session. What needs one goes by `server.ts`. */
export async function sendRequest<Result>(
  operation: string,
  params?: Params,
  method: 'GET' | 'POST' = 'POST',
): Promise<Reply<Result>> {
  // Until the user has named a server, a browser asks the one that it has the app from.
  const url = (baseurl() || device.net.ownServer) + geturl(operation)
  // The token holds the time.
  const { headers, lose } = nameRequest(JSON.stringify([method, url, { ...params, userinfo: undefined }]))
  // A browser asks other servers for their leave first where a request has headers of its own.
  const options = url.startsWith(device.net.ownServer) ? { headers: { ...headers, [inAppHeader]: '1' } } : {}
  const reply = await replyIn<Result>(device.net.request(method, url, params, options))
  if (reply.undecided) {
    lose()
    console.warn(operation, failureOf(reply))
  }
  return reply
}

type Answer = Pick<NetAnswer, 'body'> & Partial<NetAnswer>

/** Reads what comes for a request. Without an answer the reply is { bsuc: false, undecided: true, data: the failure }. */
export async function replyIn<Result>(answer: Promise<Answer>): Promise<Reply<Result>> {
  try {
    return readReply(await answer.catch(lost))
  } catch (error) {
    return { bsuc: false, undecided: true, data: error }
  }
}

function lost(cause: unknown): never {
  loseConnection()
  throw new Error(requestFaults.lost, { cause })
}

/**
 * Some operations answer in the looser record notation. What a server in between answers is no reply: its status tells, or,
 * as with uploads, where that is unknown, a record without `bsuc`.
 */
function readReply<Result>({ status = 0, body }: Answer): Reply<Result> {
  const reply = recordIn(body)
  const isGood = status > 0 && status < 400
  if (typeof reply === 'object' && reply !== null && (isGood || 'bsuc' in reply)) return hear(reply)
  throw new Error(status < 400 ? requestFaults.garbled : statusFault(status))
}

/** Whether the server did what it was asked. */
export const succeeded = (reply: Reply): boolean => Boolean(reply.bsuc) && !isRefused(reply)

/** What a failed reply tells the user. */
export const failureOf = ({ msg, data }: Reply): string =>
  msg || (data instanceof Error ? data.message : '操作失败')

/** Nobody has said yes or no, so what was to be done may be tried again. */
export class Undecided extends Error {}

/** Makes a failure an error, whose message can be shown. */
export function accepted<R extends Reply>(reply: R): R {
  if (succeeded(reply)) return reply
  throw new (reply.undecided ? Undecided : Error)(failureOf(reply))
}
