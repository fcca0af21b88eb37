import { operationAddress } from '@common/addresses'
import {
  travelsPlain,
  type Answer,
  type HttpMethod,
  type OperationName,
  type Params,
  type Sends,
} from '@common/operations'
import { isRefused, type OpReply } from '@common/reply'
import { encode } from '../encoding'
import { server } from '../server'
import { lost, TransportError } from './transport-error'
import { send } from './http'
import { readReply } from './read-reply'

export interface CallOptions {
  /** For operations outside the operation table. */
  method?: HttpMethod
  /** The mail client reaches its handler with "mail/". */
  prefix?: string
  /** Milliseconds to wait for the answer, where the usual half an hour is too patient. */
  timeout?: number
}

/** With what timers add: no action of the user caused the request. */
export type Sent<Name extends OperationName> = Sends<Name> & { sys_auto?: string }
/** What needs no parameters. */
type Plain = {
  [Name in OperationName]: Record<never, never> extends Sends<Name> ? Name : never
}[OperationName]

/**
 * Calls an operation of the platform server and gives its reply, refusals included. It rejects when no reply came, or
 * something else in its place. The caller's record stays as it is.
 */
export function callOperation<Name extends Plain>(name: Name): Promise<Answer<Name>>
export function callOperation<Name extends OperationName>(
  name: Name,
  params: Sent<Name>,
  options?: CallOptions,
): Promise<Answer<Name>>
/** Of a name that is known only while the page runs, nobody can say what comes back. */
export function callOperation<Name extends string>(
  name: string extends Name ? Name : never,
  params?: Params,
  options?: CallOptions,
): Promise<unknown>
export async function callOperation(
  name: string,
  params: Params = {},
  { method = 'post', prefix, ...options }: CallOptions = {},
): Promise<unknown> {
  const { baseUrl, edition } = server()
  const address = operationAddress(edition, name, params, prefix)
  const values = travelsPlain(name, 'callback') ? params : encodedCopy(params)
  const response = await send(baseUrl + address.url, address.method ?? method, values, options)
  try {
    return await readReply(name, response.data)
  } catch (error) {
    throw lost(error, response.request)
  }
}

function encodedCopy(params: Params): Params {
  return Object.fromEntries(Object.entries(params).map(([name, value]) => [name, encode(value)]))
}

/** The server understood the request and said no; the message is the server's own. */
export class Refusal extends Error {
  constructor(readonly reply: OpReply) {
    super(reply.msg || '操作失败')
  }
}

/** Passes an accepted reply on and turns a refused one into an error: `accepted(await callOperation(…))`. */
export function accepted<Reply>(reply: Reply): Reply {
  if (isRefused(reply)) throw new Refusal(reply as OpReply)
  return reply
}

/** The rows in the result of an accepted reply. Without a result there are none. */
export function resultRows<Row>(reply: OpReply<Row[]>): Row[] {
  const rows = accepted(reply).result || []
  if (!Array.isArray(rows)) throw new TransportError('garbled')
  return rows
}
