import { createReadStream } from 'node:fs'
import { RawReply } from './operation'

/** A file that lies on this server. It is opened when it is known how much of it is asked for. */
export class FileReply extends RawReply {
  constructor(
    readonly path: string,
    readonly size: number,
    headers: Record<string, string | number>,
  ) {
    super('', headers)
  }
}

/** The whole file, or the part that the request names: players of films and songs ask for parts when somebody seeks. */
export function openFile({ path, size, headers }: FileReply, range: string | undefined): RawReply {
  const part = partOf(range, size)
  const known = { ...headers, 'accept-ranges': 'bytes' }
  if (!part) return new RawReply(createReadStream(path), { ...known, 'content-length': size })
  const { start, end } = part
  if (start > end) return new RawReply('', { ...known, 'content-range': `bytes */${size}` }, 416)
  return new RawReply(
    createReadStream(path, part),
    { ...known, 'content-range': `bytes ${start}-${end}/${size}`, 'content-length': end - start + 1 },
    206,
  )
}

/** The first and the last byte asked for. Several parts at once, and what is no range, get the whole file. */
function partOf(range: string | undefined, size: number): { start: number; end: number } | undefined {
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(range ?? '') ?? []
  if (!from && !to) return undefined
  if (!from) return { start: Math.max(size - Number(to), 0), end: size - 1 }
  if (to && Number(to) < Number(from)) return undefined
  return { start: Number(from), end: Math.min(to ? Number(to) : size, size - 1) }
}
