/** The request operations under the names and with the habits that user scripts know. */
import { fileAddress, operationAddress } from '@common/addresses'
import { travelsPlain, type HttpMethod, type Params } from '@common/operations'
import { isRefused, type OpReply } from '@common/reply'
import { encodeObj } from '../encoding'
import { alertBox } from '../messages'
import { tellLateFault } from '../scripts/late-faults'
import { baseUrl, getServerType, server } from '../server'
import { tellFailure } from '../tell-failure'
import { send, sendBody, type HttpResponse } from './http'
import { isForeignPage } from './read-reply'
import { lost, TransportError } from './transport-error'

export interface OpRequest {
  type: string
  method: string
}

type OnReply = (body: unknown) => void
type OnFailure = (error: unknown) => void

/** The address of an operation below the base address. The operation table's method replaces the caller's. */
export function getSysUrl(
  request: OpRequest,
  params: Params = {},
  prefix = '',
): { url: string; method: HttpMethod } {
  const { url, method } = operationAddress(server().edition, request.type, params, prefix)
  request.method = method ?? request.method
  return { url, method: request.method === 'post' ? 'post' : 'get' }
}

/** Calls back with every reply, refusals included. The caller's record holds the encoded values afterwards. */
export function getSysRemotData(
  request: OpRequest,
  params?: Params | null,
  onReply?: OnReply,
  onFailure?: OnFailure,
  prefix?: string,
): void {
  const values = params ?? {}
  const { url, method } = getSysUrl(request, values, prefix)
  const address = baseUrl() + url
  if (!travelsPlain(request.type, 'callback')) encodeObj(values)
  deliver(replyTo(request.type, send(address, method, values)), address, onReply, onFailure)
}

export async function getSysRemotDataAsync(
  request: OpRequest,
  params?: Params | null,
  prefix?: string,
): Promise<HttpResponse | ''> {
  if (!request.type) {
    void alertBox('ajax调用未指定url地址')
    return ''
  }
  const values = params ?? {}
  const { url, method } = getSysUrl(request, values, prefix)
  // "core" puts the name into the path, so an absolute address given as the name shows there.
  const address = /^[^?]*http/.test(url) ? request.type : baseUrl() + url
  if (!travelsPlain(request.type, 'promise')) encodeObj(values)
  const answer = send(address, method, values, method === 'get' ? { headers: { ddd: '123' } } : {})
  return logged(await replyTo(request.type, answer))
}

/** A page that a gateway gives in place of a reply would pass for a success. */
async function replyTo(name: string, answer: Promise<HttpResponse>): Promise<HttpResponse> {
  const response = await answer
  if (isForeignPage(name, response.data)) throw lost(new TransportError('garbled'), response.request)
  return response
}

/** Reads any address: the server's own directly, others through the server. */
export function getRemotData(
  url: string,
  method: string,
  params?: Params | null,
  onReply?: OnReply,
  onFailure?: OnFailure,
): void {
  const values = params ?? {}
  const direct = ownAddress(url)
  const answer = direct
    ? send(direct, method === 'post' ? 'post' : 'get', values)
    : send(relayAddress(), method === 'post' ? 'post' : 'get', relayed(url, values, method))
  deliver(answer, url, onReply, onFailure)
}

/** Unlike the callback form it relays every absolute address, the server's own included. */
export async function getRemotDataAsync(
  url: string,
  method: string,
  params?: Params | null,
): Promise<HttpResponse> {
  const values = params ?? {}
  const verb = method === 'get' ? 'get' : 'post'
  return logged(
    isAbsolute(url)
      ? await send(relayAddress(), verb, relayed(url, values, method))
      : await send(baseUrl() + url, verb, values),
  )
}

/** Posts a body as it is, without form encoding. */
export function getRemotDataByBody(
  url: string,
  body: unknown,
  onReply?: OnReply,
  onFailure?: OnFailure,
): void {
  const direct = ownAddress(url)
  const answer = direct
    ? sendBody(direct, body)
    : sendBody(relayAddress(), { url, para: body, method: 'post' })
  deliver(answer, url, onReply, onFailure)
}

export function refreshCache(key: string, code: string, onReply?: OnReply, onFailure?: () => void): void {
  const fail = onFailure && (() => onFailure())
  getSysRemotData({ type: 'sysrun_refreshcache', method: 'get' }, { key, code }, onReply, fail)
}

const isAbsolute = (url: string) => /http/i.test(url)

/** The absolute form of an address on the platform server; nothing for an outside one. */
function ownAddress(url: string): string | undefined {
  if (!isAbsolute(url)) return baseUrl() + url
  return url.startsWith(baseUrl()) ? url : undefined
}

function relayAddress(): string {
  return baseUrl() + fileAddress(getServerType() === 'core' ? 'core' : 'framework', 'GetContentFromUrl')
}

function relayed(url: string, values: Params, method: string): Params {
  return { url, para: JSON.stringify(values), method }
}

/**
 * An error thrown by the caller's own callback is reported like a failed request: scripts rely on the line. Where nobody
 * else hears of a lost answer, the user reads why nothing follows their press. Timers go on asking without a word.
 */
function deliver(
  answer: Promise<HttpResponse>,
  address: string,
  onReply?: OnReply,
  onFailure?: OnFailure,
): void {
  const isAwaited = onReply && hasJustPressed()
  answer
    .then((response) => onReply?.(logged(response).data))
    .catch((error: unknown) => {
      if (onFailure) onFailure(error)
      else if (error instanceof TransportError && isAwaited) tellFailure(error)
      else tellLateFault(error)
      console.error(`远程获取数据失败[${address}]：${String(error)}`)
    })
}

/** A key or a button, within the last seconds. Older browsers don't tell. */
const hasJustPressed = () =>
  (navigator as Partial<Pick<Navigator, 'userActivation'>>).userActivation?.isActive === true

function logged(response: HttpResponse): HttpResponse {
  if (isRefused(response.data)) console.error('错误:' + ((response.data as OpReply).msg ?? ''))
  return response
}
