import { loading } from '@/lib/messages'
import { getLang } from '@/lib/translation'
import type { SentFile } from '@/components/host/record/uploads'

/** A file on its way to the server, or one that did not get there. */
export interface Sending extends SentFile {
  /** The key that it is stored under, whatever is shown when it arrives. */
  key: string
  /** What has gone out, from 0 to 1. The phone app doesn't tell it. */
  part?: number
}

/** One that the page itself sends. It can do so again, unlike with those of the phone app. */
export interface OwnFile extends Sending {
  file: File
  part: number
}

export const isOwnFile = (sending: Sending): sending is OwnFile => sending.file instanceof File

const running = new Set<OwnFile>()
let mask: ReturnType<typeof loading> | undefined

/** Covers the page while any control uploads: a record that is left or saved now would lack the file. */
export function beginUpload(sending: OwnFile): void {
  running.add(sending)
  mask ??= loading(text())
}

export function tellProgress(): void {
  mask?.tell(text())
}

export function endUpload(sending: OwnFile): void {
  running.delete(sending)
  if (running.size) return tellProgress()
  mask?.close()
  mask = undefined
}

function text(): string {
  const files = [...running]
  const total = files.reduce((sum, { file }) => sum + file.size, 0)
  const sent = files.reduce((sum, { file, part }) => sum + file.size * part, 0)
  const percent = total ? Math.floor((100 * sent) / total) : 0
  return getLang('正在上传文件，请稍后...') + (percent ? ` ${percent}%` : '')
}
