import { addressPart } from '@common/address-part'
import { frameworkHandler } from '@common/addresses'
import { encode } from '../encoding'
import { server } from '../server'
import { store } from '../store'
import { isChinese } from '../translation'

/** What an upload belongs to. All values travel encoded but the folder. */
export interface UploadPlace {
  key: string
  /** The class of attachments, for lists of many files. */
  attclass?: string
  ocrtype?: string | undefined
  vo: string
  field: string
  atttype?: string | undefined
  invoicetype?: string | undefined
}

/** How the server keeps the files of a control. */
export interface Storage {
  /** On a file server of their own. */
  onFileServer: boolean
  /** The folder; empty for the usual one. */
  atttype: string
  /** Larger installations put a route behind their file operations. */
  route: string
  /** Some viewers name the route to the file server as well. */
  isAlwaysRouted?: boolean
}

export function uploadAddress(
  operation: 'sysrun_savefile' | 'sysrun_savewxfile',
  { atttype, ...encoded }: UploadPlace,
  route: string,
): string {
  const { baseUrl, edition } = server()
  const given = Object.entries(encoded).filter(([, value]) => value !== undefined)
  const values = given.map(([name, value]) => `${name}=${encodeURIComponent(encode(value))}`)
  const query = values.concat(atttype === undefined ? [] : `atttype=${addressPart(atttype)}`).join('&')
  const name = operation + routePart(route)
  return edition === 'framework'
    ? `${baseUrl}${frameworkHandler}?type=${name}&${query}`
    : `${baseUrl}plat/${name}?${query}`
}

/** Where a browser can read a stored file, for viewers. */
export function streamAddress(
  { filename, fileid }: { filename: string; fileid: string },
  { onFileServer, atttype, route, isAlwaysRouted }: Storage,
): string {
  const { baseUrl, edition } = server()
  const name = addressPart(filename)
  if (edition === 'framework') {
    return onFileServer
      ? `${baseUrl}${frameworkHandler}?type=sysrun_getpdf&path=&name=${name}`
      : `${baseUrl}sysplat/dataget/${pathPart(atttype || 'files')}/${pathPart(filename)}`
  }
  return onFileServer
    ? `${baseUrl}file/GetPDF${isAlwaysRouted ? routePart(route) : ''}?path=&name=${name}&atttype=${addressPart(atttype)}`
    : `${baseUrl}file/GetAttFile${routePart(route)}?fileid=${addressPart(fileid)}`
}

/** Where pictures are read, and videos that browsers play by themselves. A file server sends them as they are. */
export function mediaAddress(file: { filename: string; fileid: string }, storage: Storage): string {
  if (!storage.onFileServer) return streamAddress(file, storage)
  const { baseUrl, edition } = server()
  const operation = edition === 'framework' ? `${frameworkHandler}?type=sysrun_getfile&` : 'file/getfile?'
  return `${baseUrl}${operation}path=&name=${addressPart(file.filename)}`
}

/** Where a file is fetched from its own storage to be saved. */
export function savingAddress(file: { filename: string; fileid: string }, storage: Storage): string {
  const { baseUrl, edition } = server()
  return edition === 'framework' || storage.onFileServer
    ? mediaAddress(file, storage)
    : `${baseUrl}file/DwonAttFile${routePart(storage.route)}?fileid=${addressPart(file.fileid)}`
}

/** The server's own page for office documents. */
export function officeAddress(
  kind: 'doc' | 'xls',
  filename: string,
  { onFileServer, atttype, route }: Storage,
): string {
  const { baseUrl, edition } = server()
  if (edition === 'core') {
    const query = `path=&name=${addressPart(filename)}&atttype=${addressPart(atttype)}`
    return `${baseUrl}file/showoffice${routePart(route)}?${query}`
  }
  const source = onFileServer
    ? `sysrun_getfile&path=&name=${filename}&atttype=${atttype}`
    : `sysplat/dataget/${atttype || 'files'}/${filename}`
  return `${baseUrl}officeshow.aspx?para=${encodeURIComponent(encode(`${kind}&${source}`))}`
}

export function downloadAddress(fileid: string): string {
  const { baseUrl, edition } = server()
  const operation =
    edition === 'framework' ? `${frameworkHandler}?type=attachmentdownload&` : 'file/attachmentdownload?'
  return `${baseUrl}${operation}key=${addressPart(fileid)}`
}

/** In which language the server names what it makes. */
export const languageQuery = (): string =>
  isChinese() ? '' : `&lang=${addressPart(store.get('zolva_lang'))}`

/** All files of a key and class in one archive. */
export function archiveAddress(key: string, classCode: string, route: string): string {
  const { baseUrl, edition } = server()
  const [id, code] = [addressPart(key), addressPart(classCode)]
  return edition === 'framework'
    ? `${baseUrl}${frameworkHandler}?type=batchattachmentdownload&keyid=${id}&class=${code}`
    : `${baseUrl}file/batchattachmentdownload${routePart(route)}?keyid=${id}&classcode=${code}${languageQuery()}`
}

const pathPart = (value: string) => addressPart(value).replace(/[/?]/g, encodeURIComponent)
const routePart = (route: string) => (route.trim() ? `/${pathPart(route.trim())}` : '')
