import type { OpReply } from '@common/reply'
import { uuid } from '../format/keys'
import { isOutOfReach } from '../request/earlier-answer'
import { tokenHeader } from '../request/http'
import { accepted, callOperation } from '../request/operation'
import { completingReply, storedReply, type UploadReply } from './reply'
import { formOf, uploadChunks, uploadForm, type OnProgress } from './send'

export { completingReply, UnfinishedUpload, type StoredFile, type UploadReply } from './reply'
export { uploadChunks } from './send'

export interface UploadOptions {
  /** The storage folder on the server. */
  atttype?: string
  /** Files of this many bytes and more go in chunks. */
  chunkedFrom?: number
  /** The file's own name on its way: one that comes again, because its answer was lost, is stored once. */
  uploadid?: string
  onProgress?: OnProgress
}

/** Uploads a file for the signed-in user and gives the reply that names it; whatever goes wrong is an error. */
export async function uploadFile<Reply extends OpReply = UploadReply>(
  address: string,
  file: File,
  { atttype = '', chunkedFrom = 5_242_880, uploadid = uuid(), onProgress }: UploadOptions = {},
): Promise<Reply> {
  const headers = tokenHeader(address)
  if (file.size < chunkedFrom) {
    const form = formOf({ file, filename: file.name, atttype, uploadid })
    return storedReply<Reply>(await uploadForm(address, form, headers, onProgress))
  }
  const chunked = { fileName: file.name, file, guid: uuid(), atttype, uploadid }
  return completingReply<Reply>(await uploadChunks(address, chunked, headers, onProgress))
}

/**
 * Whoever gives up a file has to be rid of it, also when it has arrived and only the answer was lost. Rejects while the
 * server can't be reached. Others of the platform don't know the operation.
 */
export async function callOffUpload(uploadid: string): Promise<void> {
  try {
    accepted(await callOperation('sysrun_calloffupload', { uploadid }))
  } catch (error) {
    if (isOutOfReach(error)) throw error
  }
}
