import {
  createRouter,
  createWebHashHistory,
  START_LOCATION,
  type LocationQuery,
  type LocationQueryRaw,
  type RouteLocationNormalized,
  type Router,
  type RouterHistory,
} from 'vue-router'
import { addressPart } from '@common/address-part'
import { endPage } from '@/kit/feedback'
import { signOnAppUser } from '@/lib/app-user'
import { isInApp } from '@/lib/phone-around'
import { firstTranslations, getLang, setLanguage } from '@/lib/translation'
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

/** Dialogs on a phone add only a time to the address of their page. */
const pageAt = ({ path, query }: RouteLocationNormalized) =>
  path + JSON.stringify({ ...query, activeDate: undefined })

export function buildRouter() {
  const router = createRouter({ history: numberedHistory(), routes, parseQuery, stringifyQuery })
  router.beforeEach((to) => {
    if (to.meta.title) document.title = getLang(String(to.meta.title))
  })
  router.afterEach((to, from, failure) => {
    if (!failure && pageAt(to) !== pageAt(from)) endPage()
  })
  followLanguage(router)
  followToken(router)
  followEarlyChange(router)
  return router
}

/**
 * By the numbers of its entries the router finds back to a page that may not be left. It gives none of its own to an entry
 * that came by a link or a typed address, and would take the way back from there for no step at all.
 */
function numberedHistory(): RouterHistory {
  // The router hears of such an entry after it has its number.
  window.addEventListener('popstate', (event) => {
    if (event.state) return
    const { position, current } = history.state
    const state = {
      back: current,
      current: location.hash.slice(1),
      forward: null,
      replaced: false,
      position: Number(position) + 1,
      scroll: null,
    }
    window.history.replaceState(state, '')
    event.stopImmediatePropagation()
    window.dispatchEvent(new PopStateEvent('popstate', { state }))
  })
  const history = createWebHashHistory()
  takeBackAtOnce(history)
  return history
}

/**
 * The router takes each step back that led from a page which its user then didn't leave. It knows its own way for one of
 * them at a time, and would take the next for the user's: so hasty steps are taken back together.
 */
function takeBackAtOnce(history: RouterHistory): void {
  const go = history.go.bind(history)
  let steps: number[] = []
  history.go = (delta, tellsRouter = true) => {
    if (tellsRouter) return go(delta)
    if (steps.push(delta) > 1) return
    setTimeout(() => {
      const all = steps.reduce((sum, step) => sum + step, 0)
      steps = []
      if (all) go(all, false)
    })
  }
}

/** The address may name the user's language. Translations come while the first page's code loads. */
function followLanguage(router: Router): void {
  let translations: Promise<void> | undefined
  router.beforeEach(({ query }, from) => {
    if (from !== START_LOCATION) return
    if (query.lang) setLanguage(query.lang)
    translations ??= firstTranslations()
  })
  router.beforeResolve(() => translations)
}

/** Forms and lists of tasks, which are opened by links in messages too. */
const openedByLinks = ['/show', '/pshow', '/app', '/mywork']

/**
 * The phone app opens pages with its user's token. They are signed on before the page starts, while its code loads. On
 * other pages outside the app a stranger's link would sign somebody on unnoticed.
 */
function followToken(router: Router): void {
  let signedOn: Promise<void> | undefined
  router.beforeEach(({ path, hash, matched, query: { userinfo, ...query }, redirectedFrom }) => {
    // It holds a password, which neither the address nor the history keeps.
    if (userinfo !== undefined) return { path, query, hash, replace: true }
    // Only now has the page before let go: what is unsaved there is not for another user.
    const token = redirectedFrom?.query.userinfo
    const mayFollow = isInApp() || openedByLinks.includes(matched[0]?.path ?? '')
    if (token && mayFollow) signedOn = signOnAppUser(String(token))
    return true
  })
  router.beforeResolve(() => signedOn)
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
