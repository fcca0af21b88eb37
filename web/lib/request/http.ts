import axios, { type AxiosResponse } from 'axios'
import type { HttpMethod, Params } from '../../../common/operations'
import { getToken } from '../encoding'
import { baseUrl } from '../server'

export type HttpResponse<Body = unknown> = Pick<AxiosResponse<Body>, 'data' | 'status' | 'headers'>

/** Long, because reports and imports take their time on the server. */
export const http = axios.create({ timeout: 1_800_000 })

const formHeader = { 'Content-Type': 'application/x-www-form-urlencoded' }

/** The form encoding of a record: null is sent empty, an absent value is left out. */
export function formBody(record: Params): string {
  const body = new URLSearchParams()
  for (const [name, value] of Object.entries(record)) {
    if (value !== undefined) body.append(name, value === null ? '' : String(value))
  }
  return body.toString()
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
  extraHeaders: Record<string, string> = {},
): Promise<HttpResponse<Body>> {
  const headers = { ...tokenHeader(address), ...extraHeaders }
  return method === 'post'
    ? http.post(address, formBody(record), { headers: { ...formHeader, ...headers } })
    : http.get(address, { headers, params: record })
}

/** Posts a text as it is, or a record as JSON text, under the form content type that the servers expect. */
export function sendBody<Body = unknown>(address: string, body: unknown): Promise<HttpResponse<Body>> {
  const text = typeof body === 'string' ? body : JSON.stringify(body)
  return http.post(address, text, { headers: { ...formHeader, ...tokenHeader(address) } })
}
