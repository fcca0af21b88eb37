import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { RawReply } from '../core/operation'

/** What a browser may show in a page of this server; anything else, markup above all, is only saved. */
const shownTypes = new Map(
  Object.entries({
    png: 'image/png',
    jpg: 'image/jpeg',
    jpeg: 'image/jpeg',
    gif: 'image/gif',
    bmp: 'image/bmp',
    webp: 'image/webp',
    pdf: 'application/pdf',
    txt: 'text/plain; charset=utf-8',
    mp4: 'video/mp4',
    mp3: 'audio/mpeg',
  }),
)

/** Sends a file if it is there. Addresses of files are opened as pages, so they answer with real status codes. */
export async function sendFile(
  path: string | undefined,
  name: string,
  wanted: 'inline' | 'attachment',
): Promise<RawReply> {
  const found = path && (await stat(path).catch(() => undefined))
  if (!path || !found) return new RawReply('文件不存在', { 'content-type': 'text/plain; charset=utf-8' }, 404)
  return new RawReply(createReadStream(path), {
    ...downloadHeaders(name, wanted),
    'content-length': found.size,
  })
}

export function downloadHeaders(name: string, wanted: 'inline' | 'attachment'): Record<string, string> {
  const type = shownTypes.get(name.toLowerCase().split('.').at(-1) ?? '')
  const disposition = type ? wanted : 'attachment'
  const encoded = encodeURIComponent(name).replace(
    /['()*]/g,
    (char) => `%${char.charCodeAt(0).toString(16).toUpperCase()}`,
  )
  return {
    'content-type': type ?? 'application/octet-stream',
    'content-disposition': `${disposition}; filename*=UTF-8''${encoded}`,
    'x-content-type-options': 'nosniff',
    'cache-control': 'private, no-cache',
  }
}
