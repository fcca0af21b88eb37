import { randomUUID } from 'node:crypto'
import type { FastifyRequest } from 'fastify'
import { inAppHeader } from '../../common/in-app'
import { requestHeader } from '../../common/request-names'
import { RawReply, refuse, type OwnRequest } from './operation'

/** Marks what this server asks of itself. Nobody else knows the value. */
const [relayed, mark] = ['x-relayed', randomUUID()]

export const isRelayed = ({ headers }: FastifyRequest): boolean => headers[relayed] === mark

/** Whether an address leads to this server under the name by which the caller knows it. */
export function isOwnAddress(url: URL, request: FastifyRequest): boolean {
  // By the address's own protocol: each leaves out another port.
  const own = `${url.protocol}//${request.host}`
  return /^https?:$/.test(url.protocol) && URL.canParse(own) && url.host === new URL(own).host
}

/** Asks this server itself, with the caller's session. */
export async function askOwn(
  request: FastifyRequest,
  url: URL,
  { method, body, contentType }: OwnRequest,
): Promise<RawReply> {
  // One address could otherwise send the server round thousands of times.
  if (isRelayed(request)) refuse('请求不能再次转发')
  const { token, cookie, [requestHeader]: name, [inAppHeader]: inApp } = request.headers
  // Within the request that has the name: what is asked here is another one.
  const named = name && { [requestHeader]: `own-${String(name)}` }
  const headers = Object.entries({
    token,
    cookie,
    host: request.host,
    [inAppHeader]: inApp,
    'content-type': contentType,
    [relayed]: mark,
    ...named,
  })
  const answer = await request.server.inject({
    method,
    url: url.pathname + url.search,
    payload: body,
    payloadAsStream: true,
    remoteAddress: request.ip,
    headers: Object.fromEntries(headers.filter(([, value]) => value !== undefined)),
  })
  const { 'content-type': type, 'content-disposition': disposition } = answer.headers
  const answerHeaders = {
    'content-type': String(type ?? 'text/plain; charset=utf-8'),
    ...(disposition && { 'content-disposition': disposition }),
    'x-content-type-options': 'nosniff',
    // Never as a page of this server: the answer may be an uploaded file.
    'content-security-policy': 'sandbox',
  }
  return new RawReply(answer.stream(), answerHeaders, answer.statusCode)
}
