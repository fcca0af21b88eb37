import { routeIn } from '@common/client-route'
import { baseUrl } from '../server'

/** The route in the address of a page of this client, also in the whole address that the browser shows. */
export const clientRoute = (address: string): string | undefined => routeIn(address, isThisPage)

function isThisPage(address: string): boolean {
  try {
    const { origin, pathname } = new URL(address, baseUrl())
    return origin === location.origin && pathname === location.pathname
  } catch {
    return false
  }
}

/** The address of a link or a frame. Of a page of this client designers may write the route alone. */
export function pageAddress(address: string): string {
  const route = address.includes('#') ? undefined : clientRoute(address)
  return route ? `#${route}` : address
}
