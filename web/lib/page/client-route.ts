import { baseUrl } from '../server'

/** What designers copy from previews and menus stands for a page of this client also without its "#". */
const shownPages = /^(?:scshow|show|pshow|partshow)(?=$|[/?])/

/**
 * The route in the address of a page of this client, "/show?formid=…", however designers write it: as it is, behind a
 * "#", or as the whole address that the browser shows. Nothing for other addresses.
 */
export function clientRoute(address: string): string | undefined {
  const [page = '', ...behind] = address.trim().split('#')
  const route = (behind.length ? behind.join('#') : page).replace(/^\//, '')
  const isClient = behind.length ? !page || isThisPage(page) : shownPages.test(route)
  return isClient && route ? '/' + route : undefined
}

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
  const isRoute = shownPages.test(address.trim().replace(/^\//, ''))
  return isRoute ? `#${clientRoute(address) ?? ''}` : address
}
