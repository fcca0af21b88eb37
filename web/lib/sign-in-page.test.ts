// @vitest-environment happy-dom
import './test-page'
import { afterEach, expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { openSignIn } from './sign-in-page'

const component = { template: '' }
const routes = ['/login', '/loginform', '/pwd'].map((path) => ({ path, component }))

afterEach(() => vi.restoreAllMocks())

// A target with "htm" in it, in capitals or not, is taken for a page, so even the javascript: one
// goes through the page checks and ends at /login. "nowhere" matches no route and ends there too.
test.each<[target: string, route: string, page?: string]>([
  ['login', '/login'],
  ['loginform?key=a b', '/loginform?key=a+b'],
  ['nowhere', '/login'],
  ['go.htm#/login', '', 'go.htm#/login'],
  ['http://server/portal.HTML', '', 'http://server/portal.HTML'],
  ['http://elsewhere/login.htm', '/login'],
  ['//elsewhere/login.htm', '/login'],
  ['javascript:alert("htm")', '/login'],
])('%s', async (target, route, page) => {
  const assign = vi.spyOn(location, 'assign').mockImplementation(() => undefined)
  const router = createRouter({ history: createMemoryHistory(), routes })
  await router.push('/pwd')
  openSignIn(router, target)
  // The route is pushed without being awaited. As /pwd was opened without a fragment, a hash shows
  // that the new route has arrived.
  await vi.waitFor(() => expect(assign.mock.calls.length || router.currentRoute.value.hash).toBeTruthy())

  // The fragment is a fresh uuid, so only the part before it can be compared.
  if (page) expect(assign).toHaveBeenCalledWith(page)
  else expect(router.currentRoute.value.fullPath.split('#')[0]).toBe(route)
  expect(assign).toHaveBeenCalledTimes(page ? 1 : 0)
})

test('a stored target may lie anywhere', () => {
  const assign = vi.spyOn(location, 'assign').mockImplementation(() => undefined)
  // Marked as the administrator's, a foreign address skips the check for an own page.
  openSignIn(createRouter({ history: createMemoryHistory(), routes }), 'https://sso/in.htm', 'administrator')
  expect(assign).toHaveBeenCalledWith('https://sso/in.htm')
})
