import { onScopeDispose, toRaw } from 'vue'
import {
  createMemoryHistory,
  createRouter,
  isNavigationFailure,
  NavigationFailureType,
  type Router,
} from 'vue-router'
import type { Host } from './host'
import { innerPages, openedWith, type InnerPage, type InnerPages } from './router-control'

/** The pages in a host's router control, from its first drawing to the host's end. */
export function innerPagesOf(host: Host, around: Router): InnerPages {
  const known = innerPages.get(toRaw(host))
  if (known) return known
  const made = host.scope.run(() => createInnerPages(host, around)) ?? createInnerPages(host, around)
  innerPages.set(toRaw(host), made)
  return made
}

/** What a host showed from a step of the browser's history on. */
interface Step extends InnerPage {
  owner: string
  /** The step before. */
  before: string
}

const nothing: InnerPage = { address: '/', flag: '1' }

/**
 * Inner pages have addresses of their own. The browser keeps that of the page around them, with a time for each step that
 * its Back button can take. What was shown at each outlives a reload.
 */
function createInnerPages(host: Host, around: Router): InnerPages {
  const { routes, parseQuery, stringifyQuery } = around.options
  const router = createRouter({
    history: createMemoryHistory(),
    routes,
    ...(parseQuery && { parseQuery }),
    ...(stringifyQuery && { stringifyQuery }),
  })
  // What a dialog showed is gone with it.
  const owner = host.options.around ? host.mainid : host.formid
  /** What the control shows by itself, until the user goes on from there. */
  let first = nothing
  let shown = nothing

  const now = () => String(around.currentRoute.value.query.t ?? '')
  const pageAt = (time: string): InnerPage | undefined => {
    const step = stepAt(time)
    return step && step.owner !== owner ? pageAt(step.before) : step
  }

  /** False when the page before stays. */
  async function open(page: InnerPage, isByItself = false): Promise<boolean> {
    pages.isByItself = isByItself
    const stop = router.afterEach((_to, _from, failure) => {
      stop()
      if (failure && !isNavigationFailure(failure, NavigationFailureType.duplicated)) return
      shown = page
      if (host.router) host.router.flag = page.flag
    })
    return !isNavigationFailure(await router.replace(page.address), NavigationFailureType.aborted)
  }

  /** Leads the browser to another step of the same page. */
  function stepTo(time: string) {
    const { path, query, hash } = around.currentRoute.value
    return { path, hash, query: { ...query, t: time || undefined } }
  }

  const stops = [
    around.beforeResolve((to, from) => {
      if (to.path !== from.path || openedWith(to.query) !== openedWith(from.query)) return true
      const page = pageAt(String(to.query.t ?? '')) ?? first
      return page.address === shown.address || open(page)
    }),
    around.afterEach((to, from, failure) => {
      // On a desktop the Back button leads from a copy of the step to the step itself, and never further.
      const step = !failure && to.fullPath === from.fullPath && stepAt(now())
      if (step && step.owner === owner) void around.replace(stepTo(step.before))
    }),
  ]
  onScopeDispose(() => stops.forEach((stop) => stop()))

  const restored = pageAt(now())
  let isRestored = restored !== undefined
  const pages: InnerPages = {
    router,
    isByItself: false,
    async show(page, isInstead = false) {
      if (isInstead) {
        first = page
        if (!isRestored) return open(page, true)
        isRestored = false
        return true
      }
      const time = String(Date.now())
      keepStep(time, { ...page, owner, before: now() })
      const failure = await around.push(stepTo(time))
      if (isNavigationFailure(failure, NavigationFailureType.duplicated)) return open(page)
      return !isNavigationFailure(failure, NavigationFailureType.aborted)
    },
  }
  if (restored) void open(restored)
  return pages
}

const keyOf = (time: string) => `innerPage_${time}`

function keepStep(time: string, step: Step): void {
  sessionStorage.setItem(keyOf(time), JSON.stringify(step))
}

function stepAt(time: string): Step | undefined {
  const text = sessionStorage.getItem(keyOf(time))
  return text === null ? undefined : (JSON.parse(text) as Step)
}
