import { open, stat } from 'node:fs/promises'
import { FileReply } from '../core/file-reply'
import { RawReply } from '../core/operation'

/** How files are asked for: by addresses that people open. */
export const opened = { right: 'user', plain: true, page: true } as const

/** What a browser may show or hand to a calendar; anything else, markup above all, is only saved. */
const shownTypes = new Map(
  Object.entries({
    png: 'image/png',
    jpg: 'image/jpeg',
    jpeg: 'image/jpeg',
    gif: 'image/gif',
    bmp: 'image/bmp',
    webp: 'image/webp',
    svg: 'image/svg+xml',
    pdf: 'application/pdf',
    txt: 'text/plain; charset=utf-8',
    mp4: 'video/mp4',
    mp3: 'audio/mpeg',
    ics: 'text/calendar; charset=utf-8',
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
  const headers = downloadHeaders(name, wanted)
  const isOldText = headers['content-type'] === shownTypes.get('txt') && !(await isUtf8(path))
  return new FileReply(path, found.size, {
    ...headers,
    ...(isOldText && { 'content-type': 'text/plain; charset=gb18030' }),
  })
}

/** Older Chinese programs write texts in an encoding of their own. The beginning tells. */
async function isUtf8(path: string): Promise<boolean> {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(64 * 1024))
    new TextDecoder('utf-8', { fatal: true }).decode(buffer.subarray(0, bytesRead), { stream: true })
    return true
  } catch {
    return false
  } finally {
    await file.close()
  }
}

export function downloadHeaders(name: string, wanted: 'inline' | 'attachment'): Record<string, string> {
  const extension = name.toLowerCase().split('.').at(-1) ?? ''
  const type = shownTypes.get(extension)
  // As a picture in a page an SVG is harmless; opened by itself it would run its scripts.
  const disposition = type && extension !== 'svg' ? wanted : 'attachment'
  const encoded = encodeURIComponent(name).replace(
    /['()*]/g,
    (char) => `%${char.charCodeAt(0).toString(16).toUpperCase()}`,
  )
  return {
    'content-type': type ?? 'application/octet-stream',
    'content-disposition': `${disposition}; filename*=UTF-8''${encoded}`,
    'x-content-type-options': 'nosniff',
    // Whatever frame shows the file, it is a stranger to this server there. Browsers refuse their PDF viewers to such.
    ...(extension !== 'pdf' && { 'content-security-policy': 'sandbox' }),
    'cache-control': 'private, no-cache',
  }
}
