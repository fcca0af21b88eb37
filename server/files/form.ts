import { say } from '../../common/sentence'
import type { CallContext } from '../core/operation'
import { refuse, Refused } from '../core/operation'
import type { FileStore } from './store'

export interface UploadForm {
  received: string
  /** The name that the file part itself carries; the phone app sends no other. */
  partName: string
  values: Map<string, string>
}

/** Pieces have 10 MiB, files up to 30 MiB come whole. */
const limits = { files: 1, fileSize: 30 * 1024 * 1024, fieldSize: 4 * 1024 }

/** Reads a form with one file. Whatever goes wrong on the way, no part of the file stays. */
export async function readUpload(parts: CallContext['parts'], store: FileStore): Promise<UploadForm> {
  if (!parts) return refuse('上传内容必须是 multipart 表单')
  const values = new Map<string, string>()
  let file: { received: string; partName: string } | undefined
  try {
    for await (const part of parts({ limits })) {
      if (part.type === 'field') {
        if (part.valueTruncated) refuse(say`参数 ${part.fieldname} 太长`)
        values.set(part.fieldname, String(part.value))
      } else {
        file = { received: await store.receive(part.file), partName: part.filename }
        if (part.file.truncated) refuse('文件太大')
      }
    }
  } catch (error) {
    if (file) await store.drop(file.received)
    const { code, syscall } = error as NodeJS.ErrnoException
    if (error instanceof Refused || syscall) throw error
    return refuse(code === 'FST_REQ_FILE_TOO_LARGE' ? '文件太大' : '上传内容不完整或无效')
  }
  return file ? { ...file, values } : refuse('没有收到文件')
}
