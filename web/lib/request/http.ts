import type { HttpMethod, Params } from '@common/operations'
import { getToken } from '../encoding'
import { baseUrl } from '../server'
import { transport, type HttpRequest, type HttpResponse } from './transport'

export type { HttpResponse }

const formHeader = { 'Content-Type': 'application/x-www-form-urlencoded' }

/** The form encoding of a record: null is sent empty, an absent value is left out. */
export function formBody(record: Params): string {
  const body = new URLSearchParams()
  for (const [name, value] of Object.entries(record)) {
    if (value !== undefined) body.append(name, value === null ? '' : String(value))
  }
  return body.toString()
}

/** In an address null is left out too. */
function withQuery(address: string, record: Params): string {
  const query = formBody(Object.fromEntries(Object.entries(record).filter(([, value]) => value !== null)))
  if (!query) return address
  return address + (address.includes('?') ? '&' : '?') + query
}

/** The session token, for the platform server's own addresses only. */
export function tokenHeader(address: string): Record<string, string> {
  return address.startsWith(baseUrl()) ? { token: getToken() } : {}
}

/** Sends a record as form fields or as query parameters. */
export function send<Body = unknown>(
  address: string,
  method: HttpMethod,
  record: Params,
  { headers: extraHeaders = {}, ...options }: Pick<HttpRequest, 'headers' | 'timeout'> = {},
): Promise<HttpResponse<Body>> {
  const headers = { ...tokenHeader(address), ...extraHeaders }
  if (method === 'get') return transport({ ...options, url: withQuery(address, record), method, headers })
  return transport({
    ...options,
    url: address,
    method,
    headers: { ...formHeader, ...headers },
    body: formBody(record),
  })
}

/** Posts a text as it is, or a record as JSON text, under the form content type that the servers expect. */
export function sendBody<Body = unknown>(address: string, body: unknown): Promise<HttpResponse<Body>> {
  const text = typeof body === 'string' ? body : JSON.stringify(body)
  const headers = { ...formHeader, ...tokenHeader(address) }
  return transport({ url: address, method: 'post', headers, body: text })
}
