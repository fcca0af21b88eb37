import type { ListedFile } from '@common/wire/file'
import type { StoredFile } from '@/lib/files'
import { baseUrl } from '@/lib/server'
import type { Row } from '@/components/host'
import type { UploadSettings } from './settings'

/** An attached file as scripts know it. */
export interface FileEntry extends Row {
  /** As its owner calls it. */
  name: string
  /** Its name on the server. */
  filename: string
  fileid: string
  /** What its picture is drawn from. */
  url: string
  /** Relative to the server's base address. */
  downurl: string
  maker: string
  ddate: string
  size?: number
  /** What the server recognised in it. */
  ocr?: unknown
}

const absolute = (address = '') => (address ? baseUrl() + address.replace(/^\//, '') : '')

export function listedEntry(file: ListedFile): FileEntry {
  const {
    filename = '',
    filename1 = '',
    url,
    fileid = '',
    maker = '',
    downloadurl = '',
    ddate = '',
    size,
  } = file
  return {
    name: filename,
    filename: filename1,
    url: absolute(url),
    fileid,
    maker,
    downurl: downloadurl,
    ddate,
    size,
  }
}

/** Of what phones upload by themselves, the server alone knows the name. */
export function uploadedEntry(file: StoredFile, name = file.name || file.filename, ocr?: unknown): FileEntry {
  const { filename, url, fileid = '', makername = '', downloadurl = '', ddate = '' } = file
  return {
    name,
    filename,
    url: absolute(url),
    fileid,
    maker: makername,
    downurl: downloadurl,
    ddate,
    ocr: ocr ?? '',
  }
}

export function pictureEntry(picture: string): FileEntry {
  return { name: 'img', filename: '', url: picture, fileid: '', maker: '', downurl: '', ddate: '' }
}

export function inOrder(
  entries: readonly FileEntry[],
  { sortfield, isDescending }: Pick<UploadSettings, 'sortfield' | 'isDescending'>,
): FileEntry[] {
  const sign = isDescending ? -1 : 1
  const compare = (a: string, b: string) => (a < b ? -1 : Number(a > b))
  return [...entries].sort((a, b) => sign * compare(a[sortfield], b[sortfield]))
}
