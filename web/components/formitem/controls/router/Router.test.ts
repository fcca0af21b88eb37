// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { createApp, h, onBeforeUnmount } from 'vue'
import { createMemoryHistory, createRouter, RouterView, useRoute } from 'vue-router'
import { createHost, provideHost, type Host } from '@/components/host'
import { guardInnerPage } from '@/components/host/router-control'
import { confirm, toast } from '@/lib/messages'
import type { FormItem } from '../../item/item'
import Router from './Router.vue'

// Replaces the messages module, so that tests can queue answers for confirm and check the toasts.
vi.mock('@/lib/messages')
// The storage outlives a single test, so what one leaves there must not reach the next.
beforeEach(() => sessionStorage.clear())

/** A board with a router control, and pages to show there. */
async function open(config: object, address = '/pshow?formid=board') {
  // Gets the name of each inner page as it unmounts, which tells pages that live on from pages
  // that ended.
  const ended = vi.fn()
  const host: Host = createHost({ features: [] })
  host.formid = 'board'
  host.controls = { form: {}, list: [{ type: 'router', ...config }] }
  const board = {
    setup() {
      provideHost(host)
      return () => h(Router, { item: { config: host.router, form: host } as unknown as FormItem })
    },
  }
  const inner = {
    setup() {
      // Taken once in setup, so a page that is kept goes on showing its own name after the route
      // has moved on.
      const name = String(useRoute().query.formid)
      onBeforeUnmount(() => ended(name))
      // The page named "unsaved" reports an edit state, so leaving it has to be agreed to; the
      // others report that they are just browsed.
      guardInnerPage(() => ({ vostate: name === 'unsaved' ? 'edit' : 'browse' }))
      return () => h('p', name)
    },
  }
  const routes = [
    { path: '/pshow', component: board, children: [{ path: 'show', component: inner }] },
    { path: '/show', component: inner },
  ]
  const router = createRouter({ history: createMemoryHistory(), routes })
  await router.push(address)
  const page = document.createElement('div')
  document.body.append(page)
  createApp(RouterView).use(router).mount(page)
  // Navigation is asynchronous, so the check is retried. It compares the whole text, so a second
  // page left beside the expected one would fail it.
  const shows = (text: string) => vi.waitFor(() => expect(page.textContent).toBe(text))
  return { host, router, shows, ended }
}

test.each([
  '/show?formid=a',
  'show?formid=a',
  '#/show?formid=a',
  `${location.origin}${location.pathname}#/show?formid=a`,
  '/pshow/show?formid=a',
])('the page at %s opens inside, and the address stays that of the board', async (path) => {
  const { router, shows } = await open({ path })
  await shows('a')
  expect(router.currentRoute.value.fullPath).toBe('/pshow?formid=board')
})

test('a page that was shown to be kept lives on, any other ends with the next, and the Back button finds both', async () => {
  // Only Date is faked; timers stay real, so the retries of `shows` keep running.
  vi.useFakeTimers({ toFake: ['Date'] })
  const { host, router, shows, ended } = await open({
    path: '/show?formid=kept',
    animition: 1,
    animitype: 'lr',
  })
  await shows('kept')
  for (const [index, name] of ['once', 'last'].entries()) {
    vi.advanceTimersByTime(1000)
    // The third argument is 2 for "once" and 1 for "last". The final move thus goes down from 2 to
    // 1, which leaves curindex at 1 and the direction at slide-left.
    host.loadPath(`/show?formid=${name}`, false, 2 - index)
    await shows(name)
  }
  expect(host.router).toMatchObject({ curindex: 1, direction: 'slide-left' })
  expect(ended.mock.calls).toEqual([['once']])
  expect(router.currentRoute.value).toMatchObject({ path: '/pshow', query: { formid: 'board' } })

  router.back()
  await shows('once')
  router.back()
  await shows('kept')
  // Going back builds "once" anew, and it ends a second time when "kept" returns. "kept" itself is
  // missing from the list because it was not unmounted.
  expect(ended.mock.calls).toEqual([['once'], ['last'], ['once']])
  vi.useRealTimers()
})

test('a reload shows the page that was open, and the Back button the ones before it', async () => {
  const config = { path: '/show?formid=first' }
  const { host, router, shows } = await open(config)
  await shows('first')
  host.loadPath('/show?formid=second')
  await shows('second')

  // A second app with the same address and the same sessionStorage, but a fresh history, plays the
  // reload.
  const reloaded = await open(config, router.currentRoute.value.fullPath)
  await reloaded.shows('second')
  // The fresh memory history has no earlier entry to go back to, so the board's plain address is
  // set by hand in place of the Back button.
  await reloaded.router.replace('/pshow?formid=board')
  await reloaded.shows('first')
})

test('a page with unsaved data is left only when its user agrees', async () => {
  const { host, router, shows } = await open({ path: '/show?formid=first' })
  await shows('first')
  host.loadPath('/show?formid=unsaved', false, 1)
  await shows('unsaved')
  const { fullPath } = router.currentRoute.value

  const ways = [() => host.loadPath('/show?formid=last', false, 2), () => router.back()]
  for (const [place, leave] of ways.entries()) {
    vi.mocked(confirm).mockResolvedValueOnce(false)
    leave()
    // The mock counts on through the loop, so one call is expected in the first round and two
    // after the second.
    await vi.waitFor(() => expect(confirm).toHaveBeenCalledTimes(place + 1))
    // The refused load asked for index 2, yet the index must stand at 1, where the unsaved page
    // was opened.
    await vi.waitFor(() => expect(host.router?.curindex).toBe(1))
    await shows('unsaved')
    expect(router.currentRoute.value.fullPath).toBe(fullPath)
  }
  vi.mocked(confirm).mockResolvedValueOnce(true)
  host.loadPath('/show?formid=last')
  await shows('last')
})

// The first path is the board itself, which would end up inside its own router; the second matches
// no route.
test.each([
  ['/pshow?formid=board', '路由组件不能显示所在的页面'],
  ['/gone', '页面[/gone]不存在'],
])('%s is no page to show there', async (path, fault) => {
  await open({ path })
  await vi.waitFor(() => expect(toast.warning).toHaveBeenCalledWith(fault))
})
