/** What designers copy from previews and menus stands for a page of the client also without its "#". */
const shownPages = /^(?:scshow|show|pshow|partshow)(?=$|[/?])/

/**
 * The route in the address of a page of the client, "/show?formid=…", however people write it: as it is, behind a "#", or
 * behind the address of the client itself. Nothing for other addresses.
 */
export function routeIn(address: string, isClient: (page: string) => boolean): string | undefined {
  const [page = '', ...behind] = address.trim().split('#')
  const route = (behind.length ? behind.join('#') : page).replace(/^\//, '')
  const isRoute = behind.length ? !page || isClient(page) : shownPages.test(route)
  return isRoute && route ? '/' + route : undefined
}
