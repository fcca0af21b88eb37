import {
  createRouter,
  createWebHashHistory,
  type LocationQuery,
  type LocationQueryRaw,
  type Router,
} from 'vue-router'
import { addressPart } from '@common/address-part'
import { routes } from './routes'

/** Encoded values are Base64 text, so a "+" in an address is a "+" and no blank. */
export function parseQuery(text: string): LocationQuery {
  const query: LocationQuery = {}
  for (const pair of text.replace(/^\?/, '').split('&').filter(Boolean)) {
    const [name = '', ...value] = pair.split('=')
    query[decoded(name)] = decoded(value.join('='))
  }
  return query
}

export function stringifyQuery(query: LocationQueryRaw = {}): string {
  return Object.entries(query)
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => `${addressPart(name).replace(/=/g, '%3D')}=${addressPart(value)}`)
    .join('&')
}

/** Callers write ordinary texts into addresses as they are, a lone "%" included. */
function decoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

export function buildRouter() {
  const router = createRouter({ history: createWebHashHistory(), routes, parseQuery, stringifyQuery })
  router.beforeEach((to) => {
    if (to.meta.title) document.title = String(to.meta.title)
  })
  followEarlyChange(router)
  return router
}

/** The router doesn't listen while its first page loads, and would then put the old address back. */
function followEarlyChange(router: Router): void {
  let changed = ''
  const stop = router.options.history.listen((to) => (changed = to))
  const follow = () => {
    stop()
    if (changed) void router.replace(changed)
  }
  router.isReady().then(follow, stop)
}
