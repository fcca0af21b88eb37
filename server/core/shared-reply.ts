import { createHash } from 'node:crypto'
import type { IncomingHttpHeaders } from 'node:http'
import { gzipSync } from 'node:zlib'
import { bodyOf, RawReply, type Reply } from './operation'

/** What many callers are answered alike. It is written and compressed once, so its maker keeps it. */
export class SharedReply extends RawReply {
  readonly compressed: Buffer
  readonly tag: string

  constructor(answer: Reply) {
    const body = Buffer.from(JSON.stringify(bodyOf(answer)))
    super(body)
    this.compressed = gzipSync(body)
    // A weak one: it holds for the compressed body, too.
    this.tag = `W/"${createHash('sha256').update(body).digest('hex').slice(0, 16)}"`
  }
}

/** Browsers keep the answer, ask each time whether it still holds, and are sent it again only when it doesn't. */
export function openShared(
  { body, compressed, tag }: SharedReply,
  { 'accept-encoding': encodings = '', 'if-none-match': known }: IncomingHttpHeaders,
): RawReply {
  const headers = {
    'content-type': 'application/json; charset=utf-8',
    'cache-control': 'no-cache',
    vary: 'accept-encoding',
    etag: tag,
  }
  if (known === tag) return new RawReply('', headers, 304)
  if (!/\bgzip\b/.test(String(encodings))) return new RawReply(body, headers)
  return new RawReply(compressed, { ...headers, 'content-encoding': 'gzip' })
}
