import { baseurl } from './server'
import { settings } from './settings'

const parsed = (address: string): URL | undefined => (URL.canParse(address) ? new URL(address) : undefined)

const isWeb = ({ protocol }: URL) => protocol === 'http:' || protocol === 'https:'

/** Whether the address lies on the platform server, below the base address. Without a server nothing does. */
export function isOurs(address: string): boolean {
  const [url, base] = [parsed(address), parsed(baseurl())]
  if (!url || !base || !isWeb(url)) return false
  return url.origin === base.origin && url.pathname.startsWith(base.pathname)
}

/** Whether the page there is the web client, which may learn who the user is. Other files of the server may not. */
export function getsToken(address: string): boolean {
  const url = parsed(address)
  if (!url || !isWeb(url) || !url.pathname.endsWith('/zolva/go.htm')) return false
  return isOurs(address) || settings.trustedWebHosts.includes(url.host)
}

export const serverOrigin = (): string => parsed(baseurl())?.origin ?? ''
