import { fileAddress } from '@common/addresses'
import { safeUrl } from '@common/safe-url'
import { server } from '@/lib/server'

/** The client's own viewer page with a file. Files of other servers come through the platform server. */
export function viewerAddress(url: unknown, mayDownload: boolean): string {
  const { baseUrl, edition } = server()
  const given = safeUrl(url)
  if (!given) return ''
  const isWhole = /^(https?:)?\/\//i.test(given)
  // Names of files may hold the sign that begins a fragment.
  const file = isWhole
    ? new URL(given, baseUrl).href
    : baseUrl + given.replace(/^\//, '').replace(/#(?!\w+=)/g, '%23')
  const isOwn = file.toLowerCase().startsWith(baseUrl.toLowerCase())
  const source = isOwn
    ? file
    : baseUrl + fileAddress(edition, 'getcontentfromurl1', `url=${encodeURIComponent(file)}`)
  return `pdf/web/viewer.html?dl=${mayDownload ? 1 : 0}&file=${encodeURIComponent(source)}`
}
