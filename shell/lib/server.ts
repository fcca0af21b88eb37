import { inAppHeader } from '@common/in-app'
import { hear } from '@common/heard'
import { isRefused, type OpReply } from '@common/reply'
import { parseRecord } from '@common/record-text'
import { requestFaults, statusFault } from '@common/request-faults'
import { createRequestNames } from '@common/request-names'
import { device, type NetAnswer, type Params } from '@shell/device'
import { companyTime, setCompanyTime } from './company-time'
import { loseConnection } from './connection'
import { getDateTime } from './dates'
import { encode } from './encoding'
import { stored } from './storage'

/** `data` is what went wrong when no answer came. */
export type Reply<Result = unknown> = OpReply<Result> & { data?: unknown }

/** Ends in "/". */
export const baseurl = (): string => stored('hosturl')
export const getServerType = (): string => stored('environment')

/** The path of an operation below the base address. */
export const geturl = (operation: string): string =>
  getServerType() === 'core' ? `plat/${operation}` : `sysplat/dataget/data.ashx?type=${operation}`

/**
 * These two always end in a reply; without a connection it is { bsuc: false, data: the failure }. Values travel as
 * they are: encode those that the operation expects encoded.
 */
export const getasync = <Result>(operation: string, params?: Params) => ask<Result>('GET', operation, params)
export const postasync = <Result>(operation: string, params?: Params) =>
  ask<Result>('POST', operation, params)

const nameRequest = createRequestNames(() => device.clock.now().getTime())

async function ask<Result>(
  method: 'GET' | 'POST',
  operation: string,
  params?: Params,
): Promise<Reply<Result>> {
  // Until the user has named a server, a browser asks the one that it has the app from.
  const url = (baseurl() || device.net.ownServer) + geturl(operation)
  // The token holds the time.
  const { headers, lose } = nameRequest(JSON.stringify([method, url, { ...params, userinfo: undefined }]))
  // A browser asks other servers for their leave first where a request has headers of its own.
  const options = url.startsWith(device.net.ownServer) ? { headers: { ...headers, [inAppHeader]: '1' } } : {}
  const reply = await replyIn<Result>(device.net.request(method, url, params, options))
  if (reply.data instanceof Error) {
    lose()
    console.warn(operation, reply.data.message)
  }
  return reply
}

type Answer = Pick<NetAnswer, 'body'> & Partial<NetAnswer>

/** Reads what comes for a request, and ends as the two above do. */
export async function replyIn<Result>(answer: Promise<Answer>): Promise<Reply<Result>> {
  try {
    return readReply(await answer.catch(lost))
  } catch (error) {
    return { bsuc: false, data: error }
  }
}

function lost(cause: unknown): never {
  loseConnection()
  throw new Error(requestFaults.lost, { cause })
}

/** Some operations answer in the looser record notation; a page of a server in between is no reply. */
function readReply<Result>({ status = 200, body }: Answer): Reply<Result> {
  const reply = readRecord(body)
  const hasFailed = status >= 400
  if (typeof reply === 'object' && reply !== null && (!hasFailed || 'bsuc' in reply)) {
    const { undecided, msg }: OpReply = hear(reply)
    return undecided ? { ...reply, data: new Error(msg) } : reply
  }
  throw new Error(hasFailed ? statusFault(status) : requestFaults.garbled)
}

function readRecord(text: string): unknown {
  try {
    return parseRecord(text)
  } catch {
    return undefined
  }
}

/** Whether the server did what it was asked. */
export const succeeded = (reply: Reply): boolean => Boolean(reply.bsuc) && !isRefused(reply)

/** What a failed reply tells the user. */
export const failureOf = ({ msg, data }: Reply): string =>
  msg || (data instanceof Error ? data.message : '操作失败')

/** Makes a failure an error, whose message can be shown. */
export function accepted<R extends Reply>(reply: R): R {
  if (!succeeded(reply)) throw new Error(failureOf(reply))
  return reply
}

let askingTime: Promise<void> | undefined

/** Tokens hold it, and a phone's own clock may be days off. */
export const askCompanyTime = (): Promise<void> =>
  (askingTime ??= getasync('systime')
    .then((reply: Reply & { time?: string }) => {
      if (succeeded(reply)) setCompanyTime(reply.time ?? '')
    })
    .finally(() => {
      askingTime = undefined
    }))

/**
 * The token that signs a request or a page on. It holds the time, so each use takes a new one, and the session with
 * which it ends.
 */
export function getUserInfo(): string {
  const parts = [stored('usercode'), stored('password'), getDateTime(companyTime())]
  const session = stored('session')
  return encodeURIComponent(encode([...parts, ...(session ? [session] : [])].join('&')))
}
