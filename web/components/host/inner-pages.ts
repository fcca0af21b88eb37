import { onScopeDispose, toRaw } from 'vue'
import {
  createMemoryHistory,
  createRouter,
  isNavigationFailure,
  NavigationFailureType,
  type Router,
} from 'vue-router'
import type { Host } from './host'
import { innerPages, type InnerPages } from './router-control'

/** The pages in a host's router control, from its first drawing to the host's end. */
export function innerPagesOf(host: Host, around: Router): InnerPages {
  const known = innerPages.get(toRaw(host))
  if (known) return known
  const made = host.scope.run(() => createInnerPages(around)) ?? createInnerPages(around)
  innerPages.set(toRaw(host), made)
  return made
}

/**
 * Inner pages have addresses of their own. The browser keeps that of the page around them, with a time for each step that
 * its Back button can take.
 */
export function createInnerPages(around: Router): InnerPages {
  const { routes, parseQuery, stringifyQuery } = around.options
  const router = createRouter({
    history: createMemoryHistory(),
    routes,
    ...(parseQuery && { parseQuery }),
    ...(stringifyQuery && { stringifyQuery }),
  })
  const placeNow = () => around.currentRoute.value.fullPath
  let place = placeNow()
  /** What was shown at each step, by the address around it. In the beginning that is nothing. */
  const steps = new Map<string, () => Promise<unknown>>([[place, () => router.replace('/')]])

  onScopeDispose(
    around.afterEach(({ fullPath }, _from, failure) => {
      const step = steps.get(fullPath)
      if (failure || fullPath === place || !step) return
      place = fullPath
      void step()
    }),
  )

  return {
    router,
    async show(address, onArrived, isInstead) {
      if (!isInstead) {
        const { path, query, hash } = around.currentRoute.value
        const failure = await around.push({ path, hash, query: { ...query, t: String(Date.now()) } })
        if (failure && !isNavigationFailure(failure, NavigationFailureType.duplicated)) return
        place = placeNow()
      }
      const step = () => {
        const stop = router.afterEach(() => {
          stop()
          onArrived()
        })
        return router.replace(address)
      }
      steps.set(place, step)
      await step()
    },
  }
}
