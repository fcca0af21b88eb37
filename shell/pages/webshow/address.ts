import { getsToken } from '@shell/lib/addresses'
import { language } from '@shell/lib/language'
import { baseurl, getUserInfo } from '@shell/lib/server'
import { stored } from '@shell/lib/storage'

const client = 'zolva/go.htm#'

/** Relative paths are those of the server. Very short ones stay as they are. */
export function resolvePath(path: string): string {
  const bare = path.replace(/^\//, '')
  return path.length > 4 && !/^\/?http/i.test(path) ? baseurl() + bare : bare
}

/**
 * The address with which a page is opened for the app's user. Pages of the web client get a token that signs them on;
 * others learn the user's code. Without a page it is the client's own home. `more` begins with "&".
 */
export function signedAddress(page: string, more = ''): string {
  const lang = `lang=${language.value}`
  if (!page) return `${baseurl()}${client}/app?userinfo=${getUserInfo()}${more}&${lang}`
  const user =
    page.includes(client) && getsToken(page)
      ? `userinfo=${getUserInfo()}`
      : `usercode=${encodeURIComponent(stored('usercode'))}`
  return withQuery(page, `${lang}&app=1&${user}${more}`)
}

/** The form that an address of the web client shows. */
export const formIn = (page: string): string | undefined =>
  new URLSearchParams(routeOf(page).split('?')[1]).getAll('formid').at(-1)

const routeOf = (page: string) =>
  page.includes(client) ? page.slice(page.indexOf(client) + client.length) : ''

/** The web client's query stands behind the "#", other pages have theirs before it. */
function withQuery(page: string, query: string): string {
  const end = page.includes(client) ? page.length : `${page}#`.indexOf('#')
  const place = page.includes(client) ? routeOf(page) : page.slice(0, end)
  return page.slice(0, end) + (place.includes('?') ? '&' : '?') + query + page.slice(end)
}
