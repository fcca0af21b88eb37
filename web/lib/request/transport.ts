import { inAppHeader } from '@common/in-app'
import type { OpReply } from '@common/reply'
import { createRequestNames, type NamedRequest } from '@common/request-names'
import { getToken } from '../encoding'
import { isInApp } from '../phone-around'
import { doubtSession } from '../session-doubt'
import { isUndecided, lost, TransportError } from './transport-error'
import { tracked } from './tracking'
import { beginWaiting, noteProgress } from './waiting'

export interface HttpRequest {
  url: string
  method: 'get' | 'post'
  headers?: Record<string, string>
  body?: string | FormData
  /** Milliseconds; long by default, because reports and imports take their time on the server. */
  timeout?: number
  signal?: AbortSignal
  /** Told the part of the body that has gone out, from 0 to 1. */
  onProgress?: ((part: number) => void) | undefined
}

export interface HttpResponse<Body = unknown> {
  data: Body
  status: number
  headers: Record<string, string>
  request?: NamedRequest | undefined
}

export const defaultTimeout = 1_800_000

const nameRequest = createRequestNames()

/** Sends one request. An error status is a failure, like a lost connection or a time-out. */
export function transport<Body = unknown>(request: HttpRequest): Promise<HttpResponse<Body>> {
  return tracked(sendNamed<Body>(request))
}

async function sendNamed<Body>(request: HttpRequest): Promise<HttpResponse<Body>> {
  const named = nameOf(request)
  try {
    const response = await sendInSession<Body>({
      ...request,
      headers: { ...request.headers, ...named?.headers, ...(named && isInApp() && { [inAppHeader]: '1' }) },
    })
    // Gateways and hotel networks answer with pages of their own and a good status.
    const isPage = response.headers['content-type']?.startsWith('text/html')
    if (isPage || isUndecided(response.data)) named?.lose()
    return { ...response, request: named }
  } catch (error) {
    throw lost(error, named)
  }
}

/** A browser asks other servers for their leave first where a request has headers of its own. */
function nameOf({ url, method, body = '' }: HttpRequest): NamedRequest | undefined {
  if (new URL(url, location.href).origin !== location.origin) return undefined
  return nameRequest(typeof body === 'string' ? `${method} ${url} ${body}` : '')
}

/**
 * What is refused for want of a session goes out once more when its user has one again. The server refuses it before it
 * does anything, so nothing happens twice.
 */
async function sendInSession<Body>(request: HttpRequest): Promise<HttpResponse<Body>> {
  const { headers = {}, timeout = defaultTimeout, signal } = request
  const response = await sendOnce<Body>(request)
  if (!(response.data as OpReply | null)?.nosession) return response
  const isBack = doubtSession()
  // Who sets a shorter time doesn't wait for the user.
  if (timeout < defaultTimeout || !(await isBack) || signal?.aborted) return response
  return sendOnce({ ...request, headers: headers.token ? { ...headers, token: getToken() } : headers })
}

function sendOnce<Body>(request: HttpRequest): Promise<HttpResponse<Body>> {
  const { url, method, headers = {}, body, timeout = defaultTimeout, signal, onProgress } = request
  return new Promise<HttpResponse<Body>>((resolve, reject) => {
    const xhr = new XMLHttpRequest()
    xhr.open(method.toUpperCase(), url)
    xhr.timeout = timeout
    for (const [name, value] of Object.entries(headers)) xhr.setRequestHeader(name, value)
    xhr.onload = () => {
      const { status } = xhr
      if (status < 200 || status >= 300) return reject(new TransportError('status', status))
      resolve({ data: readBody(xhr.responseText) as Body, status, headers: readHeaders(xhr) })
    }
    xhr.onerror = () => reject(new TransportError('lost'))
    xhr.ontimeout = () => reject(new TransportError('late'))
    xhr.onabort = () => reject(new TransportError('stopped'))
    if (onProgress) {
      xhr.upload.onprogress = ({ loaded, total }) => {
        noteProgress()
        onProgress(total ? loaded / total : 0)
      }
    }
    signal?.addEventListener('abort', () => xhr.abort())
    xhr.send(body ?? null)
    // Who sets a shorter time needs no help from the user.
    if (timeout < defaultTimeout) return
    xhr.onprogress = noteProgress
    xhr.onloadend = beginWaiting(() => {
      reject(new TransportError('late'))
      xhr.abort()
    })
  })
}

/** JSON where it is JSON, else the text as it came. */
function readBody(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

function readHeaders(xhr: XMLHttpRequest): Record<string, string> {
  const lines = xhr.getAllResponseHeaders().trim().split('\r\n')
  return Object.fromEntries(lines.map((line) => [line.split(':')[0], line.replace(/^[^:]*:\s*/, '')]))
}
