import { frameworkHandler } from '../../common/addresses'
import { wireNames } from '../../common/operations'
import { say } from '../../common/sentence'
import { refuse } from './operation'

/** Names and texts in the order in which they came. */
export type Pairs = [string, string][]

/** What an address asks for. */
export interface Call {
  name: string
  pairs: Pairs
}

/** Operations with an address of their own beside the usual ones. */
const ownPaths: ReadonlyMap<string, string> = new Map([
  ['/token/applogin', 'sysrun_applogin'],
  ['/me/profile.html', 'profile'],
  ['/sysplat/changepwd.aspx', 'changepwd'],
  ['/touch/list.aspx', 'touchpage'],
  ['/touch/voucher.aspx', 'touchpage'],
  ['/sysplat/doprint.aspx', 'doprint'],
  ['/sysplat/userdefvoucher.aspx', 'userdefvoucher'],
  ['/sysplat/listdefine.aspx', 'listdefine'],
  ['/sysplat/iconset.htm', 'iconset'],
  ['/officeshow.aspx', 'officeshow'],
  ['/report/AnalyseRep.aspx', 'analysereport'],
  ['/mdrep/index', 'analysereport'],
  ['/file/getfile', 'sysrun_getfile'],
  ...[
    'DownList',
    'GetAttFile',
    'DwonAttFile',
    'attachmentdownload',
    'GetPDF',
    'showoffice',
    'batchattachmentdownload',
  ].map((name) => [`/file/${name}`, name] as const),
])

/** Stored files have their names in their addresses, behind the folder that clients filed them in. */
const storedFile = /^\/sysplat\/dataget\/(?<atttype>[^/]+)\/(?<name>[^/]+)$/

/** Documents have their folders in their addresses. */
const documentFile = /^\/(doc\/.+)$/

/** Where the map service's library sends its requests. */
const mapRequest = /^\/_AMapService\/(.+)$/

/** Addresses that serve many operations, with what stands before the `type` that names one. */
const sharedPaths: ReadonlyMap<string, string> = new Map([
  [`/${frameworkHandler}`, ''],
  ['/sysplat/Download.aspx', 'download_'],
  ['/sysplat/download.aspx', 'download_'],
])

/** All addresses that operations are reached at. */
export const operationPaths = [
  '/plat/*',
  '/mail/*',
  '/sysplat/dataget/:folder/:name',
  '/file/:name/*',
  '/doc/*',
  '/_AMapService/*',
  ...sharedPaths.keys(),
  ...ownPaths.keys(),
]

/** Finds the operation of an address: by its path, or for a shared address by the first `type`. */
export function readAddress(url: string): Call {
  const [path = '', ...rest] = url.split('?')
  const pairs = readShortForm(rest.join('?'))
  const prefix = sharedPaths.get(path)
  if (prefix !== undefined) {
    const at = pairs.findIndex(([name]) => name === 'type')
    const name = withoutRoute(at < 0 ? '' : (pairs.splice(at, 1)[0]?.[1] ?? ''))
    return { name: prefix + (wireNames.get(name) ?? name), pairs }
  }
  const stored = Object.entries(storedFile.exec(path)?.groups ?? {})
  if (stored.length)
    return { name: 'storedfile', pairs: stored.map(([name, part]) => [name, decodeURIComponent(part)]) }
  const [, document] = documentFile.exec(path) ?? []
  if (document) return { name: 'documentfile', pairs: [['path', decodeURIComponent(document)], ...pairs] }
  const [, asked] = mapRequest.exec(path) ?? []
  if (asked) return { name: 'mapservice', pairs: [['servicepath', asked], ...pairs] }
  const own = ownPaths.get(path) ?? ownPaths.get(path.replace(/^(\/file\/[^/]+)\/.*/s, '$1'))
  if (own) return { name: own, pairs }
  const name = withoutRoute(decodeURIComponent(path.replace(/^\/(plat|mail)\//, '')))
  // The client repeats the operation's name in front of the caller's fields.
  const first = pairs[0]
  if (first?.[0] === 'type' && (wireNames.get(first[1]) ?? first[1]) === name) pairs.shift()
  return { name, pairs }
}

/** More fields than any form has would only keep the server busy. */
export const mostFields = 10_000
/** In an address, and in what else is read before anybody knows who sends it. */
export const mostUnknownFields = 1000
const longestName = 1000

/** Some addresses run to tens of kilobytes. */
export const longestAddress = 256 * 1024
/** Of all that a request's head holds beside its address, as browsers expect of any server. */
export const largestHeaders = 16 * 1024
/** Of an address without its query. Files are looked for folder by folder. */
export const longestPath = 4096

/** Takes no more than a moment for a text as long as an address. */
export function readShortForm(text: string, most = mostUnknownFields): Pairs {
  if (text.split('&', most + 1).length > most) refuse('参数太多')
  return [...new URLSearchParams(text)]
}

/** Larger installations put "/" and a route behind the name; one server needs none. */
function withoutRoute(text: string): string {
  return text.replace(/\/.*/s, '')
}

/** A value of a JSON record as the text that a form field would hold. */
export function textOf(value: unknown): string {
  return typeof value === 'object' && value !== null ? JSON.stringify(value) : String(value ?? '')
}

/** One text for each name. Empty fields count as absent; a name with two different texts has no clear meaning. */
export function joinPairs(pairs: Pairs): Map<string, string> {
  const fields = new Map<string, string>()
  for (const [name, value] of pairs) {
    if (value === '') continue
    if (name.length > longestName) refuse('参数名太长')
    if (fields.has(name) && fields.get(name) !== value) refuse(say`参数 ${name} 重复`)
    fields.set(name, value)
  }
  return fields
}
