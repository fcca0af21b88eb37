import { showFile } from '@/lib/bridge'
import { getUrlCode } from '@/lib/page/address'
import { bMobile, mobiletype } from '@/lib/environment'
import { downloadAddress, officeAddress, streamAddress, type Storage } from '@/lib/files/addresses'
import { getFileType } from '@/lib/format/files'
import { preViewImg, toast } from '@/lib/messages'
import { baseUrl } from '@/lib/server'
import type { Host } from '@/components/host'
import type { FileEntry } from './entries'

const storedName = ({ filename, name }: FileEntry) => filename || name

export function isImage({ name, url }: FileEntry): boolean {
  return getFileType(name) === 'image' || url.startsWith('data:image/')
}

/** Phones show every picture in the viewer, larger screens leave some kinds to the browser. */
const isInViewer = (entry: FileEntry) => isImage(entry) && (bMobile() || !/\.(gif|svg)$/i.test(entry.name))

/** The addresses that the viewer goes through, the picture first that was clicked; none for pictures of other kinds. */
export function picturesFrom(entry: FileEntry, entries: readonly FileEntry[]): string[] {
  if (!isInViewer(entry)) return []
  return [entry, ...entries.filter((other) => other !== entry && isInViewer(other))].map(({ url }) => url)
}

export function openPicture(entry: FileEntry, pictures: string[]): void {
  if (pictures.length) void preViewImg(0, pictures)
  else window.open(baseUrl() + entry.downurl.replace(/^\//, ''))
}

interface Shown {
  /** An address for the video player. */
  video?: string
}

/** Shows a document as its kind, the screen and the program around the page allow. */
export function openDocument(host: Host, entry: FileEntry, storage: Storage): Shown {
  const filename = storedName(entry)
  const stream = () => streamAddress({ filename, fileid: entry.fileid }, storage)
  const kind = getFileType(filename)
  const around = mobiletype()
  // Official accounts of WeChat have no viewer of their own.
  const hasViewer = around === 'app' || (around === 'wx' && !('fw' in getUrlCode()))

  // Viewers of PDF and office files don't work in a sandbox.
  const shown = { id: filename, name: filename, title: '文档查看', isSandboxed: kind === 'txt' }
  const inDialog = (src: string) => host.showDialog({ ...shown, src, fullscreen: true, reload: true })

  if (kind === 'word' || kind === 'excel') {
    if (hasViewer) void showFile(baseUrl() + entry.downurl.replace(/^\//, ''), entry.name)
    else inDialog(officeAddress(kind === 'word' ? 'doc' : 'xls', filename, storage))
  } else if (kind === 'pdf') {
    if (hasViewer) void showFile(stream(), entry.name)
    else if (bMobile() && host.showPdf) host.showPdf(stream())
    else inDialog(stream())
  } else if (kind === 'video') return { video: stream() }
  else if (kind === 'txt') inDialog(stream())
  else toast.note('当前文档不支持预览')
  return {}
}

export const download = ({ fileid }: FileEntry) => downloadFrom(downloadAddress(fileid))

export function downloadFrom(address: string): void {
  if (mobiletype() === 'app') void showFile(address, '')
  else window.open(address)
}
