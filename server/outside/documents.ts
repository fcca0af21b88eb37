/*
 * Fetches a PDF file from another server and passes it on as a stream. The hosts come from the
 * settings, and the start of the file decides whether it passes, not the type that the other
 * server claims.
 */
import { operation, RawReply, refuse, requiredLongText } from '../core/operation'
import { fetchFile } from './fetch'

export const largestFile = 100 * 1024 * 1024
/** As long as a slow connection may need, in milliseconds. */
const longestTransfer = 600_000

/** Lets the client's viewer read PDF files of other servers; nothing else passes. */
export const outsideDocumentOperations = [
  operation(
    'getcontentfromurl1',
    { fields: { url: requiredLongText }, right: 'user', plain: true, page: true },
    async ({ url }, { settings, hangUp }) => {
      if (!URL.canParse(url)) return refuse('文件地址无效')
      const { status, size, beginning, body } = await fetchFile(new URL(url), {
        hosts: settings.relayHosts,
        bytes: largestFile,
        milliseconds: longestTransfer,
        signal: hangUp(),
      })
      const isPdf = status === 200 && beginning.subarray(0, 1024).includes('%PDF-')
      // A size may be unknown here; then only the limit given to fetchFile holds.
      if (!isPdf || (size && size > largestFile)) {
        // The body is still open and nobody will read it, so it is destroyed before the refusal.
        body.destroy()
        refuse(isPdf ? '文件太大' : `${new URL(url).host} 没有给出 PDF 文件`)
      }
      return new RawReply(body, {
        'content-type': 'application/pdf',
        'x-content-type-options': 'nosniff',
        'cache-control': 'private, no-cache',
        ...(size && { 'content-length': size }),
      })
    },
  ),
]
