// @vitest-environment happy-dom
import { createApp } from 'vue'
import { expect, test, vi } from 'vitest'
import { signOnAppUser } from '@/lib/app-user'
import { isInApp } from '@/lib/phone-around'
import { defaultLook } from './page-settings'
import Root from './Root.vue'
import { buildRouter, parseQuery, stringifyQuery } from './router'

// Vitest moves these two above the imports. Everything else in both modules stays real.
vi.mock('@/lib/app-user', async (original) => ({ ...(await original<object>()), signOnAppUser: vi.fn() }))
vi.mock('@/lib/phone-around', async (original) => ({ ...(await original<object>()), isInApp: vi.fn() }))

test('encoded values survive the way through an address', () => {
  const query = { userinfo: 'a+/b==', title: '50% & 100#' }
  expect(parseQuery(stringifyQuery(query))).toEqual(query)
  // The value is cut at each "=" and joined again, so "==" survives; "%2B" decodes to "+". A lone
  // "%" makes decoding throw, and "100%" is kept as written.
  expect(parseQuery('userinfo=a+b%2Bc==&lone=100%')).toEqual({ userinfo: 'a+b+c==', lone: '100%' })
})

test('paths lead to the first of their routes, relative paths replace the last segment', () => {
  const router = buildRouter()
  const at = (path: string, from: string) =>
    router.resolve(path, { ...router.resolve(from), name: undefined }).matched
  // "/show" stands twice in the route table. The path finds the first, with its three nested
  // pages; the second has none and is reached by the name "test".
  expect(at('/show?formid=1', '/')[0]?.children).toHaveLength(3)
  expect(router.resolve({ name: 'test' }).matched[0]?.children).toHaveLength(0)
  expect(at('index', '/login')[0]?.path).toBe('/index')
  expect(at('sendinfo', '/mailbox/mysent').map(({ path }) => path)).toEqual(['/mailbox', '/mailbox/sendinfo'])
  expect(at('wxlogin?openid=1', '/ddcode')[0]?.path).toBe('/wxlogin')
  expect(at('/', '/login')).toHaveLength(0)
})

test('an address that changes while the first page loads is followed', async () => {
  location.hash = '#/pop'
  const router = buildRouter()
  const opening = router.push(router.options.history.location)
  location.hash = '#/err'
  // A null state marks an entry that came by a link or a typed address. `numberedHistory` gives it
  // a number and sends the event again with a state, which `followEarlyChange` notes and follows
  // once the router is ready.
  window.dispatchEvent(new PopStateEvent('popstate', { state: null }))
  await opening
  // The page's own code comes first, which takes its time on a busy machine.
  await expect.poll(() => router.currentRoute.value.path).toBe('/err')
  expect(location.hash).toBe('#/err')
})

test('an address that names no page says so and leads to the start page', async () => {
  // `makePageSettings`, which normally sets this, doesn't run here.
  window.globalinfo = defaultLook
  const router = buildRouter()
  await router.push('/nothing?a=1')
  // What Root does after its first paint is not for this test.
  vi.useFakeTimers()
  const page = document.createElement('div')
  const app = createApp(Root, { backButton: { setMobile: () => undefined } }).use(router)
  app.mount(page)
  expect(page.querySelector('[role=alert]')?.textContent).toBe('页面[/nothing]不存在')
  expect(page.querySelector('a')?.hash).toBe('#/app')
  app.unmount()
  vi.useRealTimers()
})

test.each([
  ['/welcome', true, true],
  ['/welcome', false, false],
  ['/mywork', false, true],
])('%s signs the user of a token on before it opens; in the app: %s', async (path, inApp, isFollowed) => {
  vi.mocked(isInApp).mockReturnValue(inApp)
  // Holds the sign-on open, so that the test can look at the router while it is pending.
  let finish = () => {}
  vi.mocked(signOnAppUser)
    .mockReset()
    .mockReturnValue(new Promise((done) => (finish = done)))
  const router = buildRouter()
  const opened = router.push(`${path}?userinfo=a+b==&lang=zh`)
  await vi.waitFor(() => expect(signOnAppUser).toHaveBeenCalledTimes(Number(isFollowed)))
  if (isFollowed) {
    expect(signOnAppUser).toHaveBeenCalledWith('a+b==')
    // Its code may be here already.
    await new Promise((later) => setTimeout(later, 50))
    // `beforeResolve` waits for the sign-on, so the route can't have changed yet.
    expect(router.currentRoute.value.path).not.toBe(path)
  }
  finish()
  await opened
  // The token is gone from route and address in all three cases, followed or not.
  expect([router.currentRoute.value.fullPath, location.hash]).toEqual([`${path}?lang=zh`, `#${path}?lang=zh`])
})

test('a link signs nobody on while the page before may still stay', async () => {
  vi.mocked(signOnAppUser).mockReset()
  const router = buildRouter()
  await router.push('/pop')
  // Leave guards run before the router's `beforeEach`. The first pass is allowed and redirects to
  // the address without its token; the second is refused before the token is used. Signing on in
  // the first pass would be too early.
  const mayLeave = vi.fn().mockReturnValueOnce(true).mockReturnValue(false)
  router.currentRoute.value.matched[0]?.leaveGuards.add(mayLeave)
  await router.push('/mywork?userinfo=a')
  expect([mayLeave.mock.calls.length, router.currentRoute.value.path]).toEqual([2, '/pop'])
  expect(signOnAppUser).not.toHaveBeenCalled()
})
