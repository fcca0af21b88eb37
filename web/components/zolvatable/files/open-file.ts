import { downloadAddress, mediaAddress, type Storage } from '@/lib/files/addresses'
import { getFileType } from '@/lib/format/files'
import { baseUrl } from '@/lib/server'
import type { Host } from '@/components/host'
import { downloadFrom, openDocument } from '@/components/widgets/zolvaupload'
import type { CellFile } from './cell-file'

const readable: unknown[] = ['word', 'excel', 'pdf', 'txt', 'video']

/** Shows a file as its kind allows, or hands it to the downloads. The answer is the address of a video to play. */
export function openFile(host: Host, file: CellFile, storage: Storage): string | undefined {
  const { filename, extension } = file
  if (extension === 'mp4') return mediaAddress(file, storage)
  if (readable.includes(getFileType(filename))) return openDocument(host, entryOf(file), storage).video
  downloadFile(file)
  return undefined
}

export const downloadFile = (file: CellFile) => downloadFrom(downloadAddress(file.fileid))

function entryOf({ filename, fileid }: CellFile) {
  const downurl = downloadAddress(fileid).slice(baseUrl().length)
  return { name: filename, filename, fileid, url: '', downurl, maker: '', ddate: '' }
}
