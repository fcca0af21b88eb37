import http from 'node:http'
import https from 'node:https'
import type { LookupFunction } from 'node:net'
import { refuse } from '../core/operation'
import { permittedAddress, type Resolve, type ResolvedAddress } from './guard'

export interface OutsideRequest {
  method: string
  body?: string
  contentType?: string
}

export interface OutsideOptions {
  /** Inner hosts that may be asked. */
  hosts: string[]
  resolve?: Resolve
  milliseconds?: number
  bytes?: number
}

export interface OutsideAnswer {
  status: number
  text: string
}

export interface Picture {
  /** "png", "jpeg" and the like. */
  format: string
  body: Buffer
}

interface RawAnswer {
  status: number
  type: string | undefined
  body: Buffer
}

const redirects = [301, 302, 303, 307, 308]
const mostRedirects = 5

/** Asks another server. Nothing of the caller goes along but the request itself. */
export async function fetchOutside(
  target: URL,
  request: OutsideRequest,
  options: OutsideOptions,
): Promise<OutsideAnswer> {
  const { status, type, body } = await ask(target, request, options)
  return { status, text: decoderFor(type).decode(body) }
}

/** Gets a picture from another server; anything else is refused. */
export async function fetchPicture(target: URL, options: OutsideOptions): Promise<Picture> {
  const { status, type = '', body } = await ask(target, { method: 'GET' }, options)
  const [, format] = /^image\/(\w+)/.exec(type) ?? []
  return status === 200 && format ? { format, body } : refuse(`${target.host} 没有给出图片`)
}

/** Gets whatever another server has at an address. */
export function fetchFile(target: URL, options: OutsideOptions): Promise<RawAnswer> {
  return ask(target, { method: 'GET' }, options)
}

async function ask(target: URL, request: OutsideRequest, options: OutsideOptions): Promise<RawAnswer> {
  const signal = AbortSignal.timeout(options.milliseconds ?? 60_000)
  let url = target
  let sent = request
  for (let hop = 0; hop <= mostRedirects; hop++) {
    const address = await permittedAddress(url, options.hosts, options.resolve)
    try {
      const answer = await send(url, sent, address, signal)
      const status = answer.statusCode ?? 0
      const { location } = answer.headers
      if (!redirects.includes(status) || !location) {
        const body = await readBody(answer, options.bytes ?? 20 * 1024 * 1024)
        return { status, type: answer.headers['content-type'], body }
      }
      answer.destroy()
      url = new URL(location, url)
      if (status < 307) sent = { method: 'GET' }
    } catch (error) {
      if (signal.aborted) return refuse(`${url.host} 没有及时应答`)
      const { code, message } = error as NodeJS.ErrnoException
      return refuse(`访问 ${url.host} 失败：${code ?? message}`)
    }
  }
  return refuse(`${target.host} 转向次数太多`)
}

function send(
  url: URL,
  { method, body, contentType }: OutsideRequest,
  pinned: ResolvedAddress,
  signal: AbortSignal,
): Promise<http.IncomingMessage> {
  const lookup: LookupFunction = (_hostname, { all }, done) => {
    if (all) done(null, [pinned])
    else done(null, pinned.address, pinned.family)
  }
  const headers: http.OutgoingHttpHeaders = { accept: '*/*', 'accept-encoding': 'identity' }
  if (body !== undefined) {
    headers['content-type'] = contentType
    headers['content-length'] = Buffer.byteLength(body)
  }
  const client = url.protocol === 'https:' ? https : http
  return new Promise((done, failed) => {
    client.request(url, { method, headers, lookup, signal, agent: false }, done).on('error', failed).end(body)
  })
}

async function readBody(answer: http.IncomingMessage, limit: number): Promise<Buffer> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of answer as AsyncIterable<Buffer>) {
    size += chunk.length
    if (size > limit) throw new Error('应答太大')
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

function decoderFor(contentType = '') {
  try {
    return new TextDecoder(/charset="?([\w-]+)/i.exec(contentType)?.[1] ?? 'utf-8')
  } catch {
    return new TextDecoder()
  }
}
