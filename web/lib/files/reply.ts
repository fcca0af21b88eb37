import { hear } from '@common/heard'
import { isRefused, type OpReply } from '@common/reply'
import { failureText } from '../request/failure'
import { Refusal } from '../request/operation'
import { decided } from '../request/transport-error'

export interface StoredFile {
  filename: string
  /** As its owner calls it, which not every server tells. */
  name?: string
  url?: string
  fileid?: string
  downloadurl?: string
  makername?: string
  ddate?: string
}

export interface UploadReply<Result = StoredFile[]> extends OpReply<Result> {
  /** "1" on the reply that completes an import file. */
  comp?: string | number
}

/** All parts of a file have arrived, and still the server has not stored it. */
export class UnfinishedUpload extends Error {}

/** An upload is stored only when the server says so; an absent status is a refusal too. */
export function storedReply<Reply extends OpReply = UploadReply>(reply: unknown): Reply {
  const body = decided(hear(typeof reply === 'object' && reply !== null ? reply : {})) as Reply
  if (!body.bsuc || isRefused(body)) throw new Refusal(body.msg ? body : { msg: '文件上传失败' })
  return body
}

/** The file that such a reply names. */
export function storedFile(reply: unknown): StoredFile {
  const [file] = storedReply(reply).result ?? []
  if (!file?.filename) throw new Error('文件上传失败')
  return file
}

/** Finds the reply that completes the file in what `uploadChunks` gave. Anything else is an error to show. */
export function completingReply<Reply extends OpReply = UploadReply>(replies: unknown): Reply {
  if (!Array.isArray(replies)) throw new Error(failureText(replies), { cause: replies })
  const completing = replies.map((reply) => storedReply<Reply>(reply)).find(completesFile)
  if (!completing) throw new UnfinishedUpload('文件上传未完成，请重新上传')
  return completing
}

function completesFile({ comp, result }: UploadReply<unknown>): boolean {
  if (String(comp) === '1') return true
  const [file] = Array.isArray(result) ? (result as Partial<StoredFile>[]) : []
  return Boolean(file?.filename)
}
