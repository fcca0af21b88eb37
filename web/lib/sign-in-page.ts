import type { Router } from 'vue-router'
import { safeUrl } from '@common/safe-url'
import { uuid } from './format/keys'
import { baseUrl } from './server'
import { giveUpUnsaved } from './unsaved'

/**
 * Leaves for the sign-in page: a route of this client, or a page when the target holds "htm". A target from a link is
 * followed only within this origin and below the platform server; one that an administrator stored may lie anywhere.
 */
export function openSignIn(
  router: Router,
  target: string,
  storedBy: 'link' | 'administrator' = 'link',
): void {
  if (!/htm/i.test(target)) return openRoute(router, target)
  const page = safeUrl(target)
  if (!page || (storedBy !== 'administrator' && !isOwnPage(page))) return openRoute(router, 'login')
  // Whoever signs out was asked before.
  giveUpUnsaved(window)
  location.assign(page)
}

/** A fresh fragment makes the way to the route that is open already a way too. */
function openRoute(router: Router, target: string): void {
  const { path, query, matched } = router.resolve(target)
  const hash = '#' + uuid()
  void router.push(matched.length ? { path, query, hash } : { path: '/login', hash })
}

function isOwnPage(page: string): boolean {
  // A link reads the address as the browser will.
  const { origin, href } = Object.assign(document.createElement('a'), { href: page })
  return origin === location.origin || href.startsWith(baseUrl())
}
