import type { FastifyRequest } from 'fastify'
import { RawReply, type OwnRequest } from './operation'

/** Whether an address leads to this server under the name by which the caller knows it. */
export function isOwnAddress(url: URL, request: FastifyRequest): boolean {
  const origin = `${request.protocol}://${request.host}`
  return /^https?:$/.test(url.protocol) && URL.canParse(origin) && url.host === new URL(origin).host
}

/** Asks this server itself, with the caller's session. */
export async function askOwn(
  request: FastifyRequest,
  url: URL,
  { method, body, contentType }: OwnRequest,
): Promise<RawReply> {
  const { token, cookie, host } = request.headers
  const headers = Object.entries({ token, cookie, host, 'content-type': contentType })
  const answer = await request.server.inject({
    method,
    url: url.pathname + url.search,
    payload: body,
    remoteAddress: request.ip,
    headers: Object.fromEntries(headers.filter(([, value]) => value !== undefined)),
  })
  const type = String(answer.headers['content-type'] ?? 'text/plain; charset=utf-8')
  const answerHeaders = { 'content-type': type, 'x-content-type-options': 'nosniff' }
  return new RawReply(answer.rawPayload, answerHeaders, answer.statusCode)
}
