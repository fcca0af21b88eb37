import { editionOf, type Edition } from '@common/addresses'
import { settings } from './settings'
import { store } from './store'

export interface ServerPlace {
  /** Ends with "/"; every operation, file and page of the platform server lies below it. */
  baseUrl: string
  clientType: string
  edition: Edition
}

interface PageSituation {
  page: Pick<Location, 'href' | 'origin' | 'pathname'>
  clientType: string
  devServer?: string | undefined
  storedHost?: string
  storedType?: string
}

export function findServer(situation: PageSituation): ServerPlace {
  const clientType = situation.storedType || situation.clientType
  return {
    baseUrl: situation.storedHost || addressOfPage(situation),
    clientType,
    edition: editionOf(clientType),
  }
}

function addressOfPage({ page, clientType, devServer }: PageSituation): string {
  if (isServedByPlatform(page.href)) {
    const folders = page.pathname.split('/').slice(1)
    return [page.origin, ...folders.slice(0, Math.max(0, folders.lastIndexOf('zolva'))), ''].join('/')
  }
  if (clientType === 'framework') return page.origin.replace(':8080', '') + '/his/'
  return devServer ?? page.origin + '/'
}

function isServedByPlatform(href: string): boolean {
  return href.indexOf('zolva/') > 0
}

let place: ServerPlace | undefined

/** Where the platform server is. Decided once; a changed setting counts from the next start of the page. */
export function server(): ServerPlace {
  return (place ??= findServer({
    page: location,
    clientType: window.clientType,
    devServer: settings().devServer,
    storedHost: store.get('zolvahost'),
    storedType: store.get('zolvaenvtype'),
  }))
}

export function baseUrl(): string {
  return server().baseUrl
}

/** The server that this page belongs to, whichever other one the browser has stored. */
export function ownBaseUrl(): string {
  return addressOfPage({ page: location, clientType: window.clientType, devServer: settings().devServer })
}

export function getServerType(): string {
  return server().clientType
}

export function ServerType(): Edition {
  return server().edition
}

/** Whether the client is served from under a platform server, as it is on every deployed one. */
export function isProduc(): boolean {
  return isServedByPlatform(location.href)
}
