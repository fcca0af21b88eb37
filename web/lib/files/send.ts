import { transport, defaultTimeout } from '../request/transport'

export interface ChunkedFile {
  fileName: string
  file: Blob
  /** Tells the server which chunks belong together. */
  guid: string
  atttype: string
  /** Tells the server which files are the same one. */
  uploadid?: string
}

type Headers = Record<string, string>
/** Told the part that has gone out, from 0 to 1. */
export type OnProgress = (part: number) => void

const chunkSize = 10_485_760
const mostChunks = 1600

/** Posts a multipart form and gives the reply. The session token is the caller's to add. */
export async function uploadForm(
  address: string,
  form: FormData,
  headers: Headers = {},
  onProgress?: OnProgress,
): Promise<unknown> {
  const { data } = await transport({ url: address, method: 'post', body: form, headers, onProgress })
  return data
}

/**
 * Sends a large file in chunks, all at once, and gives their replies in order. When a chunk fails, the result is
 * the error itself: scripts know it so. `completingReply` reads both.
 */
export async function uploadChunks(
  address: string,
  { fileName, file, guid, atttype, uploadid = '' }: ChunkedFile,
  headers: Headers = {},
  onProgress?: OnProgress,
): Promise<unknown> {
  const chunks = Math.ceil(file.size / chunkSize)
  if (chunks > mostChunks) throw new Error('文件不能超过16G')

  const sent = new Array<number>(chunks).fill(0)
  const stop = new AbortController()
  // The browser holds most chunks back at first, and their time runs meanwhile.
  const timeout = defaultTimeout + chunks * 60_000
  const requests = sent.map(async (_, chunk) => {
    const chunkinfo = file.slice(chunk * chunkSize, (chunk + 1) * chunkSize)
    const form = formOf({ chunkinfo, chunk, guid, atttype, filename: fileName, chunks, uploadid })
    const { data } = await transport({
      url: address,
      method: 'post',
      body: form,
      headers,
      timeout,
      signal: stop.signal,
      onProgress(part) {
        sent[chunk] = part
        onProgress?.(sent.reduce((sum, one) => sum + one, 0) / chunks)
      },
    })
    return data
  })
  try {
    return await Promise.all(requests)
  } catch (error) {
    stop.abort()
    return error
  }
}

export function formOf(fields: Record<string, string | number | Blob>): FormData {
  const form = new FormData()
  for (const [name, value] of Object.entries(fields)) {
    form.append(name, value instanceof Blob ? value : String(value))
  }
  return form
}
