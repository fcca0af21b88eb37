import http from 'node:http'
import https from 'node:https'
import type { LookupFunction } from 'node:net'
import { pipeline, Readable, type Transform } from 'node:stream'
import { constants, createBrotliDecompress, createGunzip, createInflate } from 'node:zlib'
import { say } from '../../common/sentence'
import { longestSilence } from '../core/body'
import { refuse } from '../core/operation'
import { makeRoom } from '../core/pace'
import { megabyte } from '../core/quota'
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
  /** For the whole answer. */
  milliseconds?: number
  bytes?: number
  /** Ends the request before its time. */
  signal?: AbortSignal
  /** Waited for before more than a small answer is held in memory. */
  whenLarge?: () => Promise<void>
}

interface OutsideAnswer {
  status: number
  text: string
}

export interface Picture {
  /** "png", "jpeg" and the like. */
  format: string
  body: Buffer
}

/** A file as it comes: nobody holds it in memory. */
interface OutsideFile {
  status: number
  type: string | undefined
  /** Where the other server tells it, and doesn't pack the file. */
  size: number | undefined
  beginning: Buffer
  body: Readable
}

const redirects = [301, 302, 303, 307, 308]
const mostRedirects = 5

/** Asks another server. Nothing of the caller goes along but the request itself. */
export async function fetchOutside(
  target: URL,
  request: OutsideRequest,
  options: OutsideOptions,
): Promise<OutsideAnswer> {
  const { status, type, body } = await askForAll(target, request, options)
  return { status, text: decoderFor(type).decode(body) }
}

/** Gets a picture from another server; anything else is refused. */
export async function fetchPicture(target: URL, options: OutsideOptions): Promise<Picture> {
  const { status, type = '', body } = await askForAll(target, { method: 'GET' }, options)
  const [, format] = /^image\/(\w+)/.exec(type) ?? []
  return status === 200 && format ? { format, body } : refuse(say`${target.host} 没有给出图片`)
}

/** Gets whatever another server has at an address. */
export function fetchFile(target: URL, options: OutsideOptions): Promise<OutsideFile> {
  return ask(target, { method: 'GET' }, options, async (answer) => {
    const chunks = bytesOf(answer, options)
    let beginning = Buffer.of()
    while (beginning.length < 1024) {
      const { value } = await chunks.next()
      if (!value) break
      beginning = Buffer.concat([beginning, value])
    }
    async function* whole() {
      yield beginning
      yield* chunks
    }
    const body = Readable.from(whole(), { objectMode: false })
    // What nobody has begun to read doesn't end by itself.
    body.once('close', () => answer.destroy())
    const { 'content-type': type, 'content-length': length } = answer.headers
    const size = unpackerFor(answer) ? undefined : Number(length) || undefined
    return { status: answer.statusCode ?? 0, type, size, beginning, body }
  })
}

function askForAll(target: URL, request: OutsideRequest, options: OutsideOptions) {
  return ask(target, request, options, async (answer) => {
    const chunks: Buffer[] = []
    let size = 0
    for await (const chunk of bytesOf(answer, options)) {
      chunks.push(chunk)
      size += chunk.length
      if (size > megabyte) await options.whenLarge?.()
    }
    return {
      status: answer.statusCode ?? 0,
      type: answer.headers['content-type'],
      body: Buffer.concat(chunks),
    }
  })
}

async function ask<Result>(
  target: URL,
  request: OutsideRequest,
  options: OutsideOptions,
  read: (answer: http.IncomingMessage) => Promise<Result>,
): Promise<Result> {
  await makeRoom()
  const limit = AbortSignal.timeout(options.milliseconds ?? longestSilence)
  const signal = AbortSignal.any([limit, ...(options.signal ? [options.signal] : [])])
  let url = target
  let sent = request
  for (let hop = 0; hop <= mostRedirects; hop++) {
    const address = await permittedAddress(url, options.hosts, options.resolve)
    try {
      const answer = await send(url, sent, address, signal)
      const { statusCode: status = 0, headers } = answer
      if (!redirects.includes(status) || !headers.location) return await read(answer)
      answer.destroy()
      url = new URL(headers.location, url)
      if (status < 307) sent = { method: 'GET' }
    } catch (error) {
      const { code, message } = error as NodeJS.ErrnoException
      if (signal.aborted || code === 'ETIMEDOUT') return refuse(say`${url.host} 没有及时应答`)
      return refuse(say`访问 ${url.host} 失败：${code ?? message}`)
    }
  }
  return refuse(say`${target.host} 转向次数太多`)
}

/** Empty answers may be called packed, too. Whether one is whole, the connection tells. */
const takesNothing = { finishFlush: constants.Z_SYNC_FLUSH }
const gunzip = () => createGunzip(takesNothing)

/** Some servers have packed files alone and send these, though nobody asks for them. */
const unpackers = new Map<string | undefined, () => Transform>([
  ['gzip', gunzip],
  ['x-gzip', gunzip],
  ['deflate', () => createInflate(takesNothing)],
  ['br', () => createBrotliDecompress({ finishFlush: constants.BROTLI_OPERATION_FLUSH })],
])
const unpackerFor = ({ headers }: http.IncomingMessage) =>
  unpackers.get(headers['content-encoding']?.toLowerCase())

async function* bytesOf(
  answer: http.IncomingMessage,
  { bytes = 20 * megabyte }: OutsideOptions,
): AsyncGenerator<Buffer, undefined> {
  const unpacker = unpackerFor(answer)?.()
  // Whoever reads it hears of its faults.
  const content = unpacker ? pipeline(answer, unpacker, () => undefined) : answer
  let size = 0
  for await (const chunk of content as AsyncIterable<Buffer>) {
    size += chunk.length
    if (size > bytes) throw new Error('应答太大')
    yield chunk
  }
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
    const request = client.request(url, {
      method,
      headers,
      lookup,
      signal,
      agent: false,
      timeout: longestSilence,
    })
    request.on('timeout', () => request.destroy(Object.assign(new Error(), { code: 'ETIMEDOUT' })))
    request.on('response', done).on('error', failed).end(body)
  })
}

function decoderFor(contentType = '') {
  try {
    return new TextDecoder(/charset="?([\w-]+)/i.exec(contentType)?.[1] ?? 'utf-8')
  } catch {
    return new TextDecoder()
  }
}
