import { addressPart } from '@common/address-part'
import { frameworkHandler } from '@common/addresses'
import type { ControlDescriptor } from '@common/design'
import { safeUrl } from '@common/safe-url'
import { baseUrl, server } from '@/lib/server'
import type { Host } from '@/components/host'

type Record = Pick<Host, 'data' | 'voucherinfo'>

/** A document in a folder of the server. A whole address in place of the folder is the document's own. */
export function fileAddress({ savemode, docpath, filename }: ControlDescriptor): string {
  if (savemode === 'blob' || !filename) return ''
  const folder = safeUrl(docpath ?? '')
  if (/^(https?:)?\/\//i.test(folder)) return folder
  const path = folder.replace(/\/?$/, '/') + String(filename)
  return server().baseUrl + addressPart(path.replace(/^\//, '')).replaceAll('?', '%3F')
}

/** Where the document of a record is read. */
export function recordAddress(host: Record, config: ControlDescriptor): string {
  return address('loadvodocument', recordQuery(host, config))
}

/** Where a document is sent. */
export function uploadAddress(host: Record, config: ControlDescriptor): string {
  const { savemode, docpath, filename } = config
  return address('savevodocument', {
    ...recordQuery(host, config),
    mode: savemode,
    folder: docpath,
    fname: filename,
  })
}

const recordQuery = ({ data, voucherinfo }: Record, { docfield }: ControlDescriptor) => ({
  key: data.keyid,
  vo: voucherinfo.voucherno,
  f: docfield,
})

/** Tells this server which editor asks, so that none overwrites what came after the version that it holds. */
export function asEditor(editor: string, address: string): string {
  return address.startsWith(baseUrl())
    ? `${address}${address.includes('?') ? '&' : '?'}editor=${editor}`
    : address
}

function address(name: string, values: object): string {
  const { baseUrl, edition } = server()
  const start = edition === 'core' ? `plat/sysrun_${name}?` : `${frameworkHandler}?type=${name}&`
  const query = Object.entries(values).map(([key, value]) => `&${key}=${addressPart(value)}`)
  return `${baseUrl}${start}typeid=${query.join('')}`
}
