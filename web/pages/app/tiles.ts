import type { Edition } from '@common/addresses'
import { routeIn } from '@common/client-route'
import type { Tile } from '@common/wire/frame'
import type { DialogOptions } from '@/components/dialogs/dialogs'
import { openingParameters } from '@/lib/page/opening-parameters'

export interface ServerSide {
  baseUrl: string
  edition: Edition
}

const isAbsolute = (address: string) => /http/i.test(address)

export function iconAddress({ imgurl = '' }: Tile, baseUrl: string): string {
  const path = imgurl.toLowerCase()
  return !path || isAbsolute(path) ? path : baseUrl + path.slice(1)
}

const olderPages: Record<string, string> = {
  list: 'touch/list.aspx?listcode=',
  voucher: 'touch/voucher.aspx?vo=',
}

/** The address of a tile's function; empty when it has none on this server. */
export function tileAddress(tile: Tile, agentid: string, { baseUrl, edition }: ServerSide): string {
  const { url = '', funtype = '', funcode = '' } = tile
  const agent = 'agentid=' + encodeURIComponent(agentid)
  if (url) {
    const address = isAbsolute(url) ? url : baseUrl + url.slice(1)
    return address + (address.includes('?') ? '&' : '?') + agent
  }
  const page = olderPages[funtype]
  return page && edition === 'framework' ? `${baseUrl}${page}${encodeURIComponent(funcode)}&${agent}` : ''
}

/** The route that an address leads to in the client of this server. Others open their own pages. */
export const routeOf = (address: string, { baseUrl }: Pick<ServerSide, 'baseUrl'>): string | undefined =>
  routeIn(address, (page) => page === `${baseUrl}zolva/go.htm`)

const dialogTypes: Record<string, string> = { '/pshow': 'portal', '/scshow': 'screen' }

/** The phone app shows functions in a dialog of the page: the form of the route, or else the whole page. */
export function functionDialog(
  title: string,
  address: string,
  route?: { path: string; query: Record<string, unknown> },
): DialogOptions {
  const { formid, ...query } = route?.query ?? {}
  const content = formid
    ? {
        name: String(formid),
        type: dialogTypes[route?.path ?? ''] ?? 'form',
        formpara: openingParameters(query),
      }
    : { name: 'fun', src: address }
  return { id: 'fun', title, fullscreen: true, reload: true, width: '60%', height: '500px', ...content }
}
