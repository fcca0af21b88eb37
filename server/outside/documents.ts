import { operation, RawReply, refuse, requiredLongText } from '../core/operation'
import { fetchFile } from './fetch'

const largestFile = 100 * 1024 * 1024

/** Lets the client's viewer read PDF files of other servers; nothing else passes. */
export const outsideDocumentOperations = [
  operation(
    'getcontentfromurl1',
    { fields: { url: requiredLongText }, right: 'user', plain: true, page: true },
    async ({ url }, { settings }) => {
      if (!URL.canParse(url)) return refuse('文件地址无效')
      const { status, body } = await fetchFile(new URL(url), {
        hosts: settings.relayHosts,
        bytes: largestFile,
      })
      const isPdf = status === 200 && body.subarray(0, 1024).includes('%PDF-')
      if (!isPdf) return refuse(`${new URL(url).host} 没有给出 PDF 文件`)
      return new RawReply(body, {
        'content-type': 'application/pdf',
        'x-content-type-options': 'nosniff',
        'cache-control': 'private, no-cache',
      })
    },
  ),
]
